// The steps of a payment that the wallet's engine plans: its preview, its confirmation, and the one outcome.
import { createLogger } from "../logger.js";
import type { TxNotes } from "../notes/tx-notes.js";
import { confirmWithPassword } from "../session/password-confirm.js";
import type { Session } from "../session/session.js";
import { $, setText, submitOnEnter } from "../ui/dom.js";
import { resetFeeChoice } from "./fee-cards.js";
import { FormProblem } from "./form-problem.js";
import { createSendFlow, SESSION_ENDED_TEXT } from "./send-flow.js";
import { createSendForm, type SendFormOptions } from "./send-form.js";
import { isSendNoteShown, keepSendNote } from "./send-note.js";
import { SEND_OUTCOME_UNKNOWN_TEXT } from "./send-outcome.js";
import {
  closeSendConfirmation,
  closeSendStatus,
  holdSendStatus,
  openSendConfirmation,
  openSendStatus,
  showSendProblem,
  showSendStatus,
  type SendStatus,
} from "./send-status.js";

export interface PlannedPayment {
  toAddress: string;
  /** For the user only. */
  note: string;
}

export interface SendResultWords extends SendStatus {
  state: "sent" | "unconfirmed";
  log: string;
  /** The same words stay under the form. */
  keepLog: boolean;
  /** How long the dialog with the outcome stays by itself. */
  holdMs: number;
}

export interface PlannedSendPage<Form, Plan, Result> extends Pick<
  SendFormOptions,
  "forget" | "repaint"
> {
  /** As "Bitcoin". */
  network: string;
  state: {
    /** The engine sends a payment. Questions that come before it don't count. */
    sendInProgress: boolean;
  };
  session: Pick<Session, "currentWallet" | "onSessionChange">;
  onViewShown: (listener: () => void) => void;
  txNotes: TxNotes;
  /** As it stands in the form. Nothing is checked yet. */
  readForm: () => Form;
  /** Fails with a `FormProblem`, or with why the engine can't make this payment. */
  plan: (form: Form) => Promise<Plan>;
  paintConfirmation: (plan: Plan) => void;
  /** Whether the user agrees to the plan's fee. True at once for an ordinary one. */
  confirmFee: (plan: Plan) => Promise<boolean>;
  /** Fails only when nothing was sent. */
  send: (plan: Plan) => Promise<Result>;
  describeResult: (result: Result) => SendResultWords;
  /** As the wallet's records call such a payment. */
  getStanding: (result: Result) => string;
  /** Empties what belongs to one payment only. */
  resetForm: () => void;
  /** Brings up to date where the user looks for the payment. */
  refreshWallet: () => void;
  /** Once the user has seen the outcome. */
  offerContact: (address: string) => void;
}

const log = createLogger("send");
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

export function createPlannedSend<
  Form,
  Plan extends PlannedPayment,
  Result extends { txId: string },
>(page: PlannedSendPage<Form, Plan, Result>) {
  const { state, session, network } = page;
  /** The form still holds the payment that is being sent. */
  let isStillTyped = () => false;
  let viewChanges = 0;
  page.onViewShown(() => viewChanges++);

  const flow = createSendFlow<Plan, Result, Form>({
    readForm: page.readForm,
    // The engine itself refuses what could be paid twice.
    repeatWarningFor: () => "",
    showConfirmation(plan) {
      page.paintConfirmation(plan);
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
      showSendProblem("");
      openSendStatus(network);
    },
    showChecking() {},
    async send(plan, { sessionEnded }) {
      try {
        return await page.send(plan);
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
    sent({ toAddress, note }, result) {
      const { txId } = result;
      if (note) page.txNotes.setTxNote(txId, note).catch(logNote);
      const words = page.describeResult(result);
      const isSameSession = isStillTyped;
      showSendStatus(words);
      void holdSendStatus(words.holdMs).then(() => {
        if (!isSameSession()) return;
        page.refreshWallet();
        page.offerContact(toAddress);
      });
      if (!isSameSession()) return;
      page.resetForm();
      if (words.keepLog) {
        keepSendNote({ txId, standing: page.getStanding(result), text: words.log });
      }
    },
    closeStatus: closeSendStatus,
    unknown: page.refreshWallet,
  });

  const form = createSendForm({
    onSessionChange: session.onSessionChange,
    fields: ["sendAddress", "sendAmount", "sendNote", "feeCustomRate"],
    forget() {
      resetFeeChoice();
      page.forget();
    },
    dropConfirmation: flow.abandon,
    repaint: page.repaint,
  });

  /** The form can't be changed while its payment is planned. */
  async function preview(): Promise<void> {
    const payment = flow.read();
    if (!payment) return;
    const isTyped = form.typed();
    const viewBefore = viewChanges;
    const isWanted = () => isTyped() && viewChanges === viewBefore;
    const free = holdForm();
    try {
      const plan = await page.plan(payment).finally(free);
      if (isWanted()) flow.offer(plan);
    } catch (error) {
      if (!isWanted()) return;
      flow.refuse(messageOf(error));
      if (error instanceof FormProblem) $(error.fieldId).focus();
    }
  }

  const authorize = async (plan: Plan) =>
    (await page.confirmFee(plan)) && confirmWithPassword(session.currentWallet);

  /** For every change that the user makes in the form. */
  function edited(): void {
    // What became of the last payment stays in sight while the next one is typed.
    if (!isSendNoteShown()) flow.edited();
  }

  $("sendView").addEventListener("input", edited);
  for (const id of ["btnSendAmountMode", "btnSendMax"]) $(id).addEventListener("click", edited);
  submitOnEnter($("sendView"));
  $("btnSend").addEventListener("click", () => void preview());
  $("btnConfirmCancel").addEventListener("click", flow.cancel);
  $("btnConfirmSend").addEventListener("click", () => void flow.confirm(authorize));
  $("sendConfirmDialog").addEventListener("close", () =>
    setText($("sendSummaryFee"), "Shown on preview"),
  );
  return { edited };
}

/** Empties what the form says, unless the user may not have read it yet. */
export function clearSendLog(): void {
  const isToBeRead = isSendNoteShown() || $("sendLog").textContent === SESSION_ENDED_TEXT;
  if (!isToBeRead) setText($("sendLog"), "");
}

/** Answers how to free it again, with the focus where it was. */
function holdForm(): () => void {
  const focused = document.activeElement as HTMLElement | null;
  const setHeld = (isHeld: boolean) => {
    $("sendView").inert = isHeld;
    $("btnSend").toggleAttribute("disabled", isHeld);
    // A slow network takes many seconds.
    $("btnSend").ariaBusy = String(isHeld);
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
