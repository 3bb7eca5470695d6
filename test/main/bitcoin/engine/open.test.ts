/*
 * Opens wallets through the engine against a local Electrum peer, bends that peer's behaviour, and
 * checks what the wallet then shows or refuses. The engine keeps one open wallet for the whole
 * module, so getBalance, getBitcoinState and the other getters take no wallet argument and answer
 * for the one opened last. Tests prepare a network and a wallet file, set network.behaviour, call
 * openWallet, and wait with until, which resolves with the state that satisfied its condition.
 * Behaviour has to be set before the step it should affect, because the wallet starts connecting
 * as soon as it's opened.
 */
import { pay, PASSWORD, PAYEE, prepareFundedWallet, prepareWallet, until } from "./support.js";
import assert from "node:assert/strict";
import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import type { BitcoinState } from "../../../../app/contract/records/bitcoin.js";
import {
  close,
  createWalletFile,
  dismissRecordsNotice,
  engine,
  getBalance,
  getBitcoinState,
  getHistory,
  getReceiveAddress,
  getSeedForDisplay,
  prepareSend,
} from "../../../../app/main/bitcoin/engine/index.js";
import { historyFileFor } from "../../../../app/main/bitcoin/history-store.js";
import {
  addressAt,
  deriveAccount,
  mnemonicToSeed,
  rootFromSeed,
} from "../../../../app/main/bitcoin/keys.js";
import { saveWallet } from "../../../../app/main/bitcoin/store.js";
import type { DesktopWindow } from "../../../../app/shell/index.js";
import { type ElectrumBehaviour, startElectrum } from "../../../../peers/electrum/index.js";

test("an open wallet shows an incoming payment, and then offers a fresh address", async (t) => {
  const { network, openWallet, walletFile } = await prepareWallet(t);
  // Gathers the arguments of each call, so the comparison below also proves that the server was
  // adopted exactly once.
  const adopted: unknown[] = [];
  const opened = await openWallet({ onServerAdopted: (...told) => adopted.push(told) });
  assert.equal(opened.walletFile, walletFile);
  assert.equal(opened.network, "signet");
  const first = getReceiveAddress();
  // In BIP 84 terms: native segwit, coin type 1 for test networks, first account, receiving chain,
  // index 0.
  assert.equal(first.path, "m/84'/1'/0'/0/0");
  await until(({ status }) => status === "running");
  assert.deepEqual(adopted, [[network.server, "signet"]]);
  const txid = network.fund(first.address, 60_000n);
  await until(({ balance }) => balance?.pendingSat === "60000");
  network.mine();
  await until(({ balance }) => balance?.confirmedSat === "60000");
  assert.deepEqual(getBalance(), {
    confirmedSat: "60000",
    sendableSat: "60000",
    totalSat: "60000",
    pendingSat: "0",
  });
  // The height depends on the simulated chain, so it's overwritten with 0 before comparing.
  // Everything else must match strictly, and an extra field in the row would fail too.
  const [row] = getHistory();
  assert.deepEqual(
    { ...row, height: 0 },
    { txid, height: 0, confirmations: 1, amountSat: "60000", direction: "in" },
  );
  assert.equal(getReceiveAddress().index, 1);

  // Closing takes effect within the call: the status has changed and the getters throw without
  // anything being awaited in between.
  close();
  assert.equal(getBitcoinState().status, "stopped");
  assert.throws(() => getBalance(), { message: "No Bitcoin wallet is open" });
});

test("a wallet that was created here shows money on the address types of other programs", async (t) => {
  const { network, openWallet } = await prepareWallet(t);
  await openWallet();
  const seed = mnemonicToSeed(getSeedForDisplay().mnemonic);
  // The wallet itself hands out addresses under purpose 84. Deriving an account under 49 from the
  // same seed gives an address it never offered, so the money shows up only if the scan covers the
  // other address types as well.
  const account = deriveAccount(rootFromSeed(seed), 49, "signet");
  network.fund(addressAt(account, 49, "signet", 0, 0).address, 70_000n);
  await until(({ balance }) => balance?.totalSat === "70000");
});

