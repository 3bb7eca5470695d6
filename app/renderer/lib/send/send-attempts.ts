// Remembers the payments that may or may not have gone out, and warns before one is made again.
import { $, setText } from "../ui/dom.js";

export interface Recipient {
  /** The wallet file that pays. */
  wallet: string;
  /** The address that is paid. */
  recipient: string;
  assetId: string;
}

export interface SendAttempt extends Recipient {
  /** As the confirmation showed it. It names the payment, and two with another amount match too. */
  amount: string;
}

const MAX_NAME_CHARS = 20;
const KEPT_CHARS = 6;

/** Outlives a lock, and ends with the page. */
const unknownSends = new Map<string, string[]>();

export function rememberUnknownSend(attempt: SendAttempt): void {
  unknownSends.set(keyOf(attempt), [...findUnknownSends(attempt), attempt.amount]);
}

/** The amounts of the payments to this recipient whose outcome is unknown, the oldest first. */
export function findUnknownSends(payment: Recipient): string[] {
  return [...(unknownSends.get(keyOf(payment)) ?? [])];
}

/** For a payment that was found to have gone out. */
export function forgetUnknownSend(attempt: SendAttempt): void {
  const amounts = findUnknownSends(attempt);
  const index = amounts.indexOf(attempt.amount);
  if (index < 0) return;
  amounts.splice(index, 1);
  if (amounts.length) unknownSends.set(keyOf(attempt), amounts);
  else unknownSends.delete(keyOf(attempt));
}

/** `recipient` is whom the user knows: a name, or else the address. */
export function repeatSendWarning({
  amounts,
  recipient,
}: {
  amounts: string[];
  recipient: string;
}): string {
  const opening = amounts.length === 1 ? "An earlier payment" : "Earlier payments";
  const list = [amounts.slice(0, -1).join(", "), amounts.at(-1)].filter(Boolean).join(" and ");
  return `${opening} of ${list} to ${shorten(recipient.trim())} may already have gone out. Check History before you send this one.`;
}

/** In the confirmation, through which every payment goes. An empty text takes the warning away. */
export function paintRepeatSendWarning(text: string): void {
  const warning = $("confirmRepeatWarning");
  setText(warning, text);
  warning.toggleAttribute("hidden", !text);
}

function keyOf({ wallet, recipient, assetId }: Recipient): string {
  return JSON.stringify([wallet, recipient.trim(), assetId]);
}

function shorten(name: string): string {
  if (name.length <= MAX_NAME_CHARS) return name;
  return `${name.slice(0, KEPT_CHARS)}…${name.slice(-KEPT_CHARS)}`;
}
