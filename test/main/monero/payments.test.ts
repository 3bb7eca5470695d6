/*
 * Pays from alice's wallet through the application's own payment code, on a network whose node
 * endpoint can be told to drop, delay or replace replies. A second wallet program has bob's wallet
 * open and shows what really arrives. The tests share one chain and alice's coins, so they wait
 * for her balance and mine blocks between payments, and count what arrives on a fresh account of
 * bob's. Many of them leave a payment open, noted in a wallet attribute, and then check that a
 * later payment or resumeSettling() settles it without paying twice.
 */
import assert from "node:assert/strict";
import { once } from "node:events";
import { mkdirSync, rmSync } from "node:fs";
import path from "node:path";
import { after, afterEach, before, mock, test } from "node:test";
import { setTimeout as delay } from "node:timers/promises";
import { pay, type UnknownPayment } from "../../../app/main/monero/payments/pay.js";
import { resumeSettling } from "../../../app/main/monero/payments/settle.js";
import { getLiveProgram } from "../../../app/main/monero/running-program.js";
import { startMoneroWalletRpc } from "../../../app/main/monero/program/start.js";
import { stopMoneroWalletRpc } from "../../../app/main/monero/program/stop.js";
import { walletRpcCall } from "../../../app/main/monero/rpc/calls.js";
import { inTurn } from "../../../app/main/monero/turns.js";
import * as walletSession from "../../../app/main/wallets/wallet-session.js";
import { moneroIsMissing, startMonero, type MoneroNetwork } from "../../../peers/monero/index.js";
import { dataFolder } from "../../support/data-folder.js";

/**
 * Amounts are bigints in the smallest unit, so 1 XMR is 1_000_000_000_000 and sums stay exact.
 */
const XMR = 10n ** 12n;
const MINUTE_MS = 60_000;
const PAYMENT = "/sendrawtransaction";
/** Requested when it's unknown whether the node has a payment. */
const LOOK = "/get_transactions";
/** Requested while a payment is built. */
const DECOYS = "/get_outs.bin";
/**
 * This wallet attribute has a value as long as a payment is open. settled() polls it, and a
 * refused payment must leave it empty.
 */
const NOTE = "zuderud_eviduv_open_payment";
/**
 * The node gets the payment, but the connection breaks before the wallet hears of it.
 */
const LOST = { takes: true, then: "resets" } as const;

let network: MoneroNetwork;
let alice: ReturnType<MoneroNetwork["addWallet"]>;
let bob: ReturnType<MoneroNetwork["addWallet"]>;
let bobRpc: Awaited<ReturnType<MoneroNetwork["openWalletProgram"]>>["rpc"];

const walletDir = path.join(dataFolder, "wallets");

async function call<Result>(method: string, params: object = {}): Promise<Result> {
  // The cast checks nothing, so a wrong Result type shows only where a field is read.
  return (await walletRpcCall({ method, params, timeoutMs: 30_000 })).result as Result;
}

async function startProgram(): Promise<void> {
  await startMoneroWalletRpc(network.launchIn(walletDir));
}

async function crash(): Promise<void> {
  const { child } = getLiveProgram()!;
  // SIGKILL gives the program no chance to save. The exit event can't come before this function
  // yields, so listening for it after the kill is early enough.
  child.kill("SIGKILL");
  await once(child, "exit");
}

/** Only a recorded payment has its recipients, and the key that proves it to them. */
async function assertRecorded(txid: string, address: string, amount = XMR): Promise<void> {
  type Found = { transfer: { destinations?: object[] } };
  const { transfer } = await call<Found>("get_transfer_by_txid", { txid });
  // The program reports amounts as JSON numbers, hence the conversion from bigint.
  assert.deepEqual(transfer.destinations, [{ address, amount: Number(amount) }]);
  assert.match((await call<{ tx_key: string }>("get_tx_key", { txid })).tx_key, /^[0-9a-f]{64}/);
}

/** Does what the request that opens a wallet does. */
async function open({ file, password }: typeof alice): Promise<void> {
  // This runs at once, while the rest waits for its turn. So the session is already locked while
  // an earlier payment is still being built, which the test of a lock during a payment relies on.
  walletSession.forgetPassword({ chain: "monero" });
  await inTurn(async () => {
    // Closing fails if no wallet is open, as after a fresh start of the program, and that is fine
    // here.
    await call("close_wallet").catch(() => {});
    await call("open_wallet", { filename: path.basename(file), password });
    walletSession.recordPassword({ chain: "monero", walletFile: file, password });
  });
  await refresh();
}

