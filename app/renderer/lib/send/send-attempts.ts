// Remembers the payments that may or may not have gone out, and warns before one is made again. A payment
// is noted before it leaves, so that the next start knows of one that a crash or a power failure cut off.
import { isSendOutcomeUnknown } from "../../../bridge/error-marks.js";
import { createLogger } from "../logger.js";
import { createKeptRecord } from "../page/kept-record.js";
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

interface NotedSend {
  amount: string;
  /** In epoch milliseconds. */
  notedAt: number;
}

/**
 * Far beyond the days for which the network holds on to a payment: by then the history has told the user,
 * and another payment to the same recipient is hardly a repeat.
 */
const KEPT_MS = 30 * 24 * 60 * 60_000;
const MAX_NAME_CHARS = 20;
const KEPT_CHARS = 6;
const NOT_NOTED_TEXT =
  "Nothing was sent. A payment is noted on this computer's disk before it goes out, so that a crash can't make you pay twice, and that failed. Make sure that the disk has free space, restart the application and send again.";

const log = createLogger("send");
/** The oldest first, by wallet, recipient and asset. */
const unknownSends = createKeptRecord<NotedSend[]>("zuderud_eviduv_unknown_sends");

/**
 * Lets `pay` make a payment that stays noted until it is known to have gone out or to have been refused.
 * One that has gone out ends the earlier notes too: the user has been warned of those, and went on.
 */
export async function payNoted<Result>(
  attempt: SendAttempt,
  pay: () => Promise<Result>,
): Promise<Result> {
  try {
    await rememberUnknownSend(attempt);
  } catch (error) {
    throw new Error(NOT_NOTED_TEXT, { cause: error });
  }
  try {
    const result = await pay();
    await change(attempt, () => []).catch(logLeftover);
    return result;
  } catch (error) {
    if (!isSendOutcomeUnknown(error)) await forgetUnknownSend(attempt).catch(logLeftover);
    throw error;
  }
}

/** Answers once the note is on the disk. */
export function rememberUnknownSend(attempt: SendAttempt): Promise<void> {
  const noted = { amount: attempt.amount, notedAt: Date.now() };
  return change(attempt, (sends) => [...sends, noted]);
}

/** The amounts of the payments to this recipient whose outcome is unknown, the oldest first. */
export function findUnknownSends(payment: Recipient): string[] {
  const sends = unknownSends.read().get(keyOf(payment)) ?? [];
  return sends.filter(isRecent).map(({ amount }) => amount);
}

/** For a payment that was refused, or found to have gone out. */
export function forgetUnknownSend({ amount, ...payment }: SendAttempt): Promise<void> {
  return change(payment, (sends) => {
    const index = sends.findIndex((send) => send.amount === amount);
    return sends.filter((_, at) => at !== index);
  });
}

/** `recipient` is whom the user knows: a name, or else the address. */
export function repeatSendWarning({
  amounts,
  recipient,
}: {
  amounts: string[];
  recipient: string;
}): string {
  return `${describeEarlier(amounts)} to ${shorten(recipient.trim())} may already have gone out. Check History before you send this one.`;
}

/** For payments of these amounts to the same address that are certain to be on their way. "" for none. */
export function secondPaymentWarning(amounts: string[]): string {
  if (!amounts.length) return "";
  const [verb, all] = amounts.length === 1 ? ["is", "both are"] : ["are", "all of them are"];
  return `${describeEarlier(amounts)} to this address ${verb} still waiting for a block. If you send this one too, ${all} paid.`;
}

/** In the confirmation, through which every payment goes. An empty text takes the warning away. */
export function paintRepeatSendWarning(text: string): void {
  const warning = $("confirmRepeatWarning");
  setText(warning, text);
  warning.toggleAttribute("hidden", !text);
}

function change(payment: Recipient, edit: (sends: NotedSend[]) => NotedSend[]): Promise<void> {
  return unknownSends.change((entries) => {
    const key = keyOf(payment);
    entries.set(key, edit(entries.get(key) ?? []));
    for (const [name, sends] of entries) {
      const recent = sends.filter(isRecent);
      if (recent.length) entries.set(name, recent);
      else entries.delete(name);
    }
  });
}

function describeEarlier(amounts: string[]): string {
  const opening = amounts.length === 1 ? "An earlier payment" : "Earlier payments";
  const list = [amounts.slice(0, -1).join(", "), amounts.at(-1)].filter(Boolean).join(" and ");
  return `${opening} of ${list}`;
}

const isRecent = ({ notedAt }: NotedSend) => Date.now() - notedAt < KEPT_MS;

/** The outcome is known and stands. At worst a needless warning follows. */
function logLeftover(error: unknown): void {
  log.warn("a note of a payment remains:", error);
}

function keyOf({ wallet, recipient, assetId }: Recipient): string {
  return JSON.stringify([wallet, recipient.trim(), assetId]);
}

function shorten(name: string): string {
  if (name.length <= MAX_NAME_CHARS) return name;
  return `${name.slice(0, KEPT_CHARS)}…${name.slice(-KEPT_CHARS)}`;
}
