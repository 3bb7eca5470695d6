// The one settings file and the folders of the user's data. Everything in the main process reads
// and writes settings here.
import { existsSync, lstatSync, readdirSync, readFileSync, rmSync } from "node:fs";
import path from "node:path";
import {
  DEFAULT_MONERO_NODE,
  DEFAULT_ZANO_NODE,
  ETHEREUM_RPC_URL,
  LEGACY_AFFILIATE_ID,
  OPERATOR_PROXY_BASE,
  RETIRED_ZANO_NODES,
  WALLETCONNECT_PROJECT_ID,
  WALLETCONNECT_RELAY_URL,
} from "../../contract/build-settings.js";
import { type Chain, CHAINS, NETWORKS } from "../../contract/networks.js";
import type { Configuration, ConfigurationChange } from "../../contract/records/configuration.js";
import { desktop, moveFile } from "../../shell/index.js";
import { findInterruptedWrites, writeFileAtomic } from "../atomic-file.js";
import { isRpcPort } from "../wallets/rpc-policy.js";
import { normalizeWalletPath } from "../wallets/wallet-path.js";
import { followCopiedWallets } from "./copied-wallets.js";
import { readSettings } from "./saved-settings.js";

const APP_SUPPORT_DIR_NAME = "Zuderud Eviduv";

export const DEFAULTS: Readonly<Configuration> = deepFreeze<Configuration>({
  selectedChain: "zano",
  forceNetworkSelect: false,
  _networkSelectionSeen: false,
  walletRpcBindIp: "127.0.0.1",
  walletRpcBindPort: 12233,
  daemonAddress: DEFAULT_ZANO_NODE,
  autoSelectNode: true,
  hardLock: false,
  autoLockMinutes: 0,
  spendConfirm: true,
  crossChainUnlock: "never",
  lastGroupFile: "",
  rememberWalletAddresses: true,
  knownWalletAddresses: [],
  qusdBridgeDisabled: false,
  walletconnectProjectId: WALLETCONNECT_PROJECT_ID,
  walletconnectRelayUrl: WALLETCONNECT_RELAY_URL,
  ethRpcUrl: ETHEREUM_RPC_URL,
  qusdBridgeGasUnits: 0,
  lastWalletPath: "",
  simplewalletExePath: "",
  pendingFullScan: {},
  monero: {
    daemonAddress: DEFAULT_MONERO_NODE,
    autoSelectNode: true,
    lastWalletPath: "",
    walletRpcBindIp: "127.0.0.1",
    walletRpcExePath: "",
  },
  bitcoin: {
    network: "mainnet",
    electrumServers: [],
    autoSelectNode: true,
    lastWalletPath: "",
    lastServers: {},
  },
  ethereum: {
    network: "mainnet",
    rpcEndpoints: [],
    premiumEndpoints: { mainnet: [], sepolia: [] },
    autoSelectNode: true,
    lastWalletPath: "",
    customTokens: [],
    hiddenTokens: [],
    tokenSpamFilter: true,
  },
  theme: "system",
  enabledPlugins: [],
  crashUploadUrl: null,
  zavarEnabled: true,
  zavarAffiliateId: LEGACY_AFFILIATE_ID,
  zavarDirectDepositEnabled: false,
  zavarDirectDeposit: { accounts: {} },
  zavarPartnerProxyBase: OPERATOR_PROXY_BASE,
  notesSync: {},
  companionEnabled: false,
  companionSecret: "",
  companionPort: 12234,
});

let cached:
  { userData: string; config: Readonly<Configuration>; isFileUnreadable: boolean } | undefined;

let tellChange: (config: Readonly<Configuration>) => void = () => {};

export function simplewalletBinaryName(): string {
  return process.platform === "win32" ? "simplewallet.exe" : "simplewallet";
}

export function moneroWalletRpcBinaryName(): string {
  return process.platform === "win32" ? "monero-wallet-rpc.exe" : "monero-wallet-rpc";
}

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

/**
 * Returns the configuration, frozen and shared. A file that can't be read is tried again at the next call:
 * another program may hold it for a moment.
 */
export function getConfig(): Readonly<Configuration> {
  const userData = desktop.getFolder("userData");
  if (cached?.userData === userData && !cached.isFileUnreadable) return cached.config;
  const saved = readSaved(getUserDataPaths().configPath);
  const config = complete(saved ?? {});
  cached = { userData, config, isFileUnreadable: saved === null };
  return config;
}

/** The listener is called for every saved change. */
export function onConfigChange(listener: typeof tellChange): void {
  tellChange = listener;
}

/** Saves a change and returns the new configuration; when the write fails, nothing has changed. */
export function setConfig(change: ConfigurationChange): Readonly<Configuration> {
  const { userData, configPath } = getUserDataPaths();
  const next: ConfigurationChange = merge(getConfig(), change);
  if (proxyOverride() && !Object.hasOwn(change, "zavarPartnerProxyBase")) {
    next.zavarPartnerProxyBase = readSaved(configPath)?.zavarPartnerProxyBase;
  }
  const text = JSON.stringify(next, null, 2);
  if (cached?.isFileUnreadable) {
    // The user's settings may still be in there. Moved, not copied, because the user may not be allowed to read it.
    const kept = path.join(userData, `config.unreadable-${Date.now()}.json`);
    moveFile(configPath, kept);
    try {
      writeFileAtomic(configPath, text, { ownerOnly: true });
    } catch (error) {
      moveFile(kept, configPath);
      throw error;
    }
  } else writeFileAtomic(configPath, text, { ownerOnly: true });
  const config = complete(readSettings(JSON.parse(text)));
  cached = { userData, config, isFileUnreadable: false };
  tellChange(config);
  return config;
}

