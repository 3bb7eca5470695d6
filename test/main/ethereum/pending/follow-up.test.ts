/*
 * Follows payments after their broadcast, against scripted endpoints and a clock that the tests
 * move. The usual course is to open a wallet, pay, await the report, change what the endpoints
 * hold or answer, and let time pass with `wait`, during which the wallet looks for the payment,
 * resends it and settles its record. Records are updated in place, so one taken before a wait
 * shows the outcome after it, while a session from `open` has to be read through its own payload.
 * A record without a status is still open.
 */
import {
  endpoint,
  type Endpoint,
  mineAt,
  MINUTE_MS,
  openWallet,
  OTHER_PAYEE,
  pay,
  PAYEE,
} from "../scripted-network.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { explainMissingReceipt } from "../../../../app/main/ethereum/pending/missing-receipt.js";
import { nonceForNext } from "../../../../app/main/ethereum/engine/choose-nonce.js";
import { acknowledgeNotice, publicNotices } from "../../../../app/main/ethereum/pending/notices.js";
import { isWaiting } from "../../../../app/main/ethereum/pending/record.js";
import { getEthereumState, updateState } from "../../../../app/main/ethereum/session.js";
import { settleBeforeSigning } from "../../../../app/main/ethereum/engine/earlier-transactions.js";
import type { PendingTx } from "../../../../app/main/ethereum/model.js";

const NONCE_USED = { refuses: "nonce too low" };
const NOT_NOW = { refuses: "replacement transaction underpriced" };
/**
 * Builds an endpoint that answers nothing at all, whereas a "silent" one merely gives no reply to
 * a payment it is sent and still answers lookups.
 */
const mute = (...receives: Parameters<typeof endpoint>): Endpoint => ({
  ...endpoint(...receives),
  mute: "always",
});

interface Unconfirmed {
  /**
   * A function, because endpoints are changed while a test runs and every test needs its own.
   */
  endpoints: () => Endpoint[];
  /** The payment is still pending after this time, and has reached `becomes` after `then` more. */
  until: number;
  /**
   * Added to `until`, so 1.75 and 0.5 minutes put the deadline somewhere between 1.75 and 2.25
   * minutes after the report.
   */
  then: number;
  /**
   * Undefined means that the payment must still be open at the end.
   */
  becomes: PendingTx["status"];
}

const unconfirmed: Record<string, Unconfirmed> = {
  "that one endpoint may have received, but all deny having": {
    // The first send gets no reply and later ones are refused. Since both endpoints answer lookups
    // and deny having the payment, it ends soonest of these cases, and as "unsent".
    endpoints: () => [endpoint("silent", NOT_NOW), endpoint(NOT_NOW)],
    until: 1.75 * MINUTE_MS,
    then: 0.5 * MINUTE_MS,
    becomes: "unsent",
  },
  "that one endpoint received without ever replying": {
    endpoints: () => [endpoint("silent"), endpoint(NOT_NOW)],
    until: 9.75 * MINUTE_MS,
    then: 0.5 * MINUTE_MS,
    becomes: "unsent",
  },
  "that an endpoint claims to have but doesn't show": {
    // Ends as "stopped" and not as "unsent", because an endpoint said that it had the payment.
    endpoints: () => [endpoint("claims")],
    until: 9.75 * MINUTE_MS,
    then: 0.5 * MINUTE_MS,
    becomes: "stopped",
  },
  "sent to an endpoint that never responds again": {
    endpoints: () => [mute("silent"), endpoint(NOT_NOW)],
    until: 29.5 * MINUTE_MS,
    then: MINUTE_MS,
    becomes: "stopped",
  },
  "that no endpoint says anything about": {
    // With nobody to ask, there is no evidence either way, so the payment has to stay open even
    // after 89.5 minutes.
    endpoints: () => [mute("silent")],
    until: 29.5 * MINUTE_MS,
    then: 60 * MINUTE_MS,
    becomes: undefined,
  },
};
for (const [name, { endpoints, until, then, becomes }] of Object.entries(unconfirmed)) {
  test(`a payment ${name} ${becomes ? "ends in time" : "stays open"}`, async (t) => {
    const { session, wait } = openWallet(t, endpoints());
    await pay(session).report;
    const [record] = session.payload.pendingTxs;
    await wait(until);
    assert.deepEqual([record?.status, record?.broadcastUnconfirmed], [undefined, true]);
    await wait(then);
    assert.equal(record?.status, becomes);
    // The signed bytes go as soon as the payment ends, and stay as long as it is open because
    // resending needs them.
    assert.equal(record?.rawTransaction === undefined, becomes !== undefined);
  });
}

