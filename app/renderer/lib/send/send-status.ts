// The parts of a payment that every Send form shows: the message below its button, the confirmation, and
// the dialog that covers the page while the payment goes out.
import { $, setText } from "../ui/dom.js";

export interface SendStatus {
  state: "sending" | "sent" | "unconfirmed";
  title: string;
  detail: string;
}

/** What the user reads about a payment that has gone out. */
export interface SendResultWords<Log = string> extends SendStatus {
  state: "sent" | "unconfirmed";
  /** Stays under the form. */
  log: Log;
  /** How long the dialog shows the outcome before it closes by itself. */
  holdMs: number;
}

const SENT_HOLD_MS = 1400;

const getConfirmation = () => $<HTMLDialogElement>("sendConfirmDialog");
const getStatus = () => $<HTMLDialogElement>("sendStatusDialog");

/** An empty text removes the message. */
export function showSendProblem(text: string): void {
  showMessage(text, true);
}

export function showSendResult(content: string | Node): void {
  showMessage(content, false);
}

/** Describes a payment that the network has. */
export function describeSent<Log>(detail: string, log: Log): SendResultWords<Log> {
  return { state: "sent", title: "Transaction sent", detail, log, holdMs: SENT_HOLD_MS };
}

function showMessage(content: string | Node, isError: boolean): void {
  $("sendLog").classList.toggle("error", isError);
  $("sendLog").replaceChildren(content);
  // A small window may end just below the button.
  if (content) $("sendLog").scrollIntoView({ block: "nearest" });
}

/** Screen readers miss a message that appears while a dialog closes, unless it has the focus. */
export function focusSendMessage(): void {
  $("sendLog").focus({ preventScroll: true });
}

export function openSendConfirmation(): void {
  if (!getConfirmation().open) getConfirmation().showModal();
  // The focus moves to a button, which may be far below the amount.
  getConfirmation().scrollTop = 0;
}

export function closeSendConfirmation(): void {
  getConfirmation().close();
}

/** Shown while the payment goes out. `network` is a name such as "Bitcoin". */
export function openSendStatus(network: string): void {
  showSendStatus({
    state: "sending",
    title: "Sending transaction…",
    detail: `Broadcasting to the ${network} network. This usually takes a few seconds.`,
  });
  if (!getStatus().open) getStatus().showModal();
}

/** Updates the open dialog. */
export function showSendStatus({ state, title, detail }: SendStatus): void {
  getStatus().querySelector<HTMLElement>(".sendStatusBody")!.dataset.state = state;
  setText($("sendStatusTitle"), title);
  setText($("sendStatusDetail"), detail);
}

export function closeSendStatus(): void {
  getStatus().close();
}

/** Keeps the outcome on screen for a while, or until the user closes it. */
export async function holdSendStatus(durationMs: number): Promise<void> {
  const dialog = getStatus();
  if (!dialog.open) return;
  dialog.closedBy = "any";
  const timer = setTimeout(closeSendStatus, durationMs);
  await new Promise((resolve) => dialog.addEventListener("close", resolve, { once: true }));
  clearTimeout(timer);
  dialog.closedBy = "none";
}
