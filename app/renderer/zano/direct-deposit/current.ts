// The Direct Deposit of the wallet that the page is on. Another wallet's must never show: money sent to its
// addresses would go to that wallet.
import { hasAnyAddress } from "../../../contract/deposit-addresses.js";
import { onSessionChange, state } from "../state.js";
import { type DdCacheEntry, getCachedDd, onDdChange } from "./cache.js";

/** Null while it is off or unknown. */
export function getCurrentDeposit(): DdCacheEntry | null {
  const deposit = getCachedDd(state.walletAddress);
  return deposit?.enabled && hasAnyAddress(deposit.addresses) ? deposit : null;
}

export function onCurrentDepositChange(listener: () => void): void {
  onDdChange(listener);
  onSessionChange(listener);
  addEventListener("zuderud-eviduv:address-ready", listener);
}