test("counts the time of a refusal anew after every sleep", async (t) => {
  const { session, wait } = openWallet(t, [endpoint("silent", NOT_NOW)]);
  await pay(session).report;
  // The same replies from a single endpoint would end a payment within minutes if the refusals
  // simply added up. Here the time passes in stretches of 7 minutes, four in all, and none of them
  // may count towards the next. The total stays below the 30 minutes for which the wallet resends.
  await wait(28 * MINUTE_MS, session, 7 * MINUTE_MS);
  assert.equal(session.payload.pendingTxs[0]?.status, undefined);
});

test("a clock that is set back delays no payment", async (t) => {
  const node = endpoint("takes");
  const { session, clock, wait } = openWallet(t, [node]);
  const { hash, report } = pay(session);
  await report;
  // One day back, so the payment's times now lie in the future. A plain "has enough time passed"
  // comparison would hold off the next lookup for a day.
  clock.ms -= 24 * 60 * MINUTE_MS;
  node.pool.delete(hash);
  await wait(MINUTE_MS);
  assert.ok(node.pool.has(hash), "what the network drops is still looked for");

  // The second half checks the other end: deadlines, too, must still run out after the clock has
  // jumped back, here within 31 minutes.
  node.receives = ["silent"];
  await pay(session, { nonce: 1 }).report;
  const record = session.payload.pendingTxs[1];
  clock.ms -= 24 * 60 * MINUTE_MS;
  await wait(31 * MINUTE_MS);
  assert.equal(record?.status, "unsent");
});

test("resends a payment that the network drops, which frees those behind it", async (t) => {
  const node = endpoint("takes");
  const { session, wait, open } = openWallet(t, [mute("unreachable"), node]);
  const first = pay(session);
  await first.report;
  await pay(session, { nonce: 1 }).report;
  node.pool.delete(first.hash);
  await wait(2 * MINUTE_MS);
  // Three sends reached the node: both payments and the repeat of the first. The payment with
  // nonce 1 can't be mined before the one with nonce 0 is back.
  assert.deepEqual([node.given, node.pool.has(first.hash)], [3, true]);

  node.pool.delete(first.hash);
  // `open` starts a new session from what was saved, and passing it to `wait` makes that session
  // do the work. The resend can therefore use nothing that was only in memory.
  await wait(15_000, open());
  assert.ok(node.pool.has(first.hash), "the bytes must outlast a restart");
});

test("a payment that the network dropped long ago is stopped instead of sent", async (t) => {
  const node = endpoint("takes");
  const { session, wait, clock, open } = openWallet(t, [node]);
  const { hash, report } = pay(session);
  await report;
  node.pool.delete(hash);
  // After 25 hours the user no longer expects the payment to go out. The count of one send below
  // shows that the reopened wallet didn't repeat it.
  clock.ms += 25 * 60 * MINUTE_MS;
  const reopened = open();
  await wait(10 * MINUTE_MS, reopened);
  assert.deepEqual([node.given, reopened.payload.pendingTxs[0]?.status], [1, "stopped"]);
});

test("a payment that the network drops and refuses is stopped, and its nonce goes to the next", async (t) => {
  // The replies are used in order: one for each of the two payments, then a refusal for the repeat
  // of the first.
  const node = endpoint("takes", "takes", NOT_NOW);
  const { session, wait } = openWallet(t, [node]);
  const first = pay(session);
  await first.report;
  await pay(session, { nonce: 1, to: OTHER_PAYEE }).report;
  node.pool.delete(first.hash);
  await wait(5 * MINUTE_MS);
  const [dropped, behind] = session.payload.pendingTxs;
  assert.equal(dropped?.status, undefined);
  await wait(2 * MINUTE_MS);
  assert.deepEqual([dropped?.status, behind?.status], ["stopped", undefined]);
  // Although 2 would be next, the stopped payment left a gap at 0 that blocks the one with nonce
  // 1. Filling it also rules out that the stopped payment and its repeat to the same payee are
  // both mined.
  assert.equal(nonceForNext(session, 2, PAYEE), 0);
  assert.deepEqual(explainMissingReceipt(first.hash), { status: "stopped" });
  assert.equal(getEthereumState().txNotices[0]?.id, `${first.hash}:stopped`);
});

