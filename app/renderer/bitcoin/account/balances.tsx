// The wallet's amounts, in the sidebar and on the account view. They only show once they are known, and
// never under another wallet's name.
import { render } from "preact";
import type { BitcoinState } from "../../../contract/records/bitcoin.js";
import { describeShare } from "../../lib/amounts/locked-funds.js";
import { createListeners } from "../../lib/listeners.js";
import { showBalanceBadge } from "../../lib/page/balance-badge.js";
import { walletNameFromPath } from "../../lib/page/wallet-name.js";
import { BalanceCard } from "../../lib/ui/balance-card.js";
import { $, setText } from "../../lib/ui/dom.js";
import { describeUsd, formatBtc, toSatBig } from "../amounts.js";
import { isOfCurrentWallet } from "../current-record.js";
import { getBtcPriceUsd } from "../price.js";
import { state, type WalletFigures } from "../state.js";
import { isOffline } from "./connection.js";

const UNKNOWN: WalletFigures = {
  confirmedSat: 0n,
  sendableSat: 0n,
  totalSat: 0n,
  pendingSat: 0n,
  balanceForWallet: "",
};

const listeners = createListeners("balance");

/** Called when the wallet's amounts have changed, or have become known or unknown. */
export const onBalanceChange = listeners.add;

export function isBalanceKnown(): boolean {
  const { balanceForWallet } = state;
  return balanceForWallet !== "" && isOfCurrentWallet({ walletFile: balanceForWallet });
}

/** Returns whether the record contains amounts. */
export function applyBalanceFromState({ balance, walletFile }: BitcoinState): boolean {
  if (!balance || !walletFile) return false;
  setFigures({
    confirmedSat: toSatBig(balance.confirmedSat),
    sendableSat: toSatBig(balance.sendableSat),
    totalSat: toSatBig(balance.totalSat),
    pendingSat: toSatBig(balance.pendingSat),
    balanceForWallet: walletFile,
  });
  return true;
}

export function forgetBalance(): void {
  setFigures(UNKNOWN);
}

/** Also called when the price or the wallet's name has changed. */
export function renderBalanceFigures(): void {
  const { currentWalletFile, totalSat } = state;
  const isKnown = isBalanceKnown();
  const name = $("sidebarWalletName");
  setText(name, currentWalletFile && walletNameFromPath(currentWalletFile, "bitcoin"));
  name.title = currentWalletFile;
  setText($("sidebarBalanceAmount"), isKnown ? formatBtc(totalSat) : "—");
  setText($("sidebarBalanceSub"), sidebarSubText(isKnown));
  renderPendingBadge(isKnown);
  render(<Balances isKnown={isKnown} />, $("balances"));
}

function setFigures(figures: WalletFigures): void {
  Object.assign(state, figures);
  renderBalanceFigures();
  listeners.tell();
}

function sidebarSubText(isKnown: boolean): string {
  if (!isKnown)
    return isOffline(state.lastBtcState) ? "Balance not known yet" : "Checking balance…";
  return (
    describeUsd(state.totalSat, getBtcPriceUsd()) ||
    `Confirmed: ${formatBtc(state.confirmedSat)} BTC`
  );
}

function Balances({ isKnown }: { isKnown: boolean }) {
  const { totalSat, confirmedSat, pendingSat } = state;
  const cards = [
    { title: "Total balance", amount: totalSat },
    { title: "Confirmed balance", amount: confirmedSat },
    ...(isKnown && pendingSat > 0n ? [{ title: "Pending", amount: pendingSat }] : []),
  ];
  return cards.map(({ title, amount }) => (
    <BalanceCard
      key={title}
      title={title}
      amount={isKnown ? `${formatBtc(amount)} BTC` : "—"}
      value={isKnown ? describeUsd(amount, getBtcPriceUsd()) : ""}
    />
  ));
}

/** Shows how much of the balance awaits a block: incoming payments, and the wallet's own change. */
function renderPendingBadge(isKnown: boolean): void {
  const { pendingSat, totalSat } = state;
  if (!isKnown || pendingSat <= 0n || totalSat <= 0n) return showBalanceBadge("Pending", null);
  const share = describeShare(pendingSat, totalSat);
  showBalanceBadge("Pending", {
    text: share,
    lines: [
      `${share} of balance pending`,
      `${formatBtc(pendingSat)} BTC`,
      "Waiting to be confirmed",
    ],
  });
}
