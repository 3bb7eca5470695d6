// All that the page shows of its wallet. The engine reports every change with its whole state; history and
// address are read anew only when they can have changed.
import type { EthereumState } from "../../../bridge/records/ethereum.js";
import { setConnectionPhase } from "../../lib/page/connection-pill.js";
import { initPaymentButtons } from "../../lib/page/payment-buttons.js";
import { $ } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { applyEthState } from "../current-record.js";
import { refreshHistory } from "../history/rows.js";
import { loadEthPrice } from "../prices.js";
import { loadAddress } from "../receive/index.js";
import { currentSession, isUnlocked, onSessionChange, state } from "../state.js";
import { renderConnectionIndicator } from "./connection.js";

/** Binds the pushes of the wallet's state. */
export function initWalletDisplay(): void {
  eth.onState(receiveState);
  onSessionChange(() => {
    if (!isUnlocked()) setConnectionPhase("offline");
  });
  initPaymentButtons();
  $("btnRefresh").addEventListener("click", () => {
    void runSingleFlight("refresh", renderWallet, {
      buttonId: "btnRefresh",
      pendingLabel: "Refreshing…",
    });
  });
}

/** Asks for everything anew, also when the page returns to a wallet that has stayed open. Never fails. */
export async function renderWallet(): Promise<void> {
  const isCurrent = currentSession();
  void loadEthPrice();
  const record = await eth.state().catch(() => null);
  if (!isCurrent()) return;
  if (record) receiveState(record);
  await Promise.allSettled([refreshHistory(), loadAddress()]);
}

function receiveState(record: EthereumState): void {
  if (applyEthState(record)) renderConnectionIndicator(state.lastEthState!);
}
