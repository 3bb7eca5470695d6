// What a swap service means when it refuses. Its operator could write anything to the wallet's users, such as where to
// "restore" their wallets, so pages show the wallet's own sentences. The service's words only go to the log.
import type { SwapRefusal } from "../../contract/records/swap.js";

/** The first match counts. */
const MEANINGS: [words: RegExp, refusal: SwapRefusal][] = [
  [
    /busy|too many|rate limit|temporar|try (?:again )?later|time(?:d )?out|unreachable|maintenance|paused|HTTP (?:429|5\d\d)/i,
    "busy",
  ],
  [/address|memo|extra ?id/i, "address"],
  [
    /no ?such ?pair|nopair|pair.{0,99}(?:inactive|not|unavailable)|not.{0,99}(?:supported|found|available)|unsupported|unknown (?:coin|network)/is,
    "pair",
  ],
  [/expired|rate.{0,99}changed/is, "expired"],
  // "Must be more than 0.01" says that the amount is too small.
  [
    /too (?:small|low|little)|\bmin(?!ute)|at least|must be (?:more|greater|above)|(?<!must be )(?:less than|below)/i,
    "low",
  ],
  [/too (?:large|high|big|much)|\bmax|at most|exceed|more than|above|less than|below/i, "high"],
  [/amount/i, "amount"],
];

const TEXTS: Record<SwapRefusal, string> = {
  busy: "The swap service can't do this right now. Try again in a few minutes.",
  address:
    "The swap service doesn't accept an address or memo of this swap. Check them, or choose another provider.",
  pair: "The swap service doesn't support this pair right now.",
  expired: "The rate has expired. Try again with a new one.",
  low: "The amount is too small for this swap.",
  high: "The amount is too large for this swap.",
  amount: "The swap service doesn't accept this amount. Try another one.",
  unknown: "The swap service refused this swap. Try another amount, or choose another provider.",
};

/** A text such as "429 per minute" limits no amount. */
const LIMITS = {
  min: /(?:min(?!ute)|at least|must be (?:more|greater|above))\D{0,99}(\d[\d,]*(?:\.\d+)?)/i,
  max: /(?:max|at most|must be (?:less|below))\D{0,99}(\d[\d,]*(?:\.\d+)?)/i,
};
const GROUPED = /^\d{1,3}(,\d{3})+(\.\d+)?$/;

/** `status` is that of the HTTP answer, if it was an error. */
export function readRefusal(words: string, status = 0): SwapRefusal {
  const meaning = MEANINGS.find(([pattern]) => pattern.test(words))?.[1];
  return meaning ?? (status === 429 || status >= 500 ? "busy" : "unknown");
}

export const describeRefusal = (refusal: SwapRefusal) => TEXTS[refusal];

/** Some exchanges state the limit of an amount only in their words. 0 without one. */
export function readLimit(words: string, bound: "min" | "max"): number {
  const [, stated = ""] = LIMITS[bound].exec(words) ?? [];
  return Number(GROUPED.test(stated) ? stated.replaceAll(",", "") : stated.replace(",", ".")) || 0;
}
