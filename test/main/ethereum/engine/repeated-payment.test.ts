// A pending payment that another wallet with the same phrase repeats with a higher fee, or cancels.
import { ethereum, newPayee, openFunded, USDT } from "./support.js";
import assert from "node:assert/strict";
import { afterEach, test } from "node:test";
import {
  acknowledgeNotice,
  getEthereumState,
  getHistory,
  prepareSend,
  send,
} from "../../../../app/main/ethereum/engine/index.js";
import { requireSession } from "../../../../app/main/ethereum/session.js";

const MINUTE_MS = 60_000;
const { answers } = ethereum.services.behaviour;
const setIndexed = (isIndexed: boolean) => {
  for (const route of ["/eth/txs", "/eth/token-txs"]) {
    if (isIndexed) delete answers[route];
    else answers[route] = 503;
  }
};
afterEach(() => setIndexed(true));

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
  const otherHash = await ethereum.replace(hash, how);
  await ethereum.mine(blocksLater);

  const session = requireSession();
  let waitedMs = 0;
  Object.assign(session, { now: () => Date.now() + waitedMs });
  if (how === "cancel") {
    // A transaction counts as replaced only if it stays missing.
    await getHistory();
    waitedMs += 3 * MINUTE_MS;
  }
  const { rows } = await getHistory();
  return { hash, otherHash, rows: rows.filter(({ direction }) => direction === "out") };
}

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
    assert.equal((await getHistory()).rows.filter((row) => row.direction === "out").length, 1);
    assert.deepEqual(getEthereumState().txNotices, []);
  });
}

test("a payment that another transaction replaced isn't taken for a repeated one", async () => {
  for (const isIndexed of [true, false]) {
    const { hash, rows } = await sendReplaced("cancel", { isIndexed });
    assert.equal(rows.find((row) => row.hash === hash)?.status, "replaced");
    const [notice] = getEthereumState().txNotices;
    assert.deepEqual([notice?.kind, notice?.by], ["replaced", "other"]);
  }
});
