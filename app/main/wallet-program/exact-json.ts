/** In valid JSON every text and every number, whole. */
const TEXTS_AND_NUMBERS = /"[^"\\]*(?:\\.[^"\\]*)*"|-?\d[\d.eE+-]*/g;
/** Shorter integers are always exact. */
const LONG_INTEGER = /^-?\d{16,}$/;

/**
 * Like `JSON.parse`, but an integer that a number can't hold exactly comes as its digits in a text.
 */
export function parseJsonExactIntegers(text: string): unknown {
  // First as it stands: quoting could make a valid text of an invalid one.
  const parsed: unknown = JSON.parse(text);
  if (!/\d{16}/.test(text)) return parsed;
  return JSON.parse(text.replace(TEXTS_AND_NUMBERS, keepExact));
}

function keepExact(token: string): string {
  return LONG_INTEGER.test(token) && !Number.isSafeInteger(Number(token)) ? `"${token}"` : token;
}