test("a pending payment settles without the history", async (t) => {
  const node = endpoint("takes");
  const { session, wait, saved } = openWallet(t, [node]);
  const { hash, report } = pay(session);
  await report;
  // The endpoint's nonce count is left alone, so the receipt by itself must be enough to settle
  // the payment.
  mineAt(node, hash);
  await wait(MINUTE_MS);
  const [record] = saved();
  assert.deepEqual(
    [record?.status, record?.blockNumber, record?.feeWei, record?.notice],
    ["confirmed", 16, "21000000000000", undefined],
  );
  // The payment is in block 16 and its bytes are kept through block 26, ten blocks later, in case
  // its block is replaced. The order matters: once dropped at 27, they couldn't be there at 26.
  for (const [blockNumber, isKept] of [
    [26, true],
    [27, false],
  ] as const) {
    updateState({ blockNumber });
    await wait(3 * MINUTE_MS);
    assert.equal(saved()[0]?.rawTransaction !== undefined, isKept, `at block ${blockNumber}`);
  }
});

/**
 * `afterMinutes` is how long the failure must stay undecided; one minute later it has to count.
 * Two endpoints that agree need no extra delay, a lone one needs 2 minutes, and one beside a
 * silent endpoint needs 30, as the other might still contradict it.
 */
const failures: [name: string, endpoints: () => [Endpoint, ...Endpoint[]], afterMinutes: number][] =
  [
    ["the only endpoint", () => [endpoint("takes")], 2],
    ["one endpoint while the other is silent", () => [endpoint("takes"), mute("silent")], 30],
    ["two endpoints", () => [endpoint("takes"), endpoint("takes")], 0],
  ];
for (const [name, endpoints, afterMinutes] of failures) {
  test(`a failure reported by ${name} counts after ${afterMinutes} minutes`, async (t) => {
    const nodes = endpoints();
    const { session, wait } = openWallet(t, nodes);
    const { hash, report } = pay(session);
    await report;
    const [record] = session.payload.pendingTxs;
    const [first, ...others] = nodes;
    mineAt(first, hash, "0x0");
    // Applies only to the case with two responsive endpoints, where the first has the block before
    // the second. Until both agree, the payment still counts as waiting.
    if (others.some(({ mute }) => !mute)) {
      await wait(MINUTE_MS);
      assert.equal(isWaiting(record!), true, "the other endpoint doesn't have the block yet");
    }
    for (const node of nodes) {
      mineAt(node, hash, "0x0");
      // A failed transaction uses up its nonce as well, so the account's count goes from 0 to 1.
      node.count = 1;
    }
    await wait(afterMinutes * MINUTE_MS);
    assert.equal(record?.status, undefined);
    // A single report already frees the money, but doesn't yet settle the status. The two are
    // separate, so `isWaiting` can be false while the status is undefined.
    if (afterMinutes > 0) assert.equal(isWaiting(record!), false, "its money isn't held back");
    await wait(MINUTE_MS);
    assert.equal(record?.status, "failed");
  });
}

test("tells the user when a failed payment goes through because its block was replaced", async (t) => {
  const nodes = [endpoint("takes"), endpoint("takes")] as const;
  const { session, wait } = openWallet(t, [...nodes]);
  const { hash, report } = pay(session);
  await report;
  const news = () => publicNotices(session).map(({ kind, after }) => [kind, after]);
  for (const node of nodes) mineAt(node, hash, "0x0");
  await wait(MINUTE_MS);
  // A failure that is the first outcome gives no notice here; the next test shows that one which
  // overturns a confirmation does.
  assert.deepEqual(news(), []);
  // Emptying `mined` stands for a block that was replaced: the receipt is gone and the payment is
  // open again.
  for (const node of nodes) node.mined.clear();
  await wait(MINUTE_MS);
  assert.deepEqual(news(), [["found", "failed"]]);
  assert.ok(nodes[1].pool.has(hash), "the bytes are sent again");
  for (const node of nodes) mineAt(node, hash);
  await wait(MINUTE_MS);
  // `after` still names the failure and not the "found" in between, since the failure is what the
  // newer news corrects.
  assert.deepEqual(news(), [["confirmed", "failed"]]);
});

