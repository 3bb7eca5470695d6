/*
 * Checks which failed bridge deposits leave an order worth tracking. Each outcome is played
 * through `makeBridgeDeposit`, and the resulting error goes to `trackOrderAfterError` together
 * with the order's key.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { BridgeDepositFailure } from "../../../../app/contract/records/bridge-deposit.js";
import { isWorkUnattended } from "../../../../app/renderer/lib/page/unattended-work.js";
import {
  makeBridgeDeposit,
  trackOrderAfterError,
} from "../../../../app/renderer/lib/swap/bridge-deposit.js";

const uuid = "key";

/** Whether an order that got its key when the deposit was started is kept after this outcome. */
async function staysAfter(end: Partial<BridgeDepositFailure> | Error): Promise<boolean> {
  const made = makeBridgeDeposit(async () => {
    // The work counts as unattended while the deposit runs, and the mark must be gone once it has
    // ended, even after a thrown error.
    assert.ok(isWorkUnattended());
    if (end instanceof Error) throw end;
    return { ok: false, error: "No", ...end };
  });
  const error: unknown = await made.catch((error: unknown) => error);
  assert.ok(!isWorkUnattended());
  return trackOrderAfterError(error, uuid);
}

test("keeps an order as long as its deposit may still be paid", async () => {
  const lost = new Error("No answer came");
  // A lost answer or an unexplained failure that carries the key leaves the payment open, so the
  // order stays. A reverted transaction drops it despite the key.
  const stays = [{ code: "TX_UNCONFIRMED", uuid }, { uuid }, lost];
  const goes = [
    {},
    { code: "TX_UNCONFIRMED" },
    { code: "CANCELLED" },
    { code: "TX_REVERTED", uuid },
  ];
  for (const end of stays) assert.equal(await staysAfter(end), true, JSON.stringify(end));
  for (const end of goes) assert.equal(await staysAfter(end), false, JSON.stringify(end));
  assert.equal(trackOrderAfterError(lost, undefined), false);
});
