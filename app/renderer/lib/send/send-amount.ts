// What the amount field of a Send form means. It is read into the asset's smallest unit once, and the
// summary, the confirmation and the payment all take that figure. What the page writes into the field
// comes from the same unit, so it reads back as exactly what was written.
import { atomicToDisplayString, parseAmountToAtomic, readAmount } from "../amounts/currency.js";
import type { AmountRefusal } from "../amounts/currency.js";
import { describeDoubt } from "../amounts/known-price.js";

export interface AmountUnit {
  /** The field holds dollars in place of coins. */
  usdMode?: boolean;
  /** Of the asset. */
  decimalPoint?: number;
  ticker?: string;
  /** Of one coin. */
  priceUsd?: number | null;
  /** Why there is no price. */
  isPriceDoubted?: boolean;
}

export interface AmountField extends AmountUnit {
  text: string;
}

export interface BoundedAmountField extends AmountField {
  /** The most that can be sent, where it is known. */
  maxAtomic?: bigint | null;
}

export type AmountReading =
  { ok: true; atomic: bigint } | AmountRefusal | { ok: false; reason: "price"; message: string };

const DEFAULT_DECIMALS = 12;
/** Dollars are typed, held to a maximum and stepped in cents. */
const USD_DECIMALS = 2;
const PRICE_DECIMALS = 12;

/** What one coin is worth, in the units that its smallest unit times a scaled price is in. */
const scaleOf = (decimalPoint: number) => 10n ** BigInt(decimalPoint + PRICE_DECIMALS);
const CENTS = 10n ** BigInt(USD_DECIMALS);

export function readSendAmount({
  text,
  usdMode = false,
  decimalPoint = DEFAULT_DECIMALS,
  ticker = "",
  priceUsd = null,
  isPriceDoubted = false,
}: AmountField): AmountReading {
  if (!usdMode) return readAmount(text, decimalPoint, ticker);
  const dollars = readAmount(text, USD_DECIMALS, "USD");
  if (!dollars.ok) return dollars;
  const price = scalePrice(priceUsd);
  if (price === 0n) {
    const message = isPriceDoubted
      ? describeDoubt(ticker)
      : "Cannot send in USD mode: price data unavailable.";
    return { ok: false, reason: "price", message };
  }
  const divisor = price * CENTS;
  const atomic = (dollars.atomic * scaleOf(decimalPoint) + divisor / 2n) / divisor;
  if (atomic > 0n) return { ok: true, atomic };
  return { ok: false, reason: "zero", message: "Amount must be greater than zero." };
}

/** What the coins are worth. Rounded down, so that these dollars never buy more coins than there are. */
export function toCents(atomic: bigint, decimalPoint: number, priceUsd?: number | null): bigint {
  return (atomic * scalePrice(priceUsd) * CENTS) / scaleOf(decimalPoint);
}

/** The text to put in place of an amount above the maximum, or null. */
export function clampAmountText(field: BoundedAmountField): string | null {
  const { decimals, max } = measureField(field);
  if (max === null || parseAmountToAtomic(field.text, decimals) <= max) return null;
  return atomicToDisplayString(max, decimals);
}

/** The field's text after one notch of the mouse wheel: a hundredth of a coin, or a cent. */
export function stepAmountText({ up, ...field }: BoundedAmountField & { up: boolean }): string {
  const { decimals, max } = measureField(field);
  const notch = 10n ** BigInt(Math.max(decimals - 2, 0));
  const next = parseAmountToAtomic(field.text, decimals) + (up ? notch : -notch);
  const atMost = max !== null && next > max ? max : next;
  return atomicToDisplayString(atMost > 0n ? atMost : 0n, decimals);
}

/** Puts a comma between the thousands of a decimal text. */
export function groupThousands(text: string): string {
  return text.replace(/^\d+/, (whole) => whole.match(/^\d{1,3}(?=(\d{3})*$)|\d{3}/g)!.join(","));
}

/** The price as a whole number, or 0 when there is none to reckon with. */
function scalePrice(priceUsd: number | null | undefined): bigint {
  return parseAmountToAtomic((priceUsd ?? 0).toFixed(PRICE_DECIMALS), PRICE_DECIMALS);
}

/** How many decimals the field has, and the maximum in its smallest unit. */
function measureField({
  usdMode = false,
  decimalPoint = DEFAULT_DECIMALS,
  priceUsd,
  maxAtomic = null,
}: BoundedAmountField): { decimals: number; max: bigint | null } {
  // Where nothing can be sent, the text stays for the user to be told why.
  if (!usdMode) return { decimals: decimalPoint, max: maxAtomic || null };
  const max = toCents(maxAtomic ?? 0n, decimalPoint, priceUsd);
  return { decimals: USD_DECIMALS, max: max || null };
}
