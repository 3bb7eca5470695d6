// The entry of the main process: brings the application up in a fixed order and keeps its one window.
import { existsSync } from "node:fs";
import path from "node:path";
import { desktop, type DesktopWindow } from "../shell/index.js";
import { guardIpc, install as installPageGuard, PAGE_BRIDGE, RENDERER_DIR } from "./app-pages.js";
import { useDevelopmentProfile } from "./development-profile.js";
import { CHAIN_PAGES, chooseFirstPage } from "./first-page.js";
import { macMenuTemplate } from "./mac-menu.js";
import { callIf, loadModules, modules, safeInit } from "./modules.js";
import { install as installPermissions } from "./permissions.js";
import { cleanupSteps, wipeAtExit } from "./quit-steps.js";
import { installShutdown } from "./shutdown.js";
import { watchSleep } from "./sleep-watch.js";
import { openClosingPanel, showSplash } from "./splash.js";
import { withTimeLimit } from "./time-limit.js";

const MAIN_LOOK = { width: 1280, height: 800, backgroundColor: "#07172a" };
const PLUGINS_START_LIMIT_MS = 10_000;
const BACKENDS = ["simplewallet", "monero", "bitcoin", "ethereum"] as const;

let mainWindow: DesktopWindow | undefined;

function firstPage(): string {
  let page = CHAIN_PAGES.zano;
  try {
    if (modules.config) {
      page = chooseFirstPage(modules.config.getConfig(), modules.config.getUserDataPaths());
    }
  } catch (error) {
    console.warn("[main] chain routing failed, falling back to Zano renderer:", error);
  }
  // A build may lack the page of a chain.
  return existsSync(path.join(RENDERER_DIR, page)) ? page : "select-network.html";
}

function openMainWindow(): DesktopWindow {
  const window = desktop.openWindow({
    ...MAIN_LOOK,
    // Above the width at which the send and receive forms collapse to one column.
    minWidth: 960,
    minHeight: 600,
    show: false,
    pageScript: PAGE_BRIDGE,
  });
  modules.crashReporter?.attachWindow(window);
  window.on("close", () => shutdown.mark("window-close"));
  return window;
}

async function loadFirstPage(window: DesktopWindow): Promise<void> {
  const page = firstPage();
  modules.ipc?.noteLoadedPage(page);
  try {
    await window.loadPage(path.join(RENDERER_DIR, page));
  } catch (error) {
    if (!window.isDestroyed()) throw error;
  }
}

function focusExistingWindow(): void {
  // Nothing opened now would outlive this process.
  if (shutdown.isUnderWay()) return desktop.relaunchAfterExit();
  // While there is no window yet, it will come up in front by itself.
  if (mainWindow?.isMinimized()) mainWindow.restore();
  mainWindow?.focus();
}

async function failToStart(error: unknown): Promise<void> {
  console.error("[main] createMainWindow failed:", error);
  const reason = error instanceof Error ? error.message : String(error);
  const advice = "Try quitting other apps and reopening Zuderud Eviduv.";
  await desktop.showErrorBox("Zuderud Eviduv failed to start", `${reason}\n\n${advice}`);
  desktop.quit();
}

/** Each backend checks its own connections after a sleep. */
function tellWake(napMs: number): void {
  for (const label of BACKENDS) {
    callIf(`${label} resume check`, () => modules[label]?.handleSystemResume(napMs));
  }
}

async function start(): Promise<void> {
  callIf("migrate", modules.config?.tryMigrateFromOldAppName);
  callIf("node migration", modules.config?.migrateRetiredZanoNodes);
  if (desktop.isPackaged) {
    const menu = process.platform === "darwin" ? macMenuTemplate(desktop.appName) : null;
    callIf("menu setup", () => desktop.setMenu(menu));
  }

  await desktop.whenReady();
  if (shutdown.isUnderWay()) return;
  const window = openMainWindow();
  mainWindow = window;
  if (desktop.isPackaged) showSplash(window);
  const { plugins } = modules;
  // Awaited, because the pages call what plug-ins register; not for ever, because one may hang.
  await safeInit(
    "plugins",
    plugins && (() => withTimeLimit(plugins.init(), PLUGINS_START_LIMIT_MS)),
  );
  for (const label of [...BACKENDS, "ipc", "updater"] as const) {
    const module = modules[label];
    void safeInit(label, module && (() => module.init(window)));
  }
  watchSleep(desktop, tellWake);
  await loadFirstPage(window);
  window.show();
}

if (!desktop.isPackaged) useDevelopmentProfile(desktop);
try {
  if (!(await desktop.requestSingleInstanceLock())) desktop.exit(0);
} catch (error) {
  // The folder for the application's data can't be used.
  await failToStart(error);
  desktop.exit(1);
}

// Before any handler is registered and any page loads.
guardIpc(desktop.requests);
installPageGuard(desktop);
installPermissions(desktop);
desktop.start(MAIN_LOOK);

const shutdown = installShutdown({
  desktop,
  cleanup: cleanupSteps,
  lastWipe: wipeAtExit,
  openClosingPanel,
  note: (source, meta) => modules.crashReporter?.note(source, meta),
});
desktop.on("second-launch", focusExistingWindow);

await loadModules();
await start().catch(failToStart);
