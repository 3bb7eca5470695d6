/*
 * Checks the rules that decide what may still happen to a payment: its status, whether it is
 * resent, whether the user may give it up and why it stopped. One table drives all the functions
 * with the same record and the same `NOW`, so that their answers can't drift apart. Marks in the
 * record settle the status first; the time since signing matters where no final mark is set.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { PendingRecord } from "../../../../app/main/bitcoin/model.js";
import {
  canGiveUp,
  isGivenUp,
  isLive,
  isRetired,
  mayHandOut,
  overdue,
  statusOf,
  stoppedBecause,
} from "../../../../app/main/bitcoin/pending/standing.js";
import { makeRecord, MINUTE_MS, NOW } from "./support.js";

test("derives a payment's status from its marks and the time", () => {
  // A negative number puts the signing in the future, as happens when the clock was set back.
  const signed = (minutesAgo: number) => ({ createdAt: NOW - minutesAgo * MINUTE_MS });
  // The 30 minutes exclude their end: 29.9 is still resent, 30 is not. A creation time up to two
  // minutes ahead is tolerated, and one millisecond more stops the payment. `failedAt` outranks
  // `givenUpAt`.
  const cases: {
    record: Partial<PendingRecord>;
    status: string;
    /**
     * Whether `mayHandOut` allows it; left out means no.
     */
    sends?: true;
    /**
     * An accepted payment can't be given up while it is still resent, but it can after 31 minutes.
     */
    canGiveUp?: true;
    /** What `stoppedBecause` returns. */
    because?: string;
    /**
     * What `overdue` returns. It looks at the time alone, so it stays null for a young payment
     * that a mark has stopped.
     */
    overdue?: string;
  }[] = [
    { record: signed(0), status: "unconfirmed", sends: true, canGiveUp: true },
    { record: signed(29.9), status: "unconfirmed", sends: true, canGiveUp: true },
    { record: signed(30), status: "stopped", canGiveUp: true, because: "age", overdue: "age" },
    { record: signed(-2), status: "unconfirmed", sends: true, canGiveUp: true },
    {
      record: { createdAt: NOW + 2 * MINUTE_MS + 1 },
      status: "stopped",
      canGiveUp: true,
      because: "clock",
      overdue: "clock",
    },
    {
      record: { createdAt: 0 },
      status: "stopped",
      canGiveUp: true,
      because: "age",
      overdue: "age",
    },
    // A payment whose block was replaced is resent like a new one.
    {
      record: { ...signed(120), droppedAt: NOW - MINUTE_MS },
      status: "unconfirmed",
      sends: true,
      canGiveUp: true,
    },
    // A stop lasts, whatever the clock says later.
    {
      record: { ...signed(1), stoppedAt: 1, stoppedWhy: "clock" },
      status: "stopped",
      canGiveUp: true,
      because: "clock",
    },
    { record: { ...signed(1), stoppedAt: 1 }, status: "stopped", canGiveUp: true, because: "age" },
    {
      record: { ...signed(1), stoppedAt: 1, recordsError: "write" },
      status: "stopped",
      canGiveUp: true,
      because: "records",
    },
    { record: { ...signed(10), acceptedAt: NOW }, status: "accepted", sends: true },
    {
      record: { ...signed(31), acceptedAt: NOW },
      status: "accepted",
      canGiveUp: true,
      because: "age",
      overdue: "age",
    },
    { record: { ...signed(31), givenUpAt: 1 }, status: "given-up" },
    { record: { ...signed(1), refusedAt: 1 }, status: "refused" },
    { record: { ...signed(1), failedAt: 1 }, status: "failed" },
    { record: { ...signed(1), failedAt: 1, givenUpAt: 1 }, status: "failed" },
  ];
  for (const { record: change, status, ...expected } of cases) {
    // The record's default age is a minute, and each case replaces it along with its marks.
    const record = makeRecord("1", change);
    const message = JSON.stringify(change);
    assert.equal(statusOf(record, NOW), status, message);
    assert.equal(mayHandOut(record, NOW), expected.sends ?? false, message);
    assert.equal(canGiveUp(record, NOW), expected.canGiveUp ?? false, message);
    assert.equal(stoppedBecause(record, NOW), expected.because ?? null, message);
    assert.equal(overdue(record, NOW), expected.overdue ?? null, message);
    // A stopped payment is still live, since it may yet confirm. These three checks take no time:
    // age alone doesn't close a payment.
    const isOpen = ["unconfirmed", "stopped", "accepted"].includes(status);
    assert.equal(isLive(record), isOpen, message);
    assert.equal(isGivenUp(record), status === "given-up", message);
    // A failed payment is neither live nor retired.
    assert.equal(isRetired(record), status === "given-up" || status === "refused", message);
  }
});
