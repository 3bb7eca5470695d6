// Converts values that a swap service sent, or that were saved with an order, to the types that are expected.

/** The most characters that are kept of an address, a memo or another value from a service. */
const MAX_CLIPPED_CHARS = 256;
/** What many exchanges call an order that they have paid out, and one whose deposit hasn't arrived in time. */
const OTHER_WORDS = new Map([
  ["finished", "success"],
  ["overdue", "expired"],
]);
/** In milliseconds, a smaller time would be before 1973, so it must be in seconds. */
const MIN_TIME_MS = 1e11;
/** Fewer digits may be a year or a date. */
const TIME_IN_DIGITS = /^\d{10,}$/;
const TIME_WITHOUT_ZONE = /^\d{4}-\d\d-\d\d[T ][\d:.]+$/;
/** Without spaces and dots, there is no room for a sentence or a link. */
const FORMS = {
  // Only TON's addresses contain more than letters and digits.
  address: /^(?:(?:[a-z]{2,20}:)?[a-z\d]{1,250}|[\w-]{48})$/i,
  memo: /^[\w-]{1,40}$/,
  code: /^[a-z\d]{1,10}$/i,
  amount: /^\d+(?:\.\d+)?$/,
  // The ids of the bridge's orders consist of several parts.
  orderId: /^(?=.{1,256}$)[a-z\d]+(?:[-_:|][a-z\d]+){0,5}$/i,
};

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export function readText(value: unknown): string {
  return typeof value === "string" ? value.trim() : "";
}

/** In upper case, like the codes of assets and networks. */
export const readCode = (value: unknown) => readText(value).toUpperCase();

export function readStatus(value: unknown): string {
  const word = readText(value).toLowerCase();
  return OTHER_WORDS.get(word) ?? word;
}

/** A memo may be a number, like the tags of some networks. */
export const readMemo = (value: unknown) => writeNumber(value) ?? readText(value);

/** Without its memo, a deposit would be lost, so the address is "" beside a memo that can't be shown. */
export function readDepositAddress(address: unknown, memo: unknown): string {
  return readMemo(memo) && !readForm("memo", memo) ? "" : readForm("address", address);
}

/** 0 for what isn't a finite number. */
export function readNumber(value: unknown): number {
  const number = typeof value === "string" && value.trim() ? Number(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : 0;
}

export function clipText(value: unknown): string {
  const text = writeNumber(value) ?? (typeof value === "string" ? value : "");
  return text.slice(0, MAX_CLIPPED_CHARS);
}

/** Returns the text if it has the form of what it should be, or "". Anything else could be advice to the user. */
export function readForm(form: keyof typeof FORMS, value: unknown): string {
  const text = writeNumber(value) ?? readText(value);
  return FORMS[form].test(text) ? text : "";
}

/** In milliseconds, although services also send seconds and dates, which are in UTC. 0 if there is no time. */
export function readTime(value: unknown): number {
  const text = readText(value);
  const number = TIME_IN_DIGITS.test(text) ? Number(text) : value;
  let time = 0;
  if (typeof number === "number") time = number < MIN_TIME_MS ? number * 1000 : number;
  else if (text) time = Date.parse(text.replace(TIME_WITHOUT_ZONE, "$&Z"));
  return Number.isFinite(time) && time > 0 ? time : 0;
}

function writeNumber(value: unknown): string | null {
  return typeof value === "number" && Number.isFinite(value) ? String(value) : null;
}
