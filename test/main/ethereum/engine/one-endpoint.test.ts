// One endpoint that lies, and blocks that are replaced, on a real node.
import {
  endpointPair,
  ethereum,
  ETHER,
  newFile,
  newPayee,
  openFunded,
  openWallet,
  PASSWORD,
  until,
} from "./support.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { followUpAll } from "../../../../app/main/ethereum/pending/follow-up.js";
import {
  close,
  getHistory,
  prepareSend,
  resolveEns,
  send,
} from "../../../../app/main/ethereum/engine/index.js";
import { getEthereumState, requireSession } from "../../../../app/main/ethereum/session.js";

const [liar, honest] = endpointPair;
const AMOUNT = ETHER / 100n;

/**
 * Acknowledges fee warnings only if the plan has any, so that unusual fees on the test node don't
 * stop a payment.
 */
async function pay(toAddress: string) {
  const { planId, feeReasons } = await prepareSend({ toAddress, amountAtomic: String(AMOUNT) });
  return send({ planId, feeAcknowledged: feeReasons.length > 0 });
}

/**
 * Reads the status through getHistory, which checks the payments on the way, so asking can itself
 * change what the wallet knows.
 */
async function statusOf(hash: string) {
  const { rows } = await getHistory();
  return rows.find((row) => row.hash === hash)?.status;
}

/** Checks all pending payments, now and as if this much time had passed. */
async function pass(aheadMs: number): Promise<void> {
  const session = requireSession();
  await followUpAll(session);
  // Moves only the session's clock. The second round can then confirm what the first one saw,
  // without the test having to wait.
  Object.assign(session, { now: () => Date.now() + aheadMs });
  await followUpAll(session);
}

test("a payment that arrived isn't called failed because one endpoint says so", async () => {
  await openFunded();
  await until(({ status }) => status === "running");
  // Turns success into failure but passes on a missing receipt as it is, so the endpoint lies only
  // about payments that were mined.
  liar.behaviour.lies = {
    eth_getTransactionReceipt: (receipt) => receipt && { ...receipt, status: "0x0" },
  };
  const { hash } = await pay(newPayee());
  await ethereum.mine();
  const { answers } = ethereum.services.behaviour;
  // With the indexer out of order, the two endpoints are the only sources and they contradict each
  // other.
  answers["/eth/txs"] = 500;
  assert.equal(await statusOf(hash), "pending");
  // Now the liar is the only one that answers. It repeats its claim over five minutes, which still
  // must not settle the payment.
  honest.behaviour.fails = { status: 502 };
  await pass(5 * 60_000);
  assert.equal(await statusOf(hash), "pending", "silence is no second voice");
  delete honest.behaviour.fails;
  delete answers["/eth/txs"];
  assert.equal(await statusOf(hash), "confirmed", "the indexer agrees with the honest one");
  // The user must not have been told of a failure at any point on the way.
  assert.deepEqual(getEthereumState().txNotices, []);
});

test("calls a payment failed once a second endpoint says so, too", async () => {
  await openFunded();
  const { hash } = await pay(newPayee());
  await ethereum.mine();
  // The payment did succeed, but both endpoints now give the same false receipt. Two matching
  // answers are what the wallet goes by.
  for (const { behaviour } of ethereum.endpoints) {
    behaviour.lies = {
      eth_getTransactionReceipt: (receipt) => receipt && { ...receipt, status: "0x0" },
    };
  }
  ethereum.services.behaviour.answers["/eth/txs"] = 500;
  assert.equal(await statusOf(hash), "failed");
  delete ethereum.services.behaviour.answers["/eth/txs"];
});

