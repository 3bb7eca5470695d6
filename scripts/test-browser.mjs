import { existsSync } from "node:fs";
import path from "node:path";
import { pathToFileURL } from "node:url";
import { launch } from "puppeteer-core";

const WINDOWLESS_BROWSER = "/usr/bin/chromium-headless-shell";
const FIND_BROWSER = path.resolve(import.meta.dirname, "../dist/app/shell/find-browser.js");

/** A browser without a window, which the tests of pages use one after the other. Each has its own storage there. */
export function createTestBrowser() {
  /** @type {import("puppeteer-core").Browser | undefined} */
  let browser;
  return {
    /** Returns the address of its debugging port. Starts the browser if there is none, or if a test has ended it. */
    async provide() {
      if (!browser?.connected) {
        const { findBrowser } = await import(pathToFileURL(FIND_BROWSER).href);
        const isRoot = process.getuid?.() === 0;
        const isWindowless = existsSync(WINDOWLESS_BROWSER);
        browser = await launch({
          executablePath: isWindowless ? WINDOWLESS_BROWSER : findBrowser(),
          headless: isWindowless ? "shell" : true,
          args: ["--disable-gpu", ...(isRoot ? ["--no-sandbox"] : [])],
        });
      }
      return browser.wsEndpoint();
    },
    async close() {
      await browser?.close();
    },
  };
}
