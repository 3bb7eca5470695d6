// The open wallet, as far as a swap needs it. Only confirmed coins count.
import { coalesced } from "../../lib/coalesced.js";
import { createListeners } from "../../lib/listeners.js";
import { BTC_ASSET } from "../../lib/swap/swap-assets.js";
import type { SwapHolding, SwapWallet } from "../../lib/swap-view/page.js";
import { isBalanceKnown, onBalanceChange } from "../account/balances.js";
import { BTC_DECIMALS, formatBtc, toSatBig } from "../amounts.js";
import { getRecentBtcPriceUsd, isBtcPriceDoubted, loadBtcPrice, onPriceChange } from "../price.js";
import { loadAddress, onAddressChange } from "../receive/index.js";
import { onFeeTiers, refreshFeeTiers } from "../send/fees.js";
import { currentSession, isUnlocked, state } from "../state.js";

/** All that can be sent, and what the network would take of it. */
interface Sweep {
  totalSat: bigint;
  feeSat: bigint;
  /** Whether it still is about the open wallet, as it stands. */
  isCurrent: () => boolean;
}

/** A deposit is paid later than its amount is chosen, when the fee may have risen. */
const FEE_RESERVE = 2n;

const sweepListeners = createListeners("swap");
let sweep: Sweep | null = null;

const estimateSweep = coalesced(async () => {
  const feeRateSatPerVb = state.feeTiers?.normal;
  if (!feeRateSatPerVb || !isBalanceKnown()) return;
  const isSameSession = currentSession();
  const { confirmedSat } = state;
  const answer = await bitcoin.estimateSweep({ feeRateSatPerVb }).catch(() => null);
  sweep = answer && {
    totalSat: toSatBig(answer.totalSat),
    feeSat: toSatBig(answer.feeSat),
    isCurrent: () => isSameSession() && state.confirmedSat === confirmedSat,
  };
  sweepListeners.tell();
});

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
    for (const subscribe of [onBalanceChange, onAddressChange, onPriceChange, sweepListeners.add]) {
      subscribe(listener);
    }
  },
  refresh() {
    void loadBtcPrice();
    void refreshFeeTiers();
  },
};

export function initSwapWallet(): void {
  for (const subscribe of [onBalanceChange, onFeeTiers]) subscribe(() => void estimateSweep());
}

function describeHolding(): SwapHolding {
  const { confirmedSat, totalSat } = state;
  const known = sweep?.isCurrent() ? sweep : null;
  const sendable = known ? known.totalSat - known.feeSat * FEE_RESERVE : confirmedSat;
  return {
    ticker: BTC_ASSET.ticker,
    decimals: BTC_DECIMALS,
    balanceText: `${formatBtc(confirmedSat)} BTC`,
    maxAtomic: sendable > 0n ? sendable : 0n,
    holdsNone: totalSat === 0n,
    stillPending: totalSat > confirmedSat,
    feeReserved: known !== null,
    feePending: known === null,
  };
}
