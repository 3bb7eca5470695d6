/*
 * Checks the amount that a balance of many coins can surely pay in one payment. hold() turns lists
 * of coins into the totals, count and largest coin that the state keeps, and the tests compare the
 * result of getSureAtomic with the coins themselves, which the state doesn't hold.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import { FEE_ATOMIC } from "../../../../app/renderer/zano/constants.js";
import { state } from "../../../../app/renderer/zano/state.js";
import { getSureAtomic } from "../../../../app/renderer/zano/wallet/many-coins.js";

const sum = (coins: bigint[]) => coins.reduce((total, coin) => total + coin, 0n);
const repeat = (count: number, coin: bigint) => Array<bigint>(count).fill(coin);

function hold(assetId: string, free: bigint[], locked: bigint[] = []): void {
  // The largest coin may be a locked one, as in the fifth case below; all[0] needs at least one
  // coin.
  const all = [...free, ...locked].sort((a, b) => Number(b - a));
  state.balancesById.set(assetId, {
    totalAtomic: sum(all),
    unlockedAtomic: sum(free),
    awaitingInAtomic: 0n,
    awaitingOutAtomic: 0n,
    coins: { count: BigInt(all.length), largestAtomic: all[0]! },
    assetInfo: null,
  });
}

beforeEach(() => state.balancesById.clear());

test("never promises more than the largest coins that fit into one payment", () => {
  const rising = Array.from({ length: 600 }, (_, index) => BigInt(index + 1) * 10_000n);
  const cases: [free: bigint[], locked?: bigint[]][] = [
    [repeat(600, 30_000n)],
    [rising],
    [[5_000_000n, ...repeat(599, 30_000n)]],
    [[5_000_000n, ...repeat(599, 30_000n)], repeat(20, 30_000n)],
    [repeat(600, 30_000n), [5_000_000n]],
    [repeat(79, 30_000n), repeat(500, 1n)],
  ];
  for (const [free, locked] of cases) {
    hold(QUSD_ASSET_ID, free, locked);
    // The best that 78 coins can do: with 600 coins of 30,000 it is 2,340,000, and the promise may
    // be lower but not higher.
    const largest = free.toSorted((a, b) => Number(b - a)).slice(0, 78);
    const sure = getSureAtomic(QUSD_ASSET_ID)!;
    assert.ok(sure > 0n && sure <= sum(largest), `${sure} of ${sum(largest)}`);
  }
});

test("promises nothing less than everything while all coins fit into one payment", () => {
  hold(QUSD_ASSET_ID, repeat(78, 30_000n));
  // ZANO still fits with 79 coins. With 80, the 79 largest less one fee leave 78 fees.
  hold(ZANO_ASSET_ID, repeat(79, FEE_ATOMIC));
  assert.deepEqual([QUSD_ASSET_ID, ZANO_ASSET_ID].map(getSureAtomic), [null, null]);
  hold(ZANO_ASSET_ID, repeat(80, FEE_ATOMIC));
  assert.equal(getSureAtomic(ZANO_ASSET_ID), 78n * FEE_ATOMIC);
});
