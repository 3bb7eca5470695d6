import { isRateLimit } from "./client.js";

/** No endpoint answered, and none refused. */
export function offlineError(lastError?: Error): Error & { code: "OFFLINE" } {
  const reason = lastError ? ` (last error: ${lastError.message})` : "";
  const message = isRateLimit(lastError)
    ? `The Ethereum endpoints are busy. Try again in a minute${reason}`
    : `No Ethereum RPC endpoint is reachable — check your internet connection${reason}`;
  return Object.assign(new Error(message, { cause: lastError }), { code: "OFFLINE" as const });
}
