// The modules of the main process, each loaded by itself: one that fails costs its own feature only.
// A module that failed, or that this build lacks, is absent here, and so are its operations.
import type { DesktopWindow } from "../shell/index.js";
import type * as Config from "./config.js";
import type * as CrashReporter from "./crash-reporter/index.js";

interface WindowUser {
  /** Binds the window that pushes go to; starts no wallet program. */
  init: (window: DesktopWindow) => unknown;
}

interface Backend extends WindowUser {
  /** 0 is a nap of unknown length. */
  handleSystemResume: (napMs: number) => unknown;
}

type StopProgram = (options?: { save?: boolean }) => unknown;

interface Modules {
  crashReporter?: typeof CrashReporter;
  config?: typeof Config;
  simplewallet?: Backend & { stopSimplewallet: StopProgram };
  monero?: Backend & { stopMoneroWalletRpc: StopProgram };
  bitcoin?: Backend & { close: () => unknown };
  ethereum?: Backend & { close: () => unknown };
  companionProxy?: { stopCompanionProxy: () => unknown };
  notesSync?: { wipeKeys: () => unknown };
  sessionVault?: { clear: () => unknown };
  walletSession?: { endAll: () => unknown };
  groups?: { lock: () => unknown };
  ipc?: WindowUser & { noteLoadedPage: (page: string) => unknown };
  plugins?: { init: () => unknown; shutdown: () => unknown };
  updater?: WindowUser & { shutdown: () => unknown };
  walletconnect?: { shutdown: () => unknown };
}

export const modules: Modules = {};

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

/** First of all, so that it has what the others fail on. */
async function startCrashReporter(): Promise<void> {
  try {
    modules.crashReporter = await import("./crash-reporter/index.js");
  } catch (error) {
    return console.error("[main] failed to load crash-reporter:", error);
  }
  try {
    modules.crashReporter.init();
  } catch (error) {
    console.error("[main] crash-reporter init failed:", error);
  }
}

export async function loadModules(): Promise<void> {
  await startCrashReporter();
  modules.config = await safeRequire("config", () => import("./config.js"));
  callIf("crash upload", () =>
    modules.crashReporter?.setUploadUrl(modules.config?.getConfig().crashUploadUrl),
  );
  modules.simplewallet = await safeRequire("simplewallet", () => import("./simplewallet/index.js"));
  modules.companionProxy = await safeRequire(
    "companion-proxy",
    () => import("./companion-proxy/index.js"),
  );
  modules.notesSync = await safeRequire("notes-sync", () => import("./notes-sync.js"));
  modules.sessionVault = await safeRequire("session-vault", () => import("./session-vault.js"));
  modules.walletSession = await safeRequire("wallet-session", () => import("./wallet-session.js"));
  modules.ipc = await safeRequire("ipc", () => import("./ipc/index.js"));
  modules.plugins = await safeRequire("plugins", () => import("./plugins/index.js"));
  modules.updater = await safeRequire("updater", () => import("./updater.js"));
}

/** Runs a module's initialisation; settles when it is over, however it went. */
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
