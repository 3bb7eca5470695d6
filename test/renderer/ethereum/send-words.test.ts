/*
 * Checks the words for the result of a send and the reading and writing of gwei amounts, all
 * through plain functions without a page. The fixed NOW goes in as an argument, so the remaining
 * minutes don't depend on the clock.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { formatGwei, parseGweiToWei } from "../../../app/renderer/ethereum/send/fees.js";
import { describeSendResult } from "../../../app/renderer/ethereum/send/result-text.js";
import { gweiText } from "../../../app/renderer/ethereum/send/unusual-fee.js";
import { minutesUntil } from "../../../app/renderer/lib/amounts/time-text.js";

const NOW = 1_800_000_000_000;
const SENT = { hash: "0xaa", maxCostWei: "1", nonce: 0 };

test("calls a payment sent only once an endpoint has it, and never calls one failed", () => {
  // The end of resending lies 29 minutes and 1 ms ahead, which rounds up to 30. A refusal made of
  // blanks counts as none.
  const cases = [
    [{}, "Transaction sent", /^Sent\. Tx: 0xaa$/, false],
    [
      { broadcastUnconfirmed: true, resendUntil: NOW + 29 * 60_000 + 1 },
      "Payment not confirmed yet",
      /keeps sending it for up to 30 minutes while it is open .+ Do not send it again\. Tx: 0xaa$/,
      true,
    ],
    [
      { broadcastUnconfirmed: true, refusal: "  " },
      "Payment not confirmed yet",
      /keeps sending it while it is open/,
      true,
    ],
    [
      { broadcastUnconfirmed: true, refusal: "nonce too low" },
      "The network has not accepted this payment",
      /^The network has not accepted this payment\. An Ethereum node refused it \(nonce too low\)\. .+ Do not send it again until History shows the result\. Tx: 0xaa$/,
      true,
    ],
  ] as const;
  for (const [standing, title, log, isUnconfirmed] of cases) {
    const words = describeSendResult({ ...SENT, ...standing }, { waitsFor: null }, NOW);
    assert.equal(words.title, title);
    assert.match(words.log, log);
    assert.equal(words.state, isUnconfirmed ? "unconfirmed" : "sent");
  }
  // Minutes are rounded up and don't fall below 1, even when the time has passed.
  const spans = [60_000, -1, 60_001].map((left) => minutesUntil(NOW + left, NOW));
  assert.deepEqual(spans, ["1 minute", "1 minute", "2 minutes"]);
});

test("formats and reads fees in gwei", () => {
  // Two significant digits are kept below 10, so 2.46 becomes 2.5 and 0.0041 stays.
  const shown = ["25400000000", "2460000000", "123000000", "4100000", "0"].map(formatGwei);
  assert.deepEqual(shown, ["25", "2.5", "0.12", "0.0041", "—"]);
  // This form cuts instead of rounding: 12.7 becomes 12, and 0.004 becomes 0.
  const exact = ["40002000000000", "2500000000", "2050000000", "12700000000", "4000000"];
  assert.deepEqual(exact.map(gweiText), ["40,002", "2.5", "2.05", "12", "0"]);
  // A comma works as a decimal sign, but 1,000 is ambiguous and refused. Nine decimals reach 1
  // wei; a tenth is refused.
  const typed = ["2.5", "2,5", "0.000000001", "1,000", "0", "abc", "2.", "1.0000000001"];
  assert.deepEqual(typed.map(parseGweiToWei), [
    2_500_000_000n,
    2_500_000_000n,
    1n,
    null,
    null,
    null,
    null,
    null,
  ]);
});
