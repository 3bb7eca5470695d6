import assert from "node:assert/strict";
import { test } from "node:test";
import { PAYMENT_FREEZE_ERROR, WALLET_BUSY_ERROR } from "../../../../app/contract/error-marks.js";
import { SEND_OUTCOME_UNKNOWN_TEXT } from "../../../../app/renderer/lib/send/send-outcome.js";
import { describeSendFailure } from "../../../../app/renderer/zano/send/refusals.js";
import { refusals } from "../../../../peers/simplewallet/texts.js";

const tail = (text: string) => `\n\nsimplewallet status: running\n\nstderr (tail):\n${text}`;

test("explains the wallet's refusal, and ignores older errors in its output", () => {
  const cases = [
    ["daemon omitted the real bare output 5", /before March 2024.*too old/],
    ["Daemon returned an unexpected\nbare candidate", /invalid data/],
    ["no_connection_to_daemon", /lost its connection/],
    ["WALLET_RPC_ERROR_CODE_NOT_ENOUGH_MONEY", /^Not enough unlocked funds/],
    ["WALLET_RPC_ERROR_CODE_GENERIC_TRANSFER_ERROR: TX_IS_TOO_BIG", /too many small coins/],
    ["WALLET_RPC_ERROR_CODE_WRONG_ADDRESS", /valid Zano address/],
    ["not enough outs", /decoy outputs/],
    [refusals.freeze, /^Nothing was sent\. Zano is about to be upgraded/],
    [PAYMENT_FREEZE_ERROR, /^Nothing was sent\. Zano is about to be upgraded/],
    [refusals.transfer("tx_rejected", "7576", "rejected by daemon"), /another copy of this wallet/],
    [WALLET_BUSY_ERROR, /busy for too long/],
    [
      "authorization_required: this operation needs a fresh password confirmation",
      /confirmation expired/,
    ],
    [`Daemon is busy${tail("not enough money, no connection to daemon")}`, /node is busy/],
    [`transfer failed${tail("not enough money")}`, /^Not enough unlocked funds/],
    [
      `transfer failed${tail("daemon is busy")}`,
      /^The wallet program couldn't finish.*Check History/,
    ],
  ] as const;
  for (const [text, expected] of cases) {
    assert.match(describeSendFailure(new Error(text)), expected);
  }
});

test("a lost reply is not a refusal, whatever its text says", () => {
  const lost = new Error(`[SEND_OUTCOME_UNKNOWN] time-out${tail("not enough money")}`);
  assert.equal(describeSendFailure(lost), SEND_OUTCOME_UNKNOWN_TEXT);
});
