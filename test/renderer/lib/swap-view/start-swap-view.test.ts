/*
 * Runs the Bitcoin page with a stored order and checks what the swap view does with it: tracking
 * it in the background, restoring the form after a failure, and switching between order and form.
 * Each test serialises an entry into the kept storage before the page opens, because the page
 * reads it from there, and then works through the page's own controls.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { openBitcoinPage } from "../../../support/bitcoin-page.js";
import { PAYOUT, sampleOrder } from "../swap/sample-order.js";

test("tracks an open order while another view shows, and draws it when its own opens", async () => {
  const order = sampleOrder({ startedAt: Date.now() });
  const { status } = order;
  const entry = { id: "cross:a1", kind: "cross", orderId: "a1", status, envelope: order };
  // `onCard` names the entry the card should show. Without it, as in the last test, the page opens
  // with the form and the order is reached through the history.
  const kept = JSON.stringify({ entries: [entry], onCard: entry.id });
  const page = await openBitcoinPage({
    answers: {
      keptRead: { zuderud_eviduv_bitcoin_swaps: kept },
      swapPayRecords: [],
      swap2Status: { ok: true, data: { id: "a1", status: "exchanging" } },
    },
  });
  // The swap view hasn't been opened yet, so a write containing the new status proves that the
  // order was polled and saved in the background.
  await page.waitForFunction(() =>
    engine.calls.some(
      ([method, , text]) => method === "keptWrite" && String(text).includes("exchanging"),
    ),
  );
  const readCard = () => page.$eval("#externalSwapCard", (card) => card.textContent);
  // The card must still be empty here: tracking updates the stored entry without drawing anything.
  assert.equal(await readCard(), "");
  await page.$eval("#navSwap", (item) => (item as HTMLElement).click());
  assert.match(await readCard(), /Exchanging/);
});

test("leaving an order that failed fills in its swap again", async () => {
  // The payout address is set so that there is a recipient to carry back into the form, where it
  // is checked below.
  const order = sampleOrder({ status: "failed", withdrawalAddress: PAYOUT });
  const entry = { id: "cross:a1", kind: "cross", orderId: "a1", status: "failed", envelope: order };
  const kept = JSON.stringify({ entries: [entry], onCard: entry.id });
  const page = await openBitcoinPage({
    answers: { keptRead: { zuderud_eviduv_bitcoin_swaps: kept }, swapPayRecords: [] },
  });
  await page.$eval("#navSwap", (item) => (item as HTMLElement).click());
  await page.locator("#btnExtSwapStartOver").click();
  const readField = (id: string) => page.$eval(id, (field) => (field as HTMLInputElement).value);
  await page.waitForSelector("#extFromAmount");
  assert.equal(await readField("#extFromAmount"), "0.5");
  assert.equal(await readField("#extDestAddressInput"), PAYOUT);
});

test("an order opened without leaving the amount field replaces the form, which can be reached again", async () => {
  const order = sampleOrder({ startedAt: Date.now() });
  const entry = { id: "cross:a1", kind: "cross", orderId: "a1", status: "waiting" };
  // No `onCard` here, so the form comes up first and the history button has to replace it.
  const kept = JSON.stringify({ entries: [{ ...entry, envelope: order }] });
  const page = await openBitcoinPage({
    answers: {
      keptRead: { zuderud_eviduv_bitcoin_swaps: kept },
      swapPayRecords: [],
      swap2Status: { ok: true, data: { id: "a1", status: "waiting" } },
    },
  });
  const click = (id: string) => page.$eval(id, (control) => (control as HTMLElement).click());
  const countCards = () => page.$$eval("#externalSwapCard > fieldset", ({ length }) => length);
  await click("#navSwap");
  await page.locator("#extFromAmount").fill("0.1");
  // Leaves the focus in the field, so the order opens without the field having been blurred first.
  await page.focus("#extFromAmount");
  // A screen reader presses a button without moving the focus to it.
  await click("#swapHistoryList button");
  await page.waitForSelector("#btnExtSwapStartOver");
  // Exactly one fieldset and no amount field: the order took the form's place instead of being
  // drawn beside it.
  assert.deepEqual([await countCards(), await page.$("#extFromAmount")], [1, null]);
  await click("#btnExtSwapStartOver");
  await page.waitForSelector("#extFromAmount");
  assert.equal(await countCards(), 1);
});
