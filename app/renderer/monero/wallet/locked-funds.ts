// How much of the active account can't be spent yet, and for how long.
import {
  describeLockedFunds,
  describeShare,
  formatUnlockEta,
} from "../../lib/amounts/locked-funds.js";
import type { BalanceBadge } from "../../lib/page/balance-badge.js";
import { formatXmr } from "../amounts.js";
import { CONFIRMATION_THRESHOLD, XMR_BLOCK_SECONDS } from "../constants.js";
import { getHistoryReadAt } from "../history/load-history.js";
import { getUnlockThreshold, isLockedBySender } from "../history/row-words.js";
import { getBalance, getHistory, state } from "../state.js";

/** Returns null if nothing is locked or the balance isn't known, and for a view-only wallet, which can't spend. */
export function computeLockedSummary(): BalanceBadge | null {
  const balance = state.program.isViewOnly ? null : getBalance();
  if (!balance || balance.balanceAtomic <= balance.unlockedAtomic) return null;
  const lockedAtomic = balance.balanceAtomic - balance.unlockedAtomic;
  const badge = describeLockedFunds({
    share: describeShare(lockedAtomic, balance.balanceAtomic),
    amount: `${formatXmr(lockedAtomic)} XMR`,
    ...findSlowestTransfer(),
    computedAtMs: getHistoryReadAt(),
    blockSeconds: XMR_BLOCK_SECONDS,
  });
  const bySenders = sumLockedBySenders();
  if (!bySenders) return badge;
  return { ...badge, lines: [...badge.lines, `${formatXmr(bySenders)} XMR locked by the sender`] };
}

/** The part of the active account that can't be spent because its senders have locked it, maybe for years. */
export function sumLockedBySenders(): bigint {
  return getHistory()
    .filter(isLockedBySender)
    .reduce((sum, { amount = 0 }) => sum + BigInt(amount), 0n);
}

/** When the last of the funds unlock that no sender has locked, as "in ~18 min"; "" if unknown. */
export function describeUnlockTime(): string {
  const { blocksRemaining } = findSlowestTransfer();
  if (!blocksRemaining) return "";
  const computedAtMs = getHistoryReadAt();
  return formatUnlockEta({ blocksRemaining, computedAtMs, blockSeconds: XMR_BLOCK_SECONDS });
}

/** The transfer that unlocks last, apart from those that their senders have locked. */
function findSlowestTransfer(): { threshold: number; blocksRemaining: number } {
  let slowest = { threshold: CONFIRMATION_THRESHOLD, blocksRemaining: 0 };
  for (const transfer of getHistory()) {
    if (transfer.bucket === "failed" || isLockedBySender(transfer)) continue;
    const threshold = getUnlockThreshold(transfer);
    const blocksRemaining = threshold - (transfer.confirmations ?? 0);
    if (blocksRemaining > slowest.blocksRemaining) slowest = { threshold, blocksRemaining };
  }
  return slowest;
}