test("takes news back that is out of date before the user has seen it", async (t) => {
  const nodes = [endpoint("takes"), endpoint("takes")] as const;
  const { session, wait } = openWallet(t, [...nodes]);
  const { hash, report } = pay(session);
  await report;
  // Each step overturns the one before: confirmed, failed, then in no block at all. The last must
  // remove the unseen "failed" notice without putting another in its place.
  for (const [status, news] of [
    ["0x1", []],
    ["0x0", ["failed"]],
    [null, []],
  ] as const) {
    for (const node of nodes) {
      if (status) mineAt(node, hash, status);
      else node.mined.clear();
    }
    await wait(MINUTE_MS);
    assert.deepEqual(
      publicNotices(session).map(({ kind }) => kind),
      news,
    );
  }
});

test("a payment from elsewhere replaces the one whose nonce it took", async (t) => {
  const behind = endpoint("takes", NOT_NOW);
  const nodes = [endpoint(NOT_NOW), endpoint(NOT_NOW)] as const;
  const { session, wait } = openWallet(t, [behind, ...nodes]);
  const { hash, report } = pay(session);
  await report;
  // All endpoints report block 100, but the first one's report dates from time 0, which marks it
  // as behind.
  for (const [at, url] of session.manager.endpoints.entries())
    session.manager.noteBlock(url, 100, at === 0 ? 0 : session.now());
  const [record] = session.payload.pendingTxs;
  behind.pool.delete(hash);
  // These two now count nonce 0 as used but give no answer when asked for the transaction. The
  // wallet thus learns that some transaction took the nonce, but not whether it was this payment.
  for (const node of nodes) {
    node.count = 1;
    node.mute = "eth_getTransactionByHash";
  }
  await wait(10 * MINUTE_MS);
  assert.ok(record?.nonceUsedSeenAt);
  assert.equal(record.status, undefined, "an endpoint that is behind can't tell by what");

  // Restoring the endpoints one at a time shows that it takes two current ones that don't have the
  // payment before it is called replaced.
  delete nodes[0].mute;
  await wait(10 * MINUTE_MS);
  assert.equal(record.status, undefined, "one endpoint alone doesn't decide");
  delete nodes[1].mute;
  await wait(MINUTE_MS);
  assert.deepEqual([record.status, record.replacedBy], ["replaced", "other"]);
  assert.deepEqual(explainMissingReceipt(hash), { status: "replaced", by: "other" });
});

test("a payment is refused once a sound endpoint is back and has another one with its nonce", async (t) => {
  const sound = mute("silent", NONCE_USED);
  const { session, wait } = openWallet(t, [mute("silent"), sound]);
  await pay(session).report;
  await wait(MINUTE_MS);
  const [record] = session.payload.pendingTxs;
  assert.equal(record?.broadcastUnconfirmed, true);
  // Brings the endpoint back with nonce 0 used and without the payment. Its next reply to the
  // bytes is "nonce too low", and together these settle the payment within 30 seconds.
  Object.assign(sound, { mute: undefined, count: 1 });
  await wait(30_000);
  assert.equal(record?.status, "replaced");
  // Passes if it doesn't throw: a replaced payment can't be mined any more, so even the same payee
  // may be paid again.
  await settleBeforeSigning(session, PAYEE);
});

