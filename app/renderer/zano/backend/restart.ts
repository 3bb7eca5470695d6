import { refreshHistory } from "../history/refresh.js";
import { state } from "../state.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { renderSidebarAccountCard } from "../wallet/balances/sidebar-card.js";
import { scheduleReconnect } from "./reconnect.js";
import { startWalletRpc } from "./start-stop.js";

/**
 * Starts the wallet program again that the page has stopped, and shows what the wallet then holds. After
 * a failure the page goes on trying by itself.
 */
export async function restartWallet(): Promise<void> {
  try {
    const answer = await startWalletRpc();
    if (!answer?.ok) return;
  } catch (error) {
    state.intentionalBackendStop = false;
    scheduleReconnect("stopped");
    throw error;
  }
  await Promise.allSettled([refreshBalance(), refreshHistory(0)]);
  renderSidebarAccountCard();
}
