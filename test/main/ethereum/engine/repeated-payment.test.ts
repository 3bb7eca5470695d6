// A pending payment that another wallet with the same phrase repeats with a higher fee, or cancels.
import { endpointPair, ethereum, newPayee, openFunded, setIndexed, USDT } from "./support.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  acknowledgeNotice,
  getEthereumState,
  getHistory,
  prepareSend,
  refreshBalances,
  send,
} from "../../../../app/main/ethereum/engine/index.js";
import { requireSession } from "../../../../app/main/ethereum/session.js";

const MINUTE_MS = 60_000;

/** Sends a payment whose place another transaction takes, and lets the wallet find out. */
async function sendReplaced(
  how: "speed up" | "cancel",
  { isIndexed = false, tokenAddress = "", blocksLater = 1 } = {},
) {
  setIndexed(isIndexed);
  await openFunded({ usdt: 10n });
  const request = { toAddress: newPayee(), amountAtomic: "10", tokenAddress };
  const { planId } = await prepareSend(request);
  const { hash } = await send({ planId, feeAcknowledged: true });
  // Has to come before mining, while the first transaction is still pending and can lose its
  // place.
  const otherHash = await ethereum.replace(hash, how);
  // The other transaction lands in the first of these blocks, so a larger number buries it deeper
  // and the wallet has to search further back.
  await ethereum.mine(blocksLater);

  const session = requireSession();
  let waitedMs = 0;
  Object.assign(session, { now: () => Date.now() + waitedMs });
  if (how === "cancel") {
    // A transaction counts as replaced only if it stays missing.
    await getHistory();
    // The first look notes that the payment is missing; the next one, three minutes later, finds
    // it still missing.
    waitedMs += 3 * MINUTE_MS;
  }
  const { rows } = await getHistory();
  return { hash, otherHash, rows: rows.filter(({ direction }) => direction === "out") };
}

/**
 * Ways in which the wallet can come upon the other transaction: by reading blocks itself or
 * through the indexer, near the tip or 300 blocks back.
 */
const sources: Record<string, Parameters<typeof sendReplaced>[1]> = {
  "ether, found in its block": {},
  "tokens, found in a block further back": { tokenAddress: USDT.address, blocksLater: 100 },
  "ether, found by the indexer long after": { isIndexed: true, blocksLater: 300 },
  "tokens, found by the indexer long after": {
    isIndexed: true,
    tokenAddress: USDT.address,
    blocksLater: 300,
  },
};
for (const [name, source] of Object.entries(sources)) {
  test(`a payment repeated with a higher fee went through: ${name}`, async () => {
    const { hash, otherHash, rows } = await sendReplaced("speed up", source);
    // One row, not two: it carries the hash that was mined, and sentAs keeps the one that the
    // wallet sent.
    assert.deepEqual(
      rows.map((row) => [row.hash, row.sentAs, row.status, row.amountAtomic]),
      [[otherHash, hash, "confirmed", "10"]],
    );
    const { txNotices } = getEthereumState();
    assert.deepEqual(
      txNotices.map(({ kind, after, wasRepeated }) => [kind, after, wasRepeated]),
      [["confirmed", undefined, true]],
    );
    acknowledgeNotice(txNotices[0]!.id);
    // Another look at the history must neither lose the payment nor raise the acknowledged notice
    // again.
    assert.equal((await getHistory()).rows.filter((row) => row.direction === "out").length, 1);
    assert.deepEqual(getEthereumState().txNotices, []);
  });
}

test("a payment that another transaction replaced isn't taken for a repeated one", async () => {
  // The indexer mustn't make a difference: the row keeps its first hash in both cases.
  for (const isIndexed of [true, false]) {
    const { hash, rows } = await sendReplaced("cancel", { isIndexed });
    assert.equal(rows.find((row) => row.hash === hash)?.status, "replaced");
    const [notice] = getEthereumState().txNotices;
    assert.deepEqual([notice?.kind, notice?.by], ["replaced", "other"]);
  }
});

/** Sends a payment, and returns the session with a clock that the test moves. */
async function sendOne() {
  await openFunded();
  const session = requireSession();
  const clock = { waitedMs: 0 };
  // The clock is an object so that the caller's changes reach the session. The session's own
  // sleeps end at once, so no real time is spent on them.
  Object.assign(session, { now: () => Date.now() + clock.waitedMs, sleep: async () => {} });
  const request = { toAddress: newPayee(), amountAtomic: "10" };
  const { planId } = await prepareSend(request);
  const { hash } = await send({ planId, feeAcknowledged: true });
  return { session, clock, request, hash };
}

