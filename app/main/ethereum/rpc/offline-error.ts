/** Every endpoint failed, and none refused. */
export function offlineError(lastError?: Error): Error & { code: "OFFLINE" } {
  const reason = lastError ? ` (last error: ${lastError.message})` : "";
  const message = `No Ethereum RPC endpoint is reachable — check your internet connection${reason}`;
  return Object.assign(new Error(message, { cause: lastError }), { code: "OFFLINE" as const });
}
