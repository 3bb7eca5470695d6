// Keeps an open wallet's figures fresh: nobody tells the page of an incoming payment.
import { createLogger } from "../logger.js";
import { runSingleFlight } from "../ui/single-flight.js";

const AUTO_REFRESH_MS = 15_000;
const log = createLogger("wallet");

/** `refresh` does nothing while the wallet can't be asked. After a failure the next round tries again. */
export function startAutoRefresh(refresh: () => Promise<void>): void {
  const attempt = () =>
    refresh().catch((error: Error) => log.warn("refresh failed:", error.message));
  setInterval(() => void runSingleFlight("auto-refresh", attempt), AUTO_REFRESH_MS);
}
