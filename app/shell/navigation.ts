// Decides which documents and modules a window's pages may load, and tells when a document that the main
// process asked for has loaded.
import { readFile } from "node:fs/promises";
import { fileURLToPath, pathToFileURL } from "node:url";
import type { Protocol } from "devtools-protocol";
import type { AppWindow } from "./browser.js";
import type { PageRules } from "./desktop.js";

interface NavigationOptions {
  getRules(): PageRules;
  /** Called before each document that loads, a frame's too. */
  willLoad(url: string, isFrame: boolean): void;
}

export function createNavigation(
  { id, page }: AppWindow,
  firstUrl: string,
  options: NavigationOptions,
) {
  /** The page that the main process asked for last; the rules don't apply to it. */
  let ownUrl = firstUrl;
  let shownDocument: string | undefined;
  let loadedDocument: string | undefined;
  const waiting = new Map<string, () => void>();

  function settle(isOver: (document: string) => boolean): void {
    for (const [document, resolve] of waiting) {
      if (!isOver(document)) continue;
      waiting.delete(document);
      resolve();
    }
  }

  const mayLoad = (url: string) => url === ownUrl || options.getRules().mayNavigate(url);

  /** Blob and data URLs load without a request that could be refused, so the page has to be left afterwards. */
  function leaveRefusedPage({ id: frameId, parentId, url }: Protocol.Page.Frame): void {
    if (!/^(blob|data):/.test(url) || mayLoad(url)) return;
    page.tell("Page.navigate", parentId ? { frameId, url: "about:blank" } : { url: ownUrl });
  }

  async function serveModule(requestId: string, url: string): Promise<void> {
    try {
      const body = await readFile(fileURLToPath(url), "base64");
      const responseHeaders = [
        { name: "Content-Type", value: "text/javascript" },
        { name: "Access-Control-Allow-Origin", value: "*" },
      ];
      page.tell("Fetch.fulfillRequest", { requestId, responseCode: 200, responseHeaders, body });
    } catch {
      page.tell("Fetch.failRequest", { requestId, errorReason: "Failed" });
    }
  }

  page.on("Fetch.requestPaused", ({ requestId, request, frameId, resourceType }) => {
    if (resourceType === "Script") return void serveModule(requestId, request.url);
    if (!mayLoad(request.url)) {
      return page.tell("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    }
    options.willLoad(request.url, frameId !== id);
    page.tell("Fetch.continueRequest", { requestId });
  });
  page.on("Page.windowOpen", ({ url }) => options.getRules().newWindowRefused(url));
  page.on("Page.frameNavigated", ({ frame }) => {
    leaveRefusedPage(frame);
    if (frame.id !== id) return;
    shownDocument = frame.loaderId;
    // An earlier page will never finish loading, so its callers needn't wait any longer.
    settle((document) => document !== shownDocument);
  });
  let endFirstLoad: () => void;
  const firstLoad = new Promise<void>((resolve) => (endFirstLoad = resolve));
  page.on("Page.loadEventFired", () => {
    endFirstLoad();
    loadedDocument = shownDocument;
    settle((document) => document === shownDocument);
    // Otherwise the keys and mouse buttons for "back" would lead to a page that the main process has left.
    page.tell("Page.resetNavigationHistory");
  });
  // The browser began to load the first page before any of these events could arrive.
  options.willLoad(firstUrl, false);
  page.tell("Page.enable");
  const { moduleFolder } = options.getRules();
  const modules = moduleFolder && `${pathToFileURL(moduleFolder).href}/*`;
  page.tell("Fetch.enable", {
    patterns: [
      { resourceType: "Document" },
      ...(modules ? [{ resourceType: "Script" as const, urlPattern: modules }] : []),
    ],
  });

  async function load(url: string): Promise<void> {
    ownUrl = url;
    const { loaderId, errorText } = await page.send("Page.navigate", { url });
    if (errorText) throw new Error(`${url} could not be loaded: ${errorText}`);
    if (!loaderId || loaderId === loadedDocument) return;
    await new Promise<void>((resolve) => waiting.set(loaderId, resolve));
  }

  return {
    /** Resolves when the first page has loaded, or another one in its place. */
    firstLoad,
    load,
    reload: () => load(ownUrl),
  };
}

export type Navigation = ReturnType<typeof createNavigation>;
