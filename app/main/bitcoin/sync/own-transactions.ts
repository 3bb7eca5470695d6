import type { DecodedTx, DiscoveredAccount } from "../model.js";
import { addressesOf } from "./discovery.js";
import type { AddressReader } from "./server-reader.js";

/** The transactions in the histories of the wallet's addresses, by their ids. */
export type OwnTransactions = ReadonlyMap<string, DecodedTx & { height: number }>;

export async function readOwnTransactions(
  reader: AddressReader,
  accounts: readonly DiscoveredAccount[],
): Promise<OwnTransactions> {
  const histories = addressesOf(accounts).map(({ history }) => history);
  const heights = new Map<string, number>();
  for (const { tx_hash, height } of histories.flat()) {
    // One address may already know its block and another not.
    heights.set(tx_hash, Math.max(height, heights.get(tx_hash) ?? height));
  }
  const transactions = [...heights].map(
    async ([txid, height]) => [txid, { ...(await reader.transaction(txid)), height }] as const,
  );
  return new Map(await Promise.all(transactions));
}
