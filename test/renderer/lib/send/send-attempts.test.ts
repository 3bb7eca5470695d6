import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { markSendOutcomeUnknown } from "../../../../app/contract/error-marks.js";
import { loadKeptItems } from "../../../../app/renderer/lib/page/kept-items.js";
import {
  dismissUnknownSend,
  earlierSendsWarning,
  forgetListed,
  forgetSendsOf,
  forgetUnknownSend,
  keepFoundSend,
  keepUntilListed,
  listUnknownSends,
  onUnknownSendsChange,
  payRecorded,
  rememberUnknownSend,
  repeatSendWarning,
  secondPaymentWarning,
} from "../../../../app/renderer/lib/send/send-attempts.js";
import { keptOnDisk, startWithKeptItems } from "../../../support/kept-items.js";
import { warnedAsUnknown } from "../../../support/send-warning.js";

const payment = { wallet: "/w/a.zan", recipient: "ZxRecipient", assetId: "a1" };

beforeEach(() => startWithKeptItems());

test("a repeat has the same recipient, asset and wallet", async () => {
  for (const amount of ["5 qUSD", "7 qUSD", "5 qUSD"]) {
    await rememberUnknownSend({ ...payment, amount });
  }
  assert.deepEqual(warnedAsUnknown({ ...payment, recipient: " ZxRecipient\n" }), [
    "5 qUSD",
    "7 qUSD",
    "5 qUSD",
  ]);
  for (const other of [{ wallet: "/w/A.zan" }, { recipient: "ZxOther" }, { assetId: "b2" }]) {
    assert.deepEqual(warnedAsUnknown({ ...payment, ...other }), []);
  }
  await forgetUnknownSend({ ...payment, amount: "5 qUSD" });
  await forgetUnknownSend({ ...payment, amount: "6 qUSD" });
  assert.deepEqual(warnedAsUnknown(payment), ["5 qUSD", "7 qUSD"]);
});

test("records a payment before sending it, until its outcome is known", async () => {
  const attempt = { ...payment, amount: "5 qUSD" };
  /** The unknown payments that a start finds after a crash. */
  const findAfterCrash = async () => {
    await loadKeptItems();
    return warnedAsUnknown(payment);
  };
  const refused = () => Promise.reject(new Error("not enough money"));
  const lost = () => Promise.reject(new Error(markSendOutcomeUnknown("time-out")));

  assert.deepEqual(await payRecorded(attempt, findAfterCrash), ["5 qUSD"]);
  assert.deepEqual(await findAfterCrash(), []);
  await assert.rejects(payRecorded(attempt, refused), /not enough money/);
  assert.deepEqual(await findAfterCrash(), []);
  await assert.rejects(payRecorded(attempt, lost), /time-out/);
  await assert.rejects(payRecorded({ ...payment, amount: "7 qUSD" }, refused));
  assert.deepEqual(await findAfterCrash(), ["5 qUSD"]);

  // The user saw the warning and sent the payment anyway.
  await payRecorded({ ...payment, amount: "7 qUSD" }, async () => {});
  assert.deepEqual(await findAfterCrash(), []);
});

test("lists a payment that may have gone out until it is found or dismissed, and warns until it is found", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: Date.now() });
  const list = () => listUnknownSends(payment.wallet).map(({ amount }) => amount);
  const lose = (amount: string) =>
    assert.rejects(
      payRecorded({ ...payment, amount }, async () => {
        // Its answer may still come.
        assert.ok(!list().includes(amount));
        throw new Error(markSendOutcomeUnknown("time-out"));
      }),
    );
  const shown: string[][] = [];
  onUnknownSendsChange(() => shown.push(list()));
  await lose("5 qUSD");
  assert.deepEqual(shown.at(-1), ["5 qUSD"]);
  t.mock.timers.tick(1);
  await lose("7 qUSD");
  await loadKeptItems();
  const [newest, oldest] = listUnknownSends(payment.wallet);
  assert.deepEqual(list(), ["7 qUSD", "5 qUSD"]);
  assert.deepEqual(listUnknownSends("/w/b.zan"), []);

  await dismissUnknownSend(newest!);
  assert.deepEqual(shown.at(-1), ["5 qUSD"]);
  assert.match(earlierSendsWarning(payment), /5 qUSD and 7 qUSD .* may already have gone out/);
  await keepFoundSend(oldest!, "a1");
  assert.deepEqual(shown.at(-1), []);
  assert.match(earlierSendsWarning(payment), /7 qUSD .* gone out.* 5 qUSD .* waiting for a block/);
});

