// Payments that still look pending although nothing waits for them any more.
import {
  endpointPair,
  ETHER,
  ethereum,
  newPayee,
  openFunded,
  openWallet,
  setIndexed,
  until,
} from "./support.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  close,
  getEthereumState,
  getHistory,
  prepareSend,
  refreshBalances,
  runSigner,
  send,
} from "../../../../app/main/ethereum/engine/index.js";
import { requireSession } from "../../../../app/main/ethereum/session.js";

const GWEI = 10n ** 9n;
const HOUR_MS = 3_600_000;
/**
 * The same two endpoints throughout: tests break the second to leave one witness, and let the
 * first give false answers.
 */
const [first, second] = endpointPair;

/** Sends half of the account's ether with a fee that soon turns out to be too low. */
async function sendHalf() {
  const wallet = await openFunded();
  const toAddress = newPayee();
  // A cap of 2 gwei gets the payment accepted, but raising the base fee to 3 gwei later keeps it
  // out of every block.
  const fees = { maxFeePerGas: String(2n * GWEI), maxPriorityFeePerGas: "1" };
  const plan = await prepareSend({ toAddress, amountAtomic: String(ETHER / 2n), ...fees });
  const { hash } = await send({ planId: plan.planId });
  return { ...wallet, payee: toAddress, hash };
}

/** What a new payment has to wait for, and whether it can take more than the half that is left. */
async function planAll() {
  // A sweep takes all that is free, which reveals what is reserved. With half of the ether held
  // back, it gets 0.5 ether less the fee, so below half; with nothing held back, it gets nearly
  // the whole ether.
  const { waitsFor, amountAtomic, nonce } = await prepareSend({
    toAddress: newPayee(),
    sweep: true,
  });
  return { waitsFor, isHalfReserved: BigInt(amountAtomic) < ETHER / 2n, nonce };
}

async function callContract(): Promise<void> {
  // The run is ended even when the call is refused, as the first use below expects. Otherwise its
  // hold on the account would remain.
  const signer = runSigner("a bridge deposit");
  try {
    await signer.signAndSendCall({ to: newPayee(), data: "0x", gasLimit: 21_000n });
  } finally {
    signer.end();
  }
}

/**
 * Unlike the amounts in ether elsewhere, this takes wei, so callers multiply by GWEI themselves.
 */
const setBaseFee = (wei: bigint) =>
  ethereum.rpc("anvil_setNextBlockBaseFeePerGas", `0x${wei.toString(16)}`);

/**
 * Which sources can testify to the cancellation, and the status that the payment then gets in the
 * history.
 */
interface Cancelled {
  isIndexed: boolean;
  isSecondDown: boolean;
  becomes: "replaced" | "pending";
}
/**
 * Two witnesses are needed to call the payment replaced, and the indexer can be one of them. A
 * single endpoint leaves it pending in the history, yet even then it must no longer block or
 * reserve anything.
 */
const cancelled: Record<string, Cancelled> = {
  "two endpoints": { isIndexed: false, isSecondDown: false, becomes: "replaced" },
  "one endpoint and the indexer": { isIndexed: true, isSecondDown: true, becomes: "replaced" },
  "a single endpoint": { isIndexed: false, isSecondDown: true, becomes: "pending" },
};
for (const [name, { isIndexed, isSecondDown, becomes }] of Object.entries(cancelled)) {
  test(`a payment that was cancelled elsewhere holds nothing up, as ${name} can tell`, async () => {
    setIndexed(isIndexed);
    const { hash } = await sendHalf();
    await setBaseFee(3n * GWEI);
    assert.deepEqual(await planAll(), {
      waitsFor: "payment of 0.5 ETH",
      isHalfReserved: true,
      nonce: 1,
    });
    await assert.rejects(callContract, { code: "earlier-transaction-stuck" });

    // The base fee goes down so that the cancellation can be mined, then back up to 3 gwei. The
    // old payment would look stuck again at that level if it still counted.
    await setBaseFee(GWEI);
    await ethereum.replace(hash, "cancel");
    await ethereum.mine();
    if (isSecondDown) second.behaviour.fails = { status: 502 };
    await setBaseFee(3n * GWEI);
    // The nonce stays 1, because the cancellation has used up nonce 0 on the chain.
    assert.deepEqual(await planAll(), { waitsFor: null, isHalfReserved: false, nonce: 1 });
    const { rows } = await getHistory();
    assert.equal(rows.find((row) => row.hash === hash)?.status, becomes);
    await callContract();
    await ethereum.mine();
  });
}