test("warns that an address may be used, except after a scan or when it can't have been given out yet", async (t) => {
  const { network, openWallet, walletFile } = await prepareWallet(t);
  // The peer greets and then says nothing, so neither of the next two openings can finish a scan.
  // The first can rule out earlier use because the wallet was only just created; at the second,
  // the address may already have been given out.
  network.behaviour.greetsOnly = "silence";
  await openWallet();
  assert.equal(getReceiveAddress().mayBeUsed, undefined);
  await openWallet();
  assert.equal(getReceiveAddress().mayBeUsed, true);

  network.behaviour.greetsOnly = undefined;
  // From here on the file holds a wallet with a past, and the first address is no longer the one
  // to offer.
  const { address } = network.createWallet(walletFile, PASSWORD, { transactions: 3 });
  await openWallet();
  // Read before the scan has a result, so the wallet can only offer its first address. After the
  // scan it moves on to the unused one and drops the warning, while firstAddress stays the same in
  // both answers.
  const { firstAddress, ...unscanned } = getReceiveAddress();
  assert.notEqual(unscanned.address, address);
  await until(({ balance }) => balance);
  const receiving = getReceiveAddress();
  assert.deepEqual([receiving.address, receiving.mayBeUsed], [address, undefined]);
  assert.deepEqual([receiving.firstAddress, unscanned.address], [firstAddress, firstAddress]);
});

test("a payment without a server is refused for that reason, not because coins are being read", async (t) => {
  const { network, openWallet } = await prepareWallet(t);
  network.behaviour.connections = "refused";
  await openWallet();
  await assert.rejects(
    prepareSend({ toAddress: PAYEE, amountSat: "1000", feeRateSatPerVb: 2 }),
    /^Error: Not connected to an Electrum server /,
  );
});

test("a first scan that keeps losing its connection continues where it was", async (t) => {
  const { network, openWallet, walletFile, asked } = await prepareWallet(t);
  const { balanceSat } = network.createWallet(walletFile, PASSWORD, { transactions: 300 });
  // The delay stretches the scan, so that each cut below falls in the middle of it.
  network.behaviour.answerAfterMs = 20;
  await openWallet();
  const GET = "blockchain.transaction.get";
  // The thresholds count requests since the start, not per connection, and stay below the 300
  // transactions, so work remains at each cut.
  for (const count of [50, 130, 210]) {
    await until(() => asked(GET) >= count);
    network.disconnect();
    // The loss has to be seen first. Otherwise the next wait would be satisfied by the old
    // connection, before the wallet has noticed that it's gone.
    await until(({ server }) => server === null);
    const { status } = await until(({ server }) => server);
    assert.equal(status, "scanning");
  }
  const { balance, lastError } = await until((state) => state.balance);
  assert.deepEqual([balance!.totalSat, lastError], [String(balanceSat), null]);
  // Only the requests that were in progress are repeated.
  assert.ok(asked(GET) <= 300 + 3 * 150, `${asked(GET)} transactions asked for`);
  // The same ceiling applies to history lookups: 300 + 3 * 150 = 750, which allows each of the
  // three cuts to repeat up to 150 requests.
  assert.ok(asked("blockchain.scripthash.get_history") <= 300 + 3 * 150);
});

test("leaves a server that only greets for one that works, and remembers only the latter", async (t) => {
  const { network: good, openWallet, walletFile } = await prepareWallet(t);
  const HISTORY = "blockchain.scripthash.get_history";
  const GET = "blockchain.transaction.get";
  // Each of these peers gets past the greeting and fails later: by silence, a cut, an error, or a
  // reply of the wrong shape. A successful greeting is therefore not enough for a server to be
  // adopted.
  const behaviours: ElectrumBehaviour[] = [
    { greetsOnly: "silence" },
    { greetsOnly: "cut" },
    { greetsOnly: { refuse: "server busy" } },
    { silentMethods: [GET] },
    { errors: { [HISTORY]: "history too large" } },
    { errors: { [HISTORY]: "Too many history entries" } },
    { lies: { "blockchain.headers.subscribe": () => null } },
    { lies: { [HISTORY]: () => ({}) } },
  ];
  await openWallet();
  // The payment gives the history a transaction to fetch. Without one, the peer that is silent
  // only on that method would have nothing to be silent about.
  good.fund(getReceiveAddress().address, 60_000n);
  await until(({ balance }) => balance?.totalSat === "60000");
  for (const behaviour of behaviours) {
    // Both servers serve the same chain, so the balance is the same wherever it's read, and only
    // the adoption tells which one was accepted.
    const bad = await startElectrum({ chain: good.chain });
    t.after(() => bad.stop());
    Object.assign(bad.behaviour, behaviour);
    const adopted: unknown[] = [];
    // The wallet has to ask for everything again.
    close();
    rmSync(historyFileFor(walletFile));
    await openWallet({
      serversFor: () => [bad.server, good.server],
      preferredFor: () => bad.server,
      onServerAdopted: (server) => adopted.push(server),
    });
    const { balance } = await until((state) => state.balance);
    assert.equal(balance!.totalSat, "60000");
    // The behaviour is passed as the message, so a failure names the round it happened in.
    assert.deepEqual(adopted, [good.server], JSON.stringify(behaviour));
  }
});

