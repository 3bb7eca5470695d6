// The entry of the main process: brings the application up in a fixed order and keeps its one window.
import "./private-files.js";
import { existsSync } from "node:fs";
import path from "node:path";
import { chainOfPage, NETWORKS } from "../contract/networks.js";
import { desktop, type DesktopWindow } from "../shell/index.js";
import { useDevelopmentProfile } from "./application/development-profile.js";
import { callIf, loadFirstModules, loadModules, modules, safeInit } from "./application/modules.js";
import { cleanupSteps, finishSaves, wipeAtExit } from "./application/quit-steps.js";
import { installShutdown } from "./application/shutdown.js";
import { watchSleep } from "./application/sleep-watch.js";
import { trustSystemCertificates } from "./application/system-certificates.js";
import { getWalletsDir } from "./config/folders.js";
import { describeFault } from "./describe-fault.js";
import { TRIAL_ARGUMENT } from "./updater/trial-run.js";
import { getEngines, initEngines, loadNetwork } from "./wallets/engines.js";
import {
  guardIpc,
  install as installPageGuard,
  PAGE_API,
  RENDERER_DIR,
} from "./window/app-pages.js";
import { openClosingPanel } from "./window/closing-panel.js";
import { chooseFirstPage, START_PAGES } from "./window/first-page.js";
import { macMenuTemplate } from "./window/mac-menu.js";
import { readMainLook } from "./window/main-look.js";
import { install as installPermissions } from "./window/permissions.js";

// An installed copy checks that its update can start.
if (process.argv.includes(TRIAL_ARGUMENT)) process.exit();

// Node 22 and newer have one, which doesn't report pings. WalletConnect's client would prefer it to its own, and
// then not notice that its connection is dead.
Reflect.deleteProperty(globalThis, "WebSocket");

let mainWindow: DesktopWindow | undefined;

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
desktop.start();
const certificatesReady = trustSystemCertificates();

const shutdown = installShutdown({
  desktop,
  cleanup: cleanupSteps,
  finishSaves,
  lastWipe: wipeAtExit,
  openClosingPanel,
  note: (source, meta) => modules.crashReporter?.note(source, meta),
});
desktop.on("second-launch", focusExistingWindow);

await loadFirstModules();
callIf("clean-up", modules.earlierData?.removeInterruptedWrites);
// Without the user's settings, nothing tells what earlier starts have done.
if (!modules.config?.findUnreadSettings()) {
  callIf("migrate", modules.earlierData?.takeOverFormerNames);
  callIf("moved folder", modules.earlierData?.followMovedFolder);
  callIf("saved defaults", modules.config?.removeSavedDefaults);
}
await start().catch(failToStart);

async function failToStart(error: unknown): Promise<void> {
  console.error("[main] createMainWindow failed:", error);
  const reason = error instanceof Error ? error.message : String(error);
  const code = (error as NodeJS.ErrnoException | undefined)?.code ?? "";
  const advice = ["EACCES", "EPERM"].includes(code)
    ? `The files in ${desktop.getFolder("userData")} may belong to another account of this computer, for example because Zuderud Eviduv was once started with “sudo”.`
    : "Try quitting other apps and reopening Zuderud Eviduv.";
  const text = code === "ENOSPC" ? describeFault(error) : `${reason}\n\n${advice}`;
  await desktop.showErrorBox("Zuderud Eviduv failed to start", text);
  desktop.quit();
}

async function start(): Promise<void> {
  const page = firstPage();
  // The window comes first, because opening it takes the browser as long as everything else together.
  const window = openMainWindow(page);
  mainWindow = window;
  await loadModules();
  if (desktop.isPackaged) {
    const menu = process.platform === "darwin" ? macMenuTemplate(desktop.appName) : null;
    callIf("menu setup", () => desktop.setMenu(menu));
  }

  const chain = chainOfPage(page);
  if (chain) await safeInit(chain, () => loadNetwork(chain));
  // Plug-ins and engines connect as soon as they are initialised.
  await certificatesReady;
  if (shutdown.isUnderWay()) return;
  connectPlugins();
  const { plugins } = modules;
  // Awaited, because the pages call what plug-ins register.
  await safeInit("plugins", plugins?.init);
  initEngines((engine) => void safeInit(engine.label, () => engine.init(window)));
  for (const label of ["ipc", "updater"] as const) {
    const module = modules[label];
    void safeInit(label, module && (() => module.init(window)));
  }
  watchSleep(desktop, tellWake);
  await loadFirstPage(window, page);
  window.show();
}

function openMainWindow(page: string): DesktopWindow {
  const window = desktop.openWindow({
    ...readMainLook(desktop),
    firstPage: path.join(RENDERER_DIR, page),
    // Above the width at which the send and receive forms collapse to one column.
    minWidth: 960,
    minHeight: 600,
    show: false,
    pageScript: PAGE_API,
  });
  modules.crashReporter?.attachWindow(window);
  window.on("close", () => shutdown.mark("window-close"));
  return window;
}

/** Neither imports the other, so that one that fails to load doesn't take the other down with it. */
function connectPlugins(): void {
  const { plugins, zano } = modules;
  if (!plugins || !zano) return;
  plugins.useZanoBackend(zano);
  zano.onStatusChange(plugins.broadcastWalletState);
}

function tellWake(napMs: number): void {
  for (const { engine } of getEngines()) {
    callIf(`${engine.label} resume check`, () => engine.handleSystemResume(napMs));
  }
}

async function loadFirstPage(window: DesktopWindow, page: string): Promise<void> {
  modules.ipc?.noteLoadedPage(page);
  try {
    await window.loadPage(path.join(RENDERER_DIR, page));
  } catch (error) {
    if (!window.isDestroyed()) throw error;
  }
}

function firstPage(): string {
  let page: string = NETWORKS.zano.page;
  try {
    if (modules.config) page = chooseFirstPage(modules.config.getConfig(), getWalletsDir);
  } catch (error) {
    console.warn("[main] chain routing failed, falling back to Zano renderer:", error);
  }
  // A build may lack the page of a chain.
  return existsSync(path.join(RENDERER_DIR, page)) ? page : START_PAGES.selectNetwork;
}

function focusExistingWindow(): void {
  // A window opened now would close with this process.
  if (shutdown.isUnderWay()) return desktop.relaunchAfterExit();
  // If there is no window yet, it will open in front by itself.
  if (mainWindow?.isMinimized()) mainWindow.restore();
  mainWindow?.focus();
}
