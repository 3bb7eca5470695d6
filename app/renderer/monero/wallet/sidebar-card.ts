// The open wallet's card in the sidebar, with the active account's balance.
import { showBalanceBadge } from "../../lib/page/balance-badge.js";
import { walletNameFromPath } from "../../lib/page/wallet-name.js";
import { $, setText } from "../../lib/ui/dom.js";
import { accountDisplayLabel } from "../accounts/accounts.js";
import { formatXmr } from "../amounts.js";
import { getActiveAccount, getBalance, state } from "../state.js";
import { describeBalance } from "./balance-worth.js";
import { computeLockedSummary } from "./locked-funds.js";

/**
 * Reads everything afresh from state and takes no arguments, so initWalletDisplay can register
 * this one function for balance, history and price changes alike.
 */
export function updateSidebarAccountCard(): void {
  const { accounts, currentWalletFile } = state;
  const balance = getBalance();
  // The account's own label only appears once there is more than one to tell apart.
  const account = accounts.length > 1 ? getActiveAccount() : null;
  setText($("sidebarAccountIndexLabel"), account ? accountDisplayLabel(account) : "Wallet");
  const name = $("sidebarWalletName");
  setText(name, currentWalletFile && walletNameFromPath(currentWalletFile, "monero"));
  name.title = currentWalletFile;
  setText($("sidebarBalanceAmount"), balance ? formatXmr(balance.balanceAtomic) : "—");
  setText($("sidebarBalanceSub"), sidebarSubText());
  showBalanceBadge("Locked", computeLockedSummary());
}

function sidebarSubText(): string {
  const balance = getBalance();
  if (!balance) return "Waiting for sync…";
  // describeBalance returns "" without a price, and only then does the unlocked amount take the
  // line. A view-only wallet with a balance gets the warning about spent XMR instead, price or
  // not.
  return (
    describeBalance(balance.balanceAtomic) || `Unlocked: ${formatXmr(balance.unlockedAtomic)} XMR`
  );
}
