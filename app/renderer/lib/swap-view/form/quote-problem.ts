// Explains to the user why there is no quote to choose.
import { NATIVE_PROVIDER_ID } from "../../../../contract/native-provider.js";
import type { SwapQuoteRow, SwapSide } from "../../../../contract/records/swap.js";
import { exceedsBy, formatSwapAmount, plainDecimal } from "../../swap/amounts.js";
import { SwapRequestError } from "../../swap/providers.js";
import { isPairUnsupportedQuote } from "../../swap/quote-rows.js";

type FailedRow = Extract<SwapQuoteRow, { ok: false }>;

interface AskedAmount {
  side: SwapSide;
  amount: string;
  /** The ticker of the asset to send, which limits are stated in. */
  ticker: string;
}

/** The application's own message for an answer that gives no reason. */
const WITHOUT_REASON = /^Exolix API /;
const UNREACHED_TEXT = "Couldn't reach the swap service. Check your connection and try again.";

/** Whether the bridge's offer is alone while an exchange can't quote for the moment. */
export function areExchangesBusy(rows: readonly SwapQuoteRow[]): boolean {
  const offers = rows.filter(({ ok }) => ok);
  return (
    offers.length === 1 &&
    offers[0]!.provider === NATIVE_PROVIDER_ID &&
    rows.some((row) => !row.ok && row.refusal === "busy")
  );
}

/** Explains why none of the rows can be chosen. */
export function describeNoQuote(rows: readonly SwapQuoteRow[], asked: AskedAmount): string {
  const { side, amount, ticker } = asked;
  if (side === "receive" && rows.some((row) => row.ok && row.amountTo > 0)) {
    return "The swap service doesn't support exact receive amounts yet. Enter the amount you want to send instead.";
  }
  const failed = rows.filter((row) => !row.ok).filter((row) => !isPairUnsupportedQuote(row));
  if (!failed.length) return "No provider supports this pair right now.";

  if (side === "send") {
    const missed = failed
      .map(({ min }) => min)
      .filter((min) => min > 0 && exceedsBy(plainDecimal(min), amount, 0));
    if (missed.length) {
      const min = Math.min(...missed);
      const reason = failed.find((row) => row.minReason && row.min === min);
      const limit = `${formatSwapAmount(min)} ${ticker}`;
      return reason?.minReason ?? `Amount too low — the minimum for this pair is ${limit}.`;
    }
    const exceeded = failed
      .map(({ max }) => max)
      .filter((max) => max > 0 && exceedsBy(amount, plainDecimal(max), 0));
    if (exceeded.length) {
      const limit = `${formatSwapAmount(Math.max(...exceeded))} ${ticker}`;
      return `Amount too high — the maximum for this pair is ${limit}.`;
    }
  }
  const known = failed.find(({ refusal }) => refusal !== "unknown");
  return (
    failed.find((row) => row.minReason)?.minReason ||
    (known && describeRow(known, ticker)) ||
    "No provider can quote this pair right now. Try a different amount or pair."
  );
}

/** Explains why a request for quotes, or an order, failed as a whole. */
export function describeFailure(error: unknown): string {
  const text = (error instanceof Error && error.message) || "Swap failed.";
  if (/amount must be > 0/i.test(text)) return "Enter an amount greater than 0.";
  if (!(error instanceof SwapRequestError)) return text;
  // An answer with a status has its own message, which may also mention a network.
  if (!error.status && /unreachable|fetch failed|network/i.test(text)) return UNREACHED_TEXT;
  return WITHOUT_REASON.test(text) ? describeStatus(error.status ?? 0) : text;
}

/** Explains an answer that gives no reason, or a missing answer, whose status is 0. */
export function describeStatus(status: number): string {
  // A captive portal's login page was returned in the service's place.
  if (status < 400) return UNREACHED_TEXT;
  if (status === 429) return "The swap service is busy. Wait a minute and try again.";
  return `The swap service has a problem (HTTP ${status}). Please try again later.`;
}

function describeRow({ refusal, error, min, max }: FailedRow, ticker: string): string {
  if (refusal === "low" && min > 0) return `Min ${formatSwapAmount(min)} ${ticker}`;
  if (refusal === "high" && max > 0) return `Max ${formatSwapAmount(max)} ${ticker}`;
  return error;
}
