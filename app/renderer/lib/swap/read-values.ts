// Values that a swap service sent, or that were saved with an order, each as what is expected of it.

/** The most that is kept of an address, a memo or another value of a service. */
const MAX_CLIPPED_CHARS = 256;
/** Earlier than 1973 in milliseconds, so it counts seconds. */
const MIN_TIME_MS = 1e11;
/** Control characters, and what hides or turns the characters beside it. */
const UNSHOWN = /[\u0000-\u001f\u007f-\u009f\u200b-\u200f\u2028-\u202e\u2066-\u2069]/g; // eslint-disable-line no-control-regex

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export function readText(value: unknown): string {
  return typeof value === "string" ? value.trim() : "";
}

/** Upper case, as assets and networks are named. */
export const readCode = (value: unknown) => readText(value).toUpperCase();

export const readStatus = (value: unknown) => readText(value).toLowerCase();

/** A memo may be a number, as the tags of some networks are. */
export const readMemo = (value: unknown) => writeNumber(value) ?? readText(value);

/** 0 for what isn't a finite number. */
export function readNumber(value: unknown): number {
  const number = typeof value === "string" && value.trim() ? Number(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : 0;
}

export function clipText(value: unknown): string {
  const text = writeNumber(value) ?? (typeof value === "string" ? value : "");
  return text.slice(0, MAX_CLIPPED_CHARS);
}

/** As it may stand in a sentence. */
export const showText = (value: unknown) => clipText(value).replace(UNSHOWN, "");

/** Nothing else that a service names is opened. "" for what is no secure address. */
export function readSecureUrl(value: unknown): string {
  const url = URL.canParse(readText(value)) ? new URL(readText(value)) : null;
  return url?.protocol === "https:" ? url.href : "";
}

/** In milliseconds; services also send seconds and dates. 0 when there is none. */
export function readTime(value: unknown): number {
  let time = 0;
  if (typeof value === "number") time = value < MIN_TIME_MS ? value * 1000 : value;
  else if (readText(value)) time = Date.parse(readText(value));
  return Number.isFinite(time) && time > 0 ? time : 0;
}

function writeNumber(value: unknown): string | null {
  return typeof value === "number" && Number.isFinite(value) ? String(value) : null;
}
