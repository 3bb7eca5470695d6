import { existsSync } from "node:fs";
import path from "node:path";
import { pathToFileURL } from "node:url";
import { launch } from "puppeteer-core";

const WINDOWLESS_BROWSER = "/usr/bin/chromium-headless-shell";
/** Pages may only reach stand-ins on this computer. */
const OFFLINE = "--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1";
const FIND_BROWSER = path.resolve(import.meta.dirname, "../dist/app/shell/find-browser.js");

/**
 * Starts a browser without a window. One with arguments of its own is the complete browser, since the lighter one lacks
 * such things as cameras.
 * @param {string[]} [args]
 */
export async function launchTestBrowser(args = []) {
  const isWindowless = !args.length && existsSync(WINDOWLESS_BROWSER);
  const isRoot = process.getuid?.() === 0;
  return launch({
    executablePath: isWindowless ? WINDOWLESS_BROWSER : await findInstalledBrowser(),
    headless: isWindowless ? "shell" : true,
    args: ["--disable-gpu", OFFLINE, ...(isRoot ? ["--no-sandbox"] : []), ...args],
  });
}

/** @returns {Promise<string | undefined>} */
export async function findInstalledBrowser() {
  const { findBrowser } = await import(pathToFileURL(FIND_BROWSER).href);
  return findBrowser();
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
