import assert from "node:assert/strict";
import { test } from "node:test";
import { describeRefusal } from "../../../../app/main/swap/refusals.js";
import { fmtAmount, roundUpQusd } from "../../../../app/main/swap/bridge/amounts.js";
import { coinByKey, COINS, type CoinSide } from "../../../../app/main/swap/bridge/coins/coins.js";
import { asRecord } from "../../../../app/main/swap/read-values.js";
import { envelopePayload } from "../../../../app/main/swap/bridge/transport.js";
import type { ProviderError } from "../../../../app/main/swap/provider.js";
import { openStandIn } from "./support.js";

const standIn = await openStandIn();
const coinOf = (symbol: string) => coinByKey(`${symbol}/${symbol}`)!;

test("rounds qUSD up to their decimals, and writes amounts without an exponent", () => {
  assert.deepEqual([1.1, 501.50451, 0.3 + 0.6].map(roundUpQusd), [1.1, 501.5046, 0.9]);
  const written = [0.5, 100, 123456.789, 1e-7].map((amount) => fmtAmount(amount, 12));
  assert.deepEqual(written, ["0.5", "100", "123456.789", "0.0000001"]);
});

test("each coin's checks accept the bridge's deposit addresses for it, and no other coin's", async () => {
  const { ask } = standIn.connectParts();
  for (const coin of COINS) {
    const issue = async (path: string) => {
      const answer = await ask(`/${path}/deposit-address`, { body: { destinationAsset: "QUSD" } });
      return asRecord(envelopePayload(answer, path).payload);
    };
    const { address, paymentId } = await issue(coin.path);
    assert.equal(coin.depositIdOf(String(address)), paymentId ?? address);
    for (const { path } of COINS) {
      const { address } = await issue(path);
      assert.equal(coin.isDepositAddress(String(address)), path === coin.path, path);
      assert.equal(coin.isPayoutAddress(String(address)), path === coin.path, path);
    }
  }
});

test("coins are off unless the bridge says that they are on", async () => {
  const { coinSwitchedOn, requireCoinOpen } = standIn.connectParts().switches;
  const isOn = (symbol: string, side: CoinSide) => coinSwitchedOn(coinOf(symbol), side);
  const closed = (side: CoinSide, message: string) =>
    assert.rejects(requireCoinOpen(coinOf("XMR"), side), { status: 503, message });

  const unsure =
    "Couldn't confirm with DazodadOrozur that Monero payouts are open. Try again in a moment.";
  standIn.answers["/status"] = () => ({ coinDeposits: ["XMR"] });
  await closed("payout", unsure);
  standIn.failures["/status"] = "resets";
  await closed("payout", unsure);
  assert.equal(await isOn("XMR", "deposit"), false);

  delete standIn.failures["/status"];
  standIn.answers["/status"] = () => ({ coinDeposits: ["XMR", "btc", "DOGE"], coinPayouts: [] });
  assert.equal(await isOn("XMR", "deposit"), false);
  standIn.clock.at += 10_000;
  assert.equal(await isOn("XMR", "deposit"), true);
  assert.equal(await isOn("BTC", "deposit"), false);
  await requireCoinOpen(coinOf("XMR"), "deposit");
  await closed("payout", "DazodadOrozur has paused Monero payouts. Try again later.");
});