/** The first refresh after an opening may read nothing, and after a broken connection it fails. */
async function refresh(): Promise<void> {
  const { height } = await network.rpc<{ height: number }>("get_info");
  // One refresh isn't enough, so this repeats until the wallet has read as many blocks as the node
  // has. A failed refresh waits 100 ms, so that a broken connection doesn't make a busy loop.
  while ((await call<{ height: number }>("get_height")).height < height) {
    await call("refresh").catch(() => delay(100));
  }
}

/** An account of bob's that nothing else pays to. */
async function newRecipient(): Promise<{ address: string; account: number }> {
  const created = await bobRpc<{ address: string; account_index: number }>("create_account");
  return { address: created.address, account: created.account_index };
}

/** What the account has once everything pending is mined. Alice's change can then be spent again, too. */
async function received(account: number): Promise<bigint> {
  // Monero locks new outputs for ten blocks, so mining fewer would leave change that the next
  // payment can't use.
  await network.mine(10);
  const { height } = await network.rpc<{ height: number }>("get_info");
  while ((await bobRpc<{ height: number }>("get_height")).height < height) await bobRpc("refresh");
  const { balance } = await bobRpc<{ balance: number }>("get_balance", { account_index: account });
  // A JSON number is exact up to 2^53, about 9007 XMR, and the accounts here get a few XMR at
  // most.
  return BigInt(balance);
}

async function balanceOfAlice(): Promise<bigint> {
  await refresh();
  // BigInt() takes a number and a decimal string alike. The balance includes change that is still
  // locked, so it's right straight after a payment, before anything is mined.
  return BigInt((await call<{ balance: number | string }>("get_balance")).balance);
}

async function transferTo(address: string, amount = XMR) {
  const { result } = await pay({ destinations: [{ address, amount: String(amount) }] });
  return result as { tx_hash: string; fee: number; amount: number };
}

async function settled(): Promise<void> {
  // There is no limit here: if a payment is never settled, the test hangs instead of failing.
  while ((await call<{ value: string }>("get_attribute", { key: NOTE })).value) await delay(500);
}

function mendEndpoint(): void {
  // The object is changed in place because tests keep their own reference to it. Requests go on
  // being counted, which is why tests compare with an earlier count and not with zero.
  Object.assign(network.endpoint.behaviour, {
    payments: undefined,
    failing: undefined,
    delaysMs: undefined,
  });
}

/** Returns the error of a payment with an unknown outcome, without the long wait before the search for it ends. */
async function failureInTheEnd(payment: Promise<unknown>): Promise<Partial<UnknownPayment>> {
  const { requests } = network.endpoint;
  // The payment has been started by the caller, but no request of it can be counted before this
  // function first awaits, so the count is still the old one.
  const looks = requests[LOOK] ?? 0;
  // The handler has to be attached before the wait below, or an early failure would be an
  // unhandled rejection.
  const failing = failure(payment);
  while ((requests[LOOK] ?? 0) === looks) await delay(20);
  // The real clock is taken before it's replaced, since the replacement would otherwise call
  // itself without end.
  const now = performance.now.bind(performance);
  // Once the first look has been made, the clock jumps ahead by a minute. A search that began at
  // 5,000 ms then reads at least 65,000 ms and finds its time used up.
  const later = mock.method(performance, "now", () => now() + MINUTE_MS);
  return failing.finally(() => later.mock.restore());
}

async function failure(payment: Promise<unknown>): Promise<Partial<UnknownPayment>> {
  // Both handlers go to the same then(), so what assert.fail() throws isn't mistaken for the
  // payment's own error.
  return payment.then(
    () => assert.fail("the payment went through"),
    (error: UnknownPayment) => error,
  );
}

before(async () => {
  if (moneroIsMissing) return;
  network = await startMonero();
  alice = network.addWallet("alice", path.join(walletDir, "alice"));
  bob = network.addWallet("bob", path.join(walletDir, "bob"));
  await startProgram();
  await open(alice);
  const folder = path.join(dataFolder, "recipient");
  // The same wallet again in a folder of its own, for a second program. The application's program
  // has one wallet open at a time, and that is usually alice's.
  const { password } = network.addWallet("bob", path.join(folder, "bob"));
  ({ rpc: bobRpc } = await network.openWalletProgram(folder));
  await bobRpc("open_wallet", { filename: "bob", password });
});

