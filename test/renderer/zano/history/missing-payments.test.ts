/*
 * Checks that a payment made in this app stays in the history when the wallet program stops
 * listing it. Each call of show replaces the wallet's history, passes its first ten entries
 * through addMissingPayments and builds the rows from the answer, so successive calls act as
 * successive looks at the same wallet. What was seen in one call decides what the next one adds.
 * The node's height, the mocked clock and the wallet's address are changed in between to steer
 * when a payment counts as failed.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { ZANO_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import { addMissingPayments } from "../../../../app/renderer/zano/history/missing-payments.js";
import type { Transfer } from "../../../../app/renderer/zano/history/transfer.js";
import { buildHistoryTxModel } from "../../../../app/renderer/zano/history/tx-model.js";
import { recordSentRecipient } from "../../../../app/renderer/zano/history/tx-recipients.js";
import { noteProgramState } from "../../../../app/renderer/zano/backend/program-state.js";
import { setSessionPassword, state } from "../../../../app/renderer/zano/state.js";
import { startWithKeptItems } from "../../../support/kept-items.js";

const DAY_MS = 24 * 60 * 60_000;
const TOP_HEIGHT = 1000;

const transfer = (tx_hash: string, height: number, is_income = false): Transfer => ({
  tx_hash,
  height,
  timestamp: Math.floor(Date.now() / 1000),
  subtransfers: [{ asset_id: ZANO_ASSET_ID, amount: 10 ** 12, is_income }],
});

/** All of the wallet's transfers, the newest first. */
let history: Transfer[];
let nodeHeight: number;
/**
 * Counts the calls of walletRpc, which shows whether a look at the history caused another search.
 */
let searches: number;

beforeEach(async () => {
  await startWithKeptItems();
  history = [];
  // The node's height is one more than that of its top block, so this value means that the wallet
  // has read everything.
  nodeHeight = TOP_HEIGHT + 1;
  searches = 0;
  Object.assign(zano, {
    daemonGetinfo: async () => ({ ok: true, height: nodeHeight }),
    async walletRpc({ params }: { params: { offset: number; count: number } }) {
      const { offset, count } = params;
      searches += 1;
      const transfers = history.slice(offset, offset + count);
      return { ok: true, data: { result: { transfers, total_transfers: history.length } } };
    },
  });
  noteProgramState({ status: "running", walletHeight: TOP_HEIGHT });
  Object.assign(state, { walletHeight: TOP_HEIGHT, walletAddress: "ZxOwn" });
  setSessionPassword("right one");
  // A recorded recipient marks a payment as made here. "received" gets one as well, so that in its
  // case only the direction of the transfer can rule it out.
  for (const txId of ["rent", "received"]) {
    await recordSentRecipient(txId, { address: "ZxFriend" }, Date.now());
  }
});

/** What the newest page of the history says about each transfer. */
async function show(...transfers: Transfer[]): Promise<string[]> {
  history = transfers;
  const answer = await addMissingPayments({ transfers: transfers.slice(0, 10) });
  // A row becomes, for example, "rent Pending", or with a notice "rent Failed This payment never
  // went through". The notice is cut at its first comma.
  return answer.transfers!.map((one) => {
    const { txHash, statusLabel, notice = "" } = buildHistoryTxModel(one, answer);
    return [txHash, statusLabel, notice.split(",")[0]].join(" ").trim();
  });
}

test("a payment that the program no longer lists stays, and fails only after four days and a complete reading", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: Date.now() });
  const old = transfer("old", 5);
  // The payment must be seen once before it can be missed. At height 997 of 1000 it has four
  // confirmations and is still pending.
  await show(transfer("rent", TOP_HEIGHT - 3), old);
  assert.deepEqual(await show(old), ["rent Pending", "old Confirmed"]);
  const searchesBefore = searches;
  await show(old);
  // The second look at an unchanged history must not go through all the transfers again.
  assert.equal(searches, searchesBefore);

  t.mock.timers.tick(4 * DAY_MS + 1000);
  // Four days are over, but the wallet is now 100 blocks behind, and the payment might be in one
  // of those.
  nodeHeight += 100;
  assert.deepEqual(await show(old), ["rent Pending", "old Confirmed"]);
  nodeHeight -= 100;
  const failed = ["rent Failed This payment never went through", "old Confirmed"];
  assert.deepEqual(await show(old), failed);
  state.walletAddress = "ZxOther";
  // The kept payment belongs to one wallet address and must not show up in another wallet.
  assert.deepEqual(await show(old), ["old Confirmed"]);
  state.walletAddress = "ZxOwn";
  assert.deepEqual(await show(old), failed);
  // It has gone out after all.
  assert.deepEqual(await show(transfer("rent", 0), old), ["rent Pending", "old Confirmed"]);
  assert.deepEqual(await show(transfer("rent", 9), old), ["rent Confirmed", "old Confirmed"]);
  // Once confirmed, the payment is no longer kept, so it isn't added when the list lacks it.
  assert.deepEqual(await show(old), ["old Confirmed"]);
});

test("doesn't miss a payment that is confirmed, in an older block, or not made here", async () => {
  const later = Array.from({ length: 150 }, (_, index) => transfer(`later-${index}`, TOP_HEIGHT));
  // At height 991 of 1000 the first payment has exactly ten confirmations. In the second case the
  // payment has moved to position 151, where only a search finds it.
  const cases: [name: string, before: Transfer, after: Transfer[]][] = [
    ["confirmed", transfer("rent", TOP_HEIGHT - 9), []],
    ["older block", transfer("rent", 0), [...later, transfer("rent", TOP_HEIGHT - 1)]],
    ["made elsewhere", transfer("other", 0), []],
    ["received", transfer("received", 0, true), []],
  ];
  for (const [name, before, after] of cases) {
    await show(before);
    const shown = await show(...after);
    // An added row would make the list longer than the page that was passed in. The cases share
    // their storage, so a payment left over from an earlier one would show here as well.
    assert.equal(shown.length, Math.min(after.length, 10), name);
  }
});
