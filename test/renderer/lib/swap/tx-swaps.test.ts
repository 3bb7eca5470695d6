import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { setImmediate } from "node:timers/promises";
import type * as TxSwaps from "../../../../app/renderer/lib/swap/tx-swaps.js";
import { keptOnDisk, startWithKeptItems } from "../../../support/kept-items.js";

const KEY = "zuderud_eviduv_tx_swaps";
const HOUR_MS = 3_600_000;
const START = 500_000 * HOUR_MS;
const deposit = {
  orderId: "7",
  settlementHash: "",
  fromText: "0.001 BTC",
  toText: "$300.00 qUSD",
  toAmount: 300,
};
let pages = 0;

/** A fresh copy of the module, as in a newly loaded page. */
const openPage = () =>
  import(`../../../../app/renderer/lib/swap/tx-swaps.js?${++pages}`) as Promise<typeof TxSwaps>;

beforeEach(() => startWithKeptItems());

test("matches a payout once, by its amount and time", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: START });
  const { recordZavarSwap, resolveSwapRef } = await openPage();
  await recordZavarSwap(deposit);
  await recordZavarSwap({ ...deposit, orderId: "8" });
  t.mock.timers.tick(5 * HOUR_MS);
  await recordZavarSwap(deposit);

  const seconds = START / 1000;
  assert.equal(resolveSwapRef("sent"), null);
  assert.equal(resolveSwapRef("other", 301, seconds), null);
  assert.equal(resolveSwapRef("late", 300, seconds + 7 * 3600), null);
  // The history looks up all its rows at once.
  const payouts = ["a", "b", "c", "a"].map((hash) => resolveSwapRef(hash, 300.01, seconds)?.swapId);
  assert.deepEqual(payouts, ["7", "8", undefined, "7"]);

  await setImmediate();
  const next = await openPage();
  assert.equal(next.resolveSwapRef("b")?.fromText, "0.001 BTC");
  await next.recordZavarSwap(deposit);
  assert.equal(next.resolveSwapRef("c", 300, seconds), null);
});

test("the provider's word about a payout overrides a match", async () => {
  const { recordZavarSwap, resolveSwapRef } = await openPage();
  await recordZavarSwap(deposit);
  assert.equal(resolveSwapRef("guess", 300)?.swapId, "7");
  await recordZavarSwap({ ...deposit, settlementHash: "real" });
  assert.equal(resolveSwapRef("guess", 300), null);
  assert.equal(resolveSwapRef("real")?.toText, "$300.00 qUSD");
});

test("a deposit stays linked to its order, even if an earlier version saved the link", async () => {
  await startWithKeptItems({ [KEY]: '{"old":{"exolixId":"e1","direction":"out"}}' });
  const { recordProviderSwapRef, resolveSwapRef } = await openPage();
  recordProviderSwapRef("new", { provider: "ChangeNOW", swapId: "c1", direction: "out" });
  await setImmediate();
  const refs = ["old", "new"].map((hash) => resolveSwapRef(hash));
  assert.deepEqual(
    refs.map((ref) => [ref?.provider, ref?.swapId, ref?.direction]),
    [
      ["exolix", "e1", "out"],
      ["changenow", "c1", "out"],
    ],
  );
  assert.deepEqual(Object.keys(keptOnDisk.read(KEY)), ["old", "new"]);
});
