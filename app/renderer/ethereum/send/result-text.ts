// Describes the outcome of a payment. One that has a hash was signed and handed out, so it is never called
// failed, and the user is never asked to send it again.
import type { EthSendPreview, EthSendResult } from "../../../contract/records/ethereum.js";
import { minutesUntil } from "../../lib/amounts/time-text.js";
import { describeSent, type SendResultWords } from "../../lib/send/send-status.js";
import { nodeOutdatedSince } from "../session/outdated-node.js";

/** Long enough to read the explanation. */
const LONG_HOLD_MS = 12_000;

const AFTER_OTHER_TEXT =
  "It goes through after the other payment that seems to be waiting. If that one is stuck, this one waits, too.";

/** "" if no earlier transaction holds up the plan. */
export function describeWait(
  { waitsFor }: Pick<EthSendPreview, "waitsFor">,
  subject = "This payment",
): string {
  if (!waitsFor) return "";
  return `${subject} has to wait for your earlier ${waitsFor}, whose fee is too low now. That can take hours, unless you raise that fee in another Ethereum wallet with the same recovery phrase.`;
}

/** `plan` is the payment as the user chose to send it. */
export function describeSendResult(
  result: EthSendResult,
  plan: Pick<EthSendPreview, "waitsFor" | "replacement">,
  now = Date.now(),
): SendResultWords {
  const { hash, broadcastUnconfirmed, resendUntil } = result;
  const wait = describeWait(plan, "It") || (plan.replacement ? AFTER_OTHER_TEXT : "");
  if (!broadcastUnconfirmed && wait) {
    return { ...describeSent(wait, `Sent. ${wait} Tx: ${hash}`), holdMs: LONG_HOLD_MS };
  }
  if (!broadcastUnconfirmed) {
    const detail =
      "It appears in your history right away. Confirmation usually lands within a minute at the chosen priority.";
    return describeSent(detail, `Sent. Tx: ${hash}`);
  }
  const refusal = result.refusal?.trim();
  const span = minutesUntil(resendUntil, now);
  const title = refusal ? "The network has not accepted this payment" : "Payment not confirmed yet";
  const reason =
    nodeOutdatedSince() === null
      ? "No Ethereum endpoint has confirmed receiving this payment yet."
      : "Your Ethereum node is out of date, so this payment may not have gone out.";
  const detail = refusal
    ? `An Ethereum node refused it (${refusal}). The wallet is still checking whether another endpoint received it. Do not send it again until History shows the result.`
    : `${reason} The wallet keeps sending it${span && ` for up to ${span}`} while it is open and unlocked. It shows as Pending in your history. Do not send it again.`;
  return {
    state: "unconfirmed",
    title,
    detail,
    log: `${title}. ${detail} Tx: ${hash}`,
    holdMs: LONG_HOLD_MS,
  };
}
