// `test/flows/zano-settings.test.ts` loads a real page module.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { PluginEntry } from "../../../app/contract/records/application.js";
import { openSettingsPage } from "../../support/zano-settings-page.js";

function describePlugin(name: string, more: Partial<PluginEntry> = {}): PluginEntry {
  const nav = [{ id: "main", label: `<b>${name}</b>` }];
  const about = { name, version: "1.0.0", displayName: name, ipcNamespace: name };
  return { ...about, nav, renderer: null, rendererUrl: null, ...more };
}

const shownViews = () =>
  [...document.querySelectorAll(".view:not(.hidden), .navItem[aria-current=page]")].map(
    ({ id }) => id,
  );

test("a plug-in's view replaces the wallet's, and the other way round", async () => {
  const plugins = [
    describePlugin("ledger"),
    describePlugin("notary"),
    describePlugin("silent", { nav: [{ id: "", label: "No id" }] }),
  ];
  const page = await openSettingsPage({ plugins });
  const labels = await page.$$eval("[data-plugin-nav-slot] button", (buttons) =>
    buttons.map((button) => button.textContent.trim()),
  );
  assert.deepEqual(labels, ["<b>ledger</b>", "<b>notary</b>"]);

  await page.click("#pluginNav_ledger_main");
  assert.deepEqual(await page.evaluate(shownViews), ["pluginNav_ledger_main", "pluginView_ledger"]);
  await page.click("#pluginNav_notary_main");
  assert.deepEqual(await page.evaluate(shownViews), ["pluginNav_notary_main", "pluginView_notary"]);
  await page.click("#navSettings");
  assert.deepEqual(await page.evaluate(shownViews), ["navSettings", "settingsView"]);
});

test("a failing page module shows its error, and is loaded again the next time", async () => {
  const rendererUrl = "file:///nowhere/page.js";
  const page = await openSettingsPage({ plugins: [describePlugin("ledger", { rendererUrl })] });
  for (let attempt = 0; attempt < 2; attempt++) {
    await page.click("#pluginNav_ledger_main");
    const view = await page.waitForSelector("#pluginView_ledger > p");
    assert.match(await view!.evaluate(({ textContent }) => textContent), /^ledger: .*page\.js$/);
    await view!.evaluate((line) => line.remove());
  }
});

test("tells plug-ins each new state of the wallet program once", async () => {
  const page = await openSettingsPage();
  const heard = await page.evaluate(() => {
    const events: unknown[] = [];
    for (const name of ["plugin-host:wallet-state", "tessera:locked"]) {
      addEventListener(name, (event) => events.push([name, (event as CustomEvent).detail]));
    }
    for (const status of ["running", "running", "stopped"] as const) report({ status });
    return events;
  });
  assert.deepEqual(heard, [
    ["plugin-host:wallet-state", { status: "running" }],
    ["plugin-host:wallet-state", { status: "stopped" }],
    ["tessera:locked", { source: "wallet-state" }],
  ]);
});
