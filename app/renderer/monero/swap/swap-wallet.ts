// The active account, as the swap form needs it.
import { XMR_ASSET } from "../../lib/swap/swap-assets.js";
import type { SwapHolding, SwapWallet } from "../../lib/swap-view/page.js";
import { loadAccounts, onBalanceChange } from "../accounts/accounts.js";
import { formatXmr } from "../amounts.js";
import { XMR } from "../constants.js";
import { getRecentXmrPriceUsd, isXmrPriceDoubted, loadXmrPrice, onPriceChange } from "../price.js";
import { getAddress, getBalance, isUnlocked, state } from "../state.js";
import {
  getLargestPayment,
  onLargestPayment,
  refreshLargestPayment,
} from "../wallet/largest-payment.js";

export const swapWallet: SwapWallet = {
  getFile: () => state.currentWalletFile,
  isUnlocked,
  getAddress,
  async loadAddress() {
    // A failed load isn't reported. The caller then gets "", the same as for an address that isn't
    // known yet.
    if (!getAddress()) await loadAccounts().catch(() => {});
    return getAddress();
  },
  getHolding({ coinFrom, networkFrom }) {
    // Coin and network must both match, since a coin's name alone doesn't tell which chain it is
    // on.
    const isOwn = coinFrom === XMR_ASSET.coin && networkFrom === XMR_ASSET.network;
    return isOwn ? describeHolding() : null;
  },
  getPriceUsd: (ticker) => (ticker === XMR_ASSET.ticker ? getRecentXmrPriceUsd() : null),
  isPriceDoubted: (ticker) => ticker === XMR_ASSET.ticker && isXmrPriceDoubted(),
  onChange(listener) {
    // One listener serves all three sources, because the holding depends on the balance and the
    // largest payment, and the form also reads the price.
    for (const subscribe of [onBalanceChange, onPriceChange, onLargestPayment]) subscribe(listener);
  },
  // Neither load is awaited, so the new figures aren't there yet when this returns.
  refresh() {
    void loadXmrPrice();
    void refreshLargestPayment();
  },
};

/**
 * Null while the balance is unknown, and for a view-only wallet. With 5 XMR of which 3 are
 * unlocked, the text shows 3, `stillLocked` is true and `holdsNone` is false. Until the largest
 * payment is known, the maximum is the full 3 with `feePending` set; afterwards it is that
 * payment's amount, with `feeReserved` set instead.
 */
function describeHolding(): SwapHolding | null {
  const balance = getBalance();
  if (!balance || state.program.isViewOnly) return null;
  const largest = getLargestPayment();
  const { balanceAtomic, unlockedAtomic } = balance;
  return {
    ticker: XMR.ticker,
    decimals: XMR.decimalPoint,
    balanceText: `${formatXmr(unlockedAtomic)} XMR`,
    maxAtomic: largest ? BigInt(largest.atomic) : unlockedAtomic,
    leavesCoins: largest?.leavesCoins,
    holdsNone: balanceAtomic === 0n,
    hasOtherAccounts: state.accounts.length > 1,
    stillLocked: balanceAtomic > unlockedAtomic,
    feeReserved: largest !== null,
    feePending: largest === null,
  };
}
