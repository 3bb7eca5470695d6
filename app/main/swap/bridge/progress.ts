// Translates the bridge's status numbers into the statuses of an order.
import type { SwapStatus } from "../../../contract/records/swap.js";
import { asText } from "../read-values.js";

/** The payout waits for the operator to retry it; it isn't lost. */
const DELAYED = -5;

const DEPOSIT_STATUSES: Record<number, SwapStatus> = {
  0: "waiting",
  1: "confirming",
  2: "exchanging",
  3: "success",
  [DELAYED]: "sending",
};

const SESSION_STATUSES: Record<number, SwapStatus> = {
  // A session only begins once qUSD were deposited.
  0: "confirming",
  1: "exchanging",
  2: "sending",
  3: "success",
  [DELAYED]: "sending",
};

/** Reads the status of what is credited on Zano after a deposit. */
export function mapDepositStatus(status: unknown): SwapStatus {
  return read(status, DEPOSIT_STATUSES);
}

/** Reads the status of what is paid out in exchange for qUSD. */
export function mapSessionStatus(status: unknown): SwapStatus {
  return read(status, SESSION_STATUSES);
}

/** An unknown number doesn't end an order, unless it is negative. */
function read(status: unknown, words: Record<number, SwapStatus>): SwapStatus {
  const text = asText(status);
  const number = text ? Number(text) : NaN;
  return words[number] ?? (number < 0 ? "failed" : "waiting");
}