test("one endpoint alone can't say that a payment has lost its place", async () => {
  const { payee } = await sendHalf();
  // Together these answers look as if another transaction had taken nonce 0. The second endpoint
  // still has the payment, so its half must stay reserved.
  first.behaviour.lies = {
    eth_getTransactionCount: () => "0x1",
    eth_getTransactionByHash: () => null,
  };
  await refreshBalances();
  assert.equal((await planAll()).isHalfReserved, true);
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(payee), ETHER / 2n);
});

/** The wallet is opened again two days later. */
async function reopenLater(file: string): Promise<void> {
  close();
  openWallet(file);
  // Moves the clock of this session alone by 48 hours; the node keeps its own time. Pauses end at
  // once, so no test waits for them.
  Object.assign(requireSession(), { now: () => Date.now() + 48 * HOUR_MS, sleep: async () => {} });
}

test("a payment counts as waiting long after a day, but only if an endpoint shows that it still waits", async () => {
  const { file, hash } = await sendHalf();
  await setBaseFee(3n * GWEI);
  const waitsLong = async () => {
    // The history shares the answers of a refresh that runs already, which may be older.
    await until(() => !requireSession().refreshBusy && !requireSession().refreshTimer);
    return (await getHistory()).rows.find((row) => row.hash === hash)?.waitsLong ?? false;
  };
  assert.equal(await waitsLong(), false);
  await reopenLater(file);
  // Age alone isn't enough: while no endpoint answers, nobody can confirm that the payment still
  // waits, so it isn't marked. It is once they answer again, until it is mined.
  for (const { behaviour } of endpointPair) behaviour.fails = { status: 502 };
  assert.equal(await waitsLong(), false);
  for (const { behaviour } of endpointPair) delete behaviour.fails;
  assert.equal(await waitsLong(), true);
  await setBaseFee(GWEI);
  await ethereum.mine();
  assert.equal(await waitsLong(), false);
});

for (const isSecondDown of [false, true]) {
  const beside = isSecondDown ? " beside an endpoint that is down" : "";
  test(`the first payment after a long break takes the place of one that the network dropped${beside}`, async () => {
    const { file, hash, payee } = await sendHalf();
    // Removes the payment from the node, so nonce 0 is free again although the wallet still has a
    // record of it.
    await ethereum.drop(hash);
    if (isSecondDown) second.behaviour.fails = { status: 502 };
    await reopenLater(file);
    const next = newPayee();
    const { planId, nonce, waitsFor } = await prepareSend({ toAddress: next, amountAtomic: "1" });
    // The new payment reuses nonce 0. With nonce 1 it could never be mined, as nothing would fill
    // the gap before it.
    assert.deepEqual([nonce, waitsFor], [0, null]);
    const [notice] = getEthereumState().txNotices;
    assert.deepEqual([notice?.kind, notice?.wasShown], ["stopped", true]);
    await send({ planId, feeAcknowledged: true });
    await ethereum.mine();
    // As the new payment has taken nonce 0, the dropped one can't be mined any more, and its payee
    // ends up with nothing.
    assert.deepEqual([await ethereum.balanceOf(next), await ethereum.balanceOf(payee)], [1n, 0n]);
  });
}

test("a wrong clock doesn't free the place of a payment that is on its way", async () => {
  const { file, hash, payee } = await sendHalf();
  // Denies just this one transaction and passes the answers about others through unchanged.
  const hide = (result: unknown, [asked]: unknown[]) => (asked === hash ? null : result);
  // Only the second endpoint has it in its pool.
  first.behaviour.lies = { eth_getTransactionByHash: hide };
  await reopenLater(file);
  // By the shifted clock the payment is two days old and the first endpoint doesn't know it. The
  // second still does, which is enough to keep nonce 0 taken.
  assert.equal((await planAll()).nonce, 1);
  await refreshBalances();
  assert.equal((await planAll()).nonce, 1);
  // Now the remaining endpoint denies the payment, as if it had been dropped. Having been seen so
  // recently, it keeps its place, and no notice claims that it has stopped.
  second.behaviour.fails = { status: 502 };
  assert.equal((await planAll()).nonce, 1, "it was shown a moment ago");
  assert.deepEqual(getEthereumState().txNotices, []);
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(payee), ETHER / 2n);
});
