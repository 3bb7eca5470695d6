/*
 * Sends the check that runs before a payment and compares its verdict with what the scripted
 * bridge was set to say. A verdict either lets the payment go on, with a fresh estimate if there
 * is one, or stops it with a message, marked as retryable when the same order may pass later.
 * Tests change the bridge's market, answers or failures between checks, so the order of their
 * steps matters.
 */
import { standIn } from "./page-road.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { describeRefusal } from "../../../../app/main/swap/refusals.js";
import type { PayVerdict } from "../../../../app/contract/records/swap.js";
import { request } from "../../../support/request.js";
import { wish } from "./support.js";

async function check(pair: string, amount: number): Promise<PayVerdict> {
  const order = { ...wish(pair, amount), provider: "dazodadorozur", amount: String(amount) };
  const answer = await request("swap2:payPreflight", order);
  assert.ok(answer.ok);
  const verdict = answer.data;
  if (!verdict.ok) return verdict;
  const { estimatedOutput } = verdict;
  // Rounding to four decimals hides floating-point noise. The field is left out when there's no
  // estimate, as deepEqual would otherwise see a difference.
  return estimatedOutput
    ? { ok: true, estimatedOutput: +estimatedOutput.toFixed(4) }
    : { ok: true };
}

const later = (message: string) => ({ ok: false, retryable: true, message });

const floor = (min: number) =>
  `A Tron payout has to clear the flat bridge fee. Send at least ${min} qUSD or pay out on Ethereum instead.`;

test("prices every payout again", async () => {
  // For example, 1002 qUSD is 1000 after dividing by 1.002, and the flat Tron fee of 11.36 leaves
  // 988.64.
  const cases = [
    ["QUSD/ZANO CBBTC/ETH", 601.2, 0.01],
    ["QUSD/ZANO DAI/ETH", 1002, 1000],
    ["QUSD/ZANO USDT/TRX", 1002, 988.64],
    ["QUSD/ZANO XMR/XMR", 1600, 9.9999],
    ["USDT/ETH ZANO/ZANO", 100, 9.8802],
    ["USDC/ETH QUSD/ZANO", 100, 99.8],
  ] as const;
  for (const [pair, amount, estimatedOutput] of cases) {
    assert.deepEqual(await check(pair, amount), { ok: true, estimatedOutput }, pair);
  }
});

test("a payout of tokens is stopped when the bridge refuses it, or gives no price", async () => {
  const bitcoin = () => check("QUSD/ZANO CBBTC/ETH", 600);
  standIn.failures["/fee-estimate"] = "resets";
  const unpriced = "Couldn't price the cbBTC payout right now. Try again in a moment.";
  assert.deepEqual(await bitcoin(), later(unpriced));
  standIn.failures["/fee-estimate"] = { status: 400, message: "The amount doesn't cover the gas." };
  // The bridge has answered, so this verdict isn't retryable, unlike the dropped connection above.
  assert.deepEqual(await bitcoin(), { ok: false, message: describeRefusal("amount") });
  delete standIn.failures["/fee-estimate"];
  delete standIn.market.tokens.cbBTC;
  const paused = "DazodadOrozur has paused cbBTC payouts. Try again later.";
  assert.deepEqual(await bitcoin(), later(paused));
});

test("a grown fee stops a Tron payout, but a moment without a reply doesn't", async () => {
  const tron = (amount: number) => check("QUSD/ZANO USDT/TRX", amount);
  assert.deepEqual(await tron(40), { ok: true, estimatedOutput: 28.5602 });
  standIn.market.tronFee = 21;
  // The floor is twice the fee: 2 × 21 = 42. So 40 is stopped, although it's more than the fee
  // itself.
  assert.deepEqual(await tron(40), { ok: false, message: floor(42) });

  const estimate = standIn.answers["/fee-estimate"]!;
  standIn.market.tronFee = 11.36;
  // Just the first request fails. The payout passes because the estimate is requested again, and
  // 25 clears the floor of 2 × 11.36 = 22.72, rounded up to 23.
  let failures = 1;
  standIn.answers["/fee-estimate"] = (given, asked) =>
    failures-- > 0 ? { status: 502 } : estimate(given, asked);
  assert.deepEqual(await tron(25), { ok: true, estimatedOutput: 13.5901 });

  standIn.failures["/fee-estimate"] = "resets";
  // When the fee stays unknown, a Tron payout may go on without an estimate, but it has to reach a
  // fixed floor of 30.
  assert.deepEqual(await tron(40), { ok: true });
  assert.deepEqual(await tron(25), { ok: false, message: floor(30) });

  standIn.requests.length = 0;
  standIn.failures["/fee-estimate"] = { status: 400, message: "Not today." };
  assert.deepEqual(await tron(40), { ok: false, message: floor(23) });
  // A refusal is an answer, so it isn't requested again, and it stops even an amount above the
  // floor.
  assert.equal(standIn.requests.length, 1);
});

test("a payout of coin is stopped when it's switched off, outside its limits or when these aren't known", async () => {
  const bitcoin = (amount: number) => check("QUSD/ZANO BTC/BTC", amount);
  assert.deepEqual(await bitcoin(600), { ok: true, estimatedOutput: 0.0099 });
  const message = "Bitcoin payouts take at most 5000 qUSD right now.";
  assert.deepEqual(await bitcoin(5001), { ok: false, message });

  const paused = later("DazodadOrozur has paused Bitcoin payouts. Try again later.");
  standIn.market.coins.BTC!.limits = {
    maxBtcWithdrawalQusd: 0,
    maxBtcWithdrawalLimitedBy: "DISABLED",
  };
  assert.deepEqual(await bitcoin(600), paused);
  standIn.failures["/fee-estimate"] = "resets";
  const unpriced = "Couldn't price the Bitcoin payout right now. Try again in a moment.";
  // Unlike a Tron payout, a payout of coin doesn't go on without an estimate, because its limits
  // come with it.
  assert.deepEqual(await bitcoin(600), later(unpriced));
  standIn.answers["/status"] = () => ({ coinDeposits: ["BTC"], coinPayouts: [] });
  // The estimate still fails here, yet the verdict is "paused": the switch in the status decides
  // first.
  assert.deepEqual(await bitcoin(600), paused);
});

test("deposits no more for ZANO than the bridge pays out", async () => {
  const zano = (amount: number) => check("USDT/ETH ZANO/ZANO", amount);
  assert.deepEqual(await zano(4859), { ok: true, estimatedOutput: 480.0789 });
  standIn.market.maxZanoPayoutQusd = 1000;
  // 97% of the 1000 qUSD limit is 970, and 970 / 0.998 = 971.9438877… USDT. It's cut, not rounded,
  // to six decimals, so the stated maximum stays within the limit.
  const message = "ZANO payouts take at most 971.943887 USDT right now.";
  assert.deepEqual(await zano(4859), { ok: false, message });
  standIn.failures["/fee-estimate"] = "resets";
  const unpriced = "Couldn't price the ZANO payout right now. Try again in a moment.";
  assert.deepEqual(await zano(10), later(unpriced));
});