test("warns once of a payment that is both recorded and listed by the wallet", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: Date.now() });
  const lose = (amount: string, txId: string) =>
    assert.rejects(
      payRecorded({ ...payment, amount }, async (expect) => {
        await expect(txId);
        throw new Error(markSendOutcomeUnknown("time-out"));
      }),
    );
  await lose("5 qUSD", "a1");
  t.mock.timers.tick(1);
  await lose("7 qUSD", "b2");
  const listed = [
    { txId: "a1", amount: "5 qUSD" },
    { txId: "c3", amount: "9 qUSD" },
  ];
  assert.equal(
    earlierSendsWarning(payment, listed),
    "An earlier payment of 7 qUSD to ZxRecipient may already have gone out. Check History before you send this one. Earlier payments of 5 qUSD and 9 qUSD to this address are still waiting for a block. If you send this one too, all of them are paid.",
  );
});

test("warns of a payment that has just gone out before the wallet lists it", () => {
  const warn = () => earlierSendsWarning(payment);
  keepUntilListed({ ...payment, amount: "5 qUSD" }, "a1");
  forgetListed(["b2"]);
  assert.match(warn(), /^An earlier payment of 5 qUSD to this address is still waiting/);
  assert.equal(earlierSendsWarning(payment, [{ txId: "a1", amount: "5 qUSD" }]), warn());
  assert.equal(earlierSendsWarning({ ...payment, recipient: "ZxOther" }), "");
  forgetListed(["a1", "b2"]);
  assert.equal(warn(), "");
});

test("a new wallet isn't warned of the payments of a deleted one that had its name", async () => {
  const other = { ...payment, wallet: "/w/b.zan" };
  for (const each of [payment, other]) await rememberUnknownSend({ ...each, amount: "5 qUSD" });
  await forgetSendsOf(payment.wallet);
  await loadKeptItems();
  assert.deepEqual([warnedAsUnknown(payment), warnedAsUnknown(other)], [[], ["5 qUSD"]]);
});

test("doesn't send a payment that can't be recorded", async () => {
  keptOnDisk.isFull = true;
  let isPaid = false;
  const paying = payRecorded({ ...payment, amount: "5 qUSD" }, async () => (isPaid = true));
  await assert.rejects(paying, /^Error: Nothing was sent.* free space/);
  keptOnDisk.items.set("zuderud_eviduv_unknown_sends", "{}");
  keptOnDisk.unread.add("zuderud_eviduv_unknown_sends");
  await loadKeptItems();
  const payingUnread = payRecorded({ ...payment, amount: "5 qUSD" }, async () => (isPaid = true));
  await assert.rejects(payingUnread, /^Error: Nothing was sent.* can't read its record/);
  assert.equal(isPaid, false);
});

test("stops warning of a payment after a month", async (t) => {
  await rememberUnknownSend({ ...payment, amount: "5 qUSD" });
  const day = 24 * 60 * 60_000;
  t.mock.timers.enable({ apis: ["Date"], now: Date.now() + 29 * day });
  assert.deepEqual(warnedAsUnknown(payment), ["5 qUSD"]);
  t.mock.timers.setTime(Date.now() + 2 * day);
  assert.deepEqual(warnedAsUnknown(payment), []);
  await rememberUnknownSend({ ...payment, recipient: "ZxOther", amount: "1 qUSD" });
  assert.equal(Object.keys(keptOnDisk.read("zuderud_eviduv_unknown_sends")).length, 1);
});

test("the warning names every amount, and shortens a long recipient", () => {
  const recipient = `Zx1234${"5".repeat(20)}abcdef`;
  assert.equal(
    repeatSendWarning({ amounts: ["1 ZANO"], recipient: "12345678901234567890" }),
    "An earlier payment of 1 ZANO to 12345678901234567890 may already have gone out. Check History before you send this one.",
  );
  assert.equal(
    repeatSendWarning({ amounts: ["1 ZANO", "2 ZANO", "3 ZANO"], recipient }),
    "Earlier payments of 1 ZANO, 2 ZANO and 3 ZANO to Zx1234…abcdef may already have gone out. Check History before you send this one.",
  );
  assert.equal(
    secondPaymentWarning(["1 BTC", "2 BTC"]),
    "Earlier payments of 1 BTC and 2 BTC to this address are still waiting for a block. If you send this one too, all of them are paid.",
  );
});
