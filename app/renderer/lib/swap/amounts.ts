// Converts the amounts of swap services and forms to exact decimal text, and to whole numbers of an asset's
// smallest unit. `atomicToDisplayString` turns those back into text.
import { isBelowShownPayout } from "../../../contract/payout-limit.js";
import { atomicToDisplayString, parseAmountToAtomic } from "../amounts/currency.js";
import { groupThousands } from "../send/send-amount.js";

const MAX_AMOUNT_CHARS = 60;
/** The digits that a floating-point number stores reliably: with these, 0.1 + 0.2 is 0.3. */
const RELIABLE_DIGITS = 15;
const MAX_DECIMALS = 36;
/** An exchange may take the same network fee from a small payout as from a large one: up to this share of it. */
const FLAT_FEE_PERCENT = 10n;
const AFTER_PROMISED_DECIMALS = /(?<=\.\d{8})\d+$/;
/**
 * Each format is for amounts from `from` upwards. They are created once, because that takes far longer than
 * using them.
 */
const GLANCE_FORMATS = [
  { from: 1000, maximumFractionDigits: 2 },
  { from: 1, maximumFractionDigits: 4 },
  { from: 0.0001, maximumFractionDigits: 6 },
  { from: 0, maximumFractionDigits: 8 },
].map(({ from, ...digits }) => ({ from, format: new Intl.NumberFormat("en-US", digits) }));
const DECIMAL = /^(\d+)(?:\.(\d+))?(?:e([+-]?\d{1,3}))?$/i;

/**
 * Returns an amount above zero without sign, exponent or needless zeros, or "" for anything else. Text keeps
 * all its digits.
 */
export function plainDecimal(value: unknown): string {
  const text = toText(value);
  if (text.length > MAX_AMOUNT_CHARS) return "";
  const [, whole, fraction = "", exponent = "0"] = DECIMAL.exec(text) ?? [];
  if (whole === undefined) return "";

  const digits = whole + fraction;
  const point = whole.length + Number(exponent);
  if (Math.abs(point) > MAX_AMOUNT_CHARS) return "";
  const padded = point > 0 ? digits.padEnd(point, "0") : "0".repeat(1 - point) + digits;
  const wholeLength = Math.max(point, 1);

  const wholePart = padded.slice(0, wholeLength).replace(/^0+(?=\d)/, "");
  const fractionPart = padded.slice(wholeLength).replace(/0+$/, "");
  if (fractionPart) return `${wholePart}.${fractionPart}`;
  return wholePart === "0" ? "" : wholePart;
}

/** A service's payout, cut to as many decimals as a form can promise. */
export function plainPayout(value: unknown): string {
  return plainDecimal(value).replace(AFTER_PROMISED_DECIMALS, "");
}

function validDecimals(decimals: unknown): decimals is number {
  return Number.isInteger(decimals) && Number(decimals) >= 0 && Number(decimals) <= MAX_DECIMALS;
}

/**
 * Rounds to the nearest unit, half a unit up: a service that means 0.8 may send slightly less, and a deposit
 * mustn't be one unit short. Null if nothing is left to pay.
 */
export function atomicFromDecimal(amount: unknown, decimals: number): bigint | null {
  const floor = atomicFloorFromDecimal(amount, decimals);
  if (floor === null) return null;
  const [, fraction = ""] = plainDecimal(amount).split(".");
  const atomic = Number(fraction[decimals] ?? 0) >= 5 ? floor + 1n : floor;
  return atomic || null;
}

/** Cuts off further digits, even if that leaves 0. */
export function atomicFloorFromDecimal(amount: unknown, decimals: number): bigint | null {
  const text = plainDecimal(amount);
  return text && validDecimals(decimals) ? parseAmountToAtomic(text, decimals) : null;
}

/** Rounds up what an asset with so many decimals can't pay. The amount is in the format of `plainDecimal`. */
export function roundUpToDecimals(amount: string, decimals: number): string {
  const floor = parseAmountToAtomic(amount, decimals);
  const text = atomicToDisplayString(floor, decimals);
  return !amount || text === amount ? amount : atomicToDisplayString(floor + 1n, decimals);
}

/** Whether `amount` is more than `limitPpm` millionths above `base`. Both are in the format of `plainDecimal`. */
export function exceedsBy(amount: string, base: string, limitPpm: number): boolean {
  const places = Math.max(...[amount, base].map((text) => text.split(".")[1]?.length ?? 0));
  const limit = parseAmountToAtomic(base, places) * BigInt(1_000_000 + limitPpm);
  return parseAmountToAtomic(amount, places) * 1_000_000n > limit;
}

/**
 * Whether an amount is less than another one by more than providers round: a millionth, or a unit of the eighth
 * decimal. Both are in the format of `plainDecimal`.
 */
export function isReallyLess(amount: string, other: string): boolean {
  const missing = toComparable(other) - toComparable(amount);
  return missing > toComparable("0.00000001") && exceedsBy(other, amount, 1);
}

/**
 * What an order pays out at least, at its agreed rate, if only a part of the deposit has arrived. All amounts are
 * in the format of `plainDecimal`.
 */
export function leastPayout(promised: string, arrived: string, asked: string): string {
  const payout = toComparable(promised);
  const whole = toComparable(asked);
  const missing = whole - toComparable(arrived);
  const lost = (payout * missing * (100n + FLAT_FEE_PERCENT)) / (whole * 100n);
  return atomicToDisplayString(payout - lost, MAX_DECIMALS);
}

/** Whether a payout is clearly less than the form showed. Both amounts are in the format of `plainDecimal`. */
export function fallsShort(payout: string, shown: string): boolean {
  return isBelowShownPayout(toComparable(payout), toComparable(shown));
}

/** "2,500 USDT", with all of the amount's decimals. */
export const withTicker = (amount: string, ticker: string) => `${groupThousands(amount)} ${ticker}`;

/** Formats an amount for a quick look: the larger it is, the fewer its decimals. "—" if there is none. */
export function formatSwapAmount(value: number | undefined): string {
  if (!value || !(value > 0) || !Number.isFinite(value)) return "—";
  return GLANCE_FORMATS.find(({ from }) => value >= from)!.format.format(value);
}

const toComparable = (amount: string) => parseAmountToAtomic(amount, MAX_DECIMALS);

function toText(value: unknown): string {
  if (typeof value === "string") return value.trim();
  if (typeof value !== "number" || !Number.isFinite(value) || value <= 0) return "";
  return String(Number(value.toPrecision(RELIABLE_DIGITS)));
}
