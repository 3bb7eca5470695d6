import { describeWrongDate } from "../wrong-date.js";
import { isRateLimit, TransportError } from "./client.js";

export interface OfflineError extends Error {
  code: "OFFLINE";
  /** Endpoints answer, but their newest block looks old. */
  isWaitingForBlock: boolean;
  /** Set if this computer's date keeps every endpoint out of reach. */
  wrongDate?: string;
}

const WAITING_TEXT =
  "The wallet is waiting for a new Ethereum block, because the newest one looks old. This computer's clock may be wrong, or the endpoints are behind. If this doesn't pass within a minute, check the clock.";

/** Many providers serve nobody from some countries or through a VPN. 402 stands for a used-up plan. */
const TURNED_AWAY_STATUSES = [402, 403, 451];

/** No endpoint gave an answer that counts, and none refused. Takes one error for each endpoint that failed. */
export function offlineError(
  manager: { isWaitingForBlock: boolean },
  errors: readonly Error[],
): OfflineError {
  const busy = errors.findLast(isRateLimit);
  const refusal = findTurnedAway(errors);
  const lastError = busy ?? refusal ?? errors.at(-1);
  const isWaitingForBlock = manager.isWaitingForBlock && !busy;
  const wrongDate = describeWrongDate(errors) || undefined;
  let text = wrongDate ?? "No Ethereum RPC endpoint is reachable — check your internet connection";
  if (refusal) {
    text =
      "The Ethereum endpoints answer, but turn this wallet away. A VPN can cause this; try without it.";
  }
  if (busy) text = "The Ethereum endpoints are busy. Try again in a minute";
  if (isWaitingForBlock) text = WAITING_TEXT;
  const reason = lastError instanceof TransportError ? ` (last error: ${lastError.message})` : "";
  const error = new Error(text + reason, { cause: lastError });
  return Object.assign(error, { code: "OFFLINE" as const, isWaitingForBlock, wrongDate });
}

/** Undefined if an endpoint gave another answer. Those that weren't reached, whose errors have a cause, don't count. */
function findTurnedAway(errors: readonly Error[]): Error | undefined {
  const answers = errors.filter(({ cause }) => cause === undefined);
  const areAll = answers.every((error) =>
    TURNED_AWAY_STATUSES.includes((error as TransportError).httpStatus ?? 0),
  );
  return areAll ? answers.at(-1) : undefined;
}
