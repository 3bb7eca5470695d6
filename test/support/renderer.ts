// Built pages in a headless browser, with a stand-in for the page API: for what a page does by
// itself. The flows through the real application are in `test/flows`.
import path from "node:path";
import { after } from "node:test";
import { pathToFileURL } from "node:url";
import { build } from "esbuild";
import { launch, type Page } from "puppeteer-core";
import { findBrowser } from "../../app/shell/find-browser.js";

export { findAccessibilityFaults } from "./accessibility.js";

const browser = await launch({
  executablePath: findBrowser(),
  args: [
    "--disable-gpu",
    ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
    ...(process.env.TEST_BROWSER_ARGS?.split(" ") ?? []),
  ],
});
after(() => browser.close());
const page = (await browser.pages())[0]!;
// The tests' compiler wraps named functions in this helper, even those that run in the page.
await page.evaluateOnNewDocument("globalThis.__name = (value) => value");
// A page that shows a new wallet's words asks before the browser leaves it.
page.on("dialog", (dialog) => void dialog.accept());
let preparation: string | undefined;

export interface PageSetting {
  /** What each method of `zano` returns. All others throw, except that `keptRead` finds nothing saved. */
  answers?: Record<string, unknown>;
  storage?: Record<string, string>;
  scheme?: "dark" | "light";
  /** Off unless a test needs it, so that no test waits for an animation. */
  hasMotion?: boolean;
  width?: number;
  height?: number;
}

/** Opens a page below `app/renderer` with fresh storage, in place of the page opened before. */
export async function openPage(file: string, setting: PageSetting = {}): Promise<Page> {
  if (preparation) await page.removeScriptToEvaluateOnNewDocument(preparation);
  const script = await page.evaluateOnNewDocument(
    (answers: Record<string, unknown>, storage) => {
      globalThis.requests = [];
      globalThis.zano = new Proxy({} as typeof zano, {
        get:
          (_, method: string) =>
          async (...values: unknown[]) => {
            requests.push([method, ...values]);
            // A subscription, which never fires by itself.
            if (/^on[A-Z]/.test(method)) return;
            if (!(method in answers)) throw new Error(`${method} was refused`);
            return answers[method];
          },
      });
      localStorage.clear();
      for (const [key, value] of Object.entries(storage)) localStorage.setItem(key, value);
    },
    { keptRead: {}, ...setting.answers },
    setting.storage ?? {},
  );
  preparation = script.identifier;
  await page.setViewport({ width: setting.width ?? 1280, height: setting.height ?? 800 });
  await page.emulateMediaFeatures([
    { name: "prefers-color-scheme", value: setting.scheme ?? "dark" },
    { name: "prefers-reduced-motion", value: setting.hasMotion ? "no-preference" : "reduce" },
  ]);
  await page.goto(pathToFileURL(path.resolve("dist/app/renderer")).href + `/${file}`);
  return page;
}

/** Loads a module of the pages into a page, as the global `name`. */
export async function loadModule(page: Page, file: string, name: string): Promise<void> {
  const bundle = await build({
    entryPoints: [path.resolve("app/renderer", file)],
    bundle: true,
    write: false,
    format: "iife",
    globalName: name,
  });
  await page.evaluate(bundle.outputFiles[0]!.text);
}

declare global {
  /** The requests that the page has sent, each a method and its arguments. */
  var requests: unknown[][];
}
