/*
 * Covers the notices that tell the user what became of a transaction. The first test feeds
 * variations of one unsent payment to txNoticeText and checks the title, the opening and the
 * closing advice. The second runs the queue with a stubbed display and a stubbed record of seen
 * notices, and logs both in one list, so that their order can be checked through a dismissal, a
 * lock and a repeated update.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { TxNotice } from "../../../app/contract/records/ethereum.js";
import { createTxNotices } from "../../../app/renderer/ethereum/notices/notice-queue.js";
import { txNoticeText } from "../../../app/renderer/ethereum/notices/notice-text.js";

const TO = "0x70997970C51812dc3A010C7d01b50e0d17dc79C8";
/**
 * The base case is 0.5 ETH that was not sent; the tests replace single fields of it.
 */
const PAYMENT: TxNotice = {
  id: "0xaa:unsent",
  kind: "unsent",
  hash: "0xaa",
  txKind: "eth",
  to: TO,
  amountAtomic: "500000000000000000",
  symbol: "ETH",
  decimals: 18,
};
/**
 * The spaces around the label must not reach the text, which quotes it as "Bridge deposit".
 */
const CALL: Partial<TxNotice> = { txKind: "call", label: " Bridge deposit " };

test("each notice says what happened, and whether to send again", () => {
  // The advice at the end matters most, since a wrong one could make the user pay twice. It
  // depends on the kind and on what the user was told before, which `after` holds. The last case
  // casts an unknown kind past the type check, to show that such a notice still gets a neutral
  // text, all in a single line.
  const cases: [change: Partial<TxNotice>, title: string, first: RegExp, last: string][] = [
    [
      { reason: "nonce too low " },
      "Payment not sent",
      /^Your payment of 0\.5 ETH to 0x7099\w+ was not sent\. An Ethereum node refused it \(nonce too low\)\. /,
      "The wallet has stopped sending it, and this account can send again. If you still want it made, send it again.",
    ],
    [
      { ...CALL, label: "" },
      "Transaction not sent",
      /^Your contract transaction was not sent\. No Ethereum endpoint has it\. /,
      "The wallet has stopped sending it, and this account can send again. If you still want it made, start it again.",
    ],
    [
      { ...CALL, kind: "replaced", after: "stopped", by: "other" },
      "Transaction replaced",
      /^Another transaction from this account has taken the place of your "Bridge deposit" transaction\. /,
      "It may have been the same transaction with another network fee. Check your history before you start it again.",
    ],
    [
      { ...CALL, kind: "replaced", after: "stopped", by: "stopped" },
      "Transaction can no longer go through",
      /^Your "Bridge deposit" transaction was not made, /,
      "The wallet had stopped sending it. Check your history before you start it again.",
    ],
    [
      { kind: "replaced", by: "stopped" },
      "Payment not made",
      /which the wallet had stopped sending, went through after all and took its place\. /,
      "Check your history before you send it again.",
    ],
    [
      { kind: "confirmed", wasRepeated: true },
      "Payment went through",
      /^Your payment of 0\.5 ETH to 0x7099\w+ went through: .+ changed its network fee\. /,
      "Do not send it again.",
    ],
    [
      { kind: "confirmed", after: "replaced" },
      "Payment went through after all",
      /the network has confirmed it\. /,
      "The wallet had reported that another transaction took its place. Do not send it again.",
    ],
    [
      { kind: "found", after: "unsent", to: "" },
      "Payment reached the network after all",
      /^Your payment of 0\.5 ETH to an address this wallet no longer has on record reached/,
      "The wallet had stopped sending it and told you so. Do not send it again.",
    ],
    [
      { kind: "failed", after: "stopped" },
      "Payment failed on the network",
      /Nothing was transferred by it, and its network fee was charged\. /,
      "The wallet had stopped sending it and told you so.",
    ],
    [
      { kind: "confirmed", after: "failed" },
      "Payment went through after all",
      /the network has confirmed it\. /,
      "The wallet had shown it as failed. Do not send it again.",
    ],
    [
      { kind: "stopped", after: "found" },
      "Payment not confirmed",
      /showed as Pending again, but the wallet can no longer find it/,
      "Check your history before you send it again.",
    ],
    [
      { kind: "stopped", wasShown: true },
      "Payment not confirmed",
      /^Your payment of 0\.5 ETH to 0x7099\w+ showed as Pending, but the wallet can no longer find it/,
      "Check your history before you send it again.",
    ],
    [
      { kind: "refunded" as "found" },
      "About a payment",
      /^The wallet has news about your payment of 0\.5 ETH to 0x7099\w+\. /,
      "The wallet has news about your payment of 0.5 ETH to " +
        `${TO}. Check your history for its status.`,
    ],
  ];
  for (const [change, title, first, last] of cases) {
    const text = txNoticeText({ ...PAYMENT, ...change });
    assert.equal(text.title, title);
    // The pattern runs over the joined lines, so it doesn't depend on where the text is split. The
    // last line is compared whole.
    assert.match(text.lines.join(" "), first);
    assert.equal(text.lines.at(-1), last);
  }
});

test("marks a notice as seen once the user has dismissed it, and shows it again until then", async () => {
  const events: string[] = [];
  // Holds the resolvers of the notices on screen, so that the test decides when and how each one
  // closes.
  const answers: ((isDismissed: boolean) => void)[] = [];
  const queue = createTxNotices({
    show: ({ id }) => {
      events.push(`show ${id}`);
      return new Promise((done) => answers.push(done));
    },
    // Recording fails every time here. The queue must carry on with the next notice, and must not
    // show the dismissed one again on this page.
    seen: async (id) => {
      events.push(`seen ${id}`);
      throw new Error("No Ethereum wallet is open");
    },
  });
  const list = ["a", "b", "c", ""].map((id) => ({ ...PAYMENT, id }));
  // A timer runs after the pending promise callbacks, which gives the queue time to call `seen`
  // and show the next notice.
  const settle = () => new Promise((done) => setTimeout(done));
  const answer = async (isDismissed: boolean) => {
    answers.shift()!(isDismissed);
    await settle();
  };

  // Of the four notices, the one with an empty id is left out. The same list again adds nothing,
  // as the other three are already queued.
  assert.equal(queue.update(list).length, 3);
  assert.equal(queue.update(list).length, 0);
  await answer(true);
  // A lock closes the notice on screen and drops the waiting ones.
  queue.drop();
  await answer(false);
  // The notice b was closed by the lock, not by the user, so there is no "seen b". Taking the
  // events out leaves an empty list for the second half.
  assert.deepEqual(events.splice(0), ["show a", "seen a", "show b"]);

  // After the lock, b and c are new again, while a was dismissed and stays away.
  assert.deepEqual(
    queue.update(list).map(({ id }) => id),
    ["b", "c"],
  );
  await answer(true);
  await answer(true);
  assert.deepEqual(events, ["show b", "seen b", "show c", "seen c"]);
  assert.equal(queue.update(list).length, 0);
});
