import { dataFolder } from "../support/data-folder.js";
import assert from "node:assert/strict";
import { writeFileSync } from "node:fs";
import path from "node:path";
import { after, before, beforeEach, test } from "node:test";
import { pathToFileURL } from "node:url";
import { build } from "esbuild";
import puppeteer, { type Browser, type Page } from "puppeteer-core";
import type { WindowConfiguration } from "../../app/contract/records/configuration.js";

declare global {
  var testHost: {
    /** Every request: its channel, then its arguments. */
    sent: unknown[][];
    push(channel: string, payload: unknown): void;
  };
}

/** Stands in for the desktop shell in the page, and answers each request with its argument. */
const host = `
  const listeners = new Set();
  const sent = [];
  const push = (channel, payload) =>
    listeners.forEach((entry) => entry.channel === channel && entry.listener(payload));
  globalThis.testHost = { sent, push };
  pageApi.connect({
    async request(channel, ...args) {
      sent.push([channel, ...args]);
      if (channel === "daemon:resolveAlias") throw new Error(args[0]);
      return args[0];
    },
    subscribe(channel, listener) {
      const entry = { channel, listener };
      listeners.add(entry);
      return () => listeners.delete(entry);
    },
  });`;

const pageFile = path.join(dataFolder, "page.html");
const pageUrl = pathToFileURL(pageFile).href;
let browser: Browser;
let page: Page;

before(async () => {
  const bridge = await build({
    entryPoints: ["app/contract/page-api.ts"],
    bundle: true,
    format: "iife",
    globalName: "pageApi",
    write: false,
  });
  writeFileSync(pageFile, "");
  browser = await puppeteer.launch({
    executablePath: "/usr/bin/chromium",
    args: process.getuid?.() === 0 ? ["--no-sandbox"] : [],
  });
  page = await browser.newPage();
  await page.evaluateOnNewDocument(`{ ${bridge.outputFiles[0]!.text}; ${host} }`);
});
after(() => browser?.close());
beforeEach(() => page.goto(pageUrl));

test("each method sends its arguments in the shape of its channel", async () => {
  const config: WindowConfiguration = await page.evaluate(() => zano.configSet({ theme: "dark" }));
  assert.deepEqual(config, { theme: "dark" });

  const calls = await page.evaluate(async () => {
    testHost.sent.length = 0;
    // As a click listener would be called: with an event, which must not be sent.
    await (zano.showNetworkSelector as (event: unknown) => unknown)(new Event("click"));
    await zano.openFileDialog();
    await zano.openChain("monero", "/w/m");
    await monero.revealWalletsFolder();
    await eth.renameAccount(1, "Savings");
    await plugins.invoke("notes:save", 1, 2);
    await tessera.invoke("status", 5);
    zano.reportError({ message: "m" });
    return testHost.sent;
  });
  assert.deepEqual(calls, [
    ["app:showNetworkSelector"],
    ["dialog:openFile"],
    ["app:openChain", { selectedChain: "monero", walletFile: "/w/m" }],
    ["dialog:revealWalletsDir", { chain: "monero" }],
    ["eth:renameAccount", { index: 1, label: "Savings" }],
    ["plugin:invoke", "notes:save", 1, 2],
    ["plugin:invoke", "tessera:status", 5],
    ["crash:report", { message: "m" }],
  ]);
});

test("an error contains only the handler's own message", async () => {
  const cases = [
    ["Error invoking remote method 'daemon:resolveAlias': Wrong password", "Wrong password"],
    [
      "It says: Error invoking remote method 'a': b",
      "It says: Error invoking remote method 'a': b",
    ],
  ];
  for (const [message, shown] of cases) {
    const failure = page.evaluate((text) => zano.resolveAlias(text!), message);
    await assert.rejects(failure, { message: shown });
  }
});

test("every subscriber gets every push until it unsubscribes, even if another one throws", async () => {
  const { seen, reports } = await page.evaluate(() => {
    const seen: unknown[] = [];
    testHost.sent.length = 0;
    bitcoin.onState(() => {
      throw new Error("broken view");
    });
    const end = bitcoin.onState((state) => seen.push(["first", state]));
    bitcoin.onState((state) => seen.push(["second", state]));
    testHost.push("btc:state", 1);
    end();
    end();
    testHost.push("btc:state", 2);
    return { seen, reports: testHost.sent as [string, Record<string, unknown>][] };
  });
  assert.deepEqual(seen, [
    ["first", 1],
    ["second", 1],
    ["second", 2],
  ]);
  assert.equal(reports.length, 2);
  const [channel, { stack, ...report }] = reports[0]!;
  assert.equal(channel, "crash:report");
  assert.match(String(stack), /broken view/);
  assert.deepEqual(report, {
    kind: "callback-threw",
    message: "broken view",
    label: "onBitcoinState",
  });
});
