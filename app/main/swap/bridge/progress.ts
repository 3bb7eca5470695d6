// The bridge's numbers for how far a swap is, in the words of an order.
import type { SwapStatus } from "../../../contract/records/swap.js";
import { asText } from "../read-values.js";

/** The payout waits for the operator, who tries again: it isn't lost. */
const DELAYED = -5;

const DEPOSIT_STATUSES: Record<number, SwapStatus> = {
  0: "waiting",
  1: "confirming",
  2: "exchanging",
  3: "success",
  [DELAYED]: "sending",
};

const SESSION_STATUSES: Record<number, SwapStatus> = {
  // The session begins with the deposit of qUSD.
  0: "confirming",
  1: "exchanging",
  2: "sending",
  3: "success",
  [DELAYED]: "sending",
};

/** Of what is credited on Zano for a deposit. */
export function mapDepositStatus(status: unknown): SwapStatus {
  return read(status, DEPOSIT_STATUSES);
}

/** Of what is paid out for qUSD. */
export function mapSessionStatus(status: unknown): SwapStatus {
  return read(status, SESSION_STATUSES);
}

/** An unknown number is no end of an order, unless it is negative. */
function read(status: unknown, words: Record<number, SwapStatus>): SwapStatus {
  const text = asText(status);
  const number = text ? Number(text) : NaN;
  return words[number] ?? (number < 0 ? "failed" : "waiting");
}
