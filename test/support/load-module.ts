import path from "node:path";
import { build } from "esbuild";
import type { Page } from "puppeteer-core";

/** Puts a module of the pages into a page, as the global `name`. */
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
