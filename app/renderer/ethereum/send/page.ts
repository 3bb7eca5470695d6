// The Ethereum-specific parts of sending a payment.
import type { EthSendResult } from "../../../contract/records/ethereum.js";
import { createPlannedSend, type PlannedSendPage } from "../../lib/send/planned-send.js";
import { renderWallet } from "../session/render-wallet.js";
import { session, state } from "../state.js";
import { txNotes } from "../tx-notes.js";
import { onViewShown } from "../views.js";
import { confirmPlan } from "./confirm-plan.js";
import { paintConfirmation } from "./confirmation.js";
import {
  planPayment,
  readTypedPayment,
  sendPlan,
  type PlannedPayment,
  type TypedPayment,
} from "./payment.js";
import { describeSendResult } from "./result-text.js";

type Sent = EthSendResult & { txId: string };
type SendForm = Pick<
  PlannedSendPage<TypedPayment, PlannedPayment, Sent>,
  "resetForm" | "repaint" | "offerContact"
>;

export function createSendPage(form: SendForm) {
  return createPlannedSend<TypedPayment, PlannedPayment, Sent>({
    ...form,
    network: "Ethereum",
    state,
    session,
    onViewShown,
    txNotes,
    readForm: readTypedPayment,
    plan: planPayment,
    paintConfirmation,
    confirmPlan,
    async send(plan) {
      const result = await sendPlan(plan);
      return { ...result, txId: result.hash };
    },
    describeResult: (result) => describeSendResult(result),
    getStanding: () => "pending",
    refreshWallet: () => void renderWallet(),
    forget() {
      state.sendAsset = null;
      state.sendAmountMode = "ETH";
      state.sendSweep = false;
    },
  });
}
