import assert from "node:assert/strict";
import { test } from "node:test";
import { type BitcoinPageSetting, openBitcoinPage, WALLET } from "../../support/bitcoin-page.js";

const config = { bitcoin: { lastWalletPath: WALLET } };
const intent = (text: string) => ({ "qw.welcomeIntent": text, "qw.returnChain": "bitcoin:zano" });

const starts: Record<string, [BitcoinPageSetting, view: string]> = {
  "the last wallet": [{ config }, "accountView savings"],
  "the welcome view when there is no wallet": [{}, "welcomeView"],
  "the welcome view when the last wallet is gone": [
    { config, answers: { walletFileExists: false } },
    "welcomeView",
  ],
  "the form that another network's page requested": [
    { config, storage: intent("bitcoin:restore") },
    "restoreWalletView",
  ],
  "the last wallet when the request was for another network": [
    { config, storage: intent("zano:create") },
    "accountView savings",
  ],
};
for (const [what, [setting, view]] of Object.entries(starts)) {
  test(`the page starts with ${what}, and hides what needs an open wallet`, async () => {
    const page = await openBitcoinPage(setting);
    await page.waitForSelector(".view:not(.hidden)");
    const seen = await page.evaluate(() => {
      const prompt = document.querySelector("#unlockOverlay:not(.hidden) #unlockWalletLabel");
      const view = document.querySelector(".view:not(.hidden)")!;
      return [view.id, prompt?.textContent].filter(Boolean).join(" ");
    });
    assert.equal(seen, view);
    const needy = "#sidebarAccountCard, #btnOpenSend, #btnOpenReceive, #navSwap, #navLock";
    assert.ok(await page.$$eval(needy, (all) => all.every((item) => (item as HTMLElement).hidden)));
  });
}

test("the form's Cancel returns to the page that asked for it", async () => {
  const page = await openBitcoinPage({ storage: intent("bitcoin:create") });
  await page.waitForSelector("#addWalletView:not(.hidden)");
  await page.click("#btnCancelAddWallet");
  await page.waitForFunction(() => engine.calls.some(([method]) => method === "openChain"));
  assert.deepEqual(
    await page.evaluate(() => engine.calls.find(([method]) => method === "openChain")?.[1]),
    "zano",
  );
});
