/*
 * Runs findLostSwaps against a made-up wallet history and checks which transactions it ties to
 * swaps of unknown outcome, and how many pages it reads to do so. The fake walletRpc serves slices
 * of the history array, newest first, and notes the offsets asked for. It shares both variables
 * with the test, which replaces them between searches.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import {
  cleanHistoryEntry,
  type SwapHistoryEntry,
} from "../../../../app/renderer/lib/swap/history-entry.js";
import type { Transfer } from "../../../../app/renderer/zano/history/transfer.js";
import { setSessionPassword, state } from "../../../../app/renderer/zano/state.js";
import { findLostSwaps } from "../../../../app/renderer/zano/swap/find-lost-swaps.js";
import { startWithKeptItems } from "../../../support/kept-items.js";

const MINUTE = 60_000;
const now = Date.now();

/** A swap for this much ZANO, this many minutes ago. */
const lost = (zano: number, minutes: number): SwapHistoryEntry =>
  cleanHistoryEntry({
    id: `native:${zano}`,
    kind: "native",
    walletFile: "/w/a.zan",
    fromText: "10 qUSD",
    toText: `${zano} ZANO`,
    status: "unknown",
    ts: now - minutes * MINUTE,
  })!;

/**
 * Swap entries keep milliseconds while these transfers carry whole seconds, so the time is divided
 * and rounded down.
 */
const transfer = (tx_hash: string, minutes: number, subtransfers: Transfer["subtransfers"]) => ({
  tx_hash,
  height: 1,
  timestamp: Math.floor((now - minutes * MINUTE) / 1000),
  subtransfers,
});

/** The wallet pays the fee of 0.01 ZANO from what it receives. */
const swapped = (zano: number, minutes: number) =>
  transfer(`swap of ${zano}`, minutes, [
    { asset_id: QUSD_ASSET_ID, amount: 100_000, is_income: false },
    { asset_id: ZANO_ASSET_ID, amount: zano * 1e12 - 1e10, is_income: true },
  ]);

/**
 * One atomic unit of income and nothing paid out, so these can't pass for a swap; they push the
 * real swaps to later pages.
 */
const received = (count: number, minutes: number) =>
  Array.from({ length: count }, (_, index) =>
    transfer(`${minutes} ${index}`, minutes, [
      { asset_id: ZANO_ASSET_ID, amount: 1, is_income: true },
    ]),
  );

test("finds swaps behind all later transfers, and reads no further than it must", async () => {
  await startWithKeptItems();
  // The swap of 1 sits at index 150 and the swap of 2 at 150 + 1 + 250 = 401, so with pages of 100
  // they lie in the second and the fifth page.
  let history = [
    ...received(150, 60),
    swapped(1, 100),
    ...received(250, 200),
    swapped(2, 300),
    ...received(500, 400),
  ];
  let offsets: number[] = [];
  Object.assign(zano, {
    simplewalletState: async () => ({ status: "running" }),
    async walletRpc({
      params,
    }: {
      params: Record<"offset" | "count", number> & { exclude_unconfirmed: boolean };
    }) {
      const { offset, count, exclude_unconfirmed } = params;
      // The newest transfers are read twice, to find out which are in blocks.
      if (!exclude_unconfirmed) offsets.push(offset);
      const transfers = history.slice(offset, offset + count);
      return { ok: true, data: { result: { transfers, total_transfers: history.length } } };
    },
  });
  state.currentWalletFile = "/w/a.zan";
  setSessionPassword("right one");

  const find = async (...entries: SwapHistoryEntry[]) => {
    offsets = [];
    const found = await findLostSwaps(() => entries);
    return [found.map(({ txId }) => txId), offsets];
  };
  assert.deepEqual(await find(lost(1, 100)), [["swap of 1"], [0, 100]]);
  // A new first transfer moves the others to 151 and 402, which leaves them in the same pages. The
  // new swap itself is in the first page, so one read is enough.
  history = [swapped(3, 0), ...history];
  assert.deepEqual(await find(lost(3, 1)), [["swap of 3"], [0]]);
  const both = [lost(1, 100), lost(2, 300)];
  assert.deepEqual(await find(...both), [
    ["swap of 1", "swap of 2"],
    [0, 100, 200, 300, 400],
  ]);
  // Another holder of the wallet made the same swap hours later.
  assert.deepEqual((await find(lost(2, 500)))[0], []);
});
