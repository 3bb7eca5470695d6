// All that the page shows of its wallet. The engine reports every change with its whole state; history and
// address are read anew only when they can have changed.
import type { EthereumState } from "../../../contract/records/ethereum.js";
import { coalesced } from "../../lib/coalesced.js";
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

/** Every block may have changed it, but the service that knows it answers only so often. */
const HISTORY_REPAINT_MIN_MS = 30_000;

/** In epoch milliseconds; 0 when the next block is to bring it. */
let historyReadAt = 0;

const repaintHistory = coalesced(async () => {
  historyReadAt = Date.now();
  const isCurrent = currentSession();
  await refreshHistory().catch(() => {
    // What can't be read stays as it was.
    if (isCurrent()) historyReadAt = 0;
  });
});

/** Binds the pushes of the wallet's state. */
export function initWalletDisplay(): void {
  eth.onState(receiveState);
  onSessionChange(forgetWallet);
  initPaymentButtons();
  $("btnRefresh").addEventListener("click", () => {
    // Its result comes as a record. A payment that the history shows should be in the balance too.
    void eth.balances().catch(() => {});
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
  if (record) showRecord(record);
  await repaintAccount();
}

function receiveState(record: EthereumState): void {
  const { activeAccountIndex, lastEthState } = state;
  if (!showRecord(record)) return;
  if (state.activeAccountIndex !== activeAccountIndex) return void repaintAccount();
  const { blockNumber } = record;
  const isNewBlock = blockNumber !== null && blockNumber !== lastEthState?.blockNumber;
  const isDue = Date.now() - historyReadAt >= HISTORY_REPAINT_MIN_MS;
  if (isNewBlock && isDue) void repaintHistory();
}

/** Answers whether the record is the open wallet's. */
function showRecord(record: EthereumState): boolean {
  const isShown = applyEthState(record);
  if (isShown) renderConnectionIndicator(record);
  return isShown;
}

async function repaintAccount(): Promise<void> {
  await Promise.allSettled([repaintHistory(), loadAddress()]);
}

/** Nothing of one session is seen in the next. */
function forgetWallet(): void {
  if (isUnlocked()) return;
  Object.assign(state, { lastEthState: null, accounts: [], activeAccountIndex: 0 });
  setConnectionPhase("locked");
}
