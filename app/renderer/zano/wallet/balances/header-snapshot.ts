// Saves the sidebar's last figures, so that the next unlock has something to show before the wallet
// program answers.
import { readItem, takeItem, writeItem } from "../../../lib/page/page-storage.js";
import { state } from "../../state.js";

export interface HeaderFigures {
  headline: string;
  zano: string | null;
  zanoUsd: string | null;
  sidebarQusd: string;
  sidebarZano: string;
}

const HEADER_SNAPSHOT_LS_KEY = "zuderud_eviduv_header_snapshot";
const CHAIN_EPOCH_LS_KEY = "zano_chain_epoch";
/** Figures from before the rollback to this block belong to a chain that no longer exists. */
const CHAIN_EPOCH = "hf7-3833000";
/** Page storage is written synchronously, and prices and balances arrive in bursts. */
const WRITE_PAUSE_MS = 2000;

let lastText = "";
let lastWrittenAt = 0;

/** Called on every way out of a wallet. */
export function forgetHeaderSnapshot(): void {
  takeItem(HEADER_SNAPSHOT_LS_KEY);
  lastText = "";
}

if (readItem(CHAIN_EPOCH_LS_KEY) !== CHAIN_EPOCH) {
  forgetHeaderSnapshot();
  writeItem(CHAIN_EPOCH_LS_KEY, CHAIN_EPOCH);
}

export function saveHeaderSnapshot(figures: HeaderFigures): void {
  const record = { ...figures, walletFile: state.currentWalletFile };
  const text = JSON.stringify(record);
  const ts = Date.now();
  if (text === lastText || ts - lastWrittenAt <= WRITE_PAUSE_MS) return;
  writeItem(HEADER_SNAPSHOT_LS_KEY, JSON.stringify({ ...record, ts }));
  lastText = text;
  lastWrittenAt = ts;
}

/** Returns only figures of the page's wallet. `ts` is when they were saved, in epoch milliseconds. */
export function readHeaderSnapshot(): (Partial<HeaderFigures> & { ts?: number }) | null {
  try {
    const stored = JSON.parse(readItem(HEADER_SNAPSHOT_LS_KEY)) as
      (Partial<HeaderFigures> & { walletFile?: string; ts?: number }) | null;
    const isOwn = stored?.walletFile && stored.walletFile === state.currentWalletFile;
    return isOwn ? stored : null;
  } catch {
    return null;
  }
}
