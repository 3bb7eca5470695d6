// The main window and the page in it. Code that must not trust a page reads the loaded chain here: the
// configuration's selected chain can be written by the page itself.
import { EventEmitter } from "node:events";
import { existsSync } from "node:fs";
import path from "node:path";
import { type Chain, chainOfPage, CHAINS, NETWORKS } from "../../contract/networks.js";
import type { DesktopWindow } from "../../shell/index.js";
import { RENDERER_DIR } from "./app-pages.js";

export function createPages(folder: string) {
  /** Emitted when another page replaces the loaded one, which closes its wallet. */
  const events = new EventEmitter<{ leave: [] }>();
  let mainWindow: DesktopWindow | null = null;
  let loadedChain: Chain | null = null;

  /** Also called for a window that replaces another. */
  function init(window: DesktopWindow): void {
    mainWindow = window;
  }

  function getWindow(): DesktopWindow | null {
    return mainWindow?.isDestroyed() ? null : mainWindow;
  }

  /** For a page that belongs to no chain, the loaded chain is null. */
  function noteLoadedPage(page: string): void {
    const parts = page.split(/[\\/]+/).filter(Boolean);
    loadedChain = chainOfPage(parts.join("/"));
  }

  async function loadPage(page: string): Promise<void> {
    const window = getWindow();
    if (!window) throw new Error("Main window is not available");
    noteLoadedPage(page);
    events.emit("leave");
    await window.loadPage(path.join(folder, page));
  }

  return {
    events,
    init,
    getWindow,
    noteLoadedPage,
    loadPage,
    getLoadedChain: () => loadedChain,
    /** A build may lack the pages of some chains. */
    getAvailableChains: () =>
      CHAINS.filter((chain) => existsSync(path.join(folder, NETWORKS[chain].page))),
  };
}

export type Pages = ReturnType<typeof createPages>;

export const pages = createPages(RENDERER_DIR);
