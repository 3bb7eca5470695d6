// Remembers payments whose outcome is unknown, and warns before one is repeated. A payment is recorded
// before it leaves, so that the next start knows about one that was cut off by a crash or a power
// failure.
import { isSendOutcomeUnknown } from "../../../contract/error-marks.js";
import { shortenAddress } from "../addresses/shorten-address.js";
import { createListeners } from "../listeners.js";
import { createLogger } from "../logger.js";
import { isUnread } from "../page/kept-items.js";
import { createKeptRecord } from "../page/kept-record.js";
import { showLine } from "../ui/dom.js";

export interface Recipient {
  /** The wallet file that pays. */
  wallet: string;
  /** The address that gets paid. */
  recipient: string;
  assetId: string;
}

export interface SendAttempt extends Recipient {
  /** As the confirmation showed it. Only for display: payments of other amounts match too. */
  amount: string;
  /** The recipient's alias, if known. */
  alias?: string;
  /** The user's note on the payment. */
  note?: string;
}

export interface RecordedSend extends SendAttempt {
  /** In epoch milliseconds. */
  notedAt: number;
  /**
   * The hash that the payment's transaction has, if that is known. Unlike `txId`, it doesn't say that the payment has
   * gone out.
   */
  expectedTxId?: string;
  /** The transaction's hash, once it was found in the history. It is still waiting for a block. */
  txId?: string;
  /** The user was warned and has paid again. Only kept so that the history can find it. */
  isRepeated?: boolean;
  /** The user no longer wants to see it above the history. The warning before a repeat stays. */
  isDismissed?: boolean;
  /** The wallet had read the whole chain long after the payment, and didn't list it. */
  isLikelyUnsent?: boolean;
}

/** A payment that the wallet lists, and that isn't in a block yet. */
export interface WaitingSend {
  txId: string;
  /** As the confirmation shows amounts. */
  amount: string;
}

type StoredSend = Omit<RecordedSend, keyof Recipient>;

/**
 * Much longer than the days for which the network keeps a pending payment. By then, the history has told
 * the user, and another payment to the same recipient is hardly a repeat.
 */
const KEPT_MS = 30 * 24 * 60 * 60_000;
const MAX_NAME_CHARS = 20;
const NOT_RECORDED_TEXT =
  "Nothing was sent, because the wallet couldn't save a record of the payment first. Make sure that the disk has free space, restart the application and send again.";

const UNREAD_TEXT =
  "Nothing was sent, because the wallet can't read its record of earlier payments. Make sure that no other program is using the file, restart the application and send again.";
const STORAGE_KEY = "zuderud_eviduv_unknown_sends";

const log = createLogger("send");
/** Oldest first, keyed by wallet, recipient and asset. */
const unknownSends = createKeptRecord<StoredSend[]>(STORAGE_KEY);
const listeners = createListeners("send");
/** When each payment was recorded that still waits for its answer. */
const underWay = new Set<number>();
/** Payments that have gone out, but that no reading of the history has shown yet. */
let unlisted: (SendAttempt & WaitingSend)[] = [];

/** Called when `listUnknownSends` may have changed. */
export const onUnknownSendsChange = listeners.add;

/**
 * Calls `pay`, and keeps the payment recorded until it is known to have gone out or to have been refused. If `pay`
 * learns the transaction's hash before it knows the outcome, it passes the hash to `expect`. A successful payment also
 * ends the warnings about earlier ones: the user has seen those, and paid anyway.
 */
export async function payRecorded<Result>(
  attempt: SendAttempt,
  pay: (expect: (txId: string) => Promise<void>) => Promise<Result>,
): Promise<Result> {
  const notedAt = Date.now();
  const expect = (txId: string) =>
    keepExpectedTxId({ ...attempt, notedAt }, txId).catch(logUnnamed);
  underWay.add(notedAt);
  try {
    await rememberUnknownSend(attempt, notedAt).catch((error: unknown) => {
      throw new Error(isUnread(STORAGE_KEY) ? UNREAD_TEXT : NOT_RECORDED_TEXT, { cause: error });
    });
    return await settleByAnswer(attempt, () => pay(expect));
  } finally {
    underWay.delete(notedAt);
    listeners.tell();
  }
}

/** Resolves once the record is on disk. */
export function rememberUnknownSend(
  { amount, alias, note, ...payment }: SendAttempt,
  notedAt = Date.now(),
): Promise<void> {
  const recorded = { amount, alias, note, notedAt };
  return change(payment, (sends) => [...sends, recorded]);
}

