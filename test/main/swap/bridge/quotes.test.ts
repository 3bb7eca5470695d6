import assert from "node:assert/strict";
import { test } from "node:test";
import type { SwapSide } from "../../../../app/contract/records/swap.js";
import type { ProviderError } from "../../../../app/main/swap/provider.js";
import type { HttpFailure } from "../../../../peers/http-failure.js";
import type { Refusal } from "../../../../peers/stablecoin-bridge/index.js";
import { openStandIn, wish } from "./support.js";

const standIn = await openStandIn();

/**
 * Turns a rejected quote into a plain value for comparison. Both handlers belong to one then, so
 * the failure raised for an unexpected quote isn't caught by the second and still fails the test.
 */
const failureOf = (quote: Promise<unknown>) =>
  quote.then(
    () => assert.fail("there is a quote"),
    (error: ProviderError) => ({
      message: error.message,
      status: error.status,
      payload: error.payload as Record<string, unknown> | null,
    }),
  );

test("prices each family of pairs in its own way", async () => {
  const ours = { provider: "dazodadorozur", rateType: "float", etaMinutes: null };
  const signed = { requiresExternalWallet: "ethereum" };
  // Fees can be traced through the rows. 100 USDT lose 0.2% on the way to qUSD, giving 99.8, and a
  // further 1% on the way to ZANO: 98.802, or 9.8802 ZANO at a price of 10. Paying out 0.01 coin
  // worth 600 costs 601.2 as cbBTC (× 1.002) and 606 as BTC (× 1.01). To receive 100 qUSD, 100 /
  // 0.998 is rounded up at the sixth decimal to 100.200401.
  const cases: [pair: string, amount: number, side: SwapSide, row: Record<string, unknown>][] = [
    ["usdt/eth qusd/zano", 100, "send", { amountTo: 99.8, rate: 0.998, feePct: 0.2, ...signed }],
    // Never asks for more digits than a stablecoin has.
    ["USDC/ETH QUSD/ZANO", 100, "receive", { amountFrom: 100.200401, amountTo: 100, ...signed }],
    [
      "USDT/ETH ZANO/ZANO",
      100,
      "send",
      { amountTo: 9.8802, max: 4859.719438, feePct: 1.2, payoutAsset: "ZANO", ...signed },
    ],
    ["USDT/ETH ZANO/ZANO", 9.8802, "receive", { amountFrom: 100, amountTo: 9.8802 }],
    ["QUSD/ZANO USDC/ETH", 100.2, "send", { amountTo: 100 }],
    ["QUSD/ZANO CBBTC/ETH", 0.01, "receive", { amountFrom: 601.2, amountTo: 0.01 }],
    [
      "QUSD/ZANO USDT/TRX",
      100.2,
      "send",
      { amountTo: 88.64, min: 23, bridgeFee: 11.36, bridgeFeeAsset: "USDT" },
    ],
    ["QUSD/ZANO USDT/TRX", 100, "receive", { amountFrom: 111.5828, amountTo: 100.0001, min: 23 }],
    ["XMR/XMR QUSD/ZANO", 1, "send", { amountTo: 160, min: 0.032216494846, max: 9.7, feePct: 0 }],
    ["XMR/XMR QUSD/ZANO", 80, "receive", { amountFrom: 0.5, amountTo: 80 }],
    ["QUSD/ZANO BTC/BTC", 606, "send", { amountTo: 0.01, min: 20, max: 5000 }],
    ["QUSD/ZANO BTC/BTC", 0.01, "receive", { amountFrom: 606, amountTo: 0.01 }],
  ];
  const bridge = standIn.connect();
  for (const [pair, amount, side, row] of cases) {
    assert.equal(await bridge.supportsPair(wish(pair, amount)), true, pair);
    const quote = await bridge.quote(wish(pair, amount, side));
    // The amount the user typed has to come back unchanged on its own side, so rows state it only
    // where they want to.
    const given = { [side === "send" ? "amountFrom" : "amountTo"]: amount };
    const expected = { ...ours, ...given, ...row };
    // Fields that a row doesn't mention are left out of the comparison, while one that it mentions
    // and the quote lacks still fails it.
    const told = Object.entries(quote).filter(([name]) => name in expected);
    const rounded = told.map(([name, value]) => [name, roundComputed(name, value)] as const);
    assert.deepEqual(Object.fromEntries(rounded), expected, pair);
  }
});

/** The amount to send and its bounds are already rounded. */
function roundComputed(name: string, value: unknown): unknown {
  // These three are compared digit for digit, so a missing or wrong rounding shows. Other numbers
  // are cut to four decimals to hide floating-point noise.
  const isExact = typeof value !== "number" || ["amountFrom", "min", "max"].includes(name);
  return isExact ? value : Number(value.toFixed(4));
}

