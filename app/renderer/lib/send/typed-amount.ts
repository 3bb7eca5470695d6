// The typed amount, and its conversion to atomic units.
import { describeMistake } from "../amounts/currency.js";
import { FormProblem } from "./form-problem.js";
import { readSendAmount, type AmountField, type AmountReading } from "./send-amount.js";

export interface TypedAmount {
  text: string;
  /** Whether the text is in dollars. */
  usdMode: boolean;
}

export interface AmountAsset {
  /** The asset's name, such as "Bitcoin". */
  name: string;
  ticker: string;
  /** How many decimals there are. */
  decimalPoint: number;
  /** Null unless there is a price that is recent enough to pay by. */
  recentPriceUsd: number | null;
  /** There is a new price, but no second answer has confirmed it yet. */
  isPriceDoubted: boolean;
}

/** Dollars don't need finer amounts, and more decimals would be hard to check. */
const MAX_CONVERTED_DECIMALS = 8;
const ZERO_TEXT = "Enter an amount greater than zero.";

export function toField({ text, usdMode }: TypedAmount, asset: AmountAsset) {
  const { ticker, decimalPoint, recentPriceUsd: priceUsd, isPriceDoubted } = asset;
  return {
    text,
    usdMode,
    decimalPoint: usdMode ? Math.min(decimalPoint, MAX_CONVERTED_DECIMALS) : decimalPoint,
    ticker,
    priceUsd,
    isPriceDoubted,
  } satisfies AmountField;
}

export function toAtomic(typed: TypedAmount, asset: AmountAsset): AmountReading {
  const field = toField(typed, asset);
  const reading = readSendAmount(field);
  if (!reading.ok) return reading;
  const missingDecimals = asset.decimalPoint - field.decimalPoint;
  return { ok: true, atomic: reading.atomic * 10n ** BigInt(missingDecimals) };
}

/** Throws a `FormProblem`. */
export function toPayable(amount: TypedAmount, asset: AmountAsset): bigint {
  const reading = toAtomic(amount, asset);
  if (reading.ok && isFinished(amount.text)) return reading.atomic;
  const message = reading.ok ? describeMistake(amount.text) : describeRefusal(reading, asset);
  throw new FormProblem(message, "sendAmount");
}

/** A number that ends with a dot or a comma may be missing a digit. */
export function isFinished(text: string): boolean {
  return /\d$/.test(text.trim());
}

function describeRefusal(
  reading: Extract<AmountReading, { ok: false }>,
  { name, ticker, isPriceDoubted }: AmountAsset,
): string {
  switch (reading.reason) {
    case "price":
      if (isPriceDoubted) return reading.message;
      return `There is no recent ${name} price to convert these dollars with. Enter the amount in ${ticker}.`;
    case "decimals":
    case "format":
      return reading.message;
    default:
      return ZERO_TEXT;
  }
}
