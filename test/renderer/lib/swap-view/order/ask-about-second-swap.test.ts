/*
 * Checks `isOpenSwapOf`, which compares the swap that a user is about to make with an earlier
 * order. Each case changes the sample order, and some also change the new choice, so that one
 * condition at a time decides. The swaps have to match in coin and nearly in amount, and the
 * earlier one must possibly be paid and without a clear outcome.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { isOpenSwapOf } from "../../../../../app/renderer/lib/swap-view/order/ask-about-second-swap.js";
import { ETH_ASSET } from "../../../../../app/renderer/lib/swap/swap-assets.js";
import type { SwapOrder } from "../../../../../app/renderer/lib/swap/order/order.js";
import { sampleOrder } from "../../swap/sample-order.js";
import { sampleChoice } from "./sample-page.js";

const DAY_MS = 24 * 60 * 60_000;

test("asks about a second swap only if an equal one may have been paid and has no outcome", () => {
  const paid = { payTxId: "ab".repeat(32) };
  const expired = { ...paid, status: "expired" };
  const late = { ...sampleOrder().deposit!, expiresAt: Date.now() - 1 };
  const choice = { ...sampleChoice, depositAmount: "0.5" };
  // Amounts needn't be identical: against 0.5, a deposit of 0.503 (0.6% more) still counts as the
  // same swap, and 0.52 (4% more) doesn't. A paid order that is simply under way raises no
  // question, unlike a paid one that has expired.
  const cases: [order: Partial<SwapOrder>, isAsked: boolean, changes?: object][] = [
    [expired, true],
    [{ ...paid, status: "failed" }, true],
    [{ direction: "in", status: "expired", depositSeenAt: 5 }, true],
    // The wallet doesn't know whether the payment went out.
    [{ payTxId: "(unknown)" }, true],
    [{ route: "bridge" }, true],
    [{ ...paid, route: "bridge" }, false],
    [{ route: "bridge", status: "failed" }, false],
    // The same payout costs a little more now.
    [expired, true, { depositAmount: "0.503" }],
    [expired, false, { depositAmount: "0.52" }],
    [expired, false, { from: ETH_ASSET }],
    // The exchange is asked once more after a week.
    [{ ...expired, startedAt: Date.now() - 8 * DAY_MS }, true],
    [{ ...expired, startedAt: Date.now() - 8 * DAY_MS, isAskedLate: true }, false],
    [{ status: "expired" }, false],
    // Only the user knows whether they paid these.
    [{ direction: "in", status: "expired" }, true],
    [{ isAddressGiven: true, status: "expired" }, true],
    [{ direction: "in", deposit: late }, true],
    [{ deposit: late }, false],
    [{ direction: "in" }, false],
    [{ ...paid, isDepositReplaced: true }, true],
    [paid, false],
    [{ ...paid, status: "refunded" }, false],
    [{ ...paid, status: "success" }, false],
  ];
  for (const [order, isAsked, changes] of cases) {
    // The start time comes first so that a case can replace it with an older one.
    const earlier = sampleOrder({ startedAt: Date.now(), ...order });
    const name = JSON.stringify([order, changes]);
    assert.equal(isOpenSwapOf({ ...choice, ...changes }, earlier), isAsked, name);
  }
});
