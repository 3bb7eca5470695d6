// The Bitcoin page's steps of a payment: the engine's plan, its confirmation, and the one outcome.
import { createLogger } from "../../lib/logger.js";
import { createSendFlow, SESSION_ENDED_TEXT } from "../../lib/send/send-flow.js";
import { createSendForm } from "../../lib/send/send-form.js";
import { SEND_OUTCOME_UNKNOWN_TEXT } from "../../lib/send/send-outcome.js";
import {
  closeSendConfirmation,
  closeSendStatus,
  holdSendStatus,
  openSendConfirmation,
  openSendStatus,
  showSendProblem,
  showSendStatus,
} from "../../lib/send/send-status.js";
import { confirmWithPassword } from "../../lib/session/password-confirm.js";
import { $, setText } from "../../lib/ui/dom.js";
import { renderWallet } from "../account/render-wallet.js";
import { sendResultText } from "../history/pending-send.js";
import { getBtcPriceUsd } from "../price.js";
import { getSessionPassword, onSessionChange, state } from "../state.js";
import { txNotes } from "../tx-notes.js";
import { onViewShown } from "../views.js";
import { paintConfirmation } from "./confirmation.js";
import {
  FormProblem,
  planPayment,
  readTypedPayment,
  type PlannedPayment,
  type TypedPayment,
} from "./payment.js";
import { keepSendNote } from "./send-note.js";
import { confirmUnusualFee, feeAcknowledgement } from "./unusual-fee.js";

export interface SendPageOptions {
  /** Empties what belongs to one payment only. */
  resetForm: () => void;
  /** Paints all that the page computes from the form. */
  repaintForm: () => void;
  /** Once the user has seen the outcome. */
  offerContact: (address: string) => void;
}

const SENDING = {
  state: "sending",
  title: "Sending transaction…",
  detail: "Broadcasting to the Bitcoin network. This usually takes a few seconds.",
} as const;

const log = createLogger("send");
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

export function createSendPage({ resetForm, repaintForm, offerContact }: SendPageOptions) {
  /** The form still holds the payment that is being sent. */
  let isStillTyped = () => false;
  let viewChanges = 0;
  onViewShown(() => viewChanges++);
  $("sendConfirmDialog").addEventListener("close", () =>
    setText($("sendSummaryFee"), "Shown on preview"),
  );

  type Sent = { txId: string } & Awaited<ReturnType<typeof bitcoin.send>>;
  const flow = createSendFlow<PlannedPayment, Sent, TypedPayment>({
    readForm: readTypedPayment,
    // The engine itself refuses what could be paid twice.
    repeatWarningFor: () => "",
    showConfirmation(plan) {
      paintConfirmation(plan);
      openSendConfirmation();
    },
    closeConfirmation: closeSendConfirmation,
    say: showSendProblem,
    setSending(isSending) {
      // An unanswered question must not hold the auto-lock back.
      if (!isSending) state.sendInProgress = false;
      $("btnConfirmSend").toggleAttribute("disabled", isSending);
    },
    showSending() {
      state.sendInProgress = true;
      isStillTyped = form.typed();
      openSendStatus(SENDING);
    },
    showChecking() {},
    async send(plan, { sessionEnded }) {
      const { planId } = plan;
      try {
        const result = await bitcoin.send({ planId, ...feeAcknowledgement(plan) });
        return { ...result, txId: result.txid };
      } catch (error) {
        // Only this sentence is said again after the next unlock, when the user can read it.
        throw sessionEnded() ? new Error(SESSION_ENDED_TEXT, { cause: error }) : error;
      }
    },
    describeFailure(error) {
      if (!error) return { outcome: "unknown", message: SEND_OUTCOME_UNKNOWN_TEXT };
      log.warn("nothing was sent:", messageOf(error));
      return { outcome: "refused", message: messageOf(error) };
    },
    sent(plan, result) {
      if (plan.note) txNotes.setTxNote(result.txid, plan.note).catch(logNote);
      const words = sendResultText(result);
      const isSameSession = isStillTyped;
      showSendStatus(words);
      void holdSendStatus(words.holdMs).then(() => {
        if (!isSameSession()) return;
        void renderWallet();
        offerContact(plan.toAddress);
      });
      if (!isSameSession()) return;
      resetForm();
      keepSendNote(result, words);
    },
    closeStatus: closeSendStatus,
    unknown: () => void renderWallet(),
  });

  const form = createSendForm({
    onSessionChange,
    fields: ["sendAddress", "sendAmount", "sendNote", "feeCustomRate"],
    forget() {
      state.sendAmountMode = "BTC";
      state.sendSweep = false;
      state.feeTier = "normal";
    },
    dropConfirmation: flow.abandon,
    repaint: repaintForm,
  });

  /** For the Send button. The form can't be changed while its payment is planned. */
  async function preview(): Promise<void> {
    const payment = flow.read();
    if (!payment) return;
    const isTyped = form.typed();
    const viewBefore = viewChanges;
    const isWanted = () => isTyped() && viewChanges === viewBefore;
    const free = holdForm();
    try {
      const plan = await planPayment(payment).finally(free);
      if (isWanted()) flow.offer(plan);
    } catch (error) {
      if (!isWanted()) return;
      flow.refuse(messageOf(error));
      if (error instanceof FormProblem) $(error.fieldId).focus();
    }
  }

  const authorize = async (plan: PlannedPayment) =>
    (await confirmUnusualFee(plan, getBtcPriceUsd())) &&
    confirmWithPassword({
      getPassword: getSessionPassword,
      getWalletFile: () => state.currentWalletFile,
    });

  return {
    preview,
    confirm: () => flow.confirm(authorize),
    cancel: flow.cancel,
    edited: flow.edited,
  };
}

/** Answers how to free it again, with the focus where it was. */
function holdForm(): () => void {
  const focused = document.activeElement as HTMLElement | null;
  const setHeld = (isHeld: boolean) => {
    $("sendView").inert = isHeld;
    $("btnSend").toggleAttribute("disabled", isHeld);
  };
  setHeld(true);
  return () => {
    setHeld(false);
    // The user may be elsewhere by now.
    if (document.activeElement === document.body) focused?.focus();
  };
}

function logNote(error: unknown): void {
  log.warn("the note could not be kept:", messageOf(error));
}
