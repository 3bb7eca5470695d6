// Payments of the engine as the application uses it, on a real node behind endpoints that misbehave.
import { dataFolder } from "../../../support/data-folder.js";
import assert from "node:assert/strict";
import { randomUUID } from "node:crypto";
import { copyFileSync } from "node:fs";
import path from "node:path";
import { after, before, beforeEach, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { close } from "../../../../app/main/ethereum/engine/close.js";
import { followUpAll } from "../../../../app/main/ethereum/pending/follow-up.js";
import { open } from "../../../../app/main/ethereum/engine/open.js";
import { prepareSend } from "../../../../app/main/ethereum/engine/prepare-send.js";
import { send } from "../../../../app/main/ethereum/engine/send.js";
import { getEthereumState, requireSession } from "../../../../app/main/ethereum/session.js";
import { startEthereum } from "../../../../peers/ethereum/index.js";
import { letDriveSleep } from "../../../support/sleeping-drive.js";
import { temporaryFolder } from "../../../support/temporary-folder.js";

const PASSWORD = "correct horse";
const MINUTE_MS = 60_000;
const ETHER = 10n ** 18n;

let ethereum: Awaited<ReturnType<typeof startEthereum>>;
let wallet: ReturnType<typeof ethereum.createWallet>;
/** How far the wallet's clock is ahead. */
let aheadMs = 0;

before(async () => {
  ethereum = await startEthereum();
});
after(() => ethereum.stop());
// The new wallet's address has no earlier transactions, so nonces start at 0 in each test. aheadMs
// isn't set back: time that one test lets pass still counts in those after it.
beforeEach(async () => {
  wallet = ethereum.createWallet(path.join(dataFolder, `${randomUUID()}.ethw`), PASSWORD);
  await ethereum.fund(wallet.address, ETHER);
  await ethereum.mine();
  openWallet();
});
after(close);

/**
 * Reads wallet.file when called, so a test can point it to another file and open again. A second
 * call within a test stands for the next session.
 */
function openWallet(): void {
  open({
    walletFile: wallet.file,
    password: PASSWORD,
    endpointsFor: () => ethereum.endpoints.map(({ url }) => url),
    authorize: () => {},
  });
  // The clock belongs to the session, so it has to be set after open, and again for a reopened
  // wallet. It reads aheadMs at each call, which lets a test move time without reopening.
  Object.assign(requireSession(), { now: () => Date.now() + aheadMs });
}

/** A new address without an owner. */
const newPayee = () => `0x${randomUUID().replaceAll("-", "").padEnd(40, "0")}`;

/**
 * Acknowledges the fee just when the plan gives reasons to, as the send after it would otherwise
 * lack the user's consent.
 */
async function pay(toAddress: string, wei = ETHER / 100n) {
  const { planId, feeReasons } = await prepareSend({ toAddress, amountAtomic: String(wei) });
  return send({ planId, feeAcknowledged: feeReasons.length > 0 });
}

/** Lets this much time pass for the wallet, and settles its pending payments. */
async function pass(ms: number): Promise<void> {
  aheadMs += ms;
  // A run that began earlier may still be going on, and the first call would share it.
  await followUpAll(requireSession());
  await followUpAll(requireSession());
}

async function until(isReached: () => unknown): Promise<void> {
  // Checks about every 10 ms and gives up after 20 seconds of real time; the wallet's shifted
  // clock has no part in it.
  for (const end = Date.now() + 20_000; !(await isReached()); await sleep(10)) {
    assert.ok(Date.now() < end, `never came about: ${isReached.toString()}`);
  }
}

test(
  "a payment waits until the wallet's drive is awake",
  { skip: process.platform === "win32" && "needs a named pipe" },
  async () => {
    const onDrive = path.join(temporaryFolder(), "savings.ethw");
    copyFileSync(wallet.file, onDrive);
    wallet.file = onDrive;
    openWallet();
    letDriveSleep(onDrive);
    const { broadcastUnconfirmed } = await pay(newPayee());
    assert.ok(!broadcastUnconfirmed);
  },
);

test("a payment that the network drops gets through, with all those waiting behind it", async () => {
  const payees = [newPayee(), newPayee(), newPayee(), newPayee()];
  const [first] = [await pay(payees[0]!), await pay(payees[1]!), await pay(payees[2]!)];
  // Without nonce 0 the node can't mine nonces 1 and 2, so the payments behind it stay unpaid
  // although a block is made.
  await ethereum.drop(first.hash);
  await ethereum.mine();
  const fourth = await pay(payees[3]!);
  assert.equal(fourth.nonce, 3);
  assert.equal(await ethereum.balanceOf(payees[1]!), 0n);

  // After two minutes the follow-up has to bring nonce 0 back, and then a single block can take
  // all four payments.
  await pass(2 * MINUTE_MS);
  await ethereum.mine();
  for (const payee of payees) assert.equal(await ethereum.balanceOf(payee), ETHER / 100n);
});

test("the next session finds a payment whose reply was lost, and doesn't repeat it", async () => {
  const [endpoint] = ethereum.endpoints;
  const { behaviour, received } = endpoint!;
  const payee = newPayee();
  // The endpoint takes the transaction but breaks the connection, and looking it up fails too, so
  // the wallet can't learn whether the payment went out.
  behaviour.broadcast = { takes: true, then: "resets" };
  behaviour.failing = { eth_getTransactionByHash: { status: 502 } };
  const before = received.length;
  const paid = pay(payee);
  await until(() => received.length > before);
  // Closes the session while the payment is under way: a request has arrived, but pay hasn't
  // returned.
  close();
  const { hash, broadcastUnconfirmed } = await paid;
  assert.ok(broadcastUnconfirmed);

  openWallet();
  // The first payment is still in doubt, so the same one again is refused, and the error names the
  // first hash.
  await assert.rejects(pay(payee), { code: "broadcast-unconfirmed", hash });
  behaviour.broadcast = behaviour.failing = undefined;
  const next = await pay(newPayee());
  // Nonce 1 shows that the lost payment kept nonce 0; the balance below shows that it was made
  // once.
  assert.equal(next.nonce, 1);
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(payee), ETHER / 100n);
});

