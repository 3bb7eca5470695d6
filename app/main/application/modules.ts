// The modules of the main process. Each is loaded separately, so that one that fails disables only its own
// feature. A module that failed is missing here, and so are its operations.
import { type Chain, CHAINS } from "../../contract/networks.js";
import type * as Config from "../config/config.js";
import type * as CrashReporter from "../crash-reporter/index.js";
import type * as EarlierData from "../earlier-data/index.js";
import type * as Groups from "../groups/groups.js";
import type * as Ipc from "../ipc/index.js";
import type * as NotesKeys from "../notes/keys.js";
import type * as Plugins from "../plugins/index.js";
import type * as Updater from "../updater/updater.js";
import { provideNetwork } from "../wallets/engines.js";
import type * as WalletSession from "../wallets/wallet-session.js";
import type * as CompanionProxy from "../zano/companion/proxy.js";
import type * as Zano from "../zano/engine.js";

interface Modules {
  crashReporter?: typeof CrashReporter;
  config?: typeof Config;
  earlierData?: typeof EarlierData;
  zano?: typeof Zano;
  companionProxy?: typeof CompanionProxy;
  notesKeys?: typeof NotesKeys;
  groups?: typeof Groups;
  walletSession?: typeof WalletSession;
  ipc?: typeof Ipc;
  plugins?: typeof Plugins;
  updater?: typeof Updater;
}

export const modules: Modules = {};

/** Loading a network's requests also loads its engine, which registers itself. */
const NETWORK_REQUESTS: Readonly<Record<Chain, () => Promise<unknown>>> = {
  zano: () => import("../zano/requests/index.js"),
  monero: () => import("../monero/requests/index.js"),
  bitcoin: () => import("../bitcoin/requests/index.js"),
  ethereum: () => import("../ethereum/requests/index.js"),
};

/** Loads the modules that are needed before the window opens. */
export async function loadFirstModules(): Promise<void> {
  await startCrashReporter();
  modules.config = await safeRequire("config", () => import("../config/config.js"));
  modules.earlierData = await safeRequire("earlier-data", () => import("../earlier-data/index.js"));
  callIf("crash upload", () =>
    modules.crashReporter?.setUploadUrl(modules.config?.getConfig().crashUploadUrl),
  );
}

export async function loadModules(): Promise<void> {
  for (const chain of CHAINS) provideNetwork(chain, NETWORK_REQUESTS[chain]);
  // Plug-ins work with the Zano wallet whichever page is open.
  modules.zano = await safeRequire("simplewallet", () => import("../zano/engine.js"));
  modules.companionProxy = await safeRequire(
    "companion-proxy",
    () => import("../zano/companion/proxy.js"),
  );
  modules.notesKeys = await safeRequire("notes", () => import("../notes/keys.js"));
  modules.groups = await safeRequire("groups", () => import("../groups/groups.js"));
  modules.walletSession = await safeRequire(
    "wallet-session",
    () => import("../wallets/wallet-session.js"),
  );
  modules.ipc = await safeRequire("ipc", () => import("../ipc/index.js"));
  modules.plugins = await safeRequire("plugins", () => import("../plugins/index.js"));
  modules.updater = await safeRequire("updater", () => import("../updater/updater.js"));
}

/** Runs a module's initialisation. Resolves when it is over, even if it failed. */
export async function safeInit(label: string, init: (() => unknown) | undefined): Promise<void> {
  if (!init) return console.warn(`[main] ${label} init skipped — module unavailable`);
  let result: unknown;
  try {
    result = init();
  } catch (error) {
    return console.error(`[main] ${label} init failed:`, error);
  }
  try {
    await result;
  } catch (error) {
    console.error(`[main] ${label} async init failed:`, error);
  }
}

export function callIf(label: string, operation: (() => unknown) | undefined): void {
  try {
    operation?.();
  } catch (error) {
    console.warn(`[main] ${label} failed:`, error);
  }
}

/** Loaded first, so that it can record why others fail. */
async function startCrashReporter(): Promise<void> {
  try {
    modules.crashReporter = await import("../crash-reporter/index.js");
  } catch (error) {
    return console.error("[main] failed to load crash-reporter:", error);
  }
  try {
    modules.crashReporter.init();
  } catch (error) {
    console.error("[main] crash-reporter init failed:", error);
  }
}

async function safeRequire<T>(label: string, load: () => Promise<T>, mod = `./${label}`) {
  try {
    return await load();
  } catch (error) {
    if (modules.crashReporter)
      modules.crashReporter.report("require-failed", error, { label, mod });
    else console.error(`[main] failed to load ${label} (${mod}):`, error);
    return undefined;
  }
}