test("a payment that never showed up holds up only repeats of it once its nonce is used", async (t) => {
  const nodes = [endpoint("claims"), endpoint("claims")];
  const { session, wait } = openWallet(t, nodes);
  const { hash, report } = pay(session);
  await report;
  // While the nonce is free, the payment could still go through, which holds up payments to others
  // as well.
  await assert.rejects(settleBeforeSigning(session, OTHER_PAYEE), {
    code: "broadcast-unconfirmed",
  });
  // From here on nonce 0 is used, by this payment or by another. A new one to someone else can
  // take nonce 1 without risk of paying twice; to the same payee it might be a repeat, so
  // `nonceForNext` throws.
  for (const node of nodes) node.count = 1;
  await wait(15_000);
  await settleBeforeSigning(session, OTHER_PAYEE);
  assert.equal(nonceForNext(session, 1, OTHER_PAYEE), 1);
  assert.throws(() => nonceForNext(session, 1, PAYEE), {
    code: "earlier-transaction-checking",
    hash,
    message: /^An earlier payment to this address may have gone through after all\. /,
  });
});

test("an endpoint that finds no transactions at all can't say that a payment is missing", async (t) => {
  const blind = endpoint("takes", NOT_NOW);
  const { session, wait } = openWallet(t, [blind]);
  await pay(session).report;
  const [record] = session.payload.pendingTxs;
  // Gives the endpoint a mined transaction that it ought to find. While it is blind it denies even
  // this one, so its denial of the payment means nothing for the whole hour.
  mineAt(blind, `0x${"ab".repeat(32)}`);
  blind.isBlind = true;
  await wait(60 * MINUTE_MS);
  assert.equal(record?.status, undefined);
  blind.isBlind = false;
  // The payment was in the pool all along, hidden by the blindness. Once it is removed, the
  // endpoint can see again and its denial counts, which stops the payment within 6 minutes.
  blind.pool.clear();
  await wait(6 * MINUTE_MS);
  assert.equal(record?.status, "stopped");
});

/** What a second endpoint does with a payment that has arrived, and how the payment then reads. */
const secondEndpoints: Record<string, [(second: Endpoint, hash: string) => void, string?]> = {
  "is stuck before its block": [() => {}, "confirmed"],
  "is silent": [(second) => (second.mute = "always"), "confirmed"],
  "finds no transactions": [(second) => (second.isBlind = true), "confirmed"],
  "calls it failed": [(second, hash) => mineAt(second, hash, "0x0")],
  "denies it": [(second) => second.pool.clear()],
};
for (const [name, [misbehave, status]] of Object.entries(secondEndpoints)) {
  test(`a payment that arrived is ${status ?? "pending"} beside an endpoint that ${name}`, async (t) => {
    const [second, sound] = [endpoint("takes", NONCE_USED), endpoint("takes", NONCE_USED)];
    const { session, wait } = openWallet(t, [second, sound]);
    const { hash, report } = pay(session);
    await report;
    // Both endpoints get an unrelated mined transaction, so that one which finds nothing at all
    // can be told from one which just lacks the payment.
    for (const node of [second, sound]) mineAt(node, `0x${"ab".repeat(32)}`);
    mineAt(sound, hash);
    sound.count = 1;
    misbehave(second, hash);
    if (name.startsWith("is stuck")) {
      const [stuckUrl, soundUrl] = session.manager.endpoints as [string, string];
      // Block 50 at time 0 against block 100 now: the stuck endpoint is both lower and out of
      // date, so its denial carries no weight.
      session.manager.noteBlock(stuckUrl, 50, 0);
      session.manager.noteBlock(soundUrl, 100, session.now());
    }
    // Checks every minute of the hour, because a status that changes for a while and then changes
    // back would escape a single check at the end.
    for (let minutes = 0; minutes < 60; minutes++) {
      await wait(MINUTE_MS);
      assert.equal(session.payload.pendingTxs[0]?.status, status);
    }
  });
}

test("an old payment has arrived, although most endpoints have dropped its receipt", async (t) => {
  const nodes = [endpoint("takes"), endpoint("takes"), endpoint("takes")] as const;
  const [, denying, last] = nodes;
  const { session, wait } = openWallet(t, [...nodes]);
  const { hash, report } = pay(session);
  await report;
  const [record] = session.payload.pendingTxs;
  for (const node of nodes) {
    mineAt(node, hash);
    mineAt(node, `0x${"ab".repeat(32)}`);
    // The endpoints still have the transaction but not its receipt, so they can tell that it was
    // mined and not whether it succeeded.
    Object.assign(node, { count: 1, isForgetful: true, receives: [NONCE_USED] });
  }
  await wait(MINUTE_MS);
  assert.equal(isWaiting(record!), false);
  // Two of three now deny the payment outright and refuse its bytes with "nonce too low", which
  // looks much like a replacement. The one that still shows the transaction must outweigh them.
  denying.mined.delete(hash);
  last.mined.delete(hash);
  await wait(60 * MINUTE_MS);
  assert.equal(record?.status, undefined, "it isn't lost, and may have failed");

  mineAt(last, hash);
  last.isForgetful = false;
  await wait(MINUTE_MS);
  assert.equal(record?.status, "confirmed");
  // Once the receipt has been seen, losing it again must not undo the confirmation.
  last.isForgetful = true;
  await wait(MINUTE_MS);
  assert.equal(record?.status, "confirmed");
});

