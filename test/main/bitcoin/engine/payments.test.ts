/*
 * Makes payments from wallets on a simulated Electrum network and follows them until they are
 * confirmed, fail or are given up. prepareSend turns a request into a plan, and send signs that
 * plan, saves a record in the wallet's .pending file and only then broadcasts; pay does it all in
 * one call. In behaviour.broadcast, takes says whether the network receives the transaction and
 * then says how the server replies, so the two can contradict each other. Open payments appear in
 * pendingSends, where onItsWay looks one up by txid, and leave it once the server's history lists
 * them.
 */
import {
  onItsWay,
  OTHER_PAYEE,
  pay,
  PAYEE,
  prepareFundedWallet,
  prepareWallet,
  until,
} from "./support.js";
import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { copyFileSync, existsSync, mkdirSync, rmSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import {
  close,
  dismissFailedSend,
  estimateSweep,
  getBalance,
  getBitcoinState,
  getHistory,
  getReceiveAddress,
  giveUpSend,
  hideGivenUpSend,
  prepareSend,
  send,
} from "../../../../app/main/bitcoin/engine/index.js";

import { getSession } from "../../../../app/main/bitcoin/engine/session.js";
import {
  addressAt,
  deriveAccount,
  mnemonicToSeed,
  rootFromSeed,
} from "../../../../app/main/bitcoin/keys.js";
import type { PendingRecord } from "../../../../app/main/bitcoin/model.js";
import { loadRecords, saveRecords } from "../../../../app/main/bitcoin/pending-store.js";
import { letDriveSleep } from "../../../support/sleeping-drive.js";
import { temporaryFolder } from "../../../support/temporary-folder.js";

/**
 * Counting these requests is how the tests prove that a payment went out once, or not at all.
 */
const BROADCAST = "blockchain.transaction.broadcast";
const GET = "blockchain.transaction.get";
const NODE_REFUSES = "the transaction was rejected by network rules.\n\n";

test(
  "a payment waits until the wallet's drive is awake",
  { skip: process.platform === "win32" && "needs a named pipe" },
  async (t) => {
    const { network, openWallet, walletFile } = await prepareFundedWallet(t);
    const onDrive = path.join(temporaryFolder(), "savings.btcw");
    copyFileSync(walletFile, onDrive);
    await openWallet({ walletFile: onDrive });
    await until(({ balance }) => balance);
    // The drive falls asleep only after the wallet is open and has its balance, so the payment is
    // the first thing that has to wait for it.
    letDriveSleep(onDrive);
    const { txid } = await pay(PAYEE, 50_000);
    assert.ok(network.transaction(txid));
  },
);

test("a payment goes out with the fee that was shown, and stays listed until it is confirmed", async (t) => {
  const { network, walletFile } = await prepareFundedWallet(t);
  const plan = await prepareSend({ toAddress: PAYEE, amountSat: "300000", feeRateSatPerVb: 3 });
  const sent = await send({ planId: plan.planId });
  assert.equal(sent.broadcastUnconfirmed, false);
  // The network works out the fee from the transaction it received, so this compares what was
  // really paid with what the plan promised.
  assert.equal(network.transaction(sent.txid)?.feeSat, BigInt(plan.feeSat));

  const left = String(1_000_000 - 300_000 - Number(plan.feeSat));
  assert.equal(getBalance().totalSat, left);
  const [row] = getHistory();
  assert.deepEqual([row?.txid, row?.direction], [sent.txid, "out"]);
  // Even another amount to this address is turned down while the first payment is open. The 0.003
  // BTC in the message are the 300,000 sat sent above.
  await assert.rejects(
    pay(PAYEE, 5_000),
    /^Error: An earlier payment of 0.003 BTC to this address is/,
  );

  network.mine();
  await until(
    ({ balance, pendingSends }) => balance?.confirmedSat === left && !pendingSends.length,
  );
  // The payment must not appear twice, once from the wallet's own record and once from the
  // server's history.
  assert.equal(getHistory().filter(({ txid }) => txid === sent.txid).length, 1);
  // A block can be replaced, so the record outlives the first confirmation.
  assert.ok(existsSync(`${walletFile}.pending`));
  // One block and five more make six confirmations, after which the record is deleted. No state
  // announces that, so the loop watches the file itself.
  network.mine(5);
  while (existsSync(`${walletFile}.pending`)) await sleep(10);
});

test("a review lists the payments to the same address that are still unconfirmed", async (t) => {
  const { network } = await prepareFundedWallet(t, { coinsSat: [500_000n, 500_000n] });
  const review = async (toAddress: string) =>
    (await prepareSend({ toAddress, amountSat: "20000", feeRateSatPerVb: 2 })).waitingSat;
  // A second payment to the same address is refused while the first is still in pendingSends.
  // Waiting for the server to list it lets the loop go on.
  const isListed = ({ pendingSends }: { pendingSends: unknown[] }) => pendingSends.length === 0;
  for (const amountSat of [20_000, 30_000]) {
    await pay(PAYEE, amountSat);
    await until(isListed);
  }
  // Sorted because the order of the waiting amounts isn't part of what is checked.
  assert.deepEqual((await review(PAYEE)).sort(), ["20000", "30000"]);
  assert.deepEqual(await review(OTHER_PAYEE), []);
  network.mine();
  await until(() => getHistory().every(({ confirmations }) => confirmations > 0));
  assert.deepEqual(await review(PAYEE), []);
});

test("Max sends the confirmed balance and the change of payments, as its estimate says", async (t) => {
  const { network, openWallet } = await prepareWallet(t);
  await openWallet();
  const everything = { toAddress: PAYEE, sweep: true, feeRateSatPerVb: 2 };
  const receive = async (amountSat: bigint) => {
    const before = Number(getBalance().totalSat);
    network.fund(getReceiveAddress().address, amountSat);
    await until(({ balance }) => Number(balance?.totalSat) === before + Number(amountSat));
  };
  await receive(400_000n);
  // The only coin is income without a confirmation, so nothing is left for Max to send, and the
  // error has to give that reason.
  await assert.rejects(
    prepareSend(everything),
    /^Error: Max leaves out what you receive until it is confirmed/,
  );
  network.mine();
  await until(({ balance }) => balance?.confirmedSat === "400000");
  await receive(300_000n);
  // The plan, the estimate and the displayed balance must all name the same sum, or the user would
  // be shown one amount and send another.
  const assertSends = async (totalSat: string) => {
    assert.equal((await prepareSend(everything)).totalInputSat, totalSat);
    assert.equal(estimateSweep({ feeRateSatPerVb: 2 }).totalSat, totalSat);
    assert.equal(getBalance().sendableSat, totalSat);
  };
  // The wallet now holds 700,000 sat, but the 300,000 that just came in are unconfirmed and don't
  // count.
  await assertSends("400000");
  const { feeSat } = await pay(OTHER_PAYEE, 50_000);
  // The change of the wallet's own payment counts although it's unconfirmed: 400,000 - 50,000 =
  // 350,000, less the fee. The 300,000 of income are still left out.
  await assertSends(String(350_000 - Number(feeSat)));
});

test("a payment that needs an immature block reward says so", async (t) => {
  await prepareFundedWallet(t, { coinsSat: [300_000n, 400_000n] });
  // Marks the coin directly in the live session, so this has to follow the scan that found it.
  // 300,000 sat remain spendable: 350,000 would need the reward and gets that reason, 800,000
  // exceeds even the full 700,000, and 250,000 fits the ordinary coin.
  getSession()!.utxos.find(({ valueSat }) => valueSat === 400_000n)!.isReward = true;
  const tooNew = /^Error: This payment needs a block reward that is too new to be spent/;
  await assert.rejects(pay(PAYEE, 350_000), tooNew);
  await assert.rejects(pay(PAYEE, 800_000), /^TxPlanError: Not enough funds/);
  assert.equal((await pay(PAYEE, 250_000)).broadcastUnconfirmed, false);
});

test("finds a payment whose reply was lost, and doesn't repeat it", async (t) => {
  const { network, asked } = await prepareFundedWallet(t);
  for (const then of ["silence", "cut"] as const) {
    // The network has the transaction in both rounds, but the answer never arrives: once the
    // server stays silent, once it cuts the connection.
    network.behaviour.broadcast = { takes: true, then };
    const broadcasts = asked(BROADCAST);
    const sent = await pay(then === "cut" ? PAYEE : OTHER_PAYEE, 20_000);
    assert.equal(sent.broadcastUnconfirmed, false, then);
    // The payment is confirmed by looking for it, not by sending it a second time.
    assert.equal(asked(BROADCAST), broadcasts + 1);
    network.mine();
    await until(({ pendingSends }) => pendingSends.length === 0);
  }
});

test("a lost payment doesn't wait until a slow server has answered everything else", async (t) => {
  // With a recheck interval of a minute, only the new connection can bring the payment forward;
  // with 100 ms, the timer does it on the existing one.
  for (const [when, pendingRecheckMs] of [
    ["on a new connection", 60_000],
    ["on the same connection", 100],
  ] as const) {
    const timing = { requestTimeoutMs: 60_000, pendingRecheckMs };
    const { network, openWallet } = await prepareFundedWallet(t, { timing });
    network.behaviour.broadcast = { takes: false, then: { refuse: "server busy" } };
    // Lookups fail as well, so the wallet can't tell whether the network has the payment and has
    // to report it as unconfirmed.
    network.behaviour.errors = { [GET]: "server busy" };
    network.behaviour.silentMethods = ["blockchain.scripthash.subscribe"];
    // A refresh begins, and never ends.
    network.mine();
    await until(({ scanning }) => scanning);
    const { txid, broadcastUnconfirmed } = await pay(PAYEE, 20_000);
    assert.equal(broadcastUnconfirmed, true, when);
    // Broadcasts and lookups work again, but the address subscriptions stay silent. The refresh
    // still hangs while the payment goes out, which the last wait in this round confirms.
    network.behaviour.broadcast = undefined;
    network.behaviour.errors = undefined;
    if (when === "on a new connection") await openWallet();
    await until(() => network.transaction(txid));
    // After a new connection, the payment may even be sent before the refresh begins.
    await until(({ scanning }) => scanning);
  }
});

test("payments in a row spend each other's change before the server lists any of them", async (t) => {
  const { network, openWallet } = await prepareFundedWallet(t, {
    timing: { pendingRecheckMs: 60_000 },
  });
  // The server doesn't announce changes to the addresses, so the wallet has to build on its own
  // records of what it has just spent and received.
  network.behaviour.untoldNews = ["blockchain.scripthash.subscribe"];
  const seed = mnemonicToSeed(`${"abandon ".repeat(11)}about`);
  const strangers = deriveAccount(rootFromSeed(seed), 84, "signet");
  // Each payment needs a payee of its own, since an address with an open payment can't be paid
  // again. There are 25 for the loop and one to go beyond the limit.
  const payees = Array.from(
    { length: 26 },
    (_, index) => addressAt(strangers, 84, "signet", 0, index).address,
  );
  let leftSat = 1_000_000;
  const changeScripts = new Set<string>();
  for (const payee of payees.slice(0, 25)) {
    const { txid, feeSat } = await pay(payee, 1_000);
    leftSat -= 1_000 + Number(feeSat);
    assert.equal(getBalance().totalSat, String(leftSat));
    // Output 0 pays the payee, so output 1 is the change.
    changeScripts.add(network.transaction(txid)!.outputs[1]!.script.toString("hex"));
  }
  assert.equal(getBitcoinState().pendingSends.length, 25);
  assert.ok(changeScripts.size >= 20, "the change goes to new addresses");
  const tooMany = /and the network allows no more\. Try again after the next block/;
  // Each payment spends the change of the one before, which makes a chain of 25 unconfirmed
  // transactions. One more would exceed what nodes accept by default, so the wallet refuses it
  // itself.
  await assert.rejects(pay(payees[25]!, 1_000), tooMany);

  close();
  // Not awaited, so the next line sees only what was loaded from disk. That a payment was taken
  // must survive a restart, because its change may be spent only then.
  const reopened = openWallet();
  assert.ok(getBitcoinState().pendingSends.every(({ taken }) => taken));
  await reopened;
  // Now the server lists them.
  await until(({ balance, pendingSends }) => balance && pendingSends.length === 0);
  assert.equal(getBalance().totalSat, String(leftSat));
  // The limit also holds when the payments are known from the server's history instead of the
  // wallet's own records.
  await assert.rejects(pay(payees[25]!, 1_000), tooMany);

  network.behaviour.untoldNews = undefined;
  // A block confirms the whole chain, so the payment that was refused twice now goes through.
  network.mine();
  await until(({ balance }) => balance?.confirmedSat === String(leftSat));
  assert.equal((await pay(payees[25]!, 1_000)).broadcastUnconfirmed, false);
});

test("the change of a payment that no server has taken isn't spent", async (t) => {
  const { network } = await prepareFundedWallet(t);
  network.behaviour.broadcast = { takes: false, then: "silence" };
  const { feeSat } = await pay(PAYEE, 20_000);
  // The amount and the fee are deducted at once, although no server has the payment yet. The
  // change is counted in the total but can't be spent, so the next payment finds its coin held.
  assert.equal(getBalance().totalSat, String(1_000_000 - 20_000 - Number(feeSat)));
  await assert.rejects(pay(OTHER_PAYEE, 20_000), /is still open .* and holds coins this payment/);
  network.behaviour.broadcast = undefined;
  // The wallet sends the payment again by itself. Once a server has taken it, its change is free
  // to be spent.
  await until(({ pendingSends }) => pendingSends.every(({ taken }) => taken));
  assert.equal((await pay(OTHER_PAYEE, 20_000)).broadcastUnconfirmed, false);
});

test("a payment that the server refuses is sent again less and less often", async (t) => {
  const { network, asked } = await prepareFundedWallet(t);
  const { txid } = await pay(PAYEE, 20_000);
  await until(({ pendingSends }) => pendingSends.length === 0);
  const refusal = { refuse: `${NODE_REFUSES}mempool min fee not met` };
  // The refusal has to be in place before the payment is dropped, or the wallet could restore it
  // at the first attempt.
  network.behaviour.broadcast = { takes: false, then: refusal };
  network.drop(txid);
  await until(() => onItsWay(txid)?.lastAnswer?.refused);
  // The address subscriptions serve as a measure of how often the wallet has checked. Thirty
  // further checks may bring 2 to 15 new broadcasts: it keeps trying, but at no more than every
  // second check.
  const checks = asked("blockchain.scripthash.subscribe");
  const sent = asked(BROADCAST);
  await until(() => asked("blockchain.scripthash.subscribe") >= checks + 30);
  const again = asked(BROADCAST) - sent;
  assert.ok(again >= 2 && again <= 15, `sent ${again} times in 30 checks`);
  network.behaviour.broadcast = undefined;
  await until(() => network.transaction(txid));
});

test("only a refusal that the wallet recognises ends a payment, which can then be made again", async (t) => {
  const { network } = await prepareFundedWallet(t);
  network.behaviour.broadcast = {
    takes: false,
    then: { refuse: `${NODE_REFUSES}min relay fee not met` },
  };
  await assert.rejects(pay(PAYEE, 20_000), {
    message:
      "The server refused this payment: its fee is lower than the server accepts right now. Choose a higher fee, or, if the fee is already an ordinary one, another server in Settings. The payment can be made again.",
  });
  // Only the funding is left in the history; the refused payment has no row, so it can be made
  // again.
  assert.equal(getHistory().length, 1);

  // This answer says nothing about the transaction itself. The wallet can't conclude that the
  // payment is dead, so it keeps it open with refused set to false.
  network.behaviour.broadcast = { takes: false, then: { refuse: "server busy" } };
  const unclear = await pay(PAYEE, 20_000, 5);
  assert.equal(unclear.broadcastUnconfirmed, true);
  assert.equal(unclear.lastAnswer?.refused, false);
  network.behaviour.broadcast = undefined;
  // The same bytes go out once the server works again.
  await until(() => network.transaction(unclear.txid));
  await until(() => onItsWay(unclear.txid)?.taken);
});

test("a busy server doesn't make a payment look as if it was never sent", async (t) => {
  const { network, asked } = await prepareFundedWallet(t);
  const { txid } = await pay(PAYEE, 20_000);
  // A failed lookup isn't the same as a transaction that can't be found. Should the wallet confuse
  // the two and broadcast again, the reply set up next would make the payment look as if its coins
  // were gone.
  network.behaviour.errors = { [GET]: "server busy - request timed out" };
  network.behaviour.broadcast = {
    takes: false,
    then: { refuse: "bad-txns-inputs-missingorspent" },
  };
  const before = asked(GET);
  // More than two further lookups have to go by, so that one fortunate check isn't enough to pass.
  await until(() => asked(GET) > before + 2);
  assert.equal(onItsWay(txid)?.taken, true);
  assert.equal(asked(BROADCAST), 1);
});

test("finds a payment again after a crash right after its broadcast", async (t) => {
  const { network, walletFile, openWallet, asked } = await prepareFundedWallet(t);
  // The wallet file is released before another process opens it.
  close();
  network.behaviour.broadcast = { takes: true, then: "silence" };
  const script = path.join(import.meta.dirname, "pay-in-process.ts");
  const child = spawn(
    process.execPath,
    ["--import", "tsx", script, walletFile, String(network.server.port)],
    { stdio: "inherit" },
  );
  // The listener is attached before the kill, so the exit can't go unnoticed, even if the process
  // ends by itself.
  const ended = new Promise((resolve) => child.once("exit", resolve));
  while (network.mempool().length === 0 && child.exitCode === null) await sleep(5);
  // SIGKILL can't be caught, so the process has no chance to save anything on its way out. What
  // the next opening finds was on disk already.
  child.kill("SIGKILL");
  await ended;
  assert.equal(network.mempool().length, 1);
  const { txid } = network.mempool()[0]!;

  // The wallet would otherwise find the payment in its history before the first look.
  network.behaviour.answerAfterMs = 300;
  await openWallet();
  // Its record was on disk before the bytes were sent.
  assert.equal(onItsWay(txid)?.toAddress, PAYEE);
  network.behaviour.answerAfterMs = 0;
  await until(({ balance, pendingSends }) => balance && pendingSends.length === 0);
  assert.equal(getHistory()[0]?.txid, txid);
  // The one broadcast is that of the killed process. The reopened wallet only looked for the
  // payment.
  assert.equal(asked(BROADCAST), 1);
});

test("resends a dropped payment for a while; once it's given up, the next one spends one of its coins", async (t) => {
  // The engine reads this variable through timing.now, so the test can move time in both
  // directions without waiting.
  let clock = Date.now();
  const { network } = await prepareFundedWallet(t, {
    coinsSat: [100_000n, 900_000n],
    timing: { now: () => clock },
  });
  const { txid } = await pay(PAYEE, 850_000);
  const coins = network.transaction(txid)!.inputs;
  network.drop(txid);
  await until(() => network.transaction(txid));
  // While the wallet is still sending the payment again, it can't be given up.
  assert.throws(() => giveUpSend({ txid }), /If it still has not shown in History in 30 minutes/);

  network.behaviour.broadcast = { takes: false, then: "silence" };
  network.drop(txid);
  // 31 minutes, just past the 30 after which the wallet stops sending a dropped payment.
  // Broadcasts are blocked beforehand, so it can't return to the network in the meantime.
  clock += 31 * 60_000;
  await until(() => onItsWay(txid)?.stoppedBecause === "age" && onItsWay(txid)?.isDropped);
  network.behaviour.broadcast = undefined;
  await assert.rejects(pay(PAYEE, 30_000), /Give up on it in History before paying this address/);
  // Setting the clock back doesn't make it go out after all.
  clock -= 31 * 60_000;
  await sleep(300);
  assert.equal(network.transaction(txid), undefined);

  giveUpSend({ txid });
  hideGivenUpSend({ txid });
  assert.equal(getBalance().totalSat, "1000000");
  // The 100,000 sat coin alone would cover 30,000. The new payment must nevertheless share an
  // input with the one given up, so that at most one of them can ever be confirmed and the payee
  // isn't paid twice.
  const next = await pay(PAYEE, 30_000);
  const spent = network.transaction(next.txid)!.inputs;
  assert.ok(
    spent.some((coin) => coins.some((old) => old.txid === coin.txid && old.vout === coin.vout)),
  );
  // The old payment now names its successor, and the address stays closed to a third payment until
  // that one is confirmed.
  await until(() => onItsWay(txid)?.spentBy === next.txid);
  await assert.rejects(
    pay(PAYEE, 30_000),
    /can be paid again once that transaction is confirmed\.$/,
  );
});

test("a payment that the network drops after it was in the history is neither lost nor made twice", async (t) => {
  const { network, openWallet } = await prepareFundedWallet(t, {
    coinsSat: [900_000n, 1_000_000n],
  });
  const { txid } = await pay(PAYEE, 850_000);
  // A row from the server's history has no sendStatus, which tells it apart from a row the wallet
  // adds for an open payment.
  const isShown = () => getHistory().some((row) => row.txid === txid && !("sendStatus" in row));
  await until(({ pendingSends }) => isShown() && pendingSends.length === 0);
  const { totalSat } = getBalance();

  network.behaviour.broadcast = { takes: false, then: "silence" };
  network.drop(txid);
  await until(() => onItsWay(txid));
  // Dropped doesn't mean undone: the balance still counts the money as spent, and the address
  // stays blocked, because the payment may yet go out.
  assert.equal(getBalance().totalSat, totalSat);
  await assert.rejects(pay(PAYEE, 850_000), /^Error: An earlier payment of 0.0085 BTC to this/);
  network.behaviour.broadcast = undefined;
  await until(() => network.transaction(txid) && isShown());

  // The same when it's dropped while the wallet is closed.
  close();
  network.behaviour.broadcast = { takes: false, then: "silence" };
  network.drop(txid);
  await openWallet();
  await until(() => onItsWay(txid));
  assert.equal(getBalance().totalSat, totalSat);
});

test("tells which payment the blocks of more than a day have left out, also after a restart", async (t) => {
  const hourMs = 60 * 60_000;
  // The first payment is made 25 hours before the real time and the second 23 hours, on either
  // side of a day. By the wallet's own clock the first is only two hours old when it's flagged, so
  // that clock alone can't be what decides.
  let clock = Date.now() - 25 * hourMs;
  const { network, openWallet } = await prepareFundedWallet(t, {
    coinsSat: [500_000n, 500_000n],
    timing: { now: () => clock },
  });
  const old = await pay(PAYEE, 20_000);
  clock += 2 * hourMs;
  const young = await pay(OTHER_PAYEE, 20_000);
  const income = network.fund(getReceiveAddress().address, 30_000n);
  const txids = [old.txid, young.txid, income];
  const waiting = () => getHistory().flatMap((row) => (row.waitsLong ? [row.txid] : []));
  const areShown = () => txids.every((txid) => getHistory().some((row) => row.txid === txid));
  await until(({ pendingSends }) => areShown() && !pendingSends.length);
  // Only the first payment is flagged. The income is unconfirmed too, but must not be.
  assert.deepEqual(waiting(), [old.txid]);

  close();
  await openWallet();
  await until(() => waiting().length > 0);
  assert.deepEqual(waiting(), [old.txid]);
  network.mine();
  await until(() => waiting().length === 0);
});

test("resends a payment whose block is replaced by one without it, however old it is", async (t) => {
  let clock = Date.now();
  const { network, openWallet } = await prepareFundedWallet(t, { timing: { now: () => clock } });
  const { txid } = await pay(PAYEE, 850_000);
  const confirmations = () => getHistory().find((row) => row.txid === txid)?.confirmations;
  const dropWithBlock = () => {
    network.reorganise(1);
    network.drop(txid);
  };
  network.mine();
  await until(() => confirmations() === 1);
  // One confirmation empties the visible list, yet the record is kept, and that is what allows the
  // payment to be sent again after its block is gone.
  assert.deepEqual(getBitcoinState().pendingSends, []);
  // Two hours is well past the 30 minutes that stop an ordinary dropped payment. One that has been
  // in a block is sent again regardless.
  clock += 120 * 60_000;
  dropWithBlock();
  await until(() => network.transaction(txid));

  network.mine();
  await until(() => confirmations() === 1);
  close();
  dropWithBlock();
  clock += 120 * 60_000;
  // Not awaited: until the history has been read, the wallet can't know that the block was
  // replaced, so it must not report anything about the payment yet.
  const opened = openWallet();
  assert.deepEqual(
    getBitcoinState().pendingSends,
    [],
    "nothing is said before the history is read",
  );
  await opened;
  await until(() => network.transaction(txid));
  await until(() => getHistory().some((row) => row.txid === txid));
});

test("never resends what an earlier version saw in a block, since that may have been another coin's", async (t) => {
  let clock = Date.now();
  const { network, openWallet, asked } = await prepareFundedWallet(t, {
    timing: { now: () => clock },
  });
  const { txid } = await pay(PAYEE, 850_000);
  network.mine();
  await until(() => getHistory().find((row) => row.txid === txid)?.confirmations === 1);
  // The session has to be read before it's closed. Buffer.from copies the key, which keeps it
  // usable below whatever closing does to the session's own bytes.
  const { recordsFile, recordsKey } = getSession()!;
  const key = Buffer.from(recordsKey!);
  close();
  const records = loadRecords(recordsFile, key, "signet").records as PendingRecord[];
  // Turns wasConfirmed into wasInBlock, the field this record is to be read with. The rest repeats
  // the previous test, where the payment is sent again, so the field makes the difference.
  const earlier = records.map(({ wasConfirmed, ...record }) => ({
    ...record,
    wasInBlock: wasConfirmed,
  }));
  saveRecords(recordsFile, earlier as unknown as PendingRecord[], key, "signet");
  network.reorganise(1);
  network.drop(txid);
  clock += 120 * 60_000;
  const broadcasts = asked(BROADCAST);
  await openWallet();
  // The payment ends as stopped, and the count below shows that no broadcast came before that.
  await until(() => onItsWay(txid)?.status === "stopped");
  assert.equal(asked(BROADCAST), broadcasts);
});

test("a payment that was given up can be repeated byte for byte, and stays given up when it's refused", async (t) => {
  const { network } = await prepareFundedWallet(t);
  network.behaviour.broadcast = { takes: false, then: "silence" };
  const { txid } = await pay(PAYEE, 20_000);
  giveUpSend({ txid });
  network.behaviour.broadcast = { takes: false, then: { refuse: "mempool full" } };
  // The refused repeat must not reopen the payment: the list still holds a single entry, and it's
  // still given up.
  await assert.rejects(pay(PAYEE, 20_000), /queue of waiting transactions is full/);
  const standing = () =>
    getBitcoinState().pendingSends.map((payment) => [payment.txid, payment.status]);
  assert.deepEqual(standing(), [[txid, "given-up"]]);

  network.behaviour.broadcast = undefined;
  // The same txid means the same coins and outputs, so the repeat can't become a second payment
  // beside the first.
  assert.equal((await pay(PAYEE, 20_000)).txid, txid);
  assert.deepEqual(standing(), [[txid, "accepted"]]);
});

test("a payment whose coin was spent by another one is shown as failed, and blocks its address until dismissed", async (t) => {
  const { network, coins } = await prepareFundedWallet(t, { coinsSat: [100_000n, 900_000n] });
  network.behaviour.broadcast = { takes: false, then: "silence" };
  const { txid } = await pay(PAYEE, 850_000);
  const record = getBitcoinState().pendingSends[0];
  assert.deepEqual([record?.status, record?.coinsListed], ["unconfirmed", true]);

  // Spends only the 900,000 sat coin, to the same payee. 899,800 arrive, the other 200 being the
  // fee.
  const rival = network.spend(coins.slice(1), PAYEE);
  await until(() => onItsWay(txid)?.paidInsteadSat === "899800");
  assert.equal(onItsWay(txid)?.spentBy, rival);
  // The rival was already reported while it waited, but only a block makes the payment fail, since
  // an unconfirmed rival could still lose.
  network.mine();
  await until(() => onItsWay(txid)?.status === "failed");
  assert.deepEqual(
    [onItsWay(txid)?.conflictTxid, onItsWay(txid)?.paidInsteadSat],
    [rival, "899800"],
  );
  network.behaviour.broadcast = undefined;
  // The payee did receive 899,800 sat, if by another transaction, so paying again takes a
  // deliberate dismissal first.
  await assert.rejects(
    pay(PAYEE, 20_000),
    /^Error: This address was paid 0\.008998 BTC by transaction/,
  );
  dismissFailedSend({ txid });
  assert.equal((await pay(PAYEE, 20_000)).broadcastUnconfirmed, false);
});

test("a payment that loses its coin to a replacement is shown again, and ends as failed", async (t) => {
  const { network, openWallet } = await prepareWallet(t);
  await openWallet();
  const incoming = network.fund(getReceiveAddress().address, 500_000n);
  await until(({ balance }) => balance?.totalSat === "500000");
  const { txid } = await pay(PAYEE, 100_000);
  await until(({ pendingSends }) => getHistory().length === 2 && pendingSends.length === 0);

  // The replacement spends the coins of the incoming payment, which takes away the output that the
  // wallet's own payment relies on.
  const replacement = network.replace(incoming);
  await until(() => onItsWay(txid)?.lastAnswer?.refused);
  network.mine();
  await until(() => onItsWay(txid)?.status === "failed");
  const { replacedTxid, conflictTxid, paidInsteadSat } = onItsWay(txid)!;
  // paidInsteadSat is null because the replacement pays the wallet and not the payee. That also
  // explains the balance: 500,000 arrive after all, and the 100,000 never left.
  assert.deepEqual([replacedTxid, conflictTxid, paidInsteadSat], [incoming, replacement, null]);
  assert.equal(getBalance().confirmedSat, "500000");
});

test("two payments sent at once never spend the same coins", async (t) => {
  const { asked } = await prepareFundedWallet(t);
  // Both plans exist before either is sent, so both count on the same coin. The conflict can only
  // be caught while sending.
  const plans = await Promise.all(
    [PAYEE, OTHER_PAYEE].map((toAddress) =>
      prepareSend({ toAddress, amountSat: "20000", feeRateSatPerVb: 2 }),
    ),
  );
  const outcomes = await Promise.allSettled(plans.map(({ planId }) => send({ planId })));
  const failed = outcomes.filter((outcome) => outcome.status === "rejected");
  assert.equal(failed.length, 1);
  assert.match(String(failed[0]?.reason), /is still open .* and holds coins this payment needs/);
  assert.equal(asked(BROADCAST), 1);
});

test("a wallet that is locked while it signs sends nothing", async (t) => {
  const { walletFile, asked } = await prepareFundedWallet(t);
  const { planId } = await prepareSend({
    toAddress: PAYEE,
    amountSat: "20000",
    feeRateSatPerVb: 2,
  });
  // The expectation is attached before the wallet closes, so the rejection is handled whenever it
  // comes.
  const refused = assert.rejects(send({ planId }), {
    message: "Nothing was sent. The wallet was closed before the payment went out.",
  });
  // Signing takes several turns of the event loop.
  await new Promise(setImmediate);
  close();
  await refused;
  // No record was written either, so the next unlock won't show a payment that never existed.
  assert.ok(!existsSync(`${walletFile}.pending`));
  assert.equal(asked(BROADCAST), 0);
});

test("sends nothing before its record is on disk, and the same review can be tried again", async (t) => {
  const { walletFile, asked } = await prepareFundedWallet(t);
  const recordsFile = `${walletFile}.pending`;
  // A folder in the place of the records file makes saving fail. It's created after the wallet was
  // opened, so the plan can still be made.
  mkdirSync(recordsFile);
  const { planId } = await prepareSend({
    toAddress: PAYEE,
    amountSat: "20000",
    feeRateSatPerVb: 2,
  });
  await assert.rejects(
    send({ planId }),
    /^Error: The wallet could not save its record of this payment, so/,
  );
  assert.equal(asked(BROADCAST), 0);
  assert.deepEqual(getBitcoinState().pendingSends, []);
  // A failed save doesn't use up the plan, so the same planId works once the file can be written.
  rmSync(recordsFile, { recursive: true });
  assert.equal((await send({ planId })).broadcastUnconfirmed, false);
});

test("a payment whose refusal can't be saved stays open, but isn't sent again", async (t) => {
  const { network, walletFile, asked } = await prepareFundedWallet(t);
  const recordsFile = `${walletFile}.pending`;
  network.behaviour.broadcast = { takes: false, then: { refuse: "dust" } };
  // The delay opens a gap between the broadcast and its answer, in which the records file is
  // swapped for a folder.
  network.behaviour.answerAfterMs = 100;
  const paying = pay(PAYEE, 20_000);
  await until(() => asked(BROADCAST));
  // The first save came before the broadcast and succeeded. The second, which would note the
  // refusal, now fails.
  rmSync(recordsFile);
  mkdirSync(recordsFile);
  const sent = await paying;
  // The file on disk would still say that the payment is open, so it can't simply be ended as
  // refused. It stays listed but stopped, with the records as the reason, and the user may give it
  // up.
  assert.deepEqual(
    [sent.broadcastUnconfirmed, sent.stopped, sent.stoppedBecause, sent.lastAnswer?.refused],
    [true, true, "records", true],
  );
  network.behaviour.answerAfterMs = 0;
  // Leaves time for a repeated broadcast, which must not happen.
  await sleep(300);
  assert.equal(asked(BROADCAST), 1);
  assert.equal(getBitcoinState().pendingSends[0]?.canGiveUp, true);
});
