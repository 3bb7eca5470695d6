// The Bitcoin-specific parts of sending a payment.
import { createSendFlow } from "../../lib/send/send-flow.js";
import { renderWallet } from "../account/render-wallet.js";
import { sendResultText } from "../history/pending-send.js";
import { getBtcPriceUsd } from "../price.js";
import { session, state } from "../state.js";
import { txNotes } from "../tx-notes.js";
import { onViewShown } from "../views.js";
import { paintConfirmation } from "./confirmation.js";
import { initContacts } from "./contacts.js";
import { planPayment, sendPlan } from "./payment.js";
import { confirmUnusualFee } from "./unusual-fee.js";

export function createSendPage(resetForm: () => void): void {
  const { promptSaveRecipient } = initContacts();
  createSendFlow({
    network: "Bitcoin",
    state,
    session,
    onViewShown,
    txNotes,
    plan: planPayment,
    getRecipient: ({ toAddress }) => toAddress,
    paintConfirmation,
    confirmPlan: (plan) => confirmUnusualFee(plan, getBtcPriceUsd()),
    send: sendPlan,
    isConnected: async () => Boolean(state.lastBtcState?.server),
    describeResult: (result) => ({
      ...sendResultText(result),
      txId: result.txid,
      standing: result.stopped ? "stopped" : "unconfirmed",
    }),
    resetForm,
    afterSent({ toAddress }) {
      void renderWallet();
      void promptSaveRecipient(toAddress);
    },
  });
}