test("a payment that one endpoint keeps to itself reaches the network through another", async (t) => {
  const [selfish, sound] = [endpoint("takes"), endpoint("takes")];
  const { session, wait } = openWallet(t, [selfish, sound]);
  const { hash, report } = pay(session);
  assert.deepEqual(await report, {});
  // Sending ended with the first endpoint that took the payment. The second gets it during the
  // follow-up, so a payment doesn't depend on one endpoint passing it on.
  assert.equal(sound.given, 0);
  await wait(15_000);
  assert.ok(sound.pool.has(hash));
});

test("tells the user once about everything that happened to a payment after it was given up", async (t) => {
  const node = endpoint("silent", NOT_NOW);
  const { session, wait, saved } = openWallet(t, [node]);
  const { hash, report } = pay(session);
  await report;
  const [record] = session.payload.pendingTxs;
  // An id is the hash, the kind and, from the second notice of that kind on, a number. Cutting off
  // the hash leaves, for example, ":found:2".
  const news = () => publicNotices(session).map(({ id, after }) => [id.slice(hash.length), after]);

  await wait(3 * MINUTE_MS);
  assert.deepEqual(news(), [[":unsent", undefined]]);
  assert.equal(session.payload.pendingTxs[0]?.gaveUpReason, NOT_NOW.refuses);
  node.pool.add(hash);
  await wait(MINUTE_MS);
  assert.deepEqual(news(), [[":found", "unsent"]]);
  assert.ok(record?.cameBack);

  // This time it ends as "stopped" and not as "unsent", since the network has been seen to have
  // it.
  node.pool.delete(hash);
  await wait(4 * MINUTE_MS);
  assert.deepEqual(news(), [[":stopped", "found"]]);
  node.pool.add(hash);
  await wait(MINUTE_MS);
  assert.deepEqual(news(), [[":found:2", "stopped"]]);

  // The id of an older notice is accepted without complaint but must not remove the newer one,
  // which the user may not have seen yet.
  assert.deepEqual(acknowledgeNotice(`${hash}:found`), { ok: true });
  assert.equal(news().length, 1, "another notice's id");
  acknowledgeNotice(`${hash}:found:2`);
  assert.deepEqual([news(), getEthereumState().txNotices], [[], []]);
  // The counts stay after the notice is gone, so that later ids don't repeat earlier ones.
  assert.deepEqual(saved()[0]?.noticed, { unsent: 1, found: 2, stopped: 1 });
});

test("a payment that was given up and is mined after all replaces the one that took its nonce", async (t) => {
  const nodes = [endpoint("silent", NOT_NOW), endpoint(NOT_NOW)];
  const { session, wait } = openWallet(t, nodes);
  const first = pay(session);
  await first.report;
  await wait(3 * MINUTE_MS);
  for (const node of nodes) node.receives = ["takes"];
  // Goes to another payee with the nonce that the given-up payment left free, so at most one of
  // the two can be mined.
  const second = pay(session, { to: OTHER_PAYEE });
  await second.report;

  for (const node of nodes) {
    // Even a failed transaction takes its nonce for good. The first payment therefore ends as
    // "failed" and the second as replaced, with "stopped" saying that a payment the wallet had
    // given up took its place.
    mineAt(node, first.hash, "0x0");
    node.count = 1;
    node.pool.clear();
    node.receives = [NONCE_USED];
  }
  await wait(MINUTE_MS);
  assert.deepEqual(
    session.payload.pendingTxs.map(({ status, replacedBy }) => [status, replacedBy]),
    [
      ["failed", undefined],
      ["replaced", "stopped"],
    ],
  );
});

