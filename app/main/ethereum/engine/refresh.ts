// Keeps what the page sees of the open wallet in step with the chain.
import { hexToBigInt } from "../amounts.js";
import {
  type EthereumSession,
  isCurrent,
  isOpen,
  REFRESH_DEBOUNCE_MS,
  updateState,
} from "./session.js";

/** While one is waited for, others need no time of their own. */
export function scheduleRefresh(session: EthereumSession, delayMs = REFRESH_DEBOUNCE_MS): void {
  if (!isOpen(session) || session.refreshTimer) return;
  session.refreshTimer = setTimeout(() => {
    session.refreshTimer = null;
    void refresh(session);
  }, delayMs).unref();
}

/** Never fails. */
async function refresh(session: EthereumSession): Promise<void> {
  if (!isOpen(session)) return;
  if (session.refreshBusy) {
    session.refreshAgain = true;
    return;
  }
  session.refreshBusy = true;
  updateState({ refreshing: true });
  try {
    await readChain(session);
  } catch (error) {
    if (isOpen(session)) updateState({ refreshing: false, lastError: (error as Error).message });
  }
  session.refreshBusy = false;
  if (!session.refreshAgain) return;
  session.refreshAgain = false;
  scheduleRefresh(session);
}

async function readChain(session: EthereumSession): Promise<void> {
  const { accountIndex, manager } = session;
  const blockNumber = Number(hexToBigInt(await manager.request("eth_blockNumber")));
  if (!isCurrent(session, accountIndex)) return;
  updateState({ status: "running", refreshing: false, blockNumber, lastError: null });
}
