// Keeps an open wallet's balances up to date, since nothing reports an incoming payment to the page.
import { createLogger } from "../logger.js";
import { runSingleFlight } from "../ui/single-flight.js";

const AUTO_REFRESH_MS = 15_000;
const log = createLogger("wallet");

/** `refresh` does nothing while the wallet is unavailable. After a failure the next round tries again. */
export function startAutoRefresh(refresh: () => Promise<void>): void {
  const attempt = () =>
    refresh().catch((error: Error) => log.warn("refresh failed:", error.message));
  setInterval(() => void runSingleFlight("auto-refresh", attempt), AUTO_REFRESH_MS);
}
