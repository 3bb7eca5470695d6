// The active account's holdings, in the sidebar and on the account view. They only show once they are
// known, and never under another account's name.
import { render } from "preact";
import type { EthereumState, TokenBalance } from "../../../contract/records/ethereum.js";
import { formatUsd } from "../../lib/amounts/dollars.js";
import { clockText } from "../../lib/amounts/time-text.js";
import { createListeners } from "../../lib/listeners.js";
import { showBalanceBadge } from "../../lib/page/balance-badge.js";
import { walletNameFromPath } from "../../lib/page/wallet-name.js";
import { $, setText } from "../../lib/ui/dom.js";
import { accountDisplayLabel, activeAccount } from "../account-label.js";
import { formatEth } from "../amounts.js";
import { onEthState } from "../current-record.js";
import { onHistoryChange } from "../history/rows.js";
import { onPriceChange, renewPrices } from "../prices.js";
import { nodeOutdatedSince } from "../session/outdated-node.js";
import { isUnlocked, onSessionChange, state } from "../state.js";
import { openAddTokenDialog, updateAddTokenDialog } from "./add-token.js";
import { AssetCells } from "./asset-cells.js";
import { HiddenHoldings } from "./hidden-holdings.js";
import { computePortfolioUsdTotal, isInUse } from "./portfolio.js";

interface Headline {
  lead: string;
  /** Whether the lead is an amount of ether. */
  isEther?: boolean;
  sub: string;
  title?: string;
}

const listeners = createListeners("balance");

/** Called when balances or the list of tokens have changed, or have become known or unknown. */
export const onBalanceChange = listeners.add;

export function initBalances(): void {
  onEthState(applyBalance);
  onSessionChange(forgetBalance);
  onPriceChange(renderBalanceFigures);
  onHistoryChange(renderBalanceFigures);
  $("btnAddToken").addEventListener("click", openAddTokenDialog);
  $("btnAddTransferredToken").addEventListener("click", openAddTokenDialog);
  renderBalanceFigures();
}

export function isBalanceKnown(): boolean {
  return state.balanceWei !== null;
}

function applyBalance({ balance }: EthereumState): void {
  state.balanceWei = balance && BigInt(balance.wei);
  state.spendableWei = balance && BigInt(balance.spendableWei ?? balance.wei);
  if (!balance) return changeTokens(withoutBalances());
  changeTokens(balance.tokens);
  // Each token that the user has added takes a request of its own.
  renewPrices(state.tokens.filter((token) => !token.custom || isInUse(token)));
}

/** Keeps the list of tokens while the wallet is unlocked, because its accounts share it. */
function forgetBalance(): void {
  Object.assign(state, { balanceWei: null, spendableWei: null });
  changeTokens(isUnlocked() ? withoutBalances() : []);
}

function withoutBalances(): TokenBalance[] {
  return state.tokens.map((token) => ({ ...token, balanceAtomic: null }));
}

function changeTokens(tokens: TokenBalance[]): void {
  state.tokens = tokens;
  renderBalanceFigures();
  listeners.tell();
}

function renderBalanceFigures(): void {
  const { currentWalletFile, accounts } = state;
  const { lead, isEther = false, sub, title = "" } = balanceHeadline();
  const amount = $("sidebarBalanceAmount");
  setText(amount, lead);
  amount.style.setProperty("--characters", String(lead.length));
  amount.title = title;
  $("sidebarBalanceTicker").hidden = !isEther;
  const since = isBalanceKnown() ? nodeOutdatedSince() : null;
  setText($("sidebarBalanceSub"), since === null ? sub : `${sub}\nAs of ${clockText(since)}`);

  const account = accounts.length > 1 ? activeAccount() : null;
  setText($("sidebarAccountIndexLabel"), account ? accountDisplayLabel(account) : "Wallet");
  const name = $("sidebarWalletName");
  setText(name, currentWalletFile && walletNameFromPath(currentWalletFile, "ethereum"));
  name.title = currentWalletFile;

  renderPendingSends();
  render(<AssetCells isKnown={isBalanceKnown()} />, $("ethTokensGrid"));
  render(<HiddenHoldings />, $("hiddenHoldings"));
  updateAddTokenDialog();
}

function balanceHeadline(): Headline {
  const { balanceWei, lastEthState } = state;
  if (balanceWei === null) {
    const isOffline = Boolean(lastEthState?.lastError);
    return { lead: "—", sub: isOffline ? "Balance not known yet" : "Checking balance…" };
  }
  const { total, hasMarketPriced, unpriced } = computePortfolioUsdTotal();
  const isPriced = unpriced.size === 0;
  const isRead = state.tokens.filter(isInUse).every(({ balanceAtomic }) => balanceAtomic !== null);
  if (total === 0 && !(isPriced && isRead)) {
    return {
      lead: formatEth(balanceWei),
      isEther: true,
      sub: `Ethereum ${lastEthState?.network ?? "mainnet"}`,
      title: isPriced
        ? "Some token balances aren't known right now"
        : "USD prices are unavailable right now",
    };
  }
  return {
    lead: formatUsd(total, { isRough: hasMarketPriced }),
    sub: `${unpriced.has("ether") ? "+ " : ""}${formatEth(balanceWei)} ETH`,
    title: [
      unpriced.has("token") &&
        "Some token prices are unavailable — the total covers the assets we could price",
      !isRead && "Some token balances aren't known right now — the total leaves them out",
    ]
      .filter(Boolean)
      .join("\n"),
  };
}

/** Counts the account's payments and contract calls that aren't in a block yet. */
function renderPendingSends(): void {
  const pending = state.history.filter(
    ({ status, direction }) => status === "pending" && direction === "out",
  ).length;
  const isShown = isBalanceKnown() && pending > 0;
  $("accountsPendingRow").hidden = !isShown;
  setText($("accountsPendingBalance"), `${pending} awaiting confirmation`);

  const lines = [
    `${pending} outgoing transaction${pending === 1 ? "" : "s"} pending`,
    "Waiting for the next block",
  ];
  showBalanceBadge("Pending", isShown ? { text: String(pending), lines } : null);
}