afterEach(() => {
  // Without Monero, before() returns early and there is no network to mend.
  if (network) mendEndpoint();
  // Some tests move Date ahead by eleven minutes, which mustn't reach the next one.
  mock.timers.reset();
});

after(async () => {
  await stopMoneroWalletRpc();
  await network?.stop();
});

const withMonero = { skip: moneroIsMissing };

test("a payment arrives, and the wallet remembers whom it paid", withMonero, async () => {
  const { address, account } = await newRecipient();
  const before = await balanceOfAlice();
  // The amount uses all twelve decimals, 1.234567890123 XMR, so any rounding on the way would
  // show.
  const { tx_hash: txid, fee } = await transferTo(address, 1_234_567_890_123n);
  assert.equal(await balanceOfAlice(), before - 1_234_567_890_123n - BigInt(fee));
  // As after a crash, only what was saved counts.
  await crash();
  await startProgram();
  await open(alice);
  assert.equal(await received(account), 1_234_567_890_123n);
  await assertRecorded(txid, address, 1_234_567_890_123n);
});

test(
  "a payment that the node has counts as sent, whatever happened to its reply",
  withMonero,
  async () => {
    const { address, account } = await newRecipient();
    const before = await balanceOfAlice();
    network.endpoint.behaviour.payments = LOST;
    // No error is expected: after the broken reply, the node is asked for the payment and has it.
    const { fee } = await transferTo(address);
    mendEndpoint();
    assert.equal(await received(account), XMR);
    assert.equal(await balanceOfAlice(), before - XMR - BigInt(fee));
    // The user knows that the first one went out, so the second one is intended.
    await transferTo(address);
    assert.equal(await received(account), 2n * XMR);
  },
);

test(
  "a payment with an unknown outcome stays open until it is found mined",
  withMonero,
  async () => {
    const { address, account } = await newRecipient();
    const before = await balanceOfAlice();
    network.endpoint.behaviour.payments = LOST;
    // With the look failing as well, there is no way to learn whether the node has the payment.
    network.endpoint.behaviour.failing = { [LOOK]: "resets" };
    const error = await failureInTheEnd(transferTo(address));
    assert.match(error.message!, /^\[SEND_OUTCOME_UNKNOWN\]/);
    assert.match(error.txid!, /^[0-9a-f]{64}$/);

    // The block is mined while the looks still fail, so the payment is already in the chain when
    // the wallet can ask again.
    await network.mine(1);
    mendEndpoint();
    // The attempt to pay again settles the open payment first. It's refused because the user may
    // not know yet that the first one went out, and going ahead would pay twice.
    assert.match((await failure(transferTo(address))).message!, /has gone out after all/);
    assert.equal(await received(account), XMR);
    const { transfer } = await call<{ transfer: { type: string; fee: number } }>(
      "get_transfer_by_txid",
      { txid: error.txid },
    );
    // A type of "out" means that the wallet has seen it in a block, not merely as pending.
    assert.equal(transfer.type, "out");
    assert.equal(await balanceOfAlice(), before - XMR - BigInt(transfer.fee));

    // The user can still choose to pay once more.
    await transferTo(address);
    assert.equal(await received(account), 2n * XMR);
  },
);

test(
  "records a payment only once when it's mined while the node is asked for it",
  withMonero,
  async () => {
    const { address, account } = await newRecipient();
    const before = await balanceOfAlice();
    const { requests, behaviour } = network.endpoint;
    const asked = requests[LOOK] ?? 0;
    behaviour.payments = LOST;
    // The slow answer leaves three seconds in which the payment is mined and the wallet refreshed,
    // while pay() still waits to learn whether the node has it.
    behaviour.delaysMs = { [LOOK]: 3000 };
    const paying = transferTo(address);
    while ((requests[LOOK] ?? 0) === asked) await delay(50);
    delete behaviour.payments;
    await network.mine(1);
    // The program does the same by itself every 20 seconds.
    void call("refresh").catch(() => {});
    const { fee } = await paying;
    assert.equal(await balanceOfAlice(), before - XMR - BigInt(fee));
    assert.equal(await received(account), XMR);
    // The same sum has to hold before and after the ten blocks that received() mines, so a second
    // record of the payment can't hide until then.
    assert.equal(await balanceOfAlice(), before - XMR - BigInt(fee));
  },
);

