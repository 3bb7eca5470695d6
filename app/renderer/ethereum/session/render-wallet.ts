// Refreshes everything that the page shows of its wallet. The engine reports every change with its whole
// state; history and address are only reloaded if they may have changed.
import type { EthereumState } from "../../../contract/records/ethereum.js";
import { coalesced } from "../../lib/coalesced.js";
import { setConnectionPhase } from "../../lib/page/connection-pill.js";
import { initPaymentButtons } from "../../lib/page/payment-buttons.js";
import { initEmptyRestore } from "../../lib/seed/empty-restore.js";
import { $ } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { applyEthState, onEthState } from "../current-record.js";
import { onHistoryChange, refreshHistory } from "../history/rows.js";
import { loadEthPrice } from "../prices.js";
import { loadAddress } from "../receive/index.js";
import { currentSession, isUnlocked, onSessionChange, session, state } from "../state.js";
import { renderConnectionIndicator } from "./connection.js";

/** Every block may change the history, but its service limits how often it can be asked. */
const HISTORY_REPAINT_MIN_MS = 30_000;

/** As `performance.now()` gives it; -Infinity if the next block should trigger a reload. */
let historyReadAt = -Infinity;

const repaintHistory = coalesced(async () => {
  historyReadAt = performance.now();
  const isCurrent = currentSession();
  await refreshHistory().catch(() => {
    // What couldn't be loaded stays as it was.
    if (isCurrent()) historyReadAt = -Infinity;
  });
});

/** Subscribes to the engine's states. */
export function initWalletDisplay(): void {
  eth.onState(receiveState);
  onSessionChange(forgetWallet);
  initPaymentButtons();
  const checkRestored = initEmptyRestore({
    chain: "ethereum",
    session,
    showsIncome: () =>
      Boolean(state.balanceWei || state.history.length || state.unlistedTokens.length),
    hasReceived: async () =>
      // Without its service, the history says nothing.
      state.lastEthState?.historyUnavailable === false
        ? (await eth.hasReceived()).hasReceived
        : null,
  });
  // The search for further accounts may end after the history is there.
  for (const onChange of [onHistoryChange, onEthState]) onChange(checkRestored);
  $("btnRefresh").addEventListener("click", () => {
    // The result arrives as a state record. The balance should include the payments that the history
    // shows.
    void eth.balances().catch(() => {});
    void runSingleFlight("refresh", renderWallet, {
      buttonId: "btnRefresh",
      pendingLabel: "Refreshing…",
    });
  });
}

/** Reloads everything, including when the page returns to a wallet that has stayed open. Never throws. */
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
  const isDue = performance.now() - historyReadAt >= HISTORY_REPAINT_MIN_MS;
  // Otherwise a payment would already count in the balance, but be missing from the history or still be pending there.
  const isMoved = lastEthState?.balance && describeMoney(lastEthState) !== describeMoney(record);
  if ((isNewBlock && isDue) || isMoved) void repaintHistory();
  // The history's service can be a block behind.
  if (isMoved) historyReadAt = -Infinity;
}

/** Leaves out the tokens that the user has added, since some of them pay interest with every block. */
function describeMoney({ balance }: EthereumState): string {
  const { wei, spendableWei = wei, tokens = [] } = balance ?? {};
  const listed = tokens.filter(({ custom }) => !custom);
  return [wei, spendableWei, ...listed.map(({ balanceAtomic }) => balanceAtomic)].join();
}

/** Returns whether the record belongs to the open wallet. */
function showRecord(record: EthereumState): boolean {
  const isShown = applyEthState(record);
  if (isShown) renderConnectionIndicator(record);
  return isShown;
}

async function repaintAccount(): Promise<void> {
  await Promise.allSettled([repaintHistory(), loadAddress()]);
}

/** Nothing from one session may show in the next. */
function forgetWallet(): void {
  if (isUnlocked()) return;
  Object.assign(state, { lastEthState: null, accounts: [], activeAccountIndex: 0 });
  setConnectionPhase("locked");
}
