// Where the user's data and the application's own files lie.
import path from "node:path";
import { type Chain, NETWORKS } from "../../contract/networks.js";
import { desktop } from "../../shell/index.js";
import { moneroWalletRpcBinaryName, simplewalletBinaryName } from "./program-names.js";

const APP_SUPPORT_DIR_NAME = "Zuderud Eviduv";

/** Files that packaging adds to the application. */
function getResourcesDir(): string {
  return path.join(desktop.getFolder("resources"), "resources");
}

/**
 * Wallet files don't follow the user-data folder: a development run shares them with the installed
 * application.
 */
export function getWalletsDir(chain: Chain): string {
  const { walletsFolder } = NETWORKS[chain];
  return path.join(desktop.getFolder("appData"), APP_SUPPORT_DIR_NAME, walletsFolder);
}

export function getUserDataPaths() {
  const userData = desktop.getFolder("userData");
  const walletsDir = getWalletsDir("zano");
  const moneroWalletsDir = getWalletsDir("monero");
  const simplewalletRuntimeDir = path.join(userData, "simplewallet-runtime");
  const moneroRuntimeDir = path.join(userData, "monero-runtime");
  const inRuntime = process.platform === "darwin" ? path.join("Contents", "MacOS") : "";
  return {
    userData,
    configPath: path.join(userData, "config.json"),
    walletsDir,
    walletPath: path.join(walletsDir, NETWORKS.zano.defaultWallet),
    moneroWalletsDir,
    moneroWalletPath: path.join(moneroWalletsDir, NETWORKS.monero.defaultWallet),
    bitcoinWalletsDir: getWalletsDir("bitcoin"),
    ethereumWalletsDir: getWalletsDir("ethereum"),
    groupsDir: path.join(userData, "groups"),
    resourcesDir: getResourcesDir(),
    simplewalletRuntimeDir,
    simplewalletRuntimePath: path.join(simplewalletRuntimeDir, inRuntime, simplewalletBinaryName()),
    moneroRuntimeDir,
    moneroRuntimePath: path.join(moneroRuntimeDir, inRuntime, moneroWalletRpcBinaryName()),
  };
}
