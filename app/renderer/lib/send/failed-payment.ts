// What the Send form says about a payment that has failed.
import { HANDED_OUT_CODE } from "../../../contract/error-marks.js";

const OPENING = "Nothing was sent";
const ASK_EVERY_MS = 3000;

/** The user has just confirmed a payment, so the reason comes second. */
export function sayUnsent(reason: string): string {
  return reason.startsWith(OPENING) ? reason : `${OPENING}. ${reason}`;
}

/** `error` is what a payment has failed with, other than one that may have gone out. */
export function describeFailedPayment(error: unknown): string {
  const { message = String(error), code } = error as { message?: string; code?: unknown };
  return code === HANDED_OUT_CODE ? message : sayUnsent(message);
}

/**
 * Returns true once a connection that is missing now is back, and false if there is one, or as soon as the answer is no
 * longer wanted.
 */
export async function isConnectionBack(
  isConnected: () => Promise<boolean>,
  isWanted: () => boolean,
): Promise<boolean> {
  const ask = () => isConnected().catch(() => false);
  if (await ask()) return false;
  while (isWanted()) {
    await new Promise((resolve) => setTimeout(resolve, ASK_EVERY_MS));
    if (isWanted() && (await ask())) return isWanted();
  }
  return false;
}
