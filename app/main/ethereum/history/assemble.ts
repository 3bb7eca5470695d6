// Assembles an account's history from the indexer, the chain and the wallet's own records.
import type {
  EthereumHistoryRow,
  EthereumToken,
  UnlistedToken,
} from "../../../contract/records/ethereum.js";
import type { PendingTx } from "../model.js";
import { tellFailedTransfer } from "./failed-transfer.js";
import { fetchHistory, type HistoryRequest } from "./fetch.js";
import { mergeHistory } from "./merge.js";
import { normalizeEthTx, normalizePendingTx, normalizeTokenTx, type View } from "./rows.js";
import { findUnlistedTokens } from "./unlisted-tokens.js";

/** The indexer's raw rows. */
interface HistoryFeeds {
  ethTxs: readonly unknown[];
  tokenTxs: readonly unknown[];
}

interface Assembly extends HistoryRequest, View {
  /** The tokens that the wallet knows. */
  tokens: readonly EthereumToken[];
  /** Called after the indexer has answered, since a payment can be made in the meantime. */
  readRecords: () => readonly PendingTx[];
  /** Transfers of other tokens are left out, since anybody can send a token that pretends to be money. */
  trackedContracts: ReadonlySet<string> | null;
  /** The last complete answer, used while the indexer is unavailable. */
  lastGood: HistoryFeeds | null;
  /** Finds transfers without the indexer. */
  scanTransfers: () => Promise<EthereumHistoryRow[]>;
}

export interface AssembledHistory {
  rows: EthereumHistoryRow[];
  unlistedTokens: UnlistedToken[];
  /** The transactions that the indexer knows. */
  indexerHashes: ReadonlySet<string>;
  /** Null if the indexer's answer was incomplete. */
  feeds: HistoryFeeds | null;
  reason?: string;
  rateLimited?: true;
  fromCache?: true;
  degraded?: true;
}

/** Doesn't throw when the indexer is unavailable. */
export async function assembleHistory(assembly: Assembly): Promise<AssembledHistory> {
  const { lastGood, tokens, trackedContracts, readRecords, scanTransfers } = assembly;
  const { ethTxs, tokenTxs, reason, rateLimited } = await fetchHistory(assembly);
  const feeds = ethTxs && tokenTxs && { ethTxs, tokenTxs };
  const fromCache = !feeds && lastGood !== null;
  const source = fromCache ? lastGood : { ethTxs, tokenTxs };
  // Otherwise the transfers that the indexer has reported would show up twice.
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
    unlistedTokens: findUnlistedTokens(transfers, tokens),
    indexerHashes: new Set([...ethRows, ...tokenRows].map(({ hash }) => hash)),
    feeds,
    ...(reason !== undefined && { reason }),
    ...(rateLimited && { rateLimited }),
    ...(fromCache && { fromCache }),
    ...(scanned.length > 0 && { degraded: true }),
  };
}

/**
 * The wallet's own transactions with tokens that have no transfer. They may have succeeded without paying
 * anything, so the history shows the wallet's own records, which know the receipts, instead of the indexer's rows.
 */
function findUnmoved(
  pendingRows: readonly EthereumHistoryRow[],
  transfers: readonly EthereumHistoryRow[],
): ReadonlySet<string> {
  const moved = new Set(transfers.map(({ hash }) => hash));
  const withTokens = pendingRows.filter(({ contractAddress }) => contractAddress);
  return new Set(withTokens.map(({ hash }) => hash).filter((hash) => !moved.has(hash)));
}