test("refuses an amount of coin that wouldn't be swapped in full, and names the bounds", async () => {
  interface Case {
    leg: [symbol: string, side: CoinSide, amount: number];
    /** Returned instead of the estimate, or in place of some of its fields. */
    refusal?: { status: number; message?: string };
    fields?: object;
    message: string;
    payload: object | null;
  }
  const short = { maxBtcWithdrawalLimitedBy: "HOT_WALLET", maxBtcWithdrawalBtc: 0.01 };
  const eaten = "The Bitcoin network fee would eat a payout this small. Send at least 24 qUSD.";
  const worthless =
    "A Monero payment worth less than 5 qUSD isn't converted. Send at least 0.032216494846 XMR.";
  const cases: Case[] = [
    {
      leg: ["XMR", "deposit", 9.8],
      message: "Monero deposits take at most 9.7 XMR per payment right now.",
      payload: { min: 0.032216494846, max: 9.7 },
    },
    {
      leg: ["XMR", "deposit", 0.03],
      message: worthless,
      payload: { min: 0.032216494846, max: 9.7, minReason: worthless },
    },
    {
      // The bridge doesn't state the maximum, but has cut its estimate down to it.
      leg: ["BTC", "deposit", 2],
      fields: { estimatedOutput: 60_000 },
      message: "Bitcoin deposits take at most 0.97 BTC per payment right now.",
      payload: { min: 0, max: 0.97 },
    },
    {
      leg: ["BTC", "payout", 600],
      fields: short,
      message: "Bitcoin payouts take at most 587.82 qUSD right now.",
      payload: { min: 20, max: 587.82 },
    },
    {
      leg: ["BTC", "payout", 19],
      message: "The minimum for a Bitcoin payout is 20 qUSD.",
      payload: { min: 20, max: 5000 },
    },
    {
      leg: ["BTC", "payout", 20],
      refusal: { status: 400, message: "Too small" },
      fields: { inputAmount: 20, btcNetworkFee: 0.0002, btcBestAsk: 60_000 },
      message: eaten,
      payload: { min: 24, max: 0, minReason: eaten },
    },
    {
      leg: ["BTC", "payout", 30],
      refusal: { status: 400, message: "Not today" },
      fields: { inputAmount: 30, btcNetworkFee: 0.0002, btcBestAsk: 60_000 },
      message: describeRefusal("unknown"),
      payload: { min: 0, max: 0 },
    },
    {
      leg: ["BTC", "payout", 900],
      refusal: { status: 503, message: "Short of coins" },
      fields: { inputAmount: 900, maxBtcWithdrawalQusd: "800", minBtcWithdrawalQusd: " " },
      message: "Bitcoin payouts take at most 800 qUSD right now.",
      payload: { min: 0, max: 800 },
    },
    {
      leg: ["BTC", "payout", 100],
      refusal: { status: 503, message: "Off" },
      message: "DazodadOrozur: paying out BTC right now is not supported",
      payload: null,
    },
    {
      leg: ["BTC", "payout", 100],
      fields: { maxBtcWithdrawalLimitedBy: "DISABLED" },
      message: "DazodadOrozur: paying out BTC right now is not supported",
      payload: null,
    },
    {
      leg: ["XMR", "deposit", 1],
      refusal: { status: 502 },
      message: "DazodadOrozur HTTP 502 on fee-estimate",
      payload: null,
    },
  ];
  const estimate = standIn.answers["/fee-estimate"]!;
  for (const { leg, refusal, fields, message, payload } of cases) {
    const [symbol, side, amount] = leg;
    standIn.answers["/fee-estimate"] = (given, asked) => {
      if (refusal) return { ...refusal, payload: fields };
      const reply = estimate(given, asked);
      return { ...reply, payload: { ...(reply.payload as object), ...fields } };
    };
    const { planCoin } = standIn.connectParts().coins;
    await assert.rejects(
      planCoin(coinOf(symbol), side, { amount, swapSide: "send" }),
      (error: ProviderError) => {
        assert.deepEqual([error.message, error.payload], [message, payload]);
        return true;
      },
    );
  }
});

test("quotes a wanted amount above the minimum, whatever the minimum is", async () => {
  const estimate = standIn.answers["/fee-estimate"]!;
  standIn.market.coins.BTC!.limits = { minBtcWithdrawalQusd: 200 };
  standIn.answers["/fee-estimate"] = (given, asked) => {
    const reply = estimate(given, asked);
    return Number(given.amount) < 200 ? { ...reply, status: 400, message: "Too little" } : reply;
  };
  const { planCoin } = standIn.connectParts().coins;
  const plan = (amount: number) =>
    planCoin(coinOf("BTC"), "payout", { amount, swapSide: "receive" });
  assert.equal((await plan(0.01)).amountIn, 606);
  await assert.rejects(plan(0.001), { message: "The minimum for a Bitcoin payout is 200 qUSD." });
});
