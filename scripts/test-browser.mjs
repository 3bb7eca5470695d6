import { existsSync } from "node:fs";
import path from "node:path";
import { pathToFileURL } from "node:url";
import { launch } from "puppeteer-core";

const WINDOWLESS_BROWSER = "/usr/bin/chromium-headless-shell";
const FIND_BROWSER = path.resolve(import.meta.dirname, "../dist/app/shell/find-browser.js");

/**
 * Starts a browser without a window. One with arguments of its own is the complete browser, since the lighter one lacks
 * such things as cameras.
 * @param {string[]} [args]
 */
export async function launchTestBrowser(args = []) {
  const isWindowless = !args.length && existsSync(WINDOWLESS_BROWSER);
  const { findBrowser } = await import(pathToFileURL(FIND_BROWSER).href);
  const isRoot = process.getuid?.() === 0;
  return launch({
    executablePath: isWindowless ? WINDOWLESS_BROWSER : findBrowser(),
    headless: isWindowless ? "shell" : true,
    args: ["--disable-gpu", ...(isRoot ? ["--no-sandbox"] : []), ...args],
  });
}

/** A browser that the tests of pages use one after the other. Each has its own storage there. */
export function createTestBrowser() {
  /** @type {import("puppeteer-core").Browser | undefined} */
  let browser;
  return {
    /** Returns the address of its debugging port. Starts the browser if there is none, or if a test has ended it. */
    async provide() {
      if (!browser?.connected) browser = await launchTestBrowser();
      return browser.wsEndpoint();
    },
    async close() {
      await browser?.close();
    },
  };
}
