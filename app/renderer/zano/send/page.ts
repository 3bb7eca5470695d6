// The Zano page's part in sending: its dialogs, messages and form.
import { QUSD_ASSET_ID } from "../../../contract/zano-assets.js";
import { createLogger } from "../../lib/logger.js";
import {
  listRecordedSends,
  onUnknownSendsChange,
  paintRepeatSendWarning,
} from "../../lib/send/send-attempts.js";
import { createSendFlow } from "../../lib/send/send-flow.js";
import { createSendForm } from "../../lib/send/send-form.js";
import {
  closeSendConfirmation,
  closeSendStatus,
  openSendConfirmation,
  openSendStatus,
  showSendProblem,
  showSendStatus,
} from "../../lib/send/send-status.js";
import { PAYMENT_OUT_TEXT } from "../../lib/session/close-question.js";
import { $, setText } from "../../lib/ui/dom.js";
import { contactWarning } from "../contacts/contact-warning.js";
import { onSessionChange, state } from "../state.js";
import { resolveAliasDebounced } from "./alias.js";
import { paintConfirmation } from "./confirmation.js";
import { keepNotePrivate } from "./note.js";
import { confirmSendText, readSendForm, repeatWarningFor, type SendPlan } from "./plan.js";
import { describeSendFailure } from "./refusals.js";
import { send, type SentPayment } from "./transfer.js";

export interface SendPageOptions {
  /** Repaints everything that the page derives from the form. */
  repaintForm: () => void;
  /** Called once the user has seen that the payment was sent. */
  afterSent: (payment: SentPayment) => void;
  /** Refreshes the places where the user looks whether the payment went out. */
  afterUnknown: () => void;
}

/** The fields that the user types into. */
const FIELDS = ["sendAddress", "sendAmount", "sendNote"];
/** How long the success message stays. */
const SENT_BEAT_MS = 1400;

const log = createLogger("send");

export function createSendPage({ repaintForm, afterSent, afterUnknown }: SendPageOptions) {
  /** Whether the form still holds the payment that is being sent, in the same session. */
  let isStillTyped = () => false;
  /** The last payment of unknown outcome, and what the form showed then. */
  let doubted: { plan: SendPlan; shown: string } | null = null;

  const flow = createSendFlow<SendPlan, SentPayment>({
    readForm() {
      // Registering an alias is a payment too.
      if (state.sendInProgress) throw new Error(PAYMENT_OUT_TEXT);
      return readSendForm();
    },
    repeatWarningFor,
    showConfirmation(plan, warning) {
      paintConfirmation(plan);
      paintRepeatSendWarning([contactWarning(plan), warning].filter(Boolean).join(" "));
      setText($("sendLog"), "");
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
      openSendStatus("Zano");
    },
    // After a lost reply, the wallet isn't asked again.
    showChecking() {},
    send,
    describeFailure(error) {
      const failure = describeSendFailure(error);
      log.warn(`send ${failure.outcome}:`, (error as Error | undefined)?.message);
      return failure;
    },
    sent(plan, payment) {
      const detail =
        "It will appear in your history within a minute or two as the network confirms it.";
      showSendStatus({ state: "sent", title: "Transaction sent", detail });
      setTimeout(() => {
        closeSendStatus();
        afterSent(payment);
      }, SENT_BEAT_MS);
      showResult(plan);
      if (isStillTyped()) emptyForm();
    },
    closeStatus: closeSendStatus,
    unknown(plan) {
      doubted = { plan, shown: readShown() };
      afterUnknown();
    },
  });

  function emptyForm(): void {
    for (const id of FIELDS) $<HTMLInputElement>(id).value = "";
    forgetRecipient();
    repaintForm();
  }

  onUnknownSendsChange(() => {
    if (!doubted || !hasBeenFound(doubted.plan)) return;
    const { plan, shown } = doubted;
    doubted = null;
    // The user may already be working on another payment.
    if (readShown() !== shown) return;
    showResult(plan);
    emptyForm();
  });

  const form = createSendForm({
    onSessionChange,
    fields: FIELDS,
    forget() {
      forgetRecipient();
      state.selectedAssetId = QUSD_ASSET_ID;
      state.sendAmountMode = "ASSET";
    },
    dropConfirmation: flow.abandon,
    repaint: repaintForm,
  });
  return flow;
}

/** The fields, and the message below the button. */
function readShown(): string {
  const fields = FIELDS.map((id) => $<HTMLInputElement>(id).value);
  return JSON.stringify([...fields, $("sendLog").textContent]);
}

function hasBeenFound({ walletFile, toRaw, assetId, plannedAt }: SendPlan): boolean {
  return listRecordedSends(walletFile).some(
    (send) =>
      send.txId &&
      send.recipient === toRaw &&
      send.assetId === assetId &&
      send.notedAt >= plannedAt,
  );
}

function showResult(plan: SendPlan): void {
  const { ticker, toRaw, aliasLabel } = plan;
  const recipient = document.createElement("span");
  recipient.className = "mono";
  recipient.textContent = aliasLabel ? `${aliasLabel} (${toRaw})` : toRaw;
  $("sendLog").classList.remove("error");
  const title = document.createElement("p");
  title.className = "good";
  title.textContent = "Sent";
  $("sendLog").replaceChildren(
    title,
    makeLine("Asset", ticker),
    makeLine("Amount", confirmSendText(plan).amount),
    makeLine("To", recipient),
  );
}

function makeLine(label: string, value: Node | string): HTMLElement {
  const line = document.createElement("p");
  const name = document.createElement("b");
  name.textContent = label;
  line.append(name, ": ", value);
  return line;
}

function forgetRecipient(): void {
  keepNotePrivate();
  resolveAliasDebounced("");
}
