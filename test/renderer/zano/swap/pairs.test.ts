/*
 * Turns the swap server's two price lists into pairs priced in the asset that the user sends, and
 * checks how long those lists are cached. The global zano object serves the changeable answers and
 * counts requests in asked. The last test leaves an error in answers, so tests that need good
 * lists must come before it.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  getAllPairs,
  getKnownPairs,
  resolvePair,
} from "../../../../app/renderer/zano/swap/pairs.js";

/** The swap server's next answers; an error is thrown. */
const answers = {
  qusd: [
    {
      assetName: "ZANO",
      spotPriceSell: "8",
      spotPriceBuy: 7.5,
      maxSwapAmountQusdBuy: 5000,
      maxSwapAmountQusdSell: "1500",
    },
    { assetName: " ETHX ", spotPriceSell: 1, spotPriceBuy: 1 },
    { assetName: "BCHX", spotPriceSell: 0, spotPriceBuy: 3 },
    { assetName: " " },
    null,
  ] as unknown,
  other: [
    {
      assetName: "BTCX",
      assetNameCounter: "ETHX",
      spotPriceSell: 20,
      maxSwapAmountSell: 100,
      spotPriceBuy: 25,
      maxSwapAmountBuy: 4,
    },
  ] as unknown,
};
let asked = 0;
const answer = async (value: unknown) => {
  asked += 1;
  if (value instanceof Error) throw value;
  return value;
};
Object.assign(globalThis, {
  zano: {
    swapPossibleSwaps: () => answer(answers.qusd),
    swapPossibleOtherSwaps: () => answer(answers.other),
  },
});

test("converts prices and limits into the asset that the user sends", async () => {
  const pairs = await getAllPairs();
  // Selling ZANO at 7.5 with a limit of 1500 qUSD allows 1500 / 7.5 = 200 ZANO. Buying inverts the
  // price: 1 / 8 = 0.125 ZANO per qUSD. For ETHX to BTCX the price is 1 / 25 = 0.04, and the limit
  // of 4 BTCX becomes 4 × 25 = 100 ETHX. Rows without figures expect undefined for both.
  const cases = [
    ["qUSD", "ZANO", 0.125, 5000],
    ["ZANO", "qUSD", 7.5, 200],
    ["BTCX", "ETHX", 20, 5],
    ["ETHX", "BTCX", 0.04, 100],
    ["BCHX", "qUSD", 3, 0],
    ["qUSD", "BCHX"],
    ["qUSD", "ETHX"],
    ["ZANO", "BTCX"],
    ["ZANO", "ZANO"],
  ] as const;
  for (const [from, to, price, max] of cases) {
    const pair = resolvePair(from, to, pairs);
    assert.deepEqual([pair?.pricePerSendUnit, pair?.maxSendInSendUnits], [price, max], from + to);
  }
  // The index names qUSD as a partner of ETHX although qUSD to ETHX resolves to no price above.
  assert.deepEqual([...pairs.pairsIndex.get("ETHX")!], ["qUSD", "BTCX"]);
  assert.deepEqual([...pairs.pairsIndex.keys()], ["qUSD", "ZANO", "ETHX", "BCHX", "BTCX"]);
});

test("requests the lists once, and keeps the last good ones while the server is unreachable", async (t) => {
  let now = Date.now();
  t.mock.method(Date, "now", () => now);
  await getAllPairs();
  // Thirty seconds make the cached lists stale. Three calls then cost two requests, one per list.
  now += 30_000;
  asked = 0;
  await Promise.all([getAllPairs(), getAllPairs()]);
  await getAllPairs();
  assert.equal(asked, 2);

  now += 30_000;
  answers.qusd = new Error("offline");
  await assert.rejects(getAllPairs(), /offline/);
  // The failed refresh rejects, yet the earlier list survives with four of its five raw entries.
  assert.equal(getKnownPairs().qusdList.length, 4);
});
