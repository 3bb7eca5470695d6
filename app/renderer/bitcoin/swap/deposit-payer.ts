// Pays a swap's deposit from the open wallet.
import type { SendPlanPreview } from "../../../contract/records/bitcoin.js";
import { BITCOIN_PAY_ASSETS } from "../../lib/swap/pay-assets.js";
import type { DepositPayer } from "../../lib/swap-view/page.js";
import { createPlannedPayer } from "../../lib/swap-view/planned-payer.js";
import { renderWallet } from "../account/render-wallet.js";
import { BTC_DECIMALS, toSatBig } from "../amounts.js";
import { isPendingSendRow } from "../history/pending-send.js";
import { txExplorerUrl } from "../history/rows.js";
import { getBtcPriceUsd } from "../price.js";
import { sendPlan } from "../send/payment.js";
import { confirmUnusualFee } from "../send/unusual-fee.js";
import { session, state } from "../state.js";

/** Fixed-rate orders expire after 15 to 30 minutes, and "normal" only aims at half an hour. */
export const DEPOSIT_FEE_TIER = "fast";

export const depositPayer: DepositPayer<SendPlanPreview> = {
  getWallet: () => ({
    walletFile: state.currentWalletFile,
    firstAddress: state.firstAddress,
    assets: BITCOIN_PAY_ASSETS,
  }),
  ...createPlannedPayer<SendPlanPreview>({
    network: "Bitcoin",
    session,
    isSending: () => state.sendInProgress,
    plan: ({ address, amountAtomic }) =>
      bitcoin.prepareSend({
        toAddress: address,
        amountSat: String(amountAtomic),
        tier: DEPOSIT_FEE_TIER,
      }),
    describePlan: ({ toAddress, amountSat, feeSat }) => ({
      to: toAddress,
      amountAtomic: toSatBig(amountSat),
      tokenAddress: "",
      feeAtomic: toSatBig(feeSat),
      feeDecimals: BTC_DECIMALS,
      feeTicker: "BTC",
    }),
    confirmPlan: (plan) => confirmUnusualFee(plan, getBtcPriceUsd()),
    send: async (plan) => (await sendPlan(plan)).txid,
  }),
  async getConfirmations(txId) {
    return state.history.find(({ txid }) => txid === txId)?.confirmations ?? null;
  },
  findTrouble(txId) {
    const payment = state.history.find(({ txid }) => txid === txId);
    if (!payment || !isPendingSendRow(payment) || payment.sendStatus === "accepted") return;
    if (payment.sendStatus !== "failed") return "unconfirmed";
    // `isReplaced` tells of every other failure.
    return payment.replacedTxid ? "failed" : undefined;
  },
  isReplaced(txId) {
    const payment = state.history.find(({ txid }) => txid === txId);
    // A coin that never arrived also has a conflict, but then nobody has replaced the deposit itself.
    return (
      payment && isPendingSendRow(payment) && payment.conflictTxid !== null && !payment.replacedTxid
    );
  },
  getExplorerUrl: txExplorerUrl,
  refreshWallet: () => void renderWallet(),
};