test("makes only one of two payments that are confirmed at once", async () => {
  const payees = [newPayee(), newPayee()];
  const amountAtomic = String(ETHER / 100n);
  const plans = await Promise.all(
    payees.map((toAddress) => prepareSend({ toAddress, amountAtomic })),
  );
  // Both plans exist before either is sent, so neither could allow for the other.
  const sent = await Promise.allSettled(
    plans.map(({ planId }) => send({ planId, feeAcknowledged: true })),
  );
  const isSent = sent.map(({ status }) => status === "fulfilled");
  // Which of the two wins isn't fixed, hence the sorting; the balances are then compared in the
  // order of the payees.
  assert.deepEqual(isSent.toSorted(), [false, true]);
  await ethereum.mine();
  assert.deepEqual(
    await Promise.all(payees.map((payee) => ethereum.balanceOf(payee))),
    isSent.map((isPaid) => (isPaid ? ETHER / 100n : 0n)),
  );
});

test("reports a payment as not made when one from elsewhere takes its nonce", async () => {
  const payee = newPayee();
  const { hash, nonce } = await pay(payee);
  // 1,000 gwei, enough for the node to let this transaction push out the pending one with the same
  // nonce.
  const fee = `0x${(10n ** 12n).toString(16)}`;
  await ethereum.rpc("eth_sendTransaction", {
    from: wallet.address,
    to: newPayee(),
    value: "0x1",
    nonce: `0x${nonce.toString(16)}`,
    maxFeePerGas: fee,
    maxPriorityFeePerGas: fee,
  });
  await ethereum.mine();
  await pass(2 * MINUTE_MS);
  // Two minutes are too soon for a verdict; after five in all the notice must be there.
  assert.deepEqual(getEthereumState().txNotices, []);
  await pass(3 * MINUTE_MS);
  assert.equal(getEthereumState().txNotices[0]?.id, `${hash}:replaced`);
  assert.equal((await pay(payee)).nonce, nonce + 1);
});
