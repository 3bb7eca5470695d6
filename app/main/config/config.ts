// The one settings file: everything in the main process reads and writes settings here. The file holds only what differs
// from the defaults, so that a new version can change them.
import { isDeepStrictEqual } from "node:util";
import type { Configuration, ConfigurationChange } from "../../contract/records/configuration.js";
import { desktop } from "../../shell/index.js";
import { readIfExists, writeFileAtomic } from "../atomic-file.js";
import { setAside } from "../damaged-files.js";
import { deepFreeze, DEFAULTS, withoutDefaults, withoutRetired } from "./defaults.js";
import { getUserDataPaths } from "./folders.js";
import type { Follow } from "./setting-readers.js";
import { readSettings } from "./settings.js";

const READ_PATIENCE_MS = 1000;
/** When there was a settings file that can't be used, this isn't the user's first start. */
const WITHOUT_FILE: ConfigurationChange = { _networkSelectionSeen: true };

/**
 * "defaults" apply while the file can't be read. Once they have been changed, the configuration stays in "memory" until
 * the application quits: the file isn't used any more, since its settings would undo the changes.
 */
type Source = "file" | "defaults" | "memory";

let cached: { userData: string; config: Readonly<Configuration>; source: Source } | undefined;

let tellChange: (config: Readonly<Configuration>) => void = () => {};

/**
 * Returns the configuration, frozen and shared. A file that can't be read is tried again at every call until something is
 * changed: another program may hold it for a moment.
 */
export function getConfig(): Readonly<Configuration> {
  const userData = desktop.getFolder("userData");
  const known = cached?.userData === userData ? cached : undefined;
  if (known && known.source !== "defaults") return known.config;
  try {
    const saved = readSaved(known ? 0 : READ_PATIENCE_MS);
    // The open page doesn't change.
    const selected = known && { selectedChain: known.config.selectedChain };
    cached = { userData, config: complete({ ...saved, ...selected }), source: "file" };
    if (known) tellChange(cached.config);
  } catch (error) {
    if (known) return known.config;
    console.warn("[config] the settings can't be read:", (error as Error).message);
    cached = { userData, config: complete(WITHOUT_FILE), source: "defaults" };
  }
  return cached.config;
}

/** Returns the path of the settings file while it can't be read and would still be used, or "". */
export function findUnreadSettings(): string {
  getConfig();
  return cached?.source === "defaults" ? getUserDataPaths().configPath : "";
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

/** Removes the defaults that earlier versions saved. */
export function removeSavedDefaults(): void {
  const saved = readSaved();
  if (!isDeepStrictEqual(withoutDefaults(saved), saved)) setConfig({});
}

function save(next: ConfigurationChange, hasNewProxy = false): Readonly<Configuration> {
  const { configPath } = getUserDataPaths();
  const isInFile = cached?.source === "file";
  if (proxyOverride() && !hasNewProxy) {
    next.zavarPartnerProxyBase = isInFile ? readSaved().zavarPartnerProxyBase : undefined;
  }
  const text = JSON.stringify(withoutDefaults(next), null, 2);
  if (isInFile) writeFileAtomic(configPath, text, { ownerOnly: true });
  return adopt(text);
}

function adopt(text: string): Readonly<Configuration> {
  const config = complete(readSettings(JSON.parse(text)));
  const source = cached?.source === "file" ? "file" : "memory";
  cached = { userData: desktop.getFolder("userData"), config, source };
  tellChange(config);
  return config;
}

/** Throws if there is a file that can't be read. One that makes no sense is set aside. */
function readSaved(patienceMs = 0): ConfigurationChange {
  const { configPath } = getUserDataPaths();
  const text = readIfExists(configPath, { patienceMs });
  if (text === null) return {};
  const saved = parseRecord(text);
  if (saved) return withoutRetired(readSettings(saved));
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
    restoredWallets: { ...base.restoredWallets, ...change.restoredWallets },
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
