// Values from a server can have any type. These functions return the plain value, or an empty one.

const MAX_WORDS_CHARS = 500;

export function asRecord(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** Trimmed; ids may come as numbers. */
export function asText(value: unknown): string {
  return typeof value === "string" || typeof value === "number" ? String(value).trim() : "";
}

/** Shortens the reason that a service gives. Some send a whole error page, which is slow to search and to draw. */
export const asWords = (value: unknown) => asText(value).slice(0, MAX_WORDS_CHARS);

/** "" for anything but letters and digits: an id or a ticker mustn't be able to say anything. */
export function asCode(value: unknown, maxChars = 64): string {
  const text = asText(value);
  return /^[a-z\d]+$/i.test(text) && text.length <= maxChars ? text : "";
}

/** 0 for whatever isn't a finite number. */
export function num(value: unknown): number {
  const number = Number(asText(value));
  return Number.isFinite(number) ? number : 0;
}

/** Null for a missing limit, which mustn't read as a limit of zero. */
export function optNum(value: unknown): number | null {
  const text = asText(value);
  const number = Number(text);
  return text && Number.isFinite(number) && number >= 0 ? number : null;
}
