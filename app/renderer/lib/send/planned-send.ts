// The steps of a payment that the wallet's engine plans: preview, confirmation, and a single outcome.
import { createLogger } from "../logger.js";
import type { TxNotes } from "../notes/tx-notes.js";
import { confirmWithPassword } from "../session/password-confirm.js";
import type { Session } from "../session/session.js";
import { $, setText, submitOnEnter } from "../ui/dom.js";
import { resetFeeChoice } from "./fee-cards.js";
import { FormProblem } from "./form-problem.js";
import { isKeptResultShown, keepSendResult } from "./kept-result.js";
import { createSendFlow, SESSION_ENDED_TEXT } from "./send-flow.js";
import { createSendForm, type SendFormOptions } from "./send-form.js";
import { SEND_OUTCOME_UNKNOWN_TEXT } from "./send-outcome.js";
import {
  closeSendConfirmation,
  closeSendStatus,
  holdSendStatus,
  openSendConfirmation,
  openSendStatus,
  showSendProblem,
  showSendResult,
  showSendStatus,
  type SendStatus,
} from "./send-status.js";

export interface PlannedPayment {
  toAddress: string;
  /** A private note for the user. */
  note: string;
}

export interface SendResultWords extends SendStatus {
  state: "sent" | "unconfirmed";
  /** Stays under the form. */
  log: string;
  /** How long the dialog shows the outcome before it closes by itself. */
  holdMs: number;
}

export interface PlannedSendPage<Form, Plan, Result> extends Pick<
  SendFormOptions,
  "forget" | "repaint"
> {
  /** The network's name, such as "Bitcoin". */
  network: string;
  state: {
    /** The engine is sending a payment. The questions before that don't count. */
    sendInProgress: boolean;
  };
  session: Pick<Session, "currentWallet" | "onSessionChange">;
  onViewShown: (listener: () => void) => void;
  txNotes: TxNotes;
  /** Returns the form's content, not checked yet. */
  readForm: () => Form;
  /** Throws a `FormProblem`, or the engine's reason for refusing the payment. */
  plan: (form: Form) => Promise<Plan>;
  paintConfirmation: (plan: Plan) => void;
  /** Asks about what is unusual in the plan, like a high fee. Returns true at once if nothing is. */
  confirmPlan: (plan: Plan) => Promise<boolean>;
  /** If this throws, nothing was sent. */
  send: (plan: Plan) => Promise<Result>;
  describeResult: (result: Result) => SendResultWords;
  /** The payment's status in the wallet's records. */
  getStanding: (result: Result) => string;
  /** Clears the fields that belong to a single payment. */
  resetForm: () => void;
  /** Refreshes the places where the user looks for the payment. */
  refreshWallet: () => void;
  /** Called once the user has seen the outcome. */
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
  /** Whether the form still holds the payment that is being sent. */
  let isStillTyped = () => false;
  let viewChanges = 0;
  page.onViewShown(() => viewChanges++);

  const flow = createSendFlow<Plan, Result, Form>({
    readForm: page.readForm,
    // The engine itself refuses payments that might be made twice.
    repeatWarningFor: () => "",
    showConfirmation(plan) {
      page.paintConfirmation(plan);
      openSendConfirmation();
    },
    closeConfirmation: closeSendConfirmation,
    say: showSendProblem,
    setSending(isSending) {
      // An unanswered question must not hold back the auto-lock.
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
        // This is the only message that is repeated after the next unlock, when the user can read it.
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
      // A recipient that stays would invite the user to pay twice.
      $<HTMLInputElement>("sendAddress").value = "";
      page.resetForm();
      if (words.state === "sent") showSendResult(words.log);
      else keepSendResult({ txId, standing: page.getStanding(result), text: words.log });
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

  /** Locks the form while its payment is being planned. */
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
    (await page.confirmPlan(plan)) && confirmWithPassword(session.currentWallet);

  /** Called whenever the user changes the form. */
  function edited(): void {
    // The last payment's outcome stays visible while the user types the next one.
    if (!isKeptResultShown()) flow.edited();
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

/** Clears the form's message, unless the user may not have read it yet. */
export function clearSendLog(): void {
  const isToBeRead = isKeptResultShown() || $("sendLog").textContent === SESSION_ENDED_TEXT;
  if (!isToBeRead) setText($("sendLog"), "");
}

/** Returns a function that unlocks the form and restores the focus. */
function holdForm(): () => void {
  const focused = document.activeElement as HTMLElement | null;
  const setHeld = (isHeld: boolean) => {
    $("sendView").inert = isHeld;
    $("btnSend").toggleAttribute("disabled", isHeld);
    // On a slow network, this takes many seconds.
    $("btnSend").ariaBusy = String(isHeld);
  };
  setHeld(true);
  return () => {
    setHeld(false);
    // The user may have moved the focus meanwhile.
    if (document.activeElement === document.body) focused?.focus();
  };
}

function logNote(error: unknown): void {
  log.warn("the note could not be kept:", messageOf(error));
}
