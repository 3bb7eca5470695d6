// Puts an account's history together from the indexer, the chain and the wallet's own records.
import type { EthereumHistoryRow, EthereumToken } from "../../../contract/records/ethereum.js";
import type { PendingTx } from "../model.js";
import { tellFailedTransfer } from "./failed-transfer.js";
import { fetchHistory, type HistoryRequest } from "./fetch.js";
import { mergeHistory } from "./merge.js";
import { normalizeEthTx, normalizePendingTx, normalizeTokenTx, type View } from "./rows.js";

/** As the indexer gave them. */
interface HistoryFeeds {
  ethTxs: readonly unknown[];
  tokenTxs: readonly unknown[];
}

interface Assembly extends HistoryRequest, View {
  /** Those that the wallet knows. */
  tokens: readonly EthereumToken[];
  /** Read after the indexer has answered, as a payment can be made meanwhile. */
  readRecords: () => readonly PendingTx[];
  /** Transfers of other tokens are left out: anybody can send a token that pretends to be money. */
  trackedContracts: ReadonlySet<string> | null;
  /** Stand in for an indexer that is away. */
  lastGood: HistoryFeeds | null;
  /** Finds transfers without the indexer. */
  scanTransfers: () => Promise<EthereumHistoryRow[]>;
}

export interface AssembledHistory {
  rows: EthereumHistoryRow[];
  /** Those that the indexer has. */
  indexerHashes: ReadonlySet<string>;
  /** Null when the indexer didn't answer in full. */
  feeds: HistoryFeeds | null;
  reason?: string;
  rateLimited?: true;
  fromCache?: true;
  degraded?: true;
}

/** Never fails for want of an indexer. */
export async function assembleHistory(assembly: Assembly): Promise<AssembledHistory> {
  const { lastGood, tokens, trackedContracts, readRecords, scanTransfers } = assembly;
  const { ethTxs, tokenTxs, reason, rateLimited } = await fetchHistory(assembly);
  const feeds = ethTxs && tokenTxs && { ethTxs, tokenTxs };
  const fromCache = !feeds && lastGood !== null;
  const source = fromCache ? lastGood : { ethTxs, tokenTxs };
  // What the indexer says of transfers is not told twice.
  const scanned = source.tokenTxs ? [] : await scanTransfers();

  const transfers = (source.tokenTxs ?? []).flatMap((raw) => normalizeTokenTx(raw, assembly) ?? []);
  const tokenRows = transfers.filter(
    (row) => !trackedContracts || trackedContracts.has(row.contractAddress ?? ""),
  );
  const pendingRows = readRecords().map((record) => normalizePendingTx(record, assembly));
  const unmoved = findUnmoved(pendingRows, [...transfers, ...scanned]);
  const ethRows = (source.ethTxs ?? []).flatMap((raw) => {
    const row = normalizeEthTx(raw, assembly);
    if (!row || (row.status === "confirmed" && unmoved.has(row.hash))) return [];
    return [tellFailedTransfer(row, raw, tokens)];
  });
  return {
    rows: mergeHistory({ ethRows, tokenRows: [...tokenRows, ...scanned], pendingRows }),
    indexerHashes: new Set([...ethRows, ...tokenRows].map(({ hash }) => hash)),
    feeds,
    ...(reason !== undefined && { reason }),
    ...(rateLimited && { rateLimited }),
    ...(fromCache && { fromCache }),
    ...(scanned.length > 0 && { degraded: true }),
  };
}

/**
 * The wallet's token payments without a transfer. That their transactions succeeded doesn't mean that anything was
 * paid, so the wallet's records, which know the receipts, tell of them.
 */
function findUnmoved(
  pendingRows: readonly EthereumHistoryRow[],
  transfers: readonly EthereumHistoryRow[],
): ReadonlySet<string> {
  const moved = new Set(transfers.map(({ hash }) => hash));
  const payments = pendingRows.filter(({ kind }) => kind === "token");
  return new Set(payments.map(({ hash }) => hash).filter((hash) => !moved.has(hash)));
}
