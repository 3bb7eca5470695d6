import { describeWrongDate } from "../wrong-date.js";
import { isRateLimit } from "./client.js";

export interface OfflineError extends Error {
  code: "OFFLINE";
  /** Endpoints answer, but their newest block looks old. */
  isWaitingForBlock: boolean;
}

const WAITING_TEXT =
  "The wallet is waiting for a new Ethereum block, because the newest one looks old. This computer's clock may be wrong, or the endpoints are behind. If this doesn't pass within a minute, check the clock.";

/** No endpoint gave an answer that counts, and none refused. Takes one error for each endpoint that failed. */
export function offlineError(
  manager: { isWaitingForBlock: boolean },
  errors: readonly Error[],
): OfflineError {
  const busy = errors.findLast(isRateLimit);
  const lastError = busy ?? errors.at(-1);
  const isWaitingForBlock = manager.isWaitingForBlock && !busy;
  let text =
    describeWrongDate(errors) ||
    "No Ethereum RPC endpoint is reachable — check your internet connection";
  if (busy) text = "The Ethereum endpoints are busy. Try again in a minute";
  if (isWaitingForBlock) text = WAITING_TEXT;
  const reason = lastError ? ` (last error: ${lastError.message})` : "";
  const error = new Error(text + reason, { cause: lastError });
  return Object.assign(error, { code: "OFFLINE" as const, isWaitingForBlock });
}
