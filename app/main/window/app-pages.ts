// The page API belongs to the window, not to the page in it: a foreign page that got into the
// window would get the same access to the wallets. The rules here keep such pages out.
import { readdirSync, readFileSync } from "node:fs";
import path from "node:path";
import { fileURLToPath } from "node:url";
import { type Chain, chainOfPage } from "../../contract/networks.js";
import type { Desktop, RequestHandler, RequestRegistry } from "../../shell/index.js";
import { PLUGINS_DIR } from "../plugins/folder.js";

/** The application's own pages. */
export const RENDERER_DIR = path.resolve(import.meta.dirname, "../../renderer");

/** The script through which the pages reach the main process. */
export const PAGE_API = path.resolve(import.meta.dirname, "../../contract/page-api.js");

export function isAppPage(url: unknown): boolean {
  return toPage(url) !== null;
}

/** The network whose page has this address, or null. The address of a request's sender can't be forged. */
export function chainOfUrl(url: unknown): Chain | null {
  return chainOfPage(toPage(url) ?? "");
}

/** Returns the page's path inside the pages' folder, or null for any other address. */
function toPage(url: unknown): string | null {
  if (typeof url !== "string" || !url.startsWith("file:")) return null;
  const file = toFile(url);
  if (!file) return null;
  const relative = path.relative(RENDERER_DIR, file);
  const parts = relative.split(path.sep);
  // On Windows a file on another drive has no relative path.
  return relative === "" || path.isAbsolute(relative) || parts[0] === ".." ? null : parts.join("/");
}

function isWebLink(url: string): boolean {
  return URL.canParse(url) && new URL(url).protocol === "https:";
}

/** The areas that only one network's page has a use for, and that say who gets paid there. */
const OWN_AREAS = new Map<string, Chain>([["contacts", "zano"]]);

/** Makes every handler registered from now on refuse callers that are not the application's pages. */
export function guardIpc(requests: RequestRegistry): void {
  const guarded = (channel: string, handler: RequestHandler): RequestHandler => {
    const owner = OWN_AREAS.get(channel.split(":")[0]!);
    return (sender, ...args) => {
      const { frameUrl } = sender;
      const isAllowed = owner ? chainOfUrl(frameUrl) === owner : isAppPage(frameUrl);
      if (isAllowed) return handler(sender, ...args);
      throw new Error(`${channel}: refused for ${frameUrl ?? "a frame that's gone"}`);
    };
  };
  const handle = requests.handle.bind(requests);
  const handleOnce = requests.handleOnce.bind(requests);
  requests.handle = (channel, handler) => handle(channel, guarded(channel, handler));
  requests.handleOnce = (channel, handler) => handleOnce(channel, guarded(channel, handler));
}

/** Keeps every window on the application's pages; links to the web open in the user's browser. */
export function install(desktop: Pick<Desktop, "setPageRules" | "openExternal">): void {
  desktop.setPageRules({
    mayNavigate: isAppPage,
    moduleFolder: PLUGINS_DIR,
    webHosts: readWebHosts(),
    newWindowRefused(url) {
      if (!isWebLink(url)) return;
      desktop.openExternal(url).catch((error: unknown) => {
        console.warn("[main] could not open a link in the browser:", error);
      });
    },
  });
}

/** The hosts that the pages' content policies allow. Each page is directly in its network's folder. */
function readWebHosts(): string[] {
  const folders = readdirSync(RENDERER_DIR, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => path.join(RENDERER_DIR, name));
  const pages = folders.flatMap((folder) =>
    readdirSync(folder)
      .filter((name) => name.endsWith(".html"))
      .map((name) => readFileSync(path.join(folder, name), "utf8")),
  );
  const policies = pages.map((page) => /-Policy" content="([^"]*)"/.exec(page)?.[1] ?? "");
  const sources = policies.flatMap(
    (policy) => policy.match(/\b(?:https?|wss?):\/\/[^\s;]+/g) ?? [],
  );
  return [...new Set(sources.map((source) => new URL(source).host))];
}

function toFile(url: string): string | undefined {
  try {
    return fileURLToPath(url);
  } catch {
    return undefined;
  }
}
