// Pays a swap's deposit from the open wallet, with the same safeguards as the Send view: it warns about an
// earlier payment that may have gone out, and a lost answer doesn't count as a failure.
import { NATIVE_PROVIDER_ID } from "../../../contract/native-provider.js";
import { getConfirmations } from "../../lib/amounts/confirmations.js";
import { closeSendStatus, openSendStatus } from "../../lib/send/send-status.js";
import { PAYMENT_OUT_TEXT } from "../../lib/session/close-question.js";
import { confirmWithPassword } from "../../lib/session/password-confirm.js";
import { confirmDepositPayment } from "../../lib/swap/confirm-deposit.js";
import type { DepositInstructions } from "../../lib/swap/order/deposit.js";
import type { SwapOrder } from "../../lib/swap/order/order.js";
import { nameOrder } from "../../lib/swap/order/payment-state.js";
import { depositPaymentSummary } from "../../lib/swap/order/payment-summary.js";
import { ZANO_PAY_ASSETS } from "../../lib/swap/pay-assets.js";
import { preflightProviderPay } from "../../lib/swap/providers.js";
import { describeConfirmedPayout } from "../../lib/swap-view/order/describe-payout.js";
import type { DepositPayer, SwapWallet } from "../../lib/swap-view/page.js";
import { refreshWallet } from "../backend/auto-refresh.js";
import { EXPLORER_TX_URL, FEE_ATOMIC } from "../constants.js";
import { hasPaymentFailed } from "../history/missing-payments.js";
import { fetchRecentTxs } from "../history/recent-txs.js";
import { getResultWalletHeight } from "../history/transfer.js";
import { checkPlan, type SendPlan } from "../send/plan.js";
import { describeSendFailure, isOldCoinsError, SendRefusal } from "../send/refusals.js";
import { send } from "../send/transfer.js";
import { currentSession, currentWallet, state } from "../state.js";
import { getAssetLogoUrl } from "../wallet/asset-selector.js";
import { describeLastZano } from "../wallet/missing-zano.js";

interface ConfirmedDeposit {
  plan: SendPlan;
  isCurrent: () => boolean;
}

/** While the swap waits for its deposit, that is among the wallet's newest transfers. */
const SEARCHED_TRANSFERS = 30;
const ZANO = ZANO_PAY_ASSETS.find(({ coin }) => coin === "ZANO")!;

export const depositPayer: DepositPayer<ConfirmedDeposit> = {
  getWallet: () => ({
    walletFile: state.currentWalletFile,
    firstAddress: state.walletAddress,
    assets: state.isViewOnly ? [] : ZANO_PAY_ASSETS,
  }),
  prepare,
  async send({ plan, isCurrent }) {
    state.sendInProgress = true;
    openSendStatus("Zano");
    try {
      return await send(plan, () => !isCurrent());
    } finally {
      state.sendInProgress = false;
      closeSendStatus();
    }
  },
  describeFailure: (error) => ({
    text: describeSendFailure(error),
    canRetry: !isOldCoinsError(error),
  }),
  async getConfirmations(txId) {
    const answer = await fetchRecentTxs({
      offset: 0,
      count: SEARCHED_TRANSFERS,
      withHeight: true,
      withMined: false,
    });
    const transfer = answer.transfers?.find(({ tx_hash }) => tx_hash === txId);
    return transfer ? getConfirmations(transfer, getResultWalletHeight(answer)) : null;
  },
  findTrouble: (txId) => (hasPaymentFailed(txId) ? "failed" : undefined),
  getExplorerUrl: (txId) => EXPLORER_TX_URL + txId,
  refreshWallet: () => void refreshWallet().catch(() => {}),
};

async function prepare(
  deposit: DepositInstructions,
  order: SwapOrder,
  getPriceUsd: SwapWallet["getPriceUsd"],
): Promise<ConfirmedDeposit | null> {
  const isCurrent = currentSession();
  const plan = toPlan(deposit);
  checkPlan(plan);
  const isBridge = nameOrder(order).provider === NATIVE_PROVIDER_ID;
  const priced = isBridge ? await priceAgain(deposit, order) : order;
  // The page wasn't blocked while the bridge was answering, so another payment may have started.
  if (state.sendInProgress) throw new SendRefusal(PAYMENT_OUT_TEXT);

  const summary = depositPaymentSummary(deposit, {
    to: plan.toRaw,
    amountAtomic: plan.amountAtomic,
    tokenAddress: "",
    feeAtomic: FEE_ATOMIC,
    feeDecimals: ZANO.decimals,
    feeTicker: ZANO.ticker,
  });
  const details = {
    ...summary,
    address: plan.toRaw,
    payout: describeConfirmedPayout(priced, getPriceUsd),
    icon: getAssetLogoUrl(plan.assetId),
    warning: [plan.repeatWarning, describeLastZano(plan.assetId, plan.amountAtomic)]
      .filter(Boolean)
      .join(" "),
  };
  const isConfirmed =
    isCurrent() &&
    (await confirmDepositPayment(details)) &&
    (await confirmWithPassword(currentWallet));
  return isConfirmed && isCurrent() ? { plan, isCurrent } : null;
}

/** Only deposits that this wallet can pay get here. */
function toPlan({ address, amountAtomic, asset }: DepositInstructions): SendPlan {
  return {
    plannedAt: Date.now(),
    walletFile: state.currentWalletFile,
    toRaw: address,
    aliasLabel: "",
    assetId: asset!.assetId!,
    ticker: asset!.ticker,
    dp: asset!.decimals,
    amountAtomic: amountAtomic!,
    note: "",
    comment: "",
  };
}

/** Returns the order with its payout at the current price. Throws if the bridge might not pay out. */
async function priceAgain(deposit: DepositInstructions, order: SwapOrder): Promise<SwapOrder> {
  const { coinFrom, networkFrom, coinTo, networkTo, amount } = deposit;
  const { envelope } = order;
  const verdict = await preflightProviderPay({
    provider: NATIVE_PROVIDER_ID,
    coinFrom,
    networkFrom,
    coinTo,
    networkTo,
    amount,
  }).catch(({ message }: Error) => {
    throw new SendRefusal(
      `Not sent. Couldn't verify the bridge fee (${message}). Try again in a moment.`,
    );
  });
  if (verdict.ok) {
    const { estimatedOutput = envelope.amountTo } = verdict;
    return { ...order, envelope: { ...envelope, amountTo: estimatedOutput } };
  }
  const advice = verdict.retryable ? "" : " Start over to change the amount.";
  throw new SendRefusal(`Not sent. ${verdict.message}${advice}`);
}