test("leaves a slow server during the first scan, and goes on elsewhere with what it has read", async (t) => {
  // One request may wait a minute, far longer than firstLookMs, so the wallet can change servers
  // before any request times out.
  const timing = { firstLookMs: 3_000, requestTimeoutMs: 60_000 };
  const { network, openWallet, walletFile, asked } = await prepareWallet(t, timing);
  const { balanceSat } = network.createWallet(walletFile, PASSWORD, { transactions: 300 });
  const other = await startElectrum({ chain: network.chain });
  t.after(() => other.stop());
  network.behaviour.answerAfterMs = 20;
  await openWallet({
    serversFor: () => [network.server, other.server],
    preferredFor: () => network.server,
  });
  const GET = "blockchain.transaction.get";
  // At most 150 of them still wait for an answer.
  await until(() => asked(GET) >= 200);
  // The brake comes on only now, when at least 200 - 150 = 50 transactions have been read. The
  // other server then needs to deliver 250 at most, which is why fewer than 300 requests there
  // prove that the first results were kept.
  network.behaviour.bytesPerSecond = 100;
  const { balance, server } = await until((state) => state.balance);
  assert.deepEqual([balance!.totalSat, server], [String(balanceSat), other.server]);
  assert.ok(other.requests.get(GET)! < 300);
});

test("an unlock shows the last balance at once, and pays while a slow server is still being asked", async (t) => {
  const { network, openWallet, walletFile } = await prepareWallet(t, { requestTimeoutMs: 30_000 });
  const { balanceSat } = network.createWallet(walletFile, PASSWORD, { transactions: 100 });
  await openWallet();
  // The first session has to finish its scan, since what it learns is what the next unlock shows.
  await until(({ status }) => status === "running");
  const known = [getHistory(), getReceiveAddress()];

  close();
  // With no connection possible, the balance below can only come from what was saved on disk.
  network.behaviour.connections = "refused";
  await openWallet();
  const { balance, status } = await until((state) => state.balance);
  assert.deepEqual([balance!.totalSat, status], [String(balanceSat), "connecting"]);
  // The flag is blanked on both sides because an unlock without a scan may warn about the address,
  // while the finished scan before it didn't. The address itself and the history must be
  // identical.
  assert.deepEqual(
    [getHistory(), { ...getReceiveAddress(), mayBeUsed: undefined }],
    [known[0], { ...known[1], mayBeUsed: undefined }],
  );
  await assert.rejects(pay(PAYEE, 50_000), /^Error: Not connected to an Electrum server /);

  close();
  network.behaviour.connections = undefined;
  // Throttling together with 4,000 additions to the account keeps the new scan busy for longer
  // than the payment takes, as the status after it confirms.
  network.behaviour.throttles = true;
  network.account.add(4_000);
  await openWallet();
  await pay(PAYEE, 50_000);
  assert.equal(getBitcoinState().status, "scanning");
  assert.equal(network.mempool().length, 1);
});

test("keeps the balance of an address that the server can no longer list", async (t) => {
  const { network, openWallet } = await prepareFundedWallet(t);
  // A limit of 1 is already enough to make the funded address too long to list. When another
  // server is available the wallet leaves over such an error; here there is none, so it keeps the
  // known balance and marks the state as cut short.
  network.behaviour.tooLongHistory = 1;
  for (const tooLongError of ["history too large", "Too many history entries"]) {
    network.behaviour.tooLongError = tooLongError;
    await openWallet();
    const { balance } = await until(({ isCutShort }) => isCutShort);
    assert.equal(balance!.confirmedSat, "1000000");
    // Each wording of the error gets an unlock of its own, so the second round can't pass on the
    // state left by the first.
    close();
  }
});