/**
 * Call this before the wallet forgets payments that it lists, so that there is a warning before one is repeated. Each is
 * settled like one whose answer was lost, once the history shows it again.
 */
export async function rememberListedSends(
  sends: (SendAttempt & { txId: string; madeAt: number })[],
): Promise<void> {
  for (const [index, { txId, madeAt, amount, note, ...payment }] of sends.entries()) {
    // Records are told apart by their times, and payments may have been made in the same second.
    const recorded = { amount, note, notedAt: madeAt + index, expectedTxId: txId };
    if (!isRecent(recorded)) continue;
    await change(payment, (known) => {
      const isKnown = known.some((send) => [send.txId, send.expectedTxId].includes(txId));
      return isKnown ? known : [...known, recorded];
    });
  }
}

/** Returns a wallet's unsettled payments. */
export function listRecordedSends(wallet: string): RecordedSend[] {
  return [...unknownSends.read()].flatMap(([key, sends]) => {
    const [payer, recipient, assetId] = JSON.parse(key) as [string, string, string];
    if (payer !== wallet) return [];
    return sends.filter(isRecent).map((send) => ({ wallet, recipient, assetId, ...send }));
  });
}

/** Returns a wallet's payments that may have gone out, for the user to see: newest first. */
export function listUnknownSends(wallet: string): RecordedSend[] {
  return listRecordedSends(wallet)
    .filter(({ txId, isRepeated, isDismissed, notedAt }) => {
      return !txId && !isRepeated && !isDismissed && !underWay.has(notedAt);
    })
    .sort((one, other) => other.notedAt - one.notedAt);
}

export function dismissUnknownSend(send: RecordedSend): Promise<void> {
  return mark(send, { isDismissed: true });
}

export function keepLikelyUnsent(send: RecordedSend, isLikelyUnsent: boolean): Promise<void> {
  return mark(send, { isLikelyUnsent });
}

export function keepExpectedTxId(send: RecordedSend, expectedTxId: string): Promise<void> {
  return mark(send, { expectedTxId });
}

/** Called when the history shows the payment, but not in a block yet. */
export function keepFoundSend(send: RecordedSend, txId: string): Promise<void> {
  return mark(send, { txId });
}

export function forgetFoundSend(payment: Recipient, txId: string): Promise<void> {
  return change(payment, (sends) => sends.filter((send) => send.txId !== txId));
}

/**
 * Called for a new wallet, since a deleted one may have had the same name. Not for a restored one, which may be that
 * very wallet. Never throws.
 */
export async function forgetSendsOf(wallet: string): Promise<void> {
  if (!listRecordedSends(wallet).length) return;
  await unknownSends
    .change((entries) => {
      for (const key of entries.keys()) if (payerOf(key) === wallet) entries.delete(key);
    })
    .catch(logLeftover);
  listeners.tell();
}

/** Whether the answer to an earlier payment to this recipient was lost, and no block with the payment is known. */
export const hasLostSends = (payment: Recipient): boolean => findSends(payment).length > 0;

/**
 * Call this for a payment that has gone out. A busy wallet program may list it only after several seconds, and a second
 * payment needs its warning until then, too.
 */
export function keepUntilListed(attempt: SendAttempt, txId: string): void {
  unlisted.push({ ...attempt, txId });
}

/** Call this with the hashes in each reading of the history. */
export function forgetListed(txIds: string[]): void {
  unlisted = unlisted.filter(({ txId }) => !txIds.includes(txId));
}

/** Called when the payment was refused, or found to have gone out. */
export function forgetUnknownSend({ amount, ...payment }: SendAttempt): Promise<void> {
  return change(payment, (sends) => withoutLatest(sends, amount));
}

/**
 * Warns of earlier payments to the same recipient that may have gone out, or that are still waiting for a block. ""
 * for none. `listed` are the waiting ones that the wallet's history shows, and `name` is what the user calls the
 * recipient.
 */
