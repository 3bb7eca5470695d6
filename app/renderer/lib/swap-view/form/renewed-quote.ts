// Compares a quote that was renewed when the user started the swap with the one that the form showed.
import type { SwapQuote } from "../../../../contract/records/swap.js";
import { fallsShort, plainDecimal, withTicker } from "../../swap/amounts.js";
import { providerName } from "../../swap/provider-names.js";
import type { SwapChoice } from "../swap-choice.js";
import { floorForField, roundForField } from "./amount-text.js";

const AGAIN = "Nothing was started. Start the swap again if you agree to the new quote.";

/**
 * Returns why the swap can't go on without asking the user, or "". `choice` holds what the form showed. Without
 * `haveAllAnswered`, a provider whose quote is missing may still offer the swap.
 */
export function describeWorseQuote(
  choice: SwapChoice,
  renewed: SwapQuote,
  haveAllAnswered: boolean,
): string {
  const { from, to, side, depositAmount, payoutAmount, quote } = choice;
  const name = providerName(quote.provider);
  if (renewed.provider !== quote.provider) {
    return `${name} ${haveAllAnswered ? "no longer offers this swap" : "didn't answer"}. ${AGAIN}`;
  }
  if (side === "receive") {
    const shown = roundForField(depositAmount);
    const asks = roundForField(plainDecimal(renewed.amountFrom));
    if (!fallsShort(shown, asks)) return "";
    return `The price has changed: ${name} now asks for ${withTicker(asks, from.ticker)}, not ${withTicker(shown, from.ticker)}. ${AGAIN}`;
  }
  const pays = floorForField(renewed.amountTo);
  if (!fallsShort(pays, payoutAmount)) return "";
  return `The price has changed: ${name} now pays out ${withTicker(pays, to.ticker)}, not ${withTicker(payoutAmount, to.ticker)}. ${AGAIN}`;
}
