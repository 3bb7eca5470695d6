// ZIP 321 codes, parsed strictly: a code that isn't fully understood is refused, never repaired.
import { base64urlnopad } from "@scure/base";
import { atomicToDisplayString, parseAmountToAtomic } from "../amounts/currency.js";
import { makeRequest, type ParsedPaymentRequest, type PaymentProblem } from "./record.js";
import { getValue, splitAt, splitPieces, stripAuthority } from "./uri-text.js";

const ZCASH_DECIMALS = 8;
/**
 * This is 2,100,000,000,000,000 zats. An amount equal to it still passes, and one zat more is
 * refused.
 */
const ZCASH_MAX_SUPPLY_ZATS = 21_000_000n * 10n ** 8n;
const ZCASH_MEMO_MAX_BYTES = 512;

/**
 * Accepts "1", "1.5" and ".5", but not "1.", "1,5" or nine decimals.
 */
const AMOUNT = /^\d*(\.\d{1,8})?$/;
/** The parameters of a second recipient, and any further ones. */
const INDEXED_NAME = /^[^.]+\.[1-9]\d{0,3}$/;
const UPPER_CASE_BECH32 = /^(U1|UTEST1|ZS1|ZTESTSAPLING1|TEX1|TEXTEST1)[^a-z]*$/;
const TRANSPARENT_ADDRESS = /^(t[123m]|tex1|textest1)/i;

/** Reads what follows `zcash:`. */
export function parseZcashUri(rest: string): ParsedPaymentRequest {
  const coin = "zcash";
  const refuse = (problem: PaymentProblem) => makeRequest({ coin, problem });

  const [head, query] = splitAt(stripAuthority(rest), "?");
  const parameters = readParameters(query);
  if (typeof parameters === "string") return refuse(parameters);

  const pathAddress = head.trim();
  const namedAddress = getValue(parameters, "address");
  if (pathAddress && namedAddress) return refuse("malformed");
  let address = pathAddress || namedAddress;
  // Without an address, the amount and memo are dropped, and the result names no problem.
  if (!address) return makeRequest({ coin });
  // QR codes have room for more text if it is all upper case.
  if (UPPER_CASE_BECH32.test(address)) address = address.toLowerCase();

  const amountText = getValue(parameters, "amount") ?? "0";
  const zats = parseAmountToAtomic(amountText, ZCASH_DECIMALS);
  // The pattern checks how the amount was written, which the number alone can't show. "0.5" passes
  // as 50,000,000 zats.
  if (!AMOUNT.test(amountText) || zats > ZCASH_MAX_SUPPLY_ZATS) return refuse("invalidAmount");
  const amount = zats ? atomicToDisplayString(zats, ZCASH_DECIMALS) : null;

  // Read without getValue, which would make an empty memo look like a missing one. Even "memo=" is
  // refused for a transparent address; for others it ends as null.
  const memoCode = parameters.get("memo");
  if (memoCode === undefined) return makeRequest({ coin, address, amount });
  if (TRANSPARENT_ADDRESS.test(address)) return refuse("memoNotAllowed");
  const memo = decodeZip321Memo(memoCode);
  if (memo === null) return refuse("invalidMemo");
  return makeRequest({ coin, address, amount, memo: memo || null });
}

function readParameters(query: string): Map<string, string> | PaymentProblem {
  const parameters = new Map<string, string>();
  for (const piece of splitPieces(query)) {
    let key: string, value: string;
    try {
      // A plus sign stays as it is, unlike in readQuery. A broken escape throws, which refuses the
      // whole code.
      [key, value] = piece.map(decodeURIComponent) as typeof piece;
    } catch {
      return "malformed";
    }
    // Must come before the checks below, so that "Amount=1&amount=2" counts as a duplicate.
    key = key.toLowerCase();
    if (INDEXED_NAME.test(key)) return "multipleRecipients";
    // Other unknown names, such as "label", stay in the map, where nothing reads them.
    if (key.startsWith("req-")) return "unsupportedRequirement";
    if (parameters.has(key)) return "malformed";
    parameters.set(key, value);
  }
  return parameters;
}

/** Returns null if the memo isn't text. */
function decodeZip321Memo(value: string): string | null {
  try {
    const bytes = base64urlnopad.decode(value);
    // The limit counts bytes, not characters: "é" takes two.
    if (bytes.length > ZCASH_MEMO_MAX_BYTES) return null;
    // Without `fatal`, invalid UTF-8 would turn into replacement characters instead of throwing.
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return null;
  }
}
