// Pays a deposit from a wallet whose engine plans its payments: the user confirms the plan, and exactly that is
// sent.
import { SEND_IN_PROGRESS_TEXT } from "../send/send-flow.js";
import { closeSendStatus, openSendStatus } from "../send/send-status.js";
import { confirmWithPassword } from "../session/password-confirm.js";
import type { Session } from "../session/session.js";
import { findCuratedAsset } from "../swap/asset-catalogue.js";
import { confirmDepositPayment, type LikelyFee } from "../swap/confirm-deposit.js";
import type { DepositInstructions } from "../swap/order/deposit.js";
import { type DepositPlan, depositPaymentSummary } from "../swap/order/payment-summary.js";
import { describeConfirmedPayout } from "./order/describe-payout.js";
import type { DepositPayer } from "./page.js";

export interface PlanningWallet<Plan> {
  /** Such as "Bitcoin". */
  network: string;
  session: Pick<Session, "currentWallet" | "currentSession">;
  /** Whether the engine is sending another payment. */
  isSending: () => boolean;
  /** Rejects with the engine's reason if it can't make this payment. */
  plan: (deposit: DepositInstructions) => Promise<Plan>;
  describePlan: (plan: Plan) => DepositPlan;
  /** Set if the network usually charges less than the plan's fee. */
  describeLikelyFee?: (plan: Plan) => LikelyFee;
  /** Warns of what could make the payment late, and of what it leaves stuck in the wallet. "" for nothing. */
  describeRisks?: (plan: Plan) => string;
  /** Asks about what is unusual in the plan, like a high fee. Returns true at once if nothing is. */
  confirmPlan: (plan: Plan) => Promise<boolean>;
  /** Returns the transaction's id. Rejects only if nothing was sent. */
  send: (plan: Plan) => Promise<string>;
}

export function createPlannedPayer<Plan>(
  wallet: PlanningWallet<Plan>,
): Pick<DepositPayer<Plan>, "prepare" | "plansPayments" | "send"> {
  const { network, session } = wallet;

  const prepare: DepositPayer<Plan>["prepare"] = async (deposit, order, getPriceUsd) => {
    const isCurrent = session.currentSession();
    const plan = await wallet.plan(deposit);
    // Until the plan is ready, the page isn't blocked, and may have started another payment.
    if (wallet.isSending()) throw new Error(SEND_IN_PROGRESS_TEXT);
    const summary = depositPaymentSummary(deposit, wallet.describePlan(plan));
    const icon = findCuratedAsset(deposit.coinFrom, deposit.networkFrom)?.icon;
    const payout = describeConfirmedPayout(order, getPriceUsd);
    const warning = wallet.describeRisks?.(plan);
    const likely = wallet.describeLikelyFee?.(plan);
    const details = { ...summary, ...likely, address: deposit.address, payout, icon, warning };
    const isConfirmed =
      isCurrent() &&
      (await confirmDepositPayment(details)) &&
      (await wallet.confirmPlan(plan)) &&
      (await confirmWithPassword(session.currentWallet));
    return isConfirmed && isCurrent() ? plan : null;
  };

  /** The dialog covers the page, so until there is an answer the user can neither send anything else nor leave. */
  async function send(plan: Plan): Promise<string> {
    openSendStatus(network);
    try {
      return await wallet.send(plan);
    } finally {
      closeSendStatus();
    }
  }

  return { prepare, plansPayments: true, send };
}
