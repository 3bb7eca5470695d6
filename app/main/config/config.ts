// The one settings file and the folders of the user's data. Everything in the main process reads
// and writes settings here.
import { lstatSync, readdirSync, rmSync } from "node:fs";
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
import { desktop } from "../../shell/index.js";
import { findInterruptedWrites, readIfExists, writeFileAtomic } from "../atomic-file.js";
import { setAside } from "../damaged-files.js";
import { isRpcPort } from "../wallets/rpc-policy.js";
import { type Follow, readSettings } from "./saved-settings.js";

export const APP_SUPPORT_DIR_NAME = "Zuderud Eviduv";
const READ_PATIENCE_MS = 1000;
/** When there was a settings file that can't be used, this isn't the user's first start. */
const WITHOUT_FILE: ConfigurationChange = { _networkSelectionSeen: true };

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

/** While the file can't be read, the configuration is in memory only. */
let cached: { userData: string; config: Readonly<Configuration>; isUnread: boolean } | undefined;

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
 * Returns the configuration, frozen and shared. A file that can't be read is tried again at every call: another program
 * may hold it for a moment.
 */
export function getConfig(): Readonly<Configuration> {
  const userData = desktop.getFolder("userData");
  const known = cached?.userData === userData ? cached : undefined;
  if (known && !known.isUnread) return known.config;
  try {
    const saved = readSaved(known ? 0 : READ_PATIENCE_MS);
    // The open page doesn't change.
    const selected = known && { selectedChain: known.config.selectedChain };
    cached = { userData, config: complete({ ...saved, ...selected }), isUnread: false };
    if (known) tellChange(cached.config);
  } catch (error) {
    if (known) return known.config;
    console.warn("[config] the settings can't be read:", (error as Error).message);
    cached = { userData, config: complete(WITHOUT_FILE), isUnread: true };
  }
  return cached.config;
}

/** Returns the path of the settings file while it can't be read, or "". */
export function findUnreadSettings(): string {
  getConfig();
  return cached?.isUnread ? getUserDataPaths().configPath : "";
}

/** Call it after the file was replaced. */
export function forgetConfig(): void {
  cached = undefined;
}

/** The listener is called for every change. */
export function onConfigChange(listener: typeof tellChange): void {
  tellChange = listener;
}

/**
 * Saves a change and returns the new configuration; when the write fails, nothing has changed. While the file can't be
 * read, the change only lasts until the application quits.
 */
export function setConfig(change: ConfigurationChange): Readonly<Configuration> {
  return save(merge(getConfig(), change), Object.hasOwn(change, "zavarPartnerProxyBase"));
}

/** Like `setConfig`, but a change that can't be saved applies all the same until the application quits. */
export function applyConfig(change: ConfigurationChange): void {
  try {
    setConfig(change);
  } catch (error) {
    console.warn("[config] a change could not be saved:", (error as Error).message);
    adopt(JSON.stringify(merge(getConfig(), change)));
  }
}

/** Saves the configuration with every path in it rewritten. */
export function followFiles(follow: Follow): void {
  save(readSettings(getConfig(), follow));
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

function save(next: ConfigurationChange, hasNewProxy = false): Readonly<Configuration> {
  const { configPath } = getUserDataPaths();
  const isUnread = cached?.isUnread === true;
  if (proxyOverride() && !hasNewProxy) {
    next.zavarPartnerProxyBase = isUnread ? undefined : readSaved().zavarPartnerProxyBase;
  }
  const text = JSON.stringify(next, null, 2);
  if (!isUnread) writeFileAtomic(configPath, text, { ownerOnly: true });
  return adopt(text);
}

function adopt(text: string): Readonly<Configuration> {
  const config = complete(readSettings(JSON.parse(text)));
  cached = { userData: desktop.getFolder("userData"), config, isUnread: cached?.isUnread === true };
  tellChange(config);
  return config;
}

/** Throws if there is a file that can't be read. One that makes no sense is set aside. */
function readSaved(patienceMs = 0): ConfigurationChange {
  const { configPath } = getUserDataPaths();
  const text = readIfExists(configPath, { patienceMs });
  if (text === null) return {};
  const saved = parseRecord(text);
  if (saved) return readSettings(saved);
  setAside(configPath, { isSettings: true });
  return WITHOUT_FILE;
}

function parseRecord(text: string): object | null {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === "object" && !Array.isArray(value) ? value : null;
  } catch {
    return null;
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
