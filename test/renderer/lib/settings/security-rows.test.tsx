/*
 * Clicks the switch for remembering addresses twice, first with a save that has no prepared answer
 * and then with one that succeeds. The messages collected in told show whether the page announced
 * an effect, and the switch itself shows which setting is in force.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { renderToString } from "preact-render-to-string";
import { SecurityRows } from "../../../../app/renderer/lib/settings/security-rows.js";
import type * as pageModule from "../../../../app/renderer/lib/settings/security-rows.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const securityRows: typeof pageModule;
declare global {
  var told: string[];
}

test("reports the effect of a choice only once it is saved", async () => {
  const config = { autoLockMinutes: 7, rememberWalletAddresses: true };
  // Prepares an answer for configGet but none for configSet.
  const page = await openPage("start/get-started.html", { answers: { configGet: config } });
  await loadModule(page, "lib/settings/security-rows.tsx", "securityRows");
  await page.evaluate(
    async (markup) => {
      document.body.innerHTML = markup;
      globalThis.told = [];
      securityRows.initSecurityRows({
        wallet: { getPassword: () => null, getWalletFile: () => "" },
        tell: (text) => told.push(text),
      });
      securityRows.showSecurityRows(await zano.configGet());
    },
    renderToString(<SecurityRows />),
  );
  // The timeout lets the promises of the save settle before the switch is read. Messages are cut
  // at their first full stop, so their first sentence is compared.
  const press = () =>
    page.evaluate(async () => {
      const toggle = document.querySelector<HTMLInputElement>("#rememberAddressesToggle")!;
      toggle.click();
      await new Promise((resolve) => setTimeout(resolve));
      return [toggle.checked, told.map((text) => text.split(".")[0])];
    });
  // The switch is back on and nothing was told, as the choice wasn't saved.
  assert.deepEqual(await press(), [true, []]);
  // From here on configSet resolves, so the same click turns the setting off and is announced.
  await page.evaluate(() => Object.assign(globalThis, { zano: { configSet: async () => ({}) } }));
  assert.deepEqual(await press(), [false, ["Wallet addresses are no longer captured or offered"]]);
  const autoLock = await page.$eval(".assetTriggerLabel", (label) => label.textContent);
  // The configured 7 minutes show as "Off".
  assert.equal(autoLock, "Off");
});
