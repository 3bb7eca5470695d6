/*
 * Checks the dialog that asks before a deposit is paid: it shows every detail of the payment, and
 * its promise becomes true only through the pay button. Questions it can't show properly, or while
 * another is open, are answered with false.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type * as ConfirmDeposit from "../../../../app/renderer/lib/swap/confirm-deposit.js";
import { findAccessibilityFaults, loadModule, openPage } from "../../../support/renderer.js";

declare global {
  var confirmDeposit: typeof ConfirmDeposit;
  var depositAnswer: Promise<boolean>;
}

const DETAILS = {
  amount: "0.5 BTC",
  address: "bc1qdeposit",
  fee: "0.00001 BTC",
  total: "0.50001 BTC",
  payout: { receives: "9.95 ETH", recipient: "0xpayout", network: "ETH", recipientMemo: "77" },
};

test("only the button confirms, and only the question on screen", async () => {
  // A known wallet with the recipient's address, so the dialog can show its name, "Holiday".
  const wallet = { chain: "ethereum", name: "Holiday", address: DETAILS.payout.recipient };
  const page = await openPage("bitcoin/index.html", {
    answers: { walletsKnownAddresses: [wallet] },
  });
  await loadModule(page, "lib/swap/confirm-deposit.tsx", "confirmDeposit");
  const open = () =>
    page.evaluate((details) => {
      // Kept in a global and not returned, since `evaluate` would wait for a returned promise and
      // the test could never press the button.
      globalThis.depositAnswer = confirmDeposit.confirmDepositPayment(details);
    }, DETAILS);
  const ask = (details: typeof DETAILS) =>
    page.evaluate((asked) => confirmDeposit.confirmDepositPayment(asked), details);
  const getAnswer = () => page.evaluate(() => depositAnswer);

  assert.equal(await ask({ ...DETAILS, fee: "" }), false);
  await open();
  // The second question is refused at once, and the first one stays on screen with its own amount.
  assert.equal(await ask({ ...DETAILS, amount: "9 BTC" }), false);
  await page.waitForSelector("#extPayConfirmDialog ::-p-text(Holiday)");
  const text = await page.$eval("#extPayConfirmDialog", (dialog) => dialog.textContent);
  const { payout, ...payment } = DETAILS;
  for (const detail of Object.values({ ...payment, ...payout })) {
    assert.ok(text.includes(detail), detail);
  }
  assert.deepEqual(await findAccessibilityFaults(page), []);
  await page.click('#extPayConfirmDialog button[value="pay"]');
  assert.equal(await getAnswer(), true);

  // Enter right after opening must not pay, so a stray key press can't confirm.
  for (const key of ["Escape", "Enter"] as const) {
    await open();
    await page.keyboard.press(key);
    assert.equal(await getAnswer(), false, key);
  }
});
