import { describeUsd } from "../amounts.js";
import { getXmrPriceUsd } from "../price.js";
import { state } from "../state.js";

/** Without its spend key, a wallet sees what comes in, but not what goes out. */
const SPENT_TEXT = "May include XMR you spent";

/** The line below a balance: what that is worth in dollars, or why it may be too high. "" without a price. */
export function describeBalance(atomic: bigint): string {
  if (state.program.isViewOnly && atomic) return SPENT_TEXT;
  return describeUsd(atomic, getXmrPriceUsd());
}