test("pays a name unless two endpoints lead to different addresses, and tells if only one answered", async () => {
  await openFunded();
  const name = "ur.integration-tests.eth";
  const payee = `0x${"22".repeat(20)}`;
  const thief = newPayee();
  const found = await resolveEns(name);
  assert.deepEqual([found.address, found.unconfirmed], [payee, undefined]);
  // Swaps the address inside the encoded answer. Both are 40 hex digits without their prefix, so
  // the rest of the answer keeps its layout.
  const mislead = (result: unknown) => String(result).replace(payee.slice(2), thief.slice(2));
  liar.behaviour.lies = { eth_call: mislead };
  await assert.rejects(resolveEns(name), /disagree/);
  // With the honest endpoint out, there is nothing left to contradict the liar. The address is
  // returned, but marked as unconfirmed so that the user can be told.
  honest.behaviour.failing = { eth_call: { status: 502 } };
  const alone = await resolveEns(name);
  assert.deepEqual([alone.address.toLowerCase(), alone.unconfirmed], [thief, true]);
});

test("asks a spare endpoint, too, where a name leads, unless the user's own endpoint is the only one", async () => {
  const name = "ur.integration-tests.eth";
  const payee = `0x${"22".repeat(20)}`;
  const thief = newPayee();
  const mislead = (result: unknown) => String(result).replace(payee.slice(2), thief.slice(2));
  const { file } = ethereum.createWallet(newFile(), PASSWORD);
  // Opens the same wallet with the liar as its only regular endpoint; the honest one takes part
  // only if it is passed as a spare.
  const openWith = async (spares: string[]) => {
    openWallet(file, { endpointsFor: () => [liar.url], sparesFor: () => spares });
    await until(({ status }) => status === "running");
  };
  await openWith([honest.url]);
  const found = await resolveEns(name);
  assert.deepEqual([found.address, found.unconfirmed], [payee, undefined]);
  liar.behaviour.lies = { eth_call: mislead };
  await assert.rejects(resolveEns(name), /disagree/);

  honest.behaviour.failing = { eth_call: { status: 429 } };
  const alone = await resolveEns(name);
  assert.deepEqual([alone.address.toLowerCase(), alone.unconfirmed], [thief, true]);
  // The count is taken after the spare has turned a request away once, so the next lookup must
  // leave it unchanged.
  const asked = honest.requests.eth_call;
  assert.equal((await resolveEns(name)).unconfirmed, true);
  assert.equal(
    honest.requests.eth_call,
    asked,
    "a spare that turns requests away costs no time again",
  );

  delete liar.behaviour.lies;
  close();
  await openWith([]);
  const own = await resolveEns(name);
  // With a single endpoint and no spares there is no second opinion to miss, so the result isn't
  // marked.
  assert.deepEqual([own.address, own.unconfirmed], [payee, undefined]);
});

test("a payment whose block is replaced is pending again, and still reaches its payee", async () => {
  await openFunded();
  const payee = newPayee();
  const { hash } = await pay(payee);
  await ethereum.mine();
  assert.equal(await statusOf(hash), "confirmed");

  await ethereum.reorganise(1);
  // Replacing the block isn't enough, since the node could simply mine the payment again. Once it
  // is dropped there too, the wallet has to send it again for the next block to contain it.
  await ethereum.drop(hash);
  await pass(2 * 60_000);
  assert.equal(await statusOf(hash), "pending");
  await ethereum.mine();
  // The exact amount also shows that sending again didn't pay twice.
  assert.equal(await ethereum.balanceOf(payee), AMOUNT);
  assert.equal(await statusOf(hash), "confirmed");
  assert.deepEqual(getEthereumState().txNotices, []);
});

test("a confirmed payment stays confirmed once the endpoints have dropped its receipt", async () => {
  await openFunded();
  const { hash } = await pay(newPayee());
  await ethereum.mine();
  assert.equal(await statusOf(hash), "confirmed");
  // Ten more blocks push the payment's receipt out of what the endpoints keep. A missing receipt
  // must not be taken for a replaced block.
  for (const { behaviour } of endpointPair) behaviour.keptReceipts = 10;
  await ethereum.mine(10);
  await pass(2 * 60_000);
  assert.equal(await statusOf(hash), "confirmed");
});
