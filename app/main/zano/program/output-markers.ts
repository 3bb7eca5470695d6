// Finds in the wallet program's output what its calls don't tell.
const FULL_SCAN_MARKERS = [
  "reseting genesis block",
  "wallet is getting fully resynced",
  "unable to load history data from wallet file",
];
/** An ordinary reorganisation of the chain detaches blocks too, so these never claim a full scan. */
const SYNC_MARKERS = ["detaching blockchain", "resync initiated", "will be resynced"];

export function scanMarkers(text: string | null | undefined): {
  syncing: boolean;
  fullScan: boolean;
} {
  const lower = (text ?? "").toLowerCase();
  const fullScan = FULL_SCAN_MARKERS.some((marker) => lower.includes(marker));
  return { syncing: fullScan || SYNC_MARKERS.some((marker) => lower.includes(marker)), fullScan };
}

/** A scan from the first block lets the program fetch its list of assets again, until its next start. */
export const bringsAssetListBack = (text: string): boolean =>
  /Reseting genesis block|Wallet is getting fully resynced/.test(text);

/** The Zano wallet ends every pass with this line, including the empty ones at the tip of the chain. */
export function countRefreshPasses(text: string): number {
  return text.match(/Refresh done, blocks received: \d+/g)?.length ?? 0;
}
