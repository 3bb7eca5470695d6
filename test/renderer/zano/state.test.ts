/*
 * Checks the session's announcements and the largest amount a wallet can send, without a browser.
 * Both work on one `state` object shared by the whole module, so balances are reset before each
 * test.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { FEE_ATOMIC } from "../../../app/renderer/zano/constants.js";
import { ZANO_ASSET_ID } from "../../../app/contract/zano-assets.js";
import { getMaxSendableAtomic } from "../../../app/renderer/zano/wallet/max-sendable.js";
import {
  getSessionPassword,
  onSessionChange,
  setSessionPassword,
  state,
  walletLeft,
} from "../../../app/renderer/zano/state.js";

test("announces every set or cleared password and every left wallet, with the new password in place", (t) => {
  const warn = t.mock.method(console, "warn", () => {});
  const heard: (string | null)[] = [];
  // Registered first, so its error would keep the next listener from hearing anything if errors
  // weren't caught.
  onSessionChange(() => {
    throw new Error("The form is gone");
  });
  onSessionChange(() => heard.push(getSessionPassword()));
  setSessionPassword("secret");
  setSessionPassword("secret");
  walletLeft();
  setSessionPassword();
  // Setting the same password again is still announced. Leaving the wallet keeps the password,
  // hence the third "secret"; a call without an argument clears it.
  assert.deepEqual(heard, ["secret", "secret", "secret", null]);
  assert.equal(warn.mock.callCount(), 4);
  assert.deepEqual(warn.mock.calls[0]!.arguments.slice(-2), [
    "a listener failed:",
    "The form is gone",
  ]);
});

beforeEach(() => {
  state.balancesById.clear();
  state.lastZanoUnlockedAtomic = null;
});

function hold(assetId: string, unlockedAtomic: bigint): void {
  const rest = { totalAtomic: 0n, awaitingInAtomic: 0n, awaitingOutAtomic: 0n, assetInfo: null };
  state.balancesById.set(assetId, { unlockedAtomic, ...rest });
}

test("reserves the fee for ZANO only, and returns null for an unknown balance", () => {
  assert.equal(getMaxSendableAtomic(ZANO_ASSET_ID), null);
  state.lastZanoUnlockedAtomic = 3n * FEE_ATOMIC;
  assert.equal(getMaxSendableAtomic(ZANO_ASSET_ID), 2n * FEE_ATOMIC);
  // The listed balance now takes precedence over the earlier one. Half a fee can't cover a fee,
  // and the result stops at zero.
  hold(ZANO_ASSET_ID, FEE_ATOMIC / 2n);
  assert.equal(getMaxSendableAtomic(ZANO_ASSET_ID), 0n);

  assert.equal(getMaxSendableAtomic(), null);
  hold(state.selectedAssetId, 5n);
  assert.equal(getMaxSendableAtomic(), 5n);
});
