import assert from "node:assert/strict";
import { test } from "node:test";
import { formatXmr, formatXmrExact } from "../../../app/renderer/monero/amounts.js";
import { describeRow } from "../../../app/renderer/monero/history/row-words.js";
import { type MoneroTransfer, state } from "../../../app/renderer/monero/state.js";

const XMR = 10 ** 12;

test("never shows a small amount as zero, and keeps every digit of an exact one", () => {
  const cases: [amount: bigint | string, shown: string, exact: string][] = [
    [0n, "0", "0"],
    [1n, "<0.0001", "0.000000000001"],
    [49_999_999n, "<0.0001", "0.000049999999"],
    [50_000_000n, "0.0001", "0.00005"],
    [-40_000_000n, "-<0.0001", "-0.00004"],
    [1_234_560_000_000n, "1.2346", "1.23456"],
    ["140201979667099866", "140,201.9797", "140201.979667099866"],
  ];
  for (const [amount, shown, exact] of cases) {
    assert.deepEqual([formatXmr(amount), formatXmrExact(amount)], [shown, exact]);
  }
});

test("a row shows what was really paid, and its confirmations", () => {
  const mined = { bucket: "in", type: "block", amount: 35 * XMR } as const;
  const toSelf = [{ address: "4Ab", amount: "12000000000000001" }];
  const toOther = [{ address: "8Cd", amount: XMR }];
  const cases: [transfer: MoneroTransfer, title: string, amount: string, status: string][] = [
    [{ bucket: "pool", amount: XMR }, "Receiving XMR", "+1 XMR", "Pending"],
    [{ bucket: "in", amount: XMR, height: 9 }, "Received XMR", "+1 XMR", "Pending"],
    [{ bucket: "in", amount: XMR, confirmations: 9 }, "Received XMR", "+1 XMR", "9/10 conf"],
    [{ bucket: "in", amount: XMR, confirmations: 10 }, "Received XMR", "+1 XMR", "Confirmed"],
    [{ ...mined, confirmations: 12 }, "Received XMR", "+35 XMR", "12/60 conf"],
    [{ ...mined, confirmations: 60 }, "Received XMR", "+35 XMR", "Confirmed"],
    [{ bucket: "pending", amount: XMR, destinations: toOther }, "Sent XMR", "−1 XMR", "Pending"],
    [
      { bucket: "pending", amount: "12000000000000001", destinations: toSelf },
      "Sent XMR to yourself",
      "12,000 XMR",
      "Pending",
    ],
    [{ bucket: "failed", amount: XMR }, "XMR payment", "1 XMR", "Failed"],
    [
      { bucket: "out", amount: 0, confirmations: 20, destinations: toSelf },
      "Sent XMR to yourself",
      "12,000 XMR",
      "Confirmed",
    ],
    // The program loses the recipients in a rescan.
    [{ bucket: "out", amount: 0, confirmations: 20 }, "Sent XMR to yourself", "", "Confirmed"],
  ];
  for (const [transfer, ...words] of cases) {
    const { title, amount, status } = describeRow(transfer, "4Ab");
    assert.deepEqual([title, amount, status], words);
  }

  // The program reports the fee to the recipient too, who didn't pay it.
  const fee = 30_000_000;
  assert.equal(describeRow({ bucket: "out", amount: XMR, fee }, "4Ab").fee, "0.00003 XMR");
  assert.equal(describeRow({ bucket: "in", amount: XMR, fee }, "4Ab").fee, "");
});

test("a payment in no block yet is received only if the wallet made it itself", (t) => {
  t.after(() => (state.transfers = []));
  const waiting = { bucket: "pool", txid: "a", amount: XMR } as const;
  const cases: [others: MoneroTransfer[], title: string, isReceiving: boolean][] = [
    [[], "Receiving XMR", true],
    [[{ bucket: "pending", txid: "b" }], "Receiving XMR", true],
    // From another account of the wallet.
    [[{ bucket: "pending", txid: "a" }], "Received XMR", false],
  ];
  for (const [others, ...words] of cases) {
    state.transfers = [waiting, ...others];
    const { title, isReceiving } = describeRow(waiting, "4Ab");
    assert.deepEqual([title, isReceiving], words);
  }
});

test("says for three days that a failed payment may still arrive", (t) => {
  const paidAt = new Date(2027, 0, 1, 12, 5).getTime();
  const describe = () =>
    describeRow({ bucket: "failed", amount: XMR, timestamp: paidAt / 1000 }, "4Ab").notice;
  t.mock.timers.enable({ apis: ["Date"], now: paidAt + 10 * 60_000 });
  assert.match(
    describe(),
    /^The money went back to this wallet, but another .* If you pay again before .*4.*, both may arrive\.$/,
  );
  t.mock.timers.setTime(paidAt + 3 * 24 * 60 * 60_000);
  assert.equal(describe(), "The money went back to this wallet.");
});

test("names a payment that its sender has locked for longer than the network does", (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: new Date(2027, 0, 1, 12, 5) });
  const inTwoYears = new Date(2029, 0, 1, 12, 5).getTime() / 1000;
  const received = { bucket: "in", amount: XMR, height: 1000, confirmations: 10 } as const;
  const cases: [transfer: MoneroTransfer, status: string, lockEnd?: RegExp][] = [
    [{ ...received, unlock_time: 1010 }, "Confirmed"],
    [{ ...received, unlock_time: 1010 + 720 }, "Locked by the sender", /2 Jan|Jan 2/],
    [{ ...received, unlock_time: inTwoYears }, "Locked by the sender", /2029.*(13|0?1):00/],
    [{ ...received, unlock_time: inTwoYears - 2 * 366 * 86_400 }, "Confirmed"],
    // The highest lock there is.
    [{ ...received, unlock_time: "18446744073709551615" }, "Locked by the sender", /9999/],
    // A seller shouldn't learn it only after the ten confirmations.
    [{ ...received, confirmations: 3, unlock_time: 2000 }, "Locked by the sender", /2027/],
    [{ bucket: "pool", height: 0, unlock_time: inTwoYears }, "Locked by the sender", /2029/],
    // These locks end no later than the network's own.
    [{ ...received, confirmations: 3, unlock_time: 1010 }, "3/10 conf"],
    [{ ...received, type: "block", confirmations: 12, unlock_time: 1060 }, "12/60 conf"],
    [{ ...received, bucket: "out", unlock_time: inTwoYears }, "Confirmed"],
  ];
  for (const [transfer, status, lockEnd] of cases) {
    const row = describeRow(transfer, "4Ab");
    assert.equal(row.status, status, JSON.stringify(transfer));
    assert.match(row.notice, lockEnd ?? /^$/);
  }

  // Old transfers aren't read again, but the wallet's height tells when the lock has ended.
  const old = { ...received, confirmations: 60, unlock_time: 2000 };
  assert.equal(describeRow(old, "4Ab").status, "Locked by the sender");
  state.program = { status: "running", walletHeight: 2000 };
  assert.equal(describeRow(old, "4Ab").status, "Confirmed");
});
