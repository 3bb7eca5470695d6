// The most that the active account can pay at once.
import type { LargestPayment } from "../../../contract/records/monero.js";
import { coalesced } from "../../lib/coalesced.js";
import { createListeners } from "../../lib/listeners.js";
import { onBalanceChange } from "../accounts/accounts.js";
import { currentAccount, getBalance, state } from "../state.js";

const listeners = createListeners("largest payment");
let known: (LargestPayment & { isCurrent: () => boolean }) | null = null;

export const onLargestPayment = listeners.add;

// Balances are also reported when they haven't changed.
onBalanceChange(() => {
  if (!known?.isCurrent()) void refreshLargestPayment();
});

/** Null until it is known for the account's current balance. */
export const getLargestPayment = (): LargestPayment | null => (known?.isCurrent() ? known : null);

/** Call this when the fee may have changed. Never throws. */
export const refreshLargestPayment = coalesced(async () => {
  const isSameAccount = currentAccount();
  const unlocked = getBalance()?.unlockedAtomic;
  if (unlocked === undefined) return;
  const { activeAccountIndex: accountIndex } = state;
  const answer = await monero.largestPayment({ accountIndex }).catch(() => null);
  const isCurrent = () => isSameAccount() && getBalance()?.unlockedAtomic === unlocked;
  known = answer && { ...answer, isCurrent };
  listeners.tell();
});
