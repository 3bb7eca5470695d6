// The Monero page's part in sending: its dialogs, messages and form.
import { isSendOutcomeUnknown } from "../../../contract/error-marks.js";
import { createLogger } from "../../lib/logger.js";
import { FormProblem } from "../../lib/send/form-problem.js";
import { keepSendResult } from "../../lib/send/kept-result.js";
import { paintRepeatSendWarning } from "../../lib/send/send-attempts.js";
import { createSendFlow } from "../../lib/send/send-flow.js";
import { createSendForm } from "../../lib/send/send-form.js";
import { SEND_OUTCOME_UNKNOWN_TEXT } from "../../lib/send/send-outcome.js";
import {
  closeSendConfirmation,
  closeSendStatus,
  holdSendStatus,
  openSendConfirmation,
  openSendStatus,
  showSendProblem,
  showSendResult,
  showSendStatus,
} from "../../lib/send/send-status.js";
import { $ } from "../../lib/ui/dom.js";
import type { RpcError } from "../rpc.js";
import { onSessionChange, state } from "../state.js";
import { txNotes } from "../tx-notes.js";
import { renderWallet } from "../wallet/render-wallet.js";
import { paintConfirmation } from "./confirmation.js";
import { readSendForm, repeatWarningFor, type Payment } from "./payment.js";
import { send, type Transfer } from "./transfer.js";

export interface SendPageOptions {
  /** Clears the fields that belong to a single payment. */
  resetForm: () => void;
  /** Repaints everything that the page derives from the form. */
  repaintForm: () => void;
  /** Called once the user has seen that the payment was sent. */
  offerContact: (address: string) => void;
}

/** The standing of a payment that the wallet's history doesn't show yet. */
export const UNLISTED = "unlisted";

/** How long the success message stays. */
const SENT_BEAT_MS = 1400;

const log = createLogger("send");

export function createSendPage({ resetForm, repaintForm, offerContact }: SendPageOptions) {
  /** Whether the form still holds the payment that is being sent, in the same session. */
  let isStillTyped = () => false;
  /** The id of the payment whose outcome is unknown. */
  let openTxId = "";

  const flow = createSendFlow<Payment, Transfer>({
    readForm() {
      try {
        return readSendForm();
      } catch (error) {
        if (error instanceof FormProblem) $(error.fieldId).focus();
        throw error;
      }
    },
    repeatWarningFor,
    showConfirmation(payment, warning) {
      paintConfirmation(payment);
      paintRepeatSendWarning(warning);
      openSendConfirmation();
    },
    closeConfirmation: closeSendConfirmation,
    say: showSendProblem,
    setSending(isSending) {
      // Waiting for the password must not hold back the auto-lock.
      if (!isSending) state.sendInProgress = false;
      $("btnConfirmSend").toggleAttribute("disabled", isSending);
    },
    showSending() {
      state.sendInProgress = true;
      isStillTyped = form.typed();
      showSendProblem("");
      openSendStatus("Monero");
    },
    showChecking,
    send,
    describeFailure(error) {
      const isUnknown = error === undefined || isSendOutcomeUnknown(error);
      openTxId = (error as RpcError | undefined)?.txid ?? "";
      log.warn(isUnknown ? "send unknown:" : "nothing was sent:", error);
      if (isUnknown) return { outcome: "unknown", message: SEND_OUTCOME_UNKNOWN_TEXT };
      return { outcome: "refused", message: (error as Error).message };
    },
    sent({ address, note }, { tx_hash: txId }) {
      const isSameSession = isStillTyped;
      showSendStatus({
        state: "sent",
        title: "Transaction sent",
        detail:
          "It will appear in your history within a minute or two as the Monero network confirms it.",
      });
      void holdSendStatus(SENT_BEAT_MS).then(() => {
        if (!isSameSession()) return;
        void renderWallet();
        offerContact(address);
      });
      if (note) txNotes.setTxNote(txId, note).catch(logNote);
      if (!isSameSession()) return;
      resetForm();
      showSendResult(`Sent. Tx: ${txId}`);
    },
    closeStatus: closeSendStatus,
    unknown() {
      if (openTxId) {
        keepSendResult({ txId: openTxId, standing: UNLISTED, text: SEND_OUTCOME_UNKNOWN_TEXT });
      }
      void renderWallet();
    },
  });

  const form = createSendForm({
    onSessionChange,
    fields: ["sendAddress", "sendAmount", "sendNote"],
    forget() {
      state.sendAmountMode = "XMR";
    },
    dropConfirmation: flow.abandon,
    repaint: repaintForm,
  });
  return flow;
}

/** Shown while the wallet is being asked whether a payment went out. */
export function showChecking(): void {
  showSendStatus({
    state: "sending",
    title: "Still working…",
    detail:
      "The wallet has not confirmed this payment yet. Checking whether it went out, which can take a few minutes. Do not send it again.",
  });
}

function logNote(error: unknown): void {
  log.warn("the note could not be kept:", error);
}
