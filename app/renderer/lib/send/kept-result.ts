// The text that stays under the Send form for a payment that wasn't confirmed as received. It is outdated
// as soon as the wallet reports another status for that payment.
import { $, setText } from "../ui/dom.js";

interface KeptResult {
  txId: string;
  /** The payment's status in the wallet's records. Left out if they don't list it yet. */
  standing?: string;
  text: string;
}

let result: KeptResult | null = null;

/** Keeps the text that the form shows now. */
export function keepSendResult(payment: Omit<KeptResult, "text">): void {
  result = { ...payment, text: $("sendLog").textContent };
}

/** Another message may have replaced the text. */
export function isKeptResultShown(): boolean {
  return result !== null && $("sendLog").textContent === result.text;
}

/** Called with every report of the payments under way. */
export function clearStaleResult(findStanding: (txId: string) => string | undefined): void {
  if (!result || findStanding(result.txId) === result.standing) return;
  if (isKeptResultShown()) setText($("sendLog"), "");
  result = null;
}
