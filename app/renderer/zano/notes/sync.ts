// Keeps the open wallet's notes and the contact book in sync with the wallet's other holders.
import { coalesced } from "../../lib/coalesced.js";
import { createListeners } from "../../lib/listeners.js";
import { createLogger } from "../../lib/logger.js";
import { isWalletUnread } from "../backend/program-state.js";
import { loadContacts, onContactsChanged } from "../contacts/contact-list.js";
import { findInHistory } from "../history/find-in-history.js";
import { refreshHistory } from "../history/refresh.js";
import { redrawHistory } from "../history/rows.js";
import { isUnlocked, onSessionChange, state } from "../state.js";
import { queueContacts, readRecords, sendContacts, sendNotes } from "./exchange.js";
import { getLatestStamp, getNotedTransactions, onOwnNoteChanged, queueNotes } from "./own-notes.js";
import { initServerState, recordExchange } from "./server-state.js";
import {
  forgetReadRecords,
  getReadRecords,
  type ReadRecords,
  startReading,
} from "./shared-notes.js";
import { openSharedWallet, type SharedWallet } from "./shared-wallet.js";
import { getNotesStatus, initNotesStatus, onNotesStatusChanged } from "./status.js";

const SYNC_EVERY_MS = 15_000;
/** After changing one note, the user may go on to the next. */
const SYNC_AFTER_CHANGE_MS = 2000;

const log = createLogger("notes-sync");
const steps = createListeners<[text: string]>("notes-sync");
let changeTimer: ReturnType<typeof setTimeout> | undefined;

/** The listener is called with a description of the current step. */
export const onSyncStep = steps.add;

/** Runs one round. Never throws or overlaps: calls during a round share the next one. */
export const syncNotes = coalesced(async () => {
  try {
    const wallet = await openSharedWallet();
    if (wallet) await exchange(wallet);
  } catch (error) {
    log.warn("notes sync failed:", (error as Error).message);
  }
});

/** Called once, when the page starts. */
export function initNotesSync(): void {
  initNotesStatus();
  initServerState();
  onNotesStatusChanged(() => {
    const status = getNotesStatus();
    // These records belong to a wallet that used this file before.
    if (status?.enabled === false && getReadRecords(status.walletKey)) {
      forgetReadRecords(status.walletKey).catch(() => {});
    }
    // The status decides whose notes are shown.
    if (state.historyInitialized) redrawHistory();
  });
  onOwnNoteChanged(syncSoon);
  onContactsChanged(() => {
    if (getNotesStatus()?.contactsSync) syncSoon();
  });
  onSessionChange(() => {
    clearTimeout(changeTimer);
    if (!isUnlocked()) zano.notesLock().catch(() => {});
  });
  setInterval(() => void syncNotes(), SYNC_EVERY_MS);
}

function syncSoon(): void {
  clearTimeout(changeTimer);
  changeTimer = setTimeout(() => void syncNotes(), SYNC_AFTER_CHANGE_MS);
}

async function exchange(wallet: SharedWallet, { isAnew = false } = {}): Promise<void> {
  const known = isAnew ? undefined : getReadRecords(wallet.walletKey);
  const before = known && isComplete(known, wallet) ? known : await begin(wallet);
  if (!before) return;
  steps.tell("Downloading shared notes…");
  const news = await readRecords(wallet, before);
  if (!news.ok && news.code === "records_lost") {
    recordExchange(news);
    await queueContacts(wallet);
    return exchange(wallet, { isAnew: true });
  }
  if (news.ok && news.areNotesNew && wallet.isShared()) showNewNotes();
  if (news.ok && news.areContactsNew) await loadContacts();
  let failure = await sendNotes(wallet, (sent, total) =>
    steps.tell(`Uploading notes… ${sent}/${total}`),
  );
  if (news.ok && wallet.contactsSync && wallet.isShared()) {
    steps.tell("Syncing contact book…");
    failure = (await sendContacts(wallet)) ?? failure;
  }
  if (wallet.isShared()) recordExchange(news.ok ? failure : news);
}

/** Whether everything that was read, and that matters now, is still here. */
function isComplete(
  { deviceId, hasContacts, latestOwnStamp }: ReadRecords,
  wallet: SharedWallet,
): boolean {
  return (
    deviceId === wallet.deviceId &&
    hasContacts === wallet.contactsSync &&
    latestOwnStamp <= getLatestStamp(wallet.walletFile)
  );
}

/**
 * Queues the notes on the wallet's own transactions, and reads everything from the start. Notes on other
 * transactions stay out, because the same file may have held another wallet before.
 */
async function begin(wallet: SharedWallet) {
  const { walletFile, walletKey, isShared } = wallet;
  const noted = getNotedTransactions(walletFile);
  // Until the wallet has been scanned, its history may be incomplete.
  if (noted.length && isWalletUnread()) return undefined;
  steps.tell("Scanning transaction history…");
  const own = await findInHistory(noted);
  if (!isShared()) return undefined;
  if (own.length) await queueNotes(own);
  await startReading(wallet);
  return getReadRecords(walletKey);
}

function showNewNotes(): void {
  redrawHistory();
  // The user's search may match one of the notes.
  if (state.historySearch.trim()) refreshHistory().catch(() => {});
}