/** Removes what killed processes were writing. Call it before this process writes anything. */
export function removeInterruptedWrites(): void {
  const userData = desktop.getFolder("userData");
  const inside = readdirSync(userData, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => path.join(userData, name));
  for (const folder of [userData, ...inside, ...CHAINS.map(getWalletsDir)]) {
    for (const { temporary } of findInterruptedWrites(folder)) {
      // The application never writes a folder this way in these places.
      if (!lstatSync(temporary).isDirectory()) rmSync(temporary);
    }
  }
}

/** Takes over the wallets and settings that the application left under its two former names. */
export function tryMigrateFromOldAppName(): void {
  try {
    const { userData, configPath, walletsDir, walletPath } = getUserDataPaths();
    const formerFolders = [path.join(desktop.getFolder("appData"), "Zano Harbour")];
    const { APPDATA } = process.env;
    if (APPDATA) formerFolders.push(path.join(APPDATA, "zano-harbour-wallet"));

    // Settings first: this start writes the new file, after which they can't be taken over any more.
    const formerConfig = formerFolders
      .map((folder) => path.join(folder, "config.json"))
      .find((file) => existsSync(file));
    if (formerConfig && !existsSync(configPath)) {
      copyFile(formerConfig, configPath);
      cached = undefined;
    }
    if (!existsSync(walletPath)) {
      const folders = [userData, ...formerFolders].map((folder) => path.join(folder, "wallets"));
      copyFirstWalletFolder(folders, walletsDir);
    }
  } catch {
    // The old files stay where they are, and the next start copies the remaining wallets.
  }
}

/**
 * Moves a configuration off a Zano node that no longer runs, once; later choices are the user's.
 */
export function migrateRetiredZanoNodes(): void {
  const { retiredZanoNodesMigrated, daemonAddress } = getConfig();
  if (retiredZanoNodesMigrated) return;
  const isRetired = RETIRED_ZANO_NODES.includes(daemonAddress.trim());
  setConfig({
    retiredZanoNodesMigrated: true,
    ...(isRetired && { daemonAddress: DEFAULTS.daemonAddress }),
  });
}

/** Null when there is a file, but no settings can be read from it. */
function readSaved(configPath: string): ConfigurationChange | null {
  try {
    const saved: unknown = JSON.parse(readFileSync(configPath, "utf8"));
    const isRecord = typeof saved === "object" && saved !== null && !Array.isArray(saved);
    return isRecord ? readSettings(saved) : null;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "ENOENT" ? {} : null;
  }
}

/** Fills in defaults for whatever the file lacks or the application can't use. */
function complete(saved: ConfigurationChange): Readonly<Configuration> {
  const config = merge(DEFAULTS, saved);
  for (const key of [
    "zavarPartnerProxyBase",
    "walletconnectProjectId",
    "walletconnectRelayUrl",
  ] as const) {
    if (!config[key].trim()) config[key] = DEFAULTS[key];
  }
  if (!isRpcPort(config.walletRpcBindPort)) config.walletRpcBindPort = DEFAULTS.walletRpcBindPort;
  config.zavarPartnerProxyBase = proxyOverride() || config.zavarPartnerProxyBase;
  return deepFreeze(config);
}

/** Lays a change over a configuration: sections key by key, lists and everything else whole. */
function merge(base: Readonly<Configuration>, change: ConfigurationChange): Configuration {
  const { accounts } = base.zavarDirectDeposit;
  return {
    ...base,
    ...change,
    monero: { ...base.monero, ...change.monero },
    bitcoin: { ...base.bitcoin, ...change.bitcoin },
    ethereum: { ...base.ethereum, ...change.ethereum },
    pendingFullScan: { ...base.pendingFullScan, ...change.pendingFullScan },
    notesSync: { ...base.notesSync, ...change.notesSync },
    zavarDirectDeposit: {
      ...base.zavarDirectDeposit,
      ...change.zavarDirectDeposit,
      accounts: { ...accounts, ...change.zavarDirectDeposit?.accounts },
    },
  };
}

/** The operator proxy that a development run uses instead of the configured one. */
function proxyOverride(): string | undefined {
  return process.env.QW_PROXY_BASE?.trim().replace(/\/+$/, "");
}

/** The configuration is shared by all its readers; none may change it for the others. */
function deepFreeze<T>(value: T): Readonly<T> {
  if (typeof value === "object" && value !== null) Object.values(value).forEach(deepFreeze);
  return Object.freeze(value);
}

function copyFile(source: string, target: string): void {
  writeFileAtomic(target, readFileSync(source), { ownerOnly: true });
}

/** Copies the first of the folders that holds anything; files that are there already stay. */
function copyFirstWalletFolder(folders: string[], walletsDir: string): void {
  const source = folders.find(
    (folder) =>
      path.resolve(folder) !== path.resolve(walletsDir) &&
      existsSync(folder) &&
      readdirSync(folder).length > 0,
  );
  if (!source) return;
  const names = readdirSync(source, { withFileTypes: true })
    .filter((entry) => entry.isFile() && !existsSync(path.join(walletsDir, entry.name)))
    .map((entry) => entry.name);
  // Once the default wallet is there the folder counts as copied, so it comes last.
  names.sort((a, b) => Number(a === "wallet.zan") - Number(b === "wallet.zan"));
  const copies = new Map<string, string>();
  try {
    for (const name of names) {
      const [original, copy] = [source, walletsDir].map((folder) => path.join(folder, name));
      copyFile(original!, copy!);
      copies.set(normalizeWalletPath(original!), copy!);
    }
  } finally {
    if (copies.size) setConfig(followCopiedWallets(getConfig(), copies));
  }
}
