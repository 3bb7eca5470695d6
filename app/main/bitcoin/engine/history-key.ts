// Sums up what a server says happened on an address in one text, so that a later answer can be compared
// with it.
import type { DiscoveredAccount } from "../model.js";

/** Null for anything that isn't a history. */
export function historyKey(history: unknown): string | null {
  if (!Array.isArray(history)) return null;
  const entries: string[] = [];
  for (const entry of history as unknown[]) {
    const { tx_hash, height } = (entry ?? {}) as { tx_hash?: unknown; height?: unknown };
    if (typeof tx_hash !== "string") return null;
    entries.push(`${tx_hash.toLowerCase()}:${String(height)}`);
  }
  return entries.sort().join(",");
}

/** Keyed by script hash. */
export function addressHistoriesOf(
  accounts: readonly DiscoveredAccount[],
): Map<string, string | null> {
  const entries = accounts.flatMap(({ receive, change }) => [
    ...receive.entries,
    ...change.entries,
  ]);
  return new Map(entries.map((entry) => [entry.scriptHash, historyKey(entry.history)]));
}