test("a node that lags behind doesn't make a payment look lost", withMonero, async () => {
  const { address, account } = await newRecipient();
  await balanceOfAlice();
  const { behaviour } = network.endpoint;
  behaviour.payments = LOST;
  behaviour.failing = { [LOOK]: "resets" };
  const { txid } = await failure(transferTo(address));
  // After eleven minutes a payment that the node doesn't have can be given up, as the test of one
  // that never went out shows. So only the node's low height can keep this one open.
  mock.timers.enable({ apis: ["Date"], now: Date.now() + 11 * MINUTE_MS });
  const answer = (content: object) => ({ body: JSON.stringify(content) });
  // The node denies having the payment, but it also reports a height of just 20, behind what the
  // wallet has read. Its denial therefore proves nothing.
  behaviour.failing = {
    [LOOK]: answer({ status: "OK", missed_tx: [txid] }),
    get_info: answer({ result: { status: "OK", height: 20 } }),
  };
  // The amount differs from that of the open payment, and it's still refused: an open payment
  // blocks any other, not only a repetition.
  assert.match((await failure(transferTo(address, 2n * XMR))).message!, /isn't settled yet/);
  mendEndpoint();
  await settled();
  // This call fails if the wallet doesn't know the payment, so it needs no assertion.
  await call("get_transfer_by_txid", { txid });
  assert.equal(await received(account), XMR);
});

test("sends nothing when the disk is full, and says why", withMonero, async () => {
  const { address, account } = await newRecipient();
  await balanceOfAlice();
  // The program writes this file first when it saves.
  const inTheWay = `${alice.file}.new`;
  // A folder with something in it can't be opened as a file or simply replaced by one, so the save
  // fails as it would for lack of space.
  mkdirSync(path.join(inTheWay, "full"), { recursive: true });
  const { message, txid } = await failure(transferTo(address));
  rmSync(inTheWay, { recursive: true });
  assert.match(message!, /^Nothing was sent, .* free space/);
  // An error without a txid means that there is no payment to look for, so the next one may go out
  // at once.
  assert.equal(txid, undefined);
  await transferTo(address, 2n * XMR);
  assert.equal(await received(account), 2n * XMR);
});

// The second value says whether the node takes the payment before the crash, the third whether a
// block is mined before the program starts again.
for (const [what, takes, isMined] of [
  ["that never reached the node is sent", false, false],
  ["that waits in the node's pool is recorded", true, false],
  ["that has been mined meanwhile is found", true, true],
] as const) {
  test(`after a crash, a payment ${what} once the wallet is open`, withMonero, async () => {
    const { address, account } = await newRecipient();
    const before = await balanceOfAlice();
    const { requests, behaviour } = network.endpoint;
    const sent = requests[PAYMENT] ?? 0;
    // The node never replies, so pay() is still waiting when the program is killed.
    behaviour.payments = { takes, then: "hangs" };
    const paying = failure(transferTo(address));
    while ((requests[PAYMENT] ?? 0) === sent) await delay(50);
    await delay(500);
    await crash();
    const { message, txid } = await paying;
    assert.match(message!, /^\[SEND_OUTCOME_UNKNOWN\]/);

    mendEndpoint();
    if (isMined) await network.mine(1);
    await startProgram();
    await open(alice);
    // It isn't awaited, because settled() watches the result in the wallet itself.
    void resumeSettling();
    await settled();
    // A mined payment is found by reading the chain, which doesn't reveal recipients, so there is
    // nothing of the kind to check in that case.
    if (!isMined) await assertRecorded(txid!, address);
    assert.equal(await received(account), XMR);
    const { transfer } = await call<{ transfer: { fee: number } }>("get_transfer_by_txid", {
      txid,
    });
    assert.equal(await balanceOfAlice(), before - XMR - BigInt(transfer.fee));
  });
}

test("a payment that never went out isn't sent by surprise later", withMonero, async () => {
  const { address, account } = await newRecipient();
  network.endpoint.behaviour.payments = { takes: false, then: "resets" };
  const error = await failureInTheEnd(transferTo(address));
  // The payment had been built and had an id, although the node never got it.
  assert.ok(error.txid);
  mock.timers.enable({ apis: ["Date"], now: Date.now() + 11 * MINUTE_MS });
  mendEndpoint();
  const other = await transferTo(address, 2n * XMR);
  assert.notEqual(other.tx_hash, error.txid);
  // Exactly 2 XMR arrive. With the first payment sent late, it would be 3.
  assert.equal(await received(account), 2n * XMR);
});

test(
  "a lock neither interrupts a payment nor lets it go out from the next wallet",
  withMonero,
  async () => {
    const { address, account } = await newRecipient();
    const { requests } = network.endpoint;
    // Decoys are requested while a payment is built, so a rise of this count shows that pay() is
    // at work but not yet done.
    const built = requests[DECOYS] ?? 0;
    const paying = transferTo(address);
    while ((requests[DECOYS] ?? 0) === built) await delay(5);
    // The order matters: the switch begins during the first payment, and the second payment is
    // requested during the switch. The first must finish in alice's wallet, and the second must
    // not be made from bob's.
    const switching = open(bob);
    const late = failure(transferTo(address));
    const { tx_hash: txid } = await paying;
    await switching;
    assert.match((await late).message!, /locked or changed/);
    await open(alice);
    await call("get_transfer_by_txid", { txid });
    assert.equal(await received(account), XMR);
  },
);

test("pays an honest fee at every priority", withMonero, async () => {
  const { address, account } = await newRecipient();
  const priorities = [0, 1, 2, 3, 4];
  for (const priority of priorities) {
    await balanceOfAlice();
    await pay({ destinations: [{ address, amount: String(XMR) }], priority });
    // The change of each payment has to be unlocked before the next one can count on it.
    await network.mine(10);
  }
  assert.equal(await received(account), BigInt(priorities.length) * XMR);
});

test("sends nothing to a node that asks for a far too high fee", withMonero, async () => {
  const { address } = await newRecipient();
  const { behaviour } = network.endpoint;
  const honest = await network.rpc<{ fees: number[] }>("get_fee_estimate");
  const before = await balanceOfAlice();
  // The fee can be inflated through the rates or through the mask, to a multiple of which the fee
  // is rounded up. With a mask of 65e12 it's at least 65 XMR, however small the payment.
  for (const falseFees of [
    { fee: 2e7, fees: honest.fees.map((fee) => 1000 * fee) },
    { quantization_mask: 65e12 },
    // More than the wallet has.
    { fee: 1e12, fees: [1e12, 1e12, 1e12, 1e12] },
    { quantization_mask: 1e15 },
  ]) {
    const body = JSON.stringify({ id: "0", jsonrpc: "2.0", result: { ...honest, ...falseFees } });
    behaviour.failing = { get_fee_estimate: { body } };
    // The program asks for the fees once a block.
    await network.mine(1);
    await refresh();
    const { message } = await failure(transferTo(address));
    assert.match(message!, /far too high network fee\. Choose another node/, body);
    // The refusal comes before anything is noted as open, so the next payment isn't held up.
    assert.equal((await call<{ value: string }>("get_attribute", { key: NOTE })).value, "");
  }
  mendEndpoint();
  await network.mine(1);
  assert.equal(await balanceOfAlice(), before);
  // This takes every coin, so none is set aside for what was refused.
  await transferTo(alice.address, before - XMR / 100n);
  await network.mine(10);
});

test("says what to do when there isn't enough for the fee", withMonero, async () => {
  const { address } = await newRecipient();
  await balanceOfAlice();
  const { unlocked_balance } = await call<{ unlocked_balance: number }>("get_balance");
  // The whole unlocked balance is asked for, which leaves nothing for the fee.
  const error = await failure(transferTo(address, BigInt(unlocked_balance)));
  assert.match(error.message!, /^Nothing was sent\. .* Send a little less/);
});

test(
  "what another copy of the wallet has spent can't be paid, and isn't reported as lost",
  withMonero,
  async () => {
    const { address, account } = await newRecipient();
    await balanceOfAlice();
    const folder = path.join(dataFolder, "copy");
    const { password } = network.addWallet("alice", path.join(folder, "alice"));
    const { rpc } = await network.openWalletProgram(folder);
    await rpc("open_wallet", { filename: "alice", password });
    await rpc("refresh");
    // The copy spends alice's coins, but the application's program hasn't read of it and still
    // counts them as its own. It builds a payment that the node refuses as a double spend. Tests
    // that pay from alice have to come before this one.
    await rpc("sweep_all", { address: bob.address });
    assert.match(
      (await failure(transferTo(address))).message!,
      /refused this payment, and nothing/,
    );
    assert.equal(await received(account), 0n);
  },
);
