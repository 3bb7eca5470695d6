// Interprets the amount field of a Send form. It is converted to the asset's atomic units once, and the
// summary, the confirmation and the payment all use that figure. What the page writes into the field
// comes from the same units, so it reads back exactly.
import { parseAmountToAtomic, readAmount, withDecimalPoint } from "../amounts/currency.js";
import type { AmountRefusal } from "../amounts/currency.js";
import { describeDoubt } from "../amounts/known-price.js";

export interface AmountUnit {
  /** The field holds dollars instead of coins. */
  usdMode?: boolean;
  /** The asset's decimals. */
  decimalPoint?: number;
  ticker?: string;
  /** The price of one coin. */
  priceUsd?: number | null;
  /** Whether the price is missing because it is in doubt. */
  isPriceDoubted?: boolean;
}

export interface AmountField extends AmountUnit {
  text: string;
}

export type AmountReading =
  { ok: true; atomic: bigint } | AmountRefusal | { ok: false; reason: "price"; message: string };

const DEFAULT_DECIMALS = 12;
/** Dollar amounts are typed in cents. */
const USD_DECIMALS = 2;
const PRICE_DECIMALS = 12;

/** An amount in atomic units times a scaled price, divided by this, is in dollars. */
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
  const amount = withDecimalPoint(text);
  if (!usdMode) return readAmount(amount, decimalPoint, ticker);
  const dollars = readAmount(amount, USD_DECIMALS, "USD");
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

/**
 * An amount's value with two decimals, such as "1234.50". Rounded down, so that these dollars never buy more coins
 * than there are.
 */
export function toDollars(
  atomic: bigint,
  decimalPoint = DEFAULT_DECIMALS,
  priceUsd: number,
): string {
  const cents = (atomic * scalePrice(priceUsd) * CENTS) / scaleOf(decimalPoint);
  return `${cents / CENTS}.${String(cents % CENTS).padStart(USD_DECIMALS, "0")}`;
}

/** Adds thousands separators to a decimal text. */
export function groupThousands(text: string): string {
  return text.replace(/^\d+/, (whole) => whole.match(/^\d{1,3}(?=(\d{3})*$)|\d{3}/g)!.join(","));
}

/** The price as a scaled whole number, or 0 if there is no usable price. */
function scalePrice(priceUsd: number | null | undefined): bigint {
  return parseAmountToAtomic((priceUsd ?? 0).toFixed(PRICE_DECIMALS), PRICE_DECIMALS);
}
