// The Ethereum-specific parts of sending a payment.
import { createSendFlow } from "../../lib/send/send-flow.js";
import { renderWallet } from "../session/render-wallet.js";
import { session, state } from "../state.js";
import { txNotes } from "../tx-notes.js";
import { onViewShown } from "../views.js";
import { confirmPlan } from "./confirm-plan.js";
import { paintConfirmation } from "./confirmation.js";
import { initContacts } from "./contacts.js";
import { planPayment, sendPlan } from "./payment.js";
import { describeSendResult } from "./result-text.js";

export function createSendPage(resetForm: () => void) {
  const { promptSaveRecipient } = initContacts();
  return createSendFlow({
    network: "Ethereum",
    state,
    session,
    onViewShown,
    txNotes,
    plan: planPayment,
    getRecipient: ({ toAddress }) => toAddress,
    paintConfirmation,
    confirmPlan,
    send: sendPlan,
    describeResult: (result, plan) => ({
      ...describeSendResult(result, plan),
      txId: result.hash,
      standing: "pending",
    }),
    resetForm,
    afterSent({ toAddress }) {
      void renderWallet();
      void promptSaveRecipient(toAddress);
    },
  });
}
