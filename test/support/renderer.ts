// Built pages in a headless browser, with a stand-in for the page API: for what a page does by
// itself. The flows through the real application are in `test/flows`.
import path from "node:path";
import { after } from "node:test";
import { pathToFileURL } from "node:url";
import { build } from "esbuild";
import { connect, type Page } from "puppeteer-core";
import { installPageHabits } from "../../app/shell/page-habits.js";
import { launchTestBrowser } from "../../scripts/test-browser.mjs";

export { findAccessibilityFaults } from "./accessibility.js";

const { TEST_BROWSER, TEST_BROWSER_ARGS } = process.env;
/** All tests of a run share browsers, except those with arguments of their own. */
const browser =
  TEST_BROWSER && !TEST_BROWSER_ARGS
    ? await connect({ browserWSEndpoint: TEST_BROWSER })
    : await launchTestBrowser(TEST_BROWSER_ARGS?.split(" "));
const context = await browser.createBrowserContext();
const page = await context.newPage();
after(async () => {
  await context.close();
  await (browser.process() ? browser.close() : browser.disconnect());
});
// The tests' compiler wraps named functions in this helper, even those that run in the page.
await page.evaluateOnNewDocument("globalThis.__name = (value) => value");
await page.evaluateOnNewDocument(`(${installPageHabits.toString()})(() => {})`);
// A page that shows a new wallet's words asks before the browser leaves it.
page.on("dialog", (dialog) => void dialog.accept());
const devTools = await page.createCDPSession();
let preparations: string[] = [];
const bundles = new Map<string, Promise<string>>();

export interface PageSetting {
  /** What each method of `zano` returns. All others throw, except that `keptRead` finds nothing saved. */
  answers?: Record<string, unknown>;
  storage?: Record<string, string>;
  scheme?: "dark" | "light";
  /** Off unless a test needs it, so that no test waits for an animation. */
  hasMotion?: boolean;
  width?: number;
  height?: number;
  /** Leaves out the page's own script, for tests that run some of its modules in the markup. */
  isStill?: boolean;
}

/** Runs in the page before its own script, and after the stand-in for the page API. */
export type Preparation<Value> = [run: (value: Value) => void, value: Value];

/** Opens a page below `app/renderer` with fresh storage, in place of the page opened before. */
export async function openPage<Value>(
  file: string,
  setting: PageSetting = {},
  prepare?: Preparation<Value>,
): Promise<Page> {
  for (const id of preparations) await page.removeScriptToEvaluateOnNewDocument(id);
  const scripts = [
    await page.evaluateOnNewDocument(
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
    ),
    ...(prepare ? [await page.evaluateOnNewDocument(...prepare)] : []),
  ];
  preparations = scripts.map(({ identifier }) => identifier);
  await devTools.send("Network.enable");
  await devTools.send("Network.setBlockedURLs", { urls: setting.isStill ? ["*/index.js"] : [] });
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
  const key = `${name} ${file}`;
  const bundle = bundles.get(key) ?? bundleModule(file, name);
  bundles.set(key, bundle);
  await page.evaluate(await bundle);
}

async function bundleModule(file: string, globalName: string): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [path.resolve("app/renderer", file)],
    bundle: true,
    write: false,
    format: "iife",
    globalName,
  });
  return outputFiles[0]!.text;
}

declare global {
  /** The requests that the page has sent, each a method and its arguments. */
  var requests: unknown[][];
}