test("refuses what the bridge doesn't support with words that hide the row", async () => {
  const cases: [pair: string, detail: string, changes?: object][] = [
    ["QUSD/ZANO USDC/ETH", "a zero amount", { amount: -1 }],
    ["QUSD/ZANO USDC/ETH", "a zero amount", { amount: NaN }],
    ["QUSD/ZANO USDC/ETH", "fixed-rate quoting", { rateType: "fixed" }],
    ["USDT/ETH QUSD/ZANO", "this pair on this app version", { bridgeSigning: "" }],
    ["USDT/ETH USDC/ETH", "USDT/ETH to USDC/ETH"],
    ["USDT/TRX QUSD/ZANO", "USDT/TRX to QUSD/ZANO"],
    ["QUSD/ZANO ZANO/ZANO", "QUSD/ZANO to ZANO/ZANO"],
    ["XMR/XMR ZANO/ZANO", "XMR/XMR to ZANO/ZANO"],
    ["ZEC/ZEC QUSD/ZANO", "ZEC/ZEC to QUSD/ZANO right now"],
  ];
  const bridge = standIn.connect();
  for (const [pair, detail, changes] of cases) {
    const { message, status } = await failureOf(bridge.quote({ ...wish(pair, 1), ...changes }));
    assert.deepEqual([message, status], [`DazodadOrozur: ${detail} is not supported`, 400]);
    // Rows with changes use a pair that is supported in itself, so only the others can be checked
    // by pair alone.
    if (!changes) assert.equal(await bridge.supportsPair(wish(pair, 1)), false, pair);
  }
  // Every refusal has to come before a price is asked for.
  assert.equal(standIn.countRequests("/fee-estimate"), 0);
});

test("fetches the list again when a token is no longer paid out", async () => {
  const bridge = standIn.connect();
  delete standIn.market.tokens.cbBTC;
  const { message } = await failureOf(bridge.quote(wish("QUSD/ZANO CBBTC/ETH", 100)));
  assert.equal(message, "DazodadOrozur: paying out cbBTC is not supported");
  await bridge.payoutAssets();
  // The second request shows that the refusal made the application drop its list. Had payoutAssets
  // reused it, the count would be 1.
  assert.equal(standIn.countRequests("/withdrawal-tokens"), 2);
});

test("never quotes a Tron payout that the fee might use up", async () => {
  const floor = (min: number) =>
    `A Tron payout has to clear the flat bridge fee. Send at least ${min} qUSD or pay out on Ethereum instead.`;
  const refusal = { status: 400, message: "Too little. " };
  const unavailable = "Tron bridge fee unavailable right now — try again shortly.";
  // The order of the rows matters, because they share one bridge. Until a fee has been seen, the
  // minimum is 30: without a price, 29 is below it, while 30 is merely unpriced. The fifth row
  // gets a fee of 11.36, whose double, 22.72, rounds up to 23, and the last row still uses that
  // although its own estimate is refused.
  const cases: [HttpFailure | Refusal | null, amount: number, message: string, payload: object][] =
    [
      [refusal, 40, floor(30), { code: "TRON_BELOW_MINIMUM", min: 30 }],
      ["resets", 29, floor(30), { code: "TRON_BELOW_MINIMUM", min: 30, unpriced: true }],
      ["resets", 30, unavailable, { code: "TRON_UNPRICED", min: 30, unpriced: true }],
      [{ body: "<html>" }, 40, unavailable, { code: "TRON_UNPRICED", min: 30, unpriced: true }],
      [null, 22.99, floor(23), { code: "TRON_BELOW_MINIMUM", min: 23 }],
      // The fee that was just seen gives the minimum.
      [refusal, 41, floor(23), { code: "TRON_BELOW_MINIMUM", min: 23 }],
    ];
  const bridge = standIn.connect();
  for (const [failure, amount, message, payload] of cases) {
    if (failure) standIn.failures["/fee-estimate"] = failure;
    else delete standIn.failures["/fee-estimate"];
    const failed = await failureOf(bridge.quote(wish("QUSD/ZANO USDT/TRX", amount)));
    assert.equal(failed.message, message);
    const { minReason, ...rest } = failed.payload ?? {};
    assert.deepEqual(rest, payload);
    // The reason is optional, but where it is given it must be the same sentence as the message.
    assert.equal(minReason ?? message, message);
  }
});

test("a high Tron fee doesn't refuse a wanted payout whose deposit is above its minimum", async () => {
  standIn.market.tronFee = 60;
  const quote = await standIn.connect().quote(wish("QUSD/ZANO USDT/TRX", 70, "receive"));
  // The deposit is (70 + 60) × 1.002 = 130.26 and the minimum twice the fee, 120. Comparing the
  // wanted 70 with that minimum would wrongly refuse the order.
  assert.deepEqual([quote.amountFrom, quote.min], [130.26, 120]);
});

test("reuses estimates for half a minute, unless an order needs them fresh", async () => {
  const { registry, ethereum } = standIn.connectParts();
  const target = (await registry.payoutTargets()).get("USDC/ETH")!;
  const ask = async (amount: number, fresh = false) => {
    await ethereum.ethPayoutEstimate(target, amount, { fresh });
    return standIn.countRequests("/fee-estimate");
  };
  // The second call reuses the first estimate, the fresh one asks again, and the last is answered
  // without a request.
  assert.deepEqual([await ask(1), await ask(1), await ask(1, true), await ask(1)], [1, 1, 2, 2]);
  // An estimate that is exactly 30 seconds old is already too old.
  standIn.clock.at += 30_000;
  assert.equal(await ask(1), 3);
  // 64 new amounts raise the count from 3 to 67. The latest is still kept afterwards, but amount 1
  // has been dropped to limit the store and must be fetched again.
  for (let amount = 2; amount <= 65; amount++) await ask(amount);
  assert.deepEqual([await ask(65), await ask(1)], [67, 68]);
});
