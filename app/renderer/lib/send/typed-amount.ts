// The amount as it was typed, and what it comes to in the asset's smallest unit.
import { AMOUNT_FORMAT_TEXT, COMMA_TEXT, withDecimalPoint } from "../amounts/currency.js";
import { FormProblem } from "./form-problem.js";
import { readSendAmount, type AmountReading } from "./send-amount.js";

export interface TypedAmount {
  text: string;
  /** The text is in dollars. */
  usdMode: boolean;
}

export interface AmountAsset {
  /** As "Bitcoin". */
  name: string;
  ticker: string;
  /** How many decimals there are. */
  decimalPoint: number;
  /** Null while there is no price that is young enough to pay by. */
  recentPriceUsd: number | null;
  /** There is one, but no other answer agrees with it yet. */
  isPriceDoubted: boolean;
}

/** Dollars don't buy anything finer, and an amount with more decimals is hard to check. */
const MAX_CONVERTED_DECIMALS = 8;
const ZERO_TEXT = "Enter an amount greater than zero.";

export function toAtomic({ text, usdMode }: TypedAmount, asset: AmountAsset): AmountReading {
  const { ticker, decimalPoint, recentPriceUsd: priceUsd, isPriceDoubted } = asset;
  const decimals = usdMode ? Math.min(decimalPoint, MAX_CONVERTED_DECIMALS) : decimalPoint;
  const reading = readSendAmount({
    text: withDecimalPoint(text),
    usdMode,
    decimalPoint: decimals,
    ticker,
    priceUsd,
    isPriceDoubted,
  });
  if (!reading.ok) return reading;
  return { ok: true, atomic: reading.atomic * 10n ** BigInt(decimalPoint - decimals) };
}

/** Fails with a `FormProblem`. */
export function toPayable(amount: TypedAmount, asset: AmountAsset): bigint {
  const reading = toAtomic(amount, asset);
  if (reading.ok && isFinished(amount.text)) return reading.atomic;
  const isComma = withDecimalPoint(amount.text).includes(",");
  throw new FormProblem(isComma ? COMMA_TEXT : describeRefusal(reading, asset), "sendAmount");
}

/** A number that begins or ends with its dot may have lost a digit. */
export function isFinished(text: string): boolean {
  return /^\d(.*\d)?$/.test(text.trim());
}

function describeRefusal(
  reading: AmountReading,
  { name, ticker, isPriceDoubted }: AmountAsset,
): string {
  if (reading.ok) return `${ZERO_TEXT} ${AMOUNT_FORMAT_TEXT}`;
  switch (reading.reason) {
    case "price":
      if (isPriceDoubted) return reading.message;
      return `There is no recent ${name} price to convert these dollars with. Enter the amount in ${ticker}.`;
    case "decimals":
    case "format":
      return `${ZERO_TEXT} ${reading.message}`;
    default:
      return ZERO_TEXT;
  }
}
