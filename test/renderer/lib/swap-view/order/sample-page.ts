import type { SwapChoice } from "../../../../../app/renderer/lib/swap-view/swap-choice.js";
import type { DepositPayer, SwapPage } from "../../../../../app/renderer/lib/swap-view/page.js";
import { BTC_ASSET, ETH_ASSET } from "../../../../../app/renderer/lib/swap/swap-assets.js";
import { BTC, PAYOUT } from "../../swap/sample-order.js";

export const WALLET_FILE = "/wallets/savings.btcw";

/** A swap of 0.05 BTC for ether, paid from the open wallet. */
export const sampleChoice: SwapChoice = {
  from: BTC_ASSET,
  to: ETH_ASSET,
  direction: "out",
  side: "send",
  amount: "0.05",
  depositAmount: "0.05",
  payoutAmount: "0.995",
  quote: {
    provider: "exolix",
    amountFrom: 0.05,
    amountTo: 0.995,
    rate: 20,
    rateType: "fixed",
    min: 0,
    max: 0,
    etaMinutes: null,
  },
  payoutAddress: PAYOUT,
  payoutMemo: "",
  refundAddress: "bc1qrefund",
};

/** The page of an open Bitcoin wallet. */
export function samplePage(payer: Pick<DepositPayer, "send"> & Partial<DepositPayer>) {
  // Belongs to one call of `samplePage`, so pages of different tests don't hear each other's
  // changes. A listener is never removed.
  const listeners: (() => void)[] = [];
  const wallet = {
    getFile: () => WALLET_FILE,
    firstAddress: "bc1qfirst",
    isUnlocked: () => true,
    getAddress: () => "bc1qown",
    getPriceUsd: () => null,
    isPriceDoubted: () => false,
    onChange: (listener: () => void) => void listeners.push(listener),
    tellOfChange: () => listeners.forEach((listener) => listener()),
  };
  const page = {
    chain: "bitcoin",
    storageKey: "zuderud_eviduv_bitcoin_swaps",
    wallet,
    payer: {
      // Asks `wallet` at the time of the call, so a test that replaces `wallet.getFile` also
      // changes the file reported here.
      getWallet: () => ({
        walletFile: wallet.getFile(),
        firstAddress: wallet.firstAddress,
        assets: [BTC],
      }),
      prepare: async () => ({}),
      getConfirmations: async () => null,
      getExplorerUrl: (txId) => `https://explorer.example/${txId}`,
      refreshWallet: () => {},
      ...payer,
    },
  } satisfies Partial<Omit<SwapPage, "wallet">> & { wallet: Partial<SwapPage["wallet"]> };
  // `satisfies` checks just the members listed above. The cast then promises a whole `SwapPage`,
  // so any other member compiles but is undefined at run time.
  return page as typeof page & SwapPage;
}