test("a payment isn't called replaced because one endpoint has the one before it in a block", async (t) => {
  const [node, other] = [endpoint("silent", NOT_NOW), endpoint(NOT_NOW)];
  const { session, wait } = openWallet(t, [node, other]);
  const first = pay(session);
  await first.report;
  await wait(3 * MINUTE_MS);
  node.receives = ["takes", NONCE_USED];
  await pay(session, { to: OTHER_PAYEE }).report;

  other.mute = "always";
  mineAt(node, first.hash);
  node.count = 1;
  node.pool.clear();
  const statuses = () => session.payload.pendingTxs.map(({ status }) => status);
  // After 25 minutes one endpoint's word still isn't enough while the other is silent. The first
  // payment has also lost its "unsent" status, as it was found in a block. Some 10 minutes later
  // both are settled in the same step of the test.
  await wait(25 * MINUTE_MS);
  assert.deepEqual(statuses(), [undefined, undefined]);
  await wait(10 * MINUTE_MS);
  assert.deepEqual(statuses(), ["confirmed", "replaced"]);
});

test("a payment repeated with the same bytes isn't called refused where the first one was mined", async (t) => {
  const node = endpoint("silent", NOT_NOW);
  const { session, wait, saved } = openWallet(t, [node]);
  const { hash, report } = pay(session);
  await report;
  await wait(3 * MINUTE_MS);
  // The same payment gives the same bytes and hash, so the repeat takes the place of the first
  // record. When it is refused, that record has to return, or the user would lose the news about
  // it.
  await assert.rejects(pay(session).report, /another payment .* still waiting/i);
  assert.equal(saved()[0]?.notice?.kind, "unsent", "the first one is back with its news");

  node.receives = [NONCE_USED];
  // "nonce too low" would normally be a refusal, but here the nonce may have been used by the
  // first copy of these very bytes. The payment is therefore kept as unconfirmed until the receipt
  // shows up.
  assert.ok((await pay(session).report).broadcastUnconfirmed);
  mineAt(node, hash);
  await wait(1.5 * MINUTE_MS);
  assert.deepEqual(
    saved().map(({ status }) => status),
    ["confirmed"],
  );
});

test("tells the user again when a payment repeated with the same bytes is given up, too", async (t) => {
  const node = endpoint("silent", NOT_NOW);
  const { session, wait } = openWallet(t, [node]);
  const ids = new Set<string>();
  for (let payment = 1; payment <= 2; payment++) {
    // A new script for each round, so that the repeat also starts with a send that gets no reply
    // and is given up in the same way.
    node.receives = ["silent", NOT_NOW];
    await pay(session).report;
    await wait(3 * MINUTE_MS);
    for (const { id } of publicNotices(session)) ids.add(id);
  }
  assert.equal(ids.size, 2, "the page shows each id only once");
});

test("a payment isn't repeated while an earlier one to the same payee may have gone through", async (t) => {
  const node = endpoint("silent", NOT_NOW);
  const { session, wait, clock } = openWallet(t, [node]);
  const { hash, report } = pay(session);
  await report;
  await assert.rejects(settleBeforeSigning(session, OTHER_PAYEE), {
    code: "broadcast-unconfirmed",
    hash,
    resendUntil: session.payload.pendingTxs[0]!.createdAt + 30 * MINUTE_MS,
  });
  // By now the payment is "unsent", and a new one to the same payee may reuse its nonce, so
  // nothing is held up.
  await wait(3 * MINUTE_MS);
  await settleBeforeSigning(session, PAYEE);

  // Makes the check that comes with every refresh due as well.
  clock.ms += 2 * MINUTE_MS;
  mineAt(node, hash);
  await assert.rejects(settleBeforeSigning(session, PAYEE), {
    code: "earlier-transaction-found",
    message:
      "An earlier payment to this address, which the wallet had stopped sending, has gone through after all: the network has confirmed it. Check your history before you send another.",
  });
  // The warning comes once. After it the user has been told, and a second attempt counts as a
  // deliberate payment.
  await settleBeforeSigning(session, PAYEE);
});
