// Keeps what the open wallet has learned from its servers for the next unlock.
import { historyFileFor, loadHistory, type SavedHistory, saveHistory } from "../history-store.js";
import { assertWalletInPlace } from "../store.js";
import type { WalletSync } from "../sync/wallet-sync.js";
import { type BitcoinSession, getBitcoinState, isOpen } from "./session.js";

/** By then, the user no longer waits for the refresh that brought the news, and one write covers the next few. */
const SAVE_AFTER_MS = 30_000;

interface Keeper {
  sync: WalletSync;
  /** What is in the file. */
  saved: { changes: number; tipHeight: number | null };
  timer: NodeJS.Timeout | null;
}

const keepers = new WeakMap<BitcoinSession, Keeper>();

/** Returns null without a file that this wallet can use. */
export function loadLearned(session: BitcoinSession): SavedHistory | null {
  const { walletFile, recordsKey, network, claims } = session;
  const saved = recordsKey && loadHistory(historyFileFor(walletFile), recordsKey, network);
  claims.trust(saved?.confirmedClaims ?? []);
  return saved;
}

export function keepLearned(
  session: BitcoinSession,
  sync: WalletSync,
  tipHeight: number | null,
): void {
  const saved = { changes: countChanges(session, sync), tipHeight };
  keepers.set(session, { sync, saved, timer: null });
}

export function saveLearnedSoon(session: BitcoinSession): void {
  const keeper = keepers.get(session);
  if (!keeper || keeper.timer || keeper.saved.changes === countChanges(session, keeper.sync))
    return;
  keeper.timer = setTimeout(() => {
    keeper.timer = null;
    if (isOpen(session)) save(session, keeper);
  }, SAVE_AFTER_MS).unref();
}

/** Also saves the newest block, by which the next unlock counts confirmations until a server says more. */
export function saveLearnedAtClose(session: BitcoinSession): void {
  const keeper = keepers.get(session);
  if (!keeper) return;
  clearTimeout(keeper.timer ?? undefined);
  const { sync, saved } = keeper;
  const isSaved =
    saved.changes === countChanges(session, sync) &&
    saved.tipHeight === getBitcoinState().tipHeight;
  if (!isSaved) save(session, keeper);
}

function countChanges({ claims }: BitcoinSession, sync: WalletSync): number {
  return sync.changes() + claims.listConfirmed().length;
}

function save(session: BitcoinSession, keeper: Keeper): void {
  try {
    assertWalletInPlace(session);
  } catch {
    // Another wallet may have this name now. The next unlock asks the servers again.
    return;
  }
  const { walletFile, recordsKey, network, claims } = session;
  const { tipHeight } = getBitcoinState();
  const confirmedClaims = claims.listConfirmed();
  const learned = { tipHeight, confirmedClaims, ...keeper.sync.learned() };
  if (!recordsKey || !saveHistory(historyFileFor(walletFile), learned, recordsKey, network)) return;
  keeper.saved = { changes: countChanges(session, keeper.sync), tipHeight };
}
