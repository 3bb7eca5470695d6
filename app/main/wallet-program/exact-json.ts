/** Matches every string and every number in valid JSON as a whole. */
const TEXTS_AND_NUMBERS = /"[^"\\]*(?:\\.[^"\\]*)*"|-?\d[\d.eE+-]*/g;
/** Shorter integers are always exact. */
const LONG_INTEGER = /^-?\d{16,}$/;
/** Finds each long integer, but not the hashes and payment ids in a history, which are texts. */
const MAYBE_LONG_INTEGER = /(?:^|[\s:,[-])\d{16}/;

/**
 * Like `JSON.parse`, but an integer that a number can't hold exactly is returned as a string of its digits.
 */
export function parseJsonExactIntegers(text: string): unknown {
  // Parsed unchanged first: the quotes added below could make invalid JSON valid.
  const parsed: unknown = JSON.parse(text);
  if (!MAYBE_LONG_INTEGER.test(text)) return parsed;
  return JSON.parse(text.replace(TEXTS_AND_NUMBERS, keepExact));
}

/** Like `JSON.stringify` for plain data, but also takes bigints, and writes them as numbers with all their digits. */
export function stringifyJsonExactIntegers(value: unknown): string {
  if (typeof value === "bigint") return String(value);
  if (typeof value !== "object" || value === null) return JSON.stringify(value) ?? "null";
  if (Array.isArray(value)) return `[${value.map(stringifyJsonExactIntegers).join()}]`;
  const fields = Object.entries(value).filter(([, field]) => field !== undefined);
  return `{${fields.map((entry) => entry.map(stringifyJsonExactIntegers).join(":")).join()}}`;
}

function keepExact(token: string): string {
  return LONG_INTEGER.test(token) && !Number.isSafeInteger(Number(token)) ? `"${token}"` : token;
}
