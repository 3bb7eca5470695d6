/*
 * Checks the sentence that mapSwapError gives the user for errors from two sources: the wallet,
 * built by fromWallet, and the swap server, built by fromServer with a status. A table pairs an
 * error and a stage with the expected words, and a loop runs through it. A second test covers an
 * outcome that must not be reported as a failure.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  NODE_AWAY_ERROR,
  PAYMENT_FREEZE_ERROR,
  WALLET_BUSY_ERROR,
} from "../../../../app/contract/error-marks.js";
import { SEND_OUTCOME_UNKNOWN_TEXT } from "../../../../app/renderer/lib/send/send-outcome.js";
import { mapSwapError, SwapWalletError } from "../../../../app/renderer/zano/swap/failures.js";

/**
 * Status 0 is used below for a request that got no HTTP answer, such as a timeout.
 */
const fromServer = (status: number, message: string) =>
  Object.assign(new Error(message), { status });
/** With the program's output attached, as the main process does it. */
const fromWallet = (message: string) =>
  new SwapWalletError(`${message}\n\nsimplewallet status: running\n\nstderr (tail):\nunlocked`);

test("words a failure by its source and its stage", () => {
  // Source and stage both decide. NOT_ENOUGH_MONEY means the user's own funds when the wallet says
  // it, but the server's wallet when it comes with status 403. An unknown trading pair is
  // unsupported at the offer and a refusal at acceptance. The pattern for authorization_required
  // is anchored at its end, so it also proves that the attached program output is cut off.
  const cases = [
    [fromWallet("WALLET_RPC_ERROR_CODE_NOT_ENOUGH_MONEY: x"), "sign", /^Insufficient funds/],
    [fromWallet("authorization_required: x"), "sign", /^Wallet error: authorization_required: x$/],
    [fromWallet(NODE_AWAY_ERROR), "sign", /^The Zano node can't be reached/],
    [fromWallet(WALLET_BUSY_ERROR), "sign", /^The wallet was busy/],
    [fromWallet(PAYMENT_FREEZE_ERROR), "sign", /^Nothing was sent\. Zano is about to be upgraded/],
    [fromWallet(""), "sign", /no message returned/],
    [fromWallet("Method not found"), "sign", /^This wallet build does not expose/],
    [fromServer(403, "WALLET_RPC_ERROR_CODE_NOT_ENOUGH_MONEY"), "accept", /in server wallet/],
    [fromServer(510, "x"), "sign", /^Swap liquidity/],
    [fromServer(404, "trading pair not found"), "offer", /isn't currently supported/],
    [fromServer(404, "trading pair not found"), "accept", /^The swap server refused/],
    [fromServer(400, "Amount exceeds the current maximum of 5"), "accept", /^That's more than/],
    [fromServer(500, "price DRIFT"), "accept", /^The market price moved/],
    [fromServer(400, "Expired"), "accept", /^Swap offer expired\. Please/],
    [fromServer(500, ""), "accept", /^Could not accept/],
    [
      fromServer(0, "Q Dollar API timed out after 30s"),
      "offer",
      /^Couldn't reach the swap service/,
    ],
    [fromServer(0, "Q Dollar API unreachable: fetch failed"), "accept", /^Couldn't reach/],
    [fromServer(502, "Q Dollar API error (HTTP 502)"), "offer", /has a problem \(HTTP 502\)/],
    [fromServer(403, "Q Dollar API error (HTTP 403)"), "accept", /in server wallet/],
  ] as const;
  for (const [error, stage, expected] of cases)
    assert.match(mapSwapError(error, { stage }), expected);
});

test("never words an unknown outcome as a failure", () => {
  // The error has status 0, like the unreachable service above, so the mark in its message has to
  // decide.
  const lost = fromServer(0, "[SEND_OUTCOME_UNKNOWN] Lost.");
  assert.equal(mapSwapError(lost, { stage: "accept" }), SEND_OUTCOME_UNKNOWN_TEXT);
});
