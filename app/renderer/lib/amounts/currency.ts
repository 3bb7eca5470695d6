// Converts between atomic units and decimal text, never through floating point: what is shown is what is sent.

/** The decimals of ZANO and XMR. */
const DEFAULT_DECIMALS = 12;
const FORMAT_TEXT = "Write the amount using only digits and a dot for decimals, for example 1.5.";
const MISTAKES: [RegExp, text: string][] = [
  [/[.,]$/, "An amount can't end with a dot or a comma."],
  [/,/, "A comma can mean thousands or decimals."],
  [/\s/, "An amount can't contain spaces."],
];
const AMOUNT = /^(\d+(\.\d*)?|\.\d+)$/;
/** "1,000" may mean a thousand or one, but "0,125" can only be a fraction. */
const UNCLEAR_COMMA = /^(?!0,)\d{1,3},\d{3}$/;
const ONLY_COMMA = /^\d*,\d*$/;

export interface AmountRefusal {
  ok: false;
  reason: "empty" | "format" | "decimals" | "zero";
  /** Shown to the user. */
  message: string;
}

/** `maxDecimals` rounds half up to fewer decimals. An amount that isn't a whole number is returned as text. */
export function atomicToDisplayString(
  amount: bigint | number | string,
  decimalPoint = DEFAULT_DECIMALS,
  maxDecimals = decimalPoint,
): string {
  let value: bigint;
  try {
    value = BigInt(amount);
  } catch {
    return String(amount);
  }
  const sign = value < 0n ? "-" : "";
  if (sign) value = -value;

  let places = decimalPoint;
  if (Number.isInteger(maxDecimals) && maxDecimals >= 0 && maxDecimals < decimalPoint) {
    const step = 10n ** BigInt(decimalPoint - maxDecimals);
    value = (value + step / 2n) / step;
    places = maxDecimals;
  }
  const unit = 10n ** BigInt(places);
  const fraction = String(value % unit)
    .padStart(places, "0")
    .replace(/0+$/, "");
  return `${sign}${value / unit}${fraction && `.${fraction}`}`;
}

/** Truncates decimals that the asset doesn't have. Returns 0 if the text isn't an amount. */
export function parseAmountToAtomic(text: string, decimalPoint = DEFAULT_DECIMALS): bigint {
  const amount = text.trim();
  if (!AMOUNT.test(amount)) return 0n;
  const [whole, fraction = ""] = amount.split(".");
  return BigInt(`${whole}${fraction.padEnd(decimalPoint, "0").slice(0, decimalPoint)}`);
}

/** Reads a form's amount field. Nothing is truncated or rounded: exactly what was typed goes out. */
export function readAmount(
  text: string,
  decimalPoint = DEFAULT_DECIMALS,
  ticker = "",
): { ok: true; atomic: bigint } | AmountRefusal {
  const refuse = (reason: AmountRefusal["reason"], message: string): AmountRefusal => ({
    ok: false,
    reason,
    message,
  });

  const amount = text.trim();
  if (!amount) return refuse("empty", "Enter an amount.");
  if (!AMOUNT.test(amount)) {
    return refuse("format", describeMistake(amount));
  }
  const [, fraction = ""] = amount.split(".");
  if (fraction.length > decimalPoint) {
    return refuse("decimals", describeDecimals(decimalPoint, ticker));
  }
  const atomic = parseAmountToAtomic(amount, decimalPoint);
  if (atomic === 0n) return refuse("zero", "Amount must be greater than zero.");
  return { ok: true, atomic };
}

/** Says what is wrong with a text that isn't an amount, and how to write one. */
export function describeMistake(text: string): string {
  const mistake = MISTAKES.find(([pattern]) => pattern.test(text.trim()));
  return mistake ? `${mistake[1]} ${FORMAT_TEXT}` : FORMAT_TEXT;
}

/**
 * Turns a decimal comma into a dot. A comma that may separate thousands stays, to be refused, and so does one beside
 * other separators.
 */
export function withDecimalPoint(text: string): string {
  const amount = text.trim();
  const isDecimal = ONLY_COMMA.test(amount) && !UNCLEAR_COMMA.test(amount);
  return isDecimal ? amount.replace(",", ".") : amount;
}

function describeDecimals(decimalPoint: number, ticker: string): string {
  const subject = ticker ? `${ticker} amounts` : "This amount";
  if (decimalPoint === 0)
    return `${subject} must be ${ticker ? "whole numbers" : "a whole number"}.`;
  return `${subject} can have at most ${decimalPoint} decimal place${decimalPoint === 1 ? "" : "s"}.`;
}