test("keeps asking the only server until it works", async (t) => {
  const { network, openWallet } = await prepareWallet(t);
  network.behaviour.greetsOnly = { refuse: "warming up" };
  await openWallet();
  // Waiting for an error first proves that an attempt has failed. The pause after it leaves time
  // for more refusals before the server recovers.
  await until(({ lastError }) => lastError);
  await sleep(500);
  network.behaviour.greetsOnly = undefined;
  await until(({ balance }) => balance);
});

test("a slow connection to the only server slows down a first scan, but doesn't end it", async (t) => {
  // The scan takes several times as long as one request may.
  const timing = { firstLookMs: 100, requestTimeoutMs: 2_000 };
  const { network, openWallet, walletFile, asked } = await prepareWallet(t, timing);
  const { balanceSat } = network.createWallet(walletFile, PASSWORD, { transactions: 300 });
  network.behaviour.bytesPerSecond = 60_000;
  await openWallet();
  const problems = new Set<string | null>();
  // The condition also records the error of each state it's shown. A set that holds nothing but
  // null means that no problem turned up along the way, not merely that none was left at the end.
  const { balance } = await until((state) => {
    problems.add(state.lastError);
    return state.balance;
  }, 60_000);
  assert.equal(balance!.totalSat, String(balanceSat));
  assert.deepEqual([...problems], [null]);
  // A connection that was given up and opened again would have to greet once more and raise this
  // count.
  assert.equal(asked("server.version"), 2);
});

test("shows a payment that the server didn't announce with its block, at the cost of one request", async (t) => {
  const { network, openWallet } = await prepareWallet(t);
  const ADDRESS = "blockchain.scripthash.subscribe";
  network.behaviour.untoldNews = [ADDRESS];
  await openWallet();
  await until(({ balance }) => balance);
  // Sums over all methods, so an extra request of whatever kind breaks the exact comparison below.
  const countRequests = () => [...network.requests.values()].reduce((sum, count) => sum + count, 0);
  const before = countRequests();
  network.mine();
  // The order matters: first a request has to go out, then the refresh has to end. Checking only
  // the second could succeed before the wallet has reacted to the block at all.
  await until(() => countRequests() > before);
  await until(({ scanning }) => !scanning);
  assert.equal(countRequests(), before + 1);
  network.fund(getReceiveAddress().address, 60_000n);
  network.mine();
  await until(({ balance }) => balance?.confirmedSat === "60000");
});

test("a wallet that can't be opened leaves the open one as it is", async (t) => {
  const { openWallet, walletFile } = await prepareWallet(t);
  const wrong = { message: "Wrong password (or corrupt wallet file)" };
  await assert.rejects(openWallet({ password: "wrong" }), wrong);
  // With no wallet open, the failure becomes part of the state. Once one is open, as below,
  // failures reach the caller alone, and the state stays exactly as it was.
  assert.equal(getBitcoinState().lastError, wrong.message);

  await openWallet();
  const before = await until(({ balance }) => balance);
  const pushed: BitcoinState[] = [];
  // Stands for a window with just the two methods given here. It's attached after the wallet has
  // settled, so whatever arrives in pushed was caused by the failed attempts.
  const window = {
    isDestroyed: () => false,
    send: (_: string, state: BitcoinState) => void pushed.push(state),
  };
  engine.init(window as unknown as DesktopWindow);
  await assert.rejects(openWallet({ password: "wrong" }), wrong);
  await assert.rejects(openWallet({ serversFor: () => [] }), {
    message: "No Electrum servers configured for signet",
  });
  const damaged = `${walletFile}.damaged.btcw`;
  // The file is encrypted correctly with the right password, so opening it gets past the
  // decryption and fails only at the three-word phrase.
  saveWallet(damaged, { version: 1, mnemonic: "no such phrase", createdAt: 1 }, PASSWORD);
  await assert.rejects(openWallet({ walletFile: damaged }), /^Error: Expected 12–24 words, got 3/);
  assert.deepEqual(getBitcoinState(), before);
  assert.deepEqual(pushed, []);
});

test("an unlock that fails halfway doesn't look as if it were still running", async (t) => {
  const { openWallet } = await prepareWallet(t);
  // The clock throws once the opening is under way, which leaves a half-started session to be
  // cleaned up.
  const now = () => {
    throw new Error("no clock");
  };
  await assert.rejects(openWallet({ timing: { now } }), { message: "no clock" });
  const { status, lastError } = getBitcoinState();
  assert.deepEqual({ status, lastError }, { status: "stopped", lastError: "no clock" });
});

