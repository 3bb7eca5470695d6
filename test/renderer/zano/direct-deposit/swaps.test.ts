import assert from "node:assert/strict";
import { test } from "node:test";
import { extractSwaps, swapTexts } from "../../../../app/renderer/zano/direct-deposit/swaps.js";

const read = (record: object) => extractSwaps({ recent_swaps: [record, null, "text"] })[0]!;

test("a conversion counts as settled only once the qUSD was paid", () => {
  const statuses: [status: string, isSettled: boolean][] = [
    ["SETTLED", true],
    ["payout_delivered", true],
    ["Refund_completed", false],
    ["unpaid", false],
    ["incomplete", false],
    ["settling", false],
    ["settlement_pending", false],
    ["processing_completed", true],
    ["", false],
  ];
  for (const [status, isSettled] of statuses) {
    assert.equal(read({ status: "", state: status }).isSettled, isSettled, status);
  }
});

test("both sides of a conversion are told as far as they are known", () => {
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