test("a payment that the user repeated isn't taken for one that another wallet repeated", async () => {
  for (const { behaviour } of endpointPair) {
    // The endpoints answer as if all were well but drop the transaction, so the payment never
    // reaches the network.
    behaviour.broadcast = { takes: false, then: "answer" };
  }
  const { session, clock, request, hash } = await sendOne();
  // Moves on a minute at a time, with a look at the history each time, until the wallet gives the
  // payment up.
  for (; session.payload.pendingTxs[0]!.status !== "stopped"; clock.waitedMs += MINUTE_MS) {
    await getHistory();
  }
  for (const { behaviour } of endpointPair) delete behaviour.broadcast;
  const fees = { maxFeePerGas: "5000000000", maxPriorityFeePerGas: "2000000000" };
  // Same payee and same amount as the first, just as a repetition by another wallet would look,
  // but this one is the wallet's own.
  const { planId } = await prepareSend({ ...request, ...fees });
  await send({ planId, feeAcknowledged: true });
  await ethereum.mine(20);
  await refreshBalances();
  // Looks over 24 minutes in all, so that a late change of the verdict would show as well.
  for (let times = 0; times < 4; times++) {
    await getHistory();
    clock.waitedMs += 6 * MINUTE_MS;
  }
  const first = session.payload.pendingTxs.find((record) => record.hash === hash);
  assert.equal(first?.status, "replaced");
  const { txNotices } = getEthereumState();
  assert.deepEqual(
    txNotices.map(({ kind }) => kind),
    ["replaced"],
  );
});

test("a record returns to the first hash if that one is mined after a reorganisation", async () => {
  setIndexed(false);
  const { session, clock, hash } = await sendOne();
  // Kept from the record now, because it is needed after the block with the other transaction has
  // been undone.
  const { rawTransaction } = session.payload.pendingTxs[0]!;
  const otherHash = await ethereum.replace(hash, "speed up");
  await ethereum.mine();
  assert.equal((await getHistory()).rows[0]?.hash, otherHash);

  // Takes back the block with the other transaction. The first one is then sent again and mined,
  // and as both have the same nonce, the other can't follow.
  await ethereum.rpc("anvil_rollback", 1);
  await ethereum.rpc("eth_sendRawTransaction", rawTransaction);
  await ethereum.mine(2);
  for (let times = 0; times < 3; times++) {
    clock.waitedMs += 2 * MINUTE_MS;
    await getHistory();
  }
  const { rows } = await getHistory();
  // The page moves the note back from the other hash.
  assert.deepEqual(
    rows.map((row) => [row.hash, row.sentAs, row.status]),
    [[hash, otherHash, "confirmed"]],
  );
});

test("a payment that stands in its block isn't called replaced, even if no endpoint finds its hash", async () => {
  setIndexed(false);
  const { session, clock, hash } = await sendOne();
  // Hides just this hash, on both endpoints and in both lookups. Blocks are still told truthfully,
  // so the payment can be seen there and nowhere else.
  const hide = (result: unknown, [asked]: unknown[]) => (asked === hash ? null : result);
  for (const { behaviour } of endpointPair) {
    behaviour.lies = { eth_getTransactionByHash: hide, eth_getTransactionReceipt: hide };
  }
  await ethereum.mine();
  await ethereum.fund(newPayee(), 1n);
  await ethereum.mine();
  // Nine minutes pass in all, far more than the three after which a cancelled payment counts as
  // replaced.
  for (let times = 0; times < 3; times++) {
    await getHistory();
    clock.waitedMs += 3 * MINUTE_MS;
  }
  assert.equal(session.payload.pendingTxs[0]?.status, undefined);
});

for (const isStrange of [false, true]) {
  const name = isStrange ? "take a stranger's payment for" : "make up";
  test(`a single endpoint can't ${name} a repeated payment`, async () => {
    setIndexed(false);
    // The wallet reads blocks from the faster one.
    endpointPair[1].behaviour.answerAfterMs = 30;
    const { session, clock, hash } = await sendOne();
    // A copy of the wallet's own payment under another hash. That hash belongs either to a real
    // payment by someone else or to no transaction at all.
    const invented = {
      ...(await ethereum.rpc<object>("eth_getTransactionByHash", hash)),
      hash: isStrange ? await ethereum.fund(newPayee(), 10n) : `0x${"ab".repeat(32)}`,
    };
    // The lie is consistent: the first endpoint shows the invented payment both by its hash and in
    // full blocks. The second one knows nothing of it.
    endpointPair[0].behaviour.lies = {
      eth_getTransactionByHash: (found, [asked]) => (asked === invented.hash ? invented : found),
      eth_getBlockByNumber: (block, [, isFull]) =>
        isFull ? { ...(block as object), transactions: [invented] } : block,
    };
    await ethereum.replace(hash, "cancel");
    await ethereum.mine();
    for (let times = 0; times < 3; times++) {
      await getHistory();
      clock.waitedMs += 3 * MINUTE_MS;
    }
    // The payment was really cancelled, so the record must keep its hash and not take over the
    // invented one.
    assert.deepEqual(
      session.payload.pendingTxs.map((record) => [record.hash, record.status]),
      [[hash, "replaced"]],
    );
  });
}

test("the history doesn't wait for a long search for the payment that took a place", async () => {
  setIndexed(false);
  const { hash } = await sendOne();
  await refreshBalances();
  await ethereum.replace(hash, "cancel");
  await ethereum.mine();
  for (const endpoint of endpointPair) {
    endpoint.behaviour.failing = { eth_blockNumber: "hangs" };
    // Counts from zero, so that what is checked below comes from the history's own search.
    endpoint.requests.eth_blockNumber = 0;
  }
  assert.equal((await getHistory()).rows[0]?.status, "pending");
  // The search would go on to the other endpoint once the first one has timed out.
  const asked = endpointPair.map(({ requests }) => requests.eth_blockNumber! > 0);
  // One endpoint has been asked and the other hasn't, so the history came back before the first
  // one timed out.
  assert.deepEqual(asked.toSorted(), [false, true]);
});
