// The Bitcoin-specific parts of sending a payment.
import { createPlannedSend, type PlannedSendPage } from "../../lib/send/planned-send.js";
import { renderWallet } from "../account/render-wallet.js";
import { sendResultText } from "../history/pending-send.js";
import { getBtcPriceUsd } from "../price.js";
import { session, state } from "../state.js";
import { txNotes } from "../tx-notes.js";
import { onViewShown } from "../views.js";
import { paintConfirmation } from "./confirmation.js";
import { planPayment, readTypedPayment, sendPlan, type PlannedPayment } from "./payment.js";
import { confirmUnusualFee } from "./unusual-fee.js";

type Form = ReturnType<typeof readTypedPayment>;
type Sent = { txId: string } & Awaited<ReturnType<typeof sendPlan>>;
type SendForm = Pick<
  PlannedSendPage<Form, PlannedPayment, Sent>,
  "resetForm" | "repaint" | "offerContact"
>;

export function createSendPage(form: SendForm): void {
  createPlannedSend<Form, PlannedPayment, Sent>({
    ...form,
    network: "Bitcoin",
    state,
    session,
    onViewShown,
    txNotes,
    readForm: readTypedPayment,
    plan: planPayment,
    paintConfirmation,
    confirmPlan: (plan) => confirmUnusualFee(plan, getBtcPriceUsd()),
    async send(plan) {
      const result = await sendPlan(plan);
      return { ...result, txId: result.txid };
    },
    describeResult: sendResultText,
    getStanding: ({ stopped }) => (stopped ? "stopped" : "unconfirmed"),
    refreshWallet: () => void renderWallet(),
    forget() {
      state.sendAmountMode = "BTC";
      state.sendSweep = false;
    },
  });
}
