// Pays a swap's deposit from the active account.
import type { EthSendPreview } from "../../../contract/records/ethereum.js";
import { DEFAULT_FEE_TIER } from "../../lib/send/fee-cards.js";
import type { PayAsset } from "../../lib/swap/order/deposit.js";
import { ethereumPayAssets } from "../../lib/swap/pay-assets.js";
import type { DepositPayer } from "../../lib/swap-view/page.js";
import { createPlannedPayer } from "../../lib/swap-view/planned-payer.js";
import { ETH_DECIMALS } from "../amounts.js";
import { isBalanceKnown } from "../balances/balances.js";
import { findPayment, txExplorerUrl } from "../history/rows.js";
import { getEthPriceUsd } from "../prices.js";
import { confirmPlan } from "../send/confirm-plan.js";
import { NEW_ACCOUNT_TEXT } from "../send/fees.js";
import { warnOfLastEther } from "../send/last-ether.js";
import { sendPlan } from "../send/payment.js";
import { describeWait } from "../send/result-text.js";
import { describeLikelyFee } from "../send/unusual-fee.js";
import { warnOfLateDeposit } from "../session/outdated-node.js";
import { renderWallet } from "../session/render-wallet.js";
import { session, state } from "../state.js";

const EXPIRY_TEXT =
  "The order may have expired by then. Cancel, and start a swap once the earlier one has gone through.";

export const depositPayer: DepositPayer<EthSendPreview> = {
  getWallet: () => ({
    walletFile: state.currentWalletFile,
    firstAddress: state.accounts[0]?.address ?? "",
    assets: getPayAssets(),
    assetsPending: !isBalanceKnown(),
  }),
  ...createPlannedPayer<EthSendPreview>({
    network: "Ethereum",
    session,
    isSending: () => state.sendInProgress,
    plan: ({ address, amountAtomic, asset }) =>
      eth.prepareSend({
        toAddress: address,
        amountAtomic: String(amountAtomic),
        ...(asset?.tokenAddress && { tokenAddress: asset.tokenAddress }),
        tier: DEFAULT_FEE_TIER,
      }),
    describePlan: ({ to, amountAtomic, token, maxCostWei }) => ({
      to,
      amountAtomic: BigInt(amountAtomic),
      tokenAddress: token?.address ?? "",
      feeAtomic: BigInt(maxCostWei),
      feeDecimals: ETH_DECIMALS,
      feeTicker: "ETH",
    }),
    describeLikelyFee: (plan) => ({
      likelyFee: describeLikelyFee(plan, getEthPriceUsd()),
      feeNote: plan.createsAccount && NEW_ACCOUNT_TEXT,
    }),
    describeRisks(plan) {
      const wait = describeWait(plan, "This deposit");
      return [warnOfLateDeposit(), wait && `${wait} ${EXPIRY_TEXT}`, warnOfLastEther(plan)]
        .filter(Boolean)
        .join(" ");
    },
    confirmPlan,
    send: async (plan) => (await sendPlan(plan)).hash,
  }),
  async getConfirmations(txId) {
    return findPayment(txId)?.confirmations ?? null;
  },
  findTrouble(txId) {
    const { status, broadcastUnconfirmed } = findPayment(txId) ?? {};
    if (status === "failed") return "failed";
    const isUnsure = broadcastUnconfirmed || status === "unsent" || status === "stopped";
    return isUnsure ? "unconfirmed" : undefined;
  },
  isReplaced(txId) {
    const payment = findPayment(txId);
    return payment && payment.status === "replaced";
  },
  getExplorerUrl: txExplorerUrl,
  refreshWallet: () => void renderWallet(),
};

/** Empty on a test network: its coins are worthless, and no provider would see them. */
export function getPayAssets(): PayAsset[] {
  return state.lastEthState?.network === "mainnet" ? ethereumPayAssets(state.tokens) : [];
}