test("opens a wallet before any server replies, and says when none does", async (t) => {
  const { network, openWallet, walletFile } = await prepareWallet(t);
  await network.stop();
  // Not awaited: the lines below read the state in the same turn, so the wallet has to be unlocked
  // before the opening first waits for the network. The promise still resolves when no server
  // answers, and the problem is then found in lastError.
  const connected = openWallet();
  const { status, walletFile: shown, lastError } = getBitcoinState();
  assert.deepEqual([status, shown, lastError], ["connecting", walletFile, null]);
  assert.equal(getSeedForDisplay().wordCount, 12);
  assert.match(getReceiveAddress().address, /^tb1q/);
  await connected;
  assert.match(getBitcoinState().lastError!, /^No server has answered/);
});

test("when two wallets are opened at once, the later one stays open", async (t) => {
  const { openWallet, walletFile } = await prepareWallet(t);
  const other = path.join(path.dirname(walletFile), "other.btcw");
  createWalletFile({ walletFile: other, password: PASSWORD, network: "signet" });
  // Both calls start in the same turn. Waiting for "running" afterwards lets the later one connect
  // before the check of which file is open.
  await Promise.all([openWallet(), openWallet({ walletFile: other })]);
  await until(({ status }) => status === "running");
  assert.equal(getBitcoinState().walletFile, other);
});

test("records that can't be read stay where they are, and nothing can be paid meanwhile", async (t) => {
  const { openWallet, walletFile } = await prepareWallet(t);
  const recordsFile = `${walletFile}.pending`;
  // Reading it fails for every user, root included.
  mkdirSync(recordsFile);
  await openWallet();
  const fileName = path.basename(recordsFile);
  // The notice carries the bare file name, not the whole path.
  assert.deepEqual(getBitcoinState().recordsNotice, { kind: "out-of-reach", fileName });
  await assert.rejects(
    prepareSend({ toAddress: PAYEE, amountSat: "1000", feeRateSatPerVb: 1 }),
    (error: Error) =>
      error.message.startsWith("No payment can be made from this wallet right now: ") &&
      error.message.includes(` ${fileName},`),
  );
  assert.throws(
    () => dismissRecordsNotice(),
    /^Error: This notice stays until the wallet can read/,
  );
  // An unreadable file isn't moved aside or replaced, unlike the corrupt one in the next test,
  // whose content can be read but not used.
  assert.ok(statSync(recordsFile).isDirectory());
});

test("keeps corrupt records under another name, and tells the user once", async (t) => {
  const { openWallet, walletFile } = await prepareWallet(t);
  writeFileSync(`${walletFile}.pending`, "{}");
  await openWallet();
  const notice = getBitcoinState().recordsNotice;
  // This also narrows the type, since keptAs is read from this kind of notice below.
  assert.ok(notice?.kind === "set-aside");
  assert.equal(notice.keptAs.length, 1);
  // Opening again must repeat the very same notice: it lasts until the user dismisses it, not
  // until the next unlock.
  await openWallet();
  assert.deepEqual(getBitcoinState().recordsNotice, notice);
  dismissRecordsNotice();
  await openWallet();
  assert.equal(getBitcoinState().recordsNotice, null);
  // Dismissing is remembered through the suffix added to the kept file's name. The content stays
  // untouched under the new name.
  const kept = `${path.join(path.dirname(walletFile), notice.keptAs[0]!.name)}.noted`;
  assert.equal(readFileSync(kept, "utf8"), "{}");
});

test("after a sleep the wallet tests its connection, and replaces a dead one", async (t) => {
  const { network, openWallet, asked } = await prepareWallet(t);
  await openWallet();
  await until(({ status, scanning }) => status === "running" && !scanning);
  // The connection stays open but leaves pings unanswered, which is how a dead one looks from the
  // wallet's side.
  network.behaviour.silentMethods = ["server.ping"];
  const connections = asked("server.version");
  engine.handleSystemResume(0);
  // The server is the same before and after, so its presence proves nothing by itself. Only a
  // further greeting shows that a new connection was made.
  await until(({ server }) => server !== null && asked("server.version") > connections);
});
