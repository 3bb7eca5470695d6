/*
 * Checks how raw conversion records become a state and a pair of display texts. Both tests go
 * through `read`, which wraps one record in a server-like answer.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  type DepositState,
  extractSwaps,
  swapTexts,
} from "../../../../app/renderer/zano/direct-deposit/swaps.js";

/**
 * The null and the text are entries that the extraction has to survive without losing the record.
 */
const read = (record: object) => extractSwaps({ recent_swaps: [record, null, "text"] })[0]!;

test("a conversion is settled only once the qUSD was paid, and refunded only once the refund is complete", () => {
  // Looking for a word anywhere in the status would fail here: "unpaid" contains "paid", and
  // "incomplete" contains "complete", yet both are pending.
  const statuses: [status: string, state: DepositState][] = [
    ["SETTLED", "settled"],
    ["payout_delivered", "settled"],
    ["Refund_completed", "refunded"],
    ["failed_refunded", "refunded"],
    ["refund_pending", "refund"],
    ["refund_failed", "failed"],
    ["payout_rejected", "failed"],
    ["expired", "expired"],
    ["CANCELED", "cancelled"],
    ["unpaid", "pending"],
    ["incomplete", "pending"],
    ["settling", "pending"],
    ["settlement_pending", "pending"],
    ["processing_completed", "settled"],
    ["", "pending"],
  ];
  for (const [status, state] of statuses) {
    // The empty `status` must not hide the value in `state`.
    assert.equal(read({ status: "", state: status }).state, state, status);
  }
});

test("shows as much of both sides of a conversion as is known", () => {
  // Amounts may be numbers or strings; 1.23456 is rounded to 1.2346, and an unreadable amount
  // leaves just the currency.
  const cases: [record: object, from: string, to: string][] = [
    [{ from: "btc", amount_in: "0.001", to_amount: 300 }, "0.001 BTC", "$300.00 qUSD"],
    [{ asset: "USDT_ETH", amount: 1200, qusdAmount: "1199.5" }, "1,200 USDT", "$1,199.50 qUSD"],
    [{ from: "USDT_TRX", fromAmount: 1.23456 }, "1.2346 USDT", "qUSD"],
    [{ from: "ETH", amount: "soon" }, "ETH", "qUSD"],
  ];
  for (const [record, fromText, toText] of cases) {
    assert.deepEqual(swapTexts(read(record)), { fromText, toText });
  }
});
