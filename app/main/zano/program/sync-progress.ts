import type { SimplewalletState, SyncPreviewTx } from "../../../contract/records/zano.js";

const MAX_PREVIEWS = 20;

export interface SyncProgress {
  syncHeight: number;
  syncTransferCount: number;
  syncPreviewTxs: SyncPreviewTx[];
}

// The program prints a time and a thread before each of these.
const SCAN_HEIGHTS = [/at height (\d+)/g, /Height (\d+) of \d+/g, /\[PULL BLOCKS\] \d+ --> (\d+)/g];
const TARGET_HEIGHT = /Height \d+ of (\d+)/g;
// No part of it can match in two ways: backtracking over one long line would take minutes.
const TRANSFER =
  /(Received|Spent) (native coins|asset [0-9a-f.]+), transfer #\d+, amount: ([\d.]+)(?: [^,\n]*)?, with tx: ([0-9a-f]+), at height (\d+)/g;

/** Adds the scan progress found in a piece of the program's output to what was known before. */
export function parseSyncProgress(
  text: string,
  known: Partial<Pick<SimplewalletState, keyof SyncProgress>> = {},
): SyncProgress & { targetHeight: number | null } {
  const found = Array.from(text.matchAll(TRANSFER), (match): SyncPreviewTx => {
    const [, direction, what, amount, txHash, height] = match as unknown as string[];
    return {
      direction: direction === "Received" ? "in" : "out",
      // An asset's amount is printed with the wrong decimals, unless the wallet knows the asset.
      amount: what === "native coins" ? amount! : "",
      txHash: txHash!,
      height: Number(height),
    };
  });
  return {
    syncHeight: Math.max(known.syncHeight ?? 0, ...SCAN_HEIGHTS.map((it) => highest(text, it))),
    syncTransferCount: (known.syncTransferCount ?? 0) + found.length,
    syncPreviewTxs: [...(known.syncPreviewTxs ?? []), ...found].slice(-MAX_PREVIEWS),
    targetHeight: highest(text, TARGET_HEIGHT) || null,
  };
}

/**
 * The program prints the same transfers that it logs. So each source keeps its own progress, and the state
 * follows the one that is ahead.
 */
export function newProgress(
  progress: SyncProgress,
  record: SimplewalletState,
): Partial<SimplewalletState> {
  const { syncHeight, syncTransferCount, syncPreviewTxs } = progress;
  return {
    ...(syncHeight > (record.syncHeight ?? 0) && { syncHeight }),
    ...(syncTransferCount > (record.syncTransferCount ?? 0) && {
      syncTransferCount,
      syncPreviewTxs,
    }),
  };
}

function highest(text: string, pattern: RegExp): number {
  return Math.max(0, ...Array.from(text.matchAll(pattern), (match) => Number(match[1])));
}