export function earlierSendsWarning(
  payment: Recipient,
  listed: WaitingSend[] = [],
  name = payment.recipient,
): string {
  // The history may have been read between a payment and its answer.
  const isListed = (sent: WaitingSend) => listed.some(({ txId }) => txId === sent.txId);
  const isSame = (sent: Recipient) => keyOf(sent) === keyOf(payment);
  const certain = [...listed, ...unlisted.filter((sent) => isSame(sent) && !isListed(sent))];
  const certainIds = new Set(certain.map(({ txId }) => txId));
  const recorded = findSends(payment).filter(
    ({ txId, expectedTxId = "" }) => !certainIds.has(txId ?? expectedTxId),
  );
  const amounts = amountsOf(recorded.filter(({ txId }) => !txId));
  const unknown = amounts.length ? repeatSendWarning({ amounts, recipient: name }) : "";
  const waiting = amountsOf([...recorded.filter(({ txId }) => txId), ...certain]);
  return [unknown, secondPaymentWarning(waiting)].filter(Boolean).join(" ");
}

/** `recipient` is what the user calls the recipient: a name, or else the address. */
export function repeatSendWarning({
  amounts,
  recipient,
}: {
  amounts: string[];
  recipient: string;
}): string {
  const name = recipient.trim();
  const shortName = name.length > MAX_NAME_CHARS ? shortenAddress(name, 6) : name;
  return `${describeEarlier(amounts)} to ${shortName} may already have gone out. Check History before you send this one.`;
}

/** Warns of payments of these amounts that are certain to be on their way. "" for none. */
export function secondPaymentWarning(amounts: string[]): string {
  if (!amounts.length) return "";
  const [verb, all] = amounts.length === 1 ? ["is", "both are"] : ["are", "all of them are"];
  return `${describeEarlier(amounts)} to this address ${verb} still waiting for a block. If you send this one too, ${all} paid.`;
}

/** Shows the warning in the confirmation of every payment. An empty text removes it. */
export function paintRepeatSendWarning(text: string): void {
  showLine("confirmRepeatWarning", text);
}

async function settleByAnswer<Result>(
  attempt: SendAttempt,
  pay: () => Promise<Result>,
): Promise<Result> {
  try {
    const result = await pay();
    await change(attempt, (sends) =>
      withoutLatest(sends, attempt.amount).map((send) => ({ ...send, isRepeated: true })),
    ).catch(logLeftover);
    return result;
  } catch (error) {
    if (!isSendOutcomeUnknown(error)) await forgetUnknownSend(attempt).catch(logLeftover);
    throw error;
  }
}

/** Returns the payments to this recipient that the user should hear of before the next one, oldest first. */
function findSends(payment: Recipient): StoredSend[] {
  const sends = unknownSends.read().get(keyOf(payment)) ?? [];
  return sends.filter((send) => isRecent(send) && !send.isRepeated);
}

const amountsOf = (sends: { amount: string }[]) => sends.map(({ amount }) => amount);

/** Removes only the latest match, because an earlier payment of the same amount may still be found. */
function withoutLatest(sends: StoredSend[], amount: string): StoredSend[] {
  const index = sends.findLastIndex((send) => send.amount === amount && !send.txId);
  return sends.filter((_, at) => at !== index);
}

function mark({ notedAt, ...payment }: RecordedSend, news: Partial<StoredSend>): Promise<void> {
  return change(payment, (sends) =>
    sends.map((send) => (send.notedAt === notedAt ? { ...send, ...news } : send)),
  );
}

async function change(
  payment: Recipient,
  edit: (sends: StoredSend[]) => StoredSend[],
): Promise<void> {
  await unknownSends.change((entries) => {
    const key = keyOf(payment);
    entries.set(key, edit(entries.get(key) ?? []));
    for (const [name, sends] of entries) {
      const recent = sends.filter(isRecent);
      if (recent.length) entries.set(name, recent);
      else entries.delete(name);
    }
  });
  listeners.tell();
}

function describeEarlier(amounts: string[]): string {
  const opening = amounts.length === 1 ? "An earlier payment" : "Earlier payments";
  const list = [amounts.slice(0, -1).join(", "), amounts.at(-1)].filter(Boolean).join(" and ");
  return `${opening} of ${list}`;
}

const isRecent = ({ notedAt }: StoredSend) => Date.now() - notedAt < KEPT_MS;

/** At worst, the payment has to be found by its amount and time. */
function logUnnamed(error: unknown): void {
  log.warn("a payment's hash could not be recorded:", error);
}

/** The outcome is already known. At worst, the user sees a needless warning. */
function logLeftover(error: unknown): void {
  log.warn("a record of a payment remains:", error);
}

function keyOf({ wallet, recipient, assetId }: Recipient): string {
  return JSON.stringify([wallet, recipient.trim(), assetId]);
}

const payerOf = (key: string) => (JSON.parse(key) as string[])[0];
