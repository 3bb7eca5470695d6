// Reads the warning that the user gets before repeating a payment.
import { earlierSendsWarning, type Recipient } from "../../app/renderer/lib/send/send-attempts.js";

const UNKNOWN = /payments? of ((?:(?! to ).)+) to .+ may already have gone out/;
const WAITING = /payments? of ((?:(?! to ).)+) to this address .*still waiting for a block/;

/** The amounts of earlier payments that, as the warning says, may have gone out. */
export const warnedAsUnknown = (payment: Recipient) => readAmounts(payment, UNKNOWN);

/** The amounts of earlier payments that, as the warning says, are waiting for a block. */
export const warnedAsWaiting = (payment: Recipient) => readAmounts(payment, WAITING);

function readAmounts(payment: Recipient, sentence: RegExp): string[] {
  return sentence.exec(earlierSendsWarning(payment))?.[1]!.split(/, | and /) ?? [];
}
