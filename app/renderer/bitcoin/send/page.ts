// The Bitcoin-specific parts of sending a payment.
import { createSendFlow } from "../../lib/send/send-flow.js";
import { BITCOIN_PAY_ASSETS } from "../../lib/swap/pay-assets.js";
import { renderWallet } from "../account/render-wallet.js";
import { toSatBig } from "../amounts.js";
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
  const { findContact, promptSaveRecipient } = initContacts();
  createSendFlow({
    network: "Bitcoin",
    state,
    session,
    onViewShown,
    txNotes,
    plan: planPayment,
    getPayment: ({ toAddress, amountSat }) => ({
      address: toAddress,
      asset: BITCOIN_PAY_ASSETS[0],
      amountAtomic: toSatBig(amountSat),
    }),
    findContact,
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
