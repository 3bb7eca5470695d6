// Refreshes everything that the page shows of its wallet. The wallet program reports nothing by
// itself, so it has to be asked.
import { initPaymentButtons } from "../../lib/page/payment-buttons.js";
import { initEmptyRestore } from "../../lib/seed/empty-restore.js";
import { $, flashButtonText } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { loadAccounts, onAccountChange, onBalanceChange } from "../accounts/accounts.js";
import { loadHistory, onHistoryChange, updateHistory } from "../history/load-history.js";
import { keepXmrPriceRecent, loadXmrPrice, onPriceChange } from "../price.js";
import { session, state } from "../state.js";
import { hasReadAll } from "../sync/is-caught-up.js";
import { updateSidebarAccountCard } from "./sidebar-card.js";

const SYNCING_FLASH_MS = 1600;

export function initWalletDisplay(): void {
  for (const onChange of [onBalanceChange, onHistoryChange, onPriceChange]) {
    onChange(updateSidebarAccountCard);
  }
  onAccountChange(() => void updateWallet());
  initPaymentButtons();
  onHistoryChange(
    initEmptyRestore({
      chain: "monero",
      session,
      showsIncome: () => state.transfers.length > 0,
      hasReceived,
    }),
  );
  $("btnRefresh").addEventListener("click", () => void refresh());
}

/** Reloads everything. Never throws: what can't be read stays as it was. */
export async function renderWallet(): Promise<void> {
  void loadXmrPrice();
  await Promise.allSettled([loadAccounts(), loadHistory()]);
}

/** Reloads what may have changed, for callers that do so every few seconds. Never throws. */
export async function updateWallet(): Promise<void> {
  keepXmrPriceRecent();
  await Promise.allSettled([loadAccounts(), updateHistory()]);
}

/** Only called while the wallet lists no transfers, which proves nothing before it has read the whole chain. */
async function hasReceived(): Promise<false | null> {
  const { daemonAddress, missesUpgrade } = state.program;
  if (!hasReadAll(state.program) || missesUpgrade) return null;
  const node = await monero.getinfo({ daemonAddress: daemonAddress ?? undefined });
  return node.ok && !node.isSyncing ? false : null;
}

/** During a scan the wallet program doesn't answer. */
async function refresh(): Promise<void> {
  const buttonId = "btnRefresh";
  if (state.program.isScanning) {
    return flashButtonText($(buttonId), "Syncing…", { duration: SYNCING_FLASH_MS });
  }
  await runSingleFlight("refresh", renderWallet, { buttonId, pendingLabel: "Refreshing…" });
}
