// The Monero-specific parts of sending a payment.
import { keepSendResult } from "../../lib/send/kept-result.js";
import { createSendFlow } from "../../lib/send/send-flow.js";
import { SEND_OUTCOME_UNKNOWN_TEXT } from "../../lib/send/send-outcome.js";
import { describeSent, showSendResult } from "../../lib/send/send-status.js";
import { MONERO_PAY_ASSETS } from "../../lib/swap/pay-assets.js";
import type { RpcError } from "../rpc.js";
import { session, state } from "../state.js";
import { txNotes } from "../tx-notes.js";
import { onViewShown } from "../views.js";
import { updateWallet } from "../wallet/render-wallet.js";
import { paintConfirmation } from "./confirmation.js";
import { initContacts } from "./contacts.js";
import { readSendForm } from "./payment.js";
import { send } from "./transfer.js";

const SENT_TEXT =
  "It will appear in your history within a minute or two as the Monero network confirms it.";

export function createSendPage(resetForm: () => void): void {
  const { findContact, promptSaveRecipient } = initContacts();
  createSendFlow({
    network: "Monero",
    state,
    session,
    onViewShown,
    txNotes,
    keepsRecipient: true,
    plan: readSendForm,
    getPayment: ({ address, amountAtomic }) => ({
      address,
      asset: MONERO_PAY_ASSETS[0],
      amountAtomic,
    }),
    findContact,
    paintConfirmation,
    send,
    async isConnected() {
      const { daemonAddress } = state.program;
      return (await monero.getinfo({ daemonAddress: daemonAddress ?? undefined })).ok;
    },
    describeResult: ({ tx_hash: txId }) => ({
      ...describeSent(SENT_TEXT, `Sent. Tx: ${txId}`),
      txId,
    }),
    resetForm,
    afterSent({ address }) {
      void updateWallet();
      void promptSaveRecipient(address);
    },
    afterUnknown(error) {
      const { txid: txId } = error as RpcError;
      if (txId) {
        // No longer an error, because the history will show the outcome.
        showSendResult(SEND_OUTCOME_UNKNOWN_TEXT);
        keepSendResult({ txId });
      }
      void updateWallet();
    },
  });
}
