/*
 * Checks a swap server's offer against what the user asked for, then against what the form showed.
 * The shared offer sends 1.2345 qUSD and pays 99 ZANO; check() overrides single fields and runs
 * checkSwapOffer, whose terms then feed compareOfferWithShownQuote. Amounts must stay exact to the
 * atomic unit throughout.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { SwapOffer } from "../../../../app/contract/records/ionic-swap.js";
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import { checkSwapOffer } from "../../../../app/renderer/zano/swap/offer.js";
import {
  compareOfferWithShownQuote,
  shownSwapQuote,
} from "../../../../app/renderer/zano/swap/shown-quote.js";

const ZANO = 10 ** 12;
/**
 * Sides are named from the server's view, so toServer is what the user sends. The upper-case asset
 * ID must still match the requested one.
 */
const offer: SwapOffer = {
  id: 7,
  expiryTime: "1800000000000",
  toServerAsset: QUSD_ASSET_ID.toUpperCase(),
  toServerAmountBigInt: 12345,
  toUserAsset: ZANO_ASSET_ID,
  toUserAmountBigInt: 99 * ZANO,
};
const check = (change: Partial<SwapOffer> = {}, sendAmount = "1.2345") =>
  checkSwapOffer({
    offer: { ...offer, ...change },
    sendAssetId: QUSD_ASSET_ID,
    receiveAssetId: ZANO_ASSET_ID,
    sendAmount,
  });

test("turns an offer into terms with exact amounts", () => {
  // 2^53 + 1 has no exact number form, so it has to travel as a string.
  const terms = check({ toUserAmountBigInt: "9007199254740993" });
  assert.equal(terms.receive.amount, "9007.199254740993");
  assert.deepEqual([terms.offerId, terms.expiryTime], ["7", 1_800_000_000_000]);
  assert.throws(() => Object.assign(terms.send, { atomic: 1n }), TypeError);
  // At four decimals 1.23456 is 12345.6 units. Both neighbours pass, and the terms carry the
  // offer's amount, not the typed one.
  for (const amount of [12344, 12346]) {
    assert.equal(check({ toServerAmountBigInt: amount }, "1.23456").send.atomic, BigInt(amount));
  }
});

test("refuses an offer that doesn't match the request", () => {
  // A number of 2^53 is refused because rounding may already have changed it. A case without a
  // third entry uses check()'s default amount.
  const cases: [Partial<SwapOffer>, RegExp, string?][] = [
    [{ toServerAsset: ZANO_ASSET_ID, toUserAsset: QUSD_ASSET_ID }, /different assets/],
    [{ toUserAsset: "ZANO" }, /different assets/],
    [{ toServerAmountBigInt: 12347 }, /different amount/],
    [{ toServerAmountBigInt: 1 }, /different amount/, "abc"],
    [{ toUserAmountBigInt: 2 ** 53 }, /could not be read exactly/],
    [{ toUserAmountBigInt: 0.5 }, /could not be read exactly/],
    [{ toUserAmountBigInt: -1 }, /missing atomic-unit amounts/],
    [{ toUserAmountBigInt: "1.5" }, /missing atomic-unit amounts/],
    [{ toUserAmountBigInt: "0" }, /missing atomic-unit amounts/],
    [{ expiryTime: undefined }, /doesn't say how long it is valid/],
  ];
  for (const [change, expected, sendAmount] of cases) {
    assert.throws(() => check(change, sendAmount), expected);
  }
});

test("refuses an offer that pays over 1 % less than the form showed", () => {
  const shown = (receiveAmount: string, sendAmount = "1.2345") =>
    shownSwapQuote({
      sendAssetId: QUSD_ASSET_ID,
      receiveAssetId: ZANO_ASSET_ID,
      sendAmount,
      receiveAmount,
    });
  const compare = (figure = shown("100"), terms = check()) => {
    const result = compareOfferWithShownQuote(terms, figure);
    return result.ok ? "ok" : result.code;
  };
  assert.equal(compare(), "ok");
  assert.equal(compare(shown("50")), "ok");
  // 99 % of this figure is 99.00000000009999 ZANO, just above the 99 offered; at exactly 100 the
  // offer still passes.
  assert.equal(compare(shown("100.000000000101")), "worse");
  assert.equal(compare(shown("100", "1.2343")), "not-shown");
  assert.equal(compare(shown("0")), "not-shown");
  // A copy with equal fields isn't accepted: the terms must be the very object that checkSwapOffer
  // returned.
  assert.equal(compare(shown("100"), { ...check() }), "not-checked");
  const worse = compareOfferWithShownQuote(check(), shown("101.5"));
  assert.ok(!worse.ok);
  assert.match(
    worse.message,
    /showed 101\.5 ZANO; the swap server now offers 99 ZANO\. Nothing was/,
  );
});
