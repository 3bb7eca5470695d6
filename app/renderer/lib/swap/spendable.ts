// What a wallet can spend on a swap, and the note that blocks a swap beyond it.
import { VIEW_ONLY_TEXT } from "../../../contract/error-marks.js";
import { atomicToDisplayString, parseAmountToAtomic } from "../amounts/currency.js";
import { plainDecimal, withTicker } from "./amounts.js";

/** Providers accept no more. */
export const FIELD_DECIMALS = 8;

export interface SwapSpendable {
  ticker: string;
  decimals: number;
  /** The most that can be sent now, without what the wallet holds back. */
  maxAtomic: bigint;
  /** What "MAX" writes, if a larger amount may need too many coins, or leaves nothing for the next fee. */
  sureAtomic?: bigint;
  /** The wallet can't pay at all. */
  isViewOnly?: boolean;
  holdsNone?: boolean;
  /** Some of the asset can't be spent yet. */
  stillLocked?: boolean;
  /** Some of the asset is waiting for its first confirmation. */
  stillPending?: boolean;
  /** The wallet's other accounts weren't checked, and may hold some. */
  hasOtherAccounts?: boolean;
  /** The wallet has more than `maxAtomic`, but in more coins than one payment can combine. */
  leavesCoins?: boolean;
  /** `maxAtomic` already leaves room for the network fee. */
  feeReserved?: boolean;
  /** Blocks any amount, because the asset that pays the fee is missing. */
  feeNote?: string;
}

/** The text for the amount field, which is never more than can be paid. */
export function maxInputString(maxAtomic: bigint, decimals: number): string {
  return atomicToDisplayString(toFieldUnits(maxAtomic, decimals), fieldDecimals(decimals));
}

/** `amount` is the text of the amount field, or a quote's figure. Decimals that the field can't hold don't count. */
export function exceedsSpendable(
  amount: string | number,
  maxAtomic: bigint,
  decimals: number,
): boolean {
  const text = typeof amount === "number" ? plainDecimal(amount) : amount;
  const wanted = parseAmountToAtomic(text, fieldDecimals(decimals));
  return wanted > toFieldUnits(maxAtomic, decimals);
}

/** `need` is an amount with its asset, such as "0.01 ZANO". */
export function feeAssetNote(need: string): string {
  return `You need ${need} in this wallet to pay the network fee.`;
}

/** Returns why this wallet can't cover the amount, or "". */
export function swapShortfallNote(amount: string | number, spendable?: SwapSpendable): string {
  if (!spendable || !(Number(amount) > 0)) return "";
  if (spendable.isViewOnly) return VIEW_ONLY_TEXT;
  const { ticker, decimals, maxAtomic } = spendable;
  if (!exceedsSpendable(amount, maxAtomic, decimals)) return spendable.feeNote ?? "";
  if (maxAtomic > 0n) {
    const most = withTicker(maxInputString(maxAtomic, decimals), ticker);
    if (spendable.leavesCoins) {
      return `Your ${ticker} is spread over too many small coins to go out in one payment. You can swap up to ${most} at once.`;
    }
    const end = spendable.feeReserved ? " after the network fee." : ".";
    return `Not enough ${ticker}. You can swap up to ${most}${end}`;
  }
  if (spendable.holdsNone) {
    return `This ${spendable.hasOtherAccounts ? "account" : "wallet"} has no ${ticker} to swap.`;
  }
  if (spendable.stillPending) {
    return `Your ${ticker} isn't confirmed yet. You can swap it once it is.`;
  }
  if (spendable.stillLocked) {
    return `Your ${ticker} is still locked. You can swap it once it unlocks.`;
  }
  return `Not enough ${ticker} to cover the network fee.`;
}

const fieldDecimals = (decimals: number) => Math.min(decimals, FIELD_DECIMALS);

function toFieldUnits(atomic: bigint, decimals: number): bigint {
  const dropped = 10n ** BigInt(decimals - fieldDecimals(decimals));
  return atomic > 0n ? atomic / dropped : 0n;
}
