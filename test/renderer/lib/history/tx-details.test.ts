/*
 * Shows two transaction details in a page, one with an explorer's address and one with an empty
 * one, and checks that clicking the explorer buttons opens just the first.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { loadModule, openPage } from "../../../support/renderer.js";
import type * as pageModule from "./details-page.js";

declare const details: typeof pageModule;

test("opens the explorer in a new window, if the network has one", async () => {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "../../test/renderer/lib/history/details-page.tsx", "details");
  const opened = await page.evaluate(() => {
    const urls: unknown[] = [];
    // Records all arguments instead of opening a window, so an unexpected second one would fail
    // the comparison.
    window.open = (...given) => (urls.push(given), null);
    document.body.replaceChildren();
    details.showDetails(["https://explorer.example/tx/ab", ""]);
    for (const button of document.querySelectorAll("button")) {
      if (button.textContent === "Open in explorer") button.click();
    }
    return urls;
  });
  assert.deepEqual(opened, [["https://explorer.example/tx/ab"]]);
});
