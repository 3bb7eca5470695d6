// The open wallet, as the swap form needs it.
import { BTC_ASSET } from "../../lib/swap/swap-assets.js";
import type { SwapHolding, SwapWallet } from "../../lib/swap-view/page.js";
import { isBalanceKnown, onBalanceChange } from "../account/balances.js";
import { BTC_DECIMALS, formatBtc } from "../amounts.js";
import { getRecentBtcPriceUsd, isBtcPriceDoubted, loadBtcPrice, onPriceChange } from "../price.js";
import { loadAddress, onAddressChange } from "../receive/index.js";
import { onFeeTiers, refreshFeeTiers } from "../send/fees.js";
import { createSweepEstimate } from "../send/sweep.js";
import { isUnlocked, state } from "../state.js";
import { DEPOSIT_FEE_TIER } from "./deposit-payer.js";

/** The fee may rise between choosing a deposit's amount and paying it. */
const FEE_RESERVE = 2n;

const sweep = createSweepEstimate(() => state.feeTiers?.[DEPOSIT_FEE_TIER] ?? null);

export const swapWallet: SwapWallet = {
  getFile: () => state.currentWalletFile,
  isUnlocked,
  getAddress: () => state.receiveAddress,
  async loadAddress() {
    await loadAddress().catch(() => {});
    return state.receiveAddress;
  },
  getHolding({ coinFrom, networkFrom }) {
    const isOwn = coinFrom === BTC_ASSET.coin && networkFrom === BTC_ASSET.network;
    return isOwn && isBalanceKnown() ? describeHolding() : null;
  },
  getPriceUsd: (ticker) => (ticker === BTC_ASSET.ticker ? getRecentBtcPriceUsd() : null),
  isPriceDoubted: (ticker) => ticker === BTC_ASSET.ticker && isBtcPriceDoubted(),
  onChange(listener) {
    for (const subscribe of [onBalanceChange, onAddressChange, onPriceChange, sweep.onChange]) {
      subscribe(listener);
    }
  },
  refresh() {
    void loadBtcPrice();
    void refreshFeeTiers();
  },
};

export function initSwapWallet(): void {
  for (const subscribe of [onBalanceChange, onFeeTiers]) subscribe(() => void sweep.refresh());
}

function describeHolding(): SwapHolding {
  const { sendableSat, totalSat } = state;
  const known = sweep.get();
  const sendable = known ? known.totalSat - known.feeSat * FEE_RESERVE : sendableSat;
  return {
    ticker: BTC_ASSET.ticker,
    decimals: BTC_DECIMALS,
    balanceText: `${formatBtc(sendableSat)} BTC`,
    maxAtomic: sendable > 0n ? sendable : 0n,
    holdsNone: totalSat === 0n,
    stillPending: totalSat > sendableSat,
    feeReserved: known !== null,
    feePending: known === null,
  };
}
