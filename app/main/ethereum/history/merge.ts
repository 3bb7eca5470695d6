// Merges what the sources say about the same transactions.
import type { EthereumHistoryRow } from "../../../contract/records/ethereum.js";

interface Sources {
  ethRows: readonly EthereumHistoryRow[];
  tokenRows: readonly EthereumHistoryRow[];
  pendingRows: readonly EthereumHistoryRow[];
}

/** Newest first, with transactions that are in no block yet at the top. */
export function mergeHistory({ ethRows, tokenRows, pendingRows }: Sources): EthereumHistoryRow[] {
  const tokens = tokenRows.map((row) => ({ ...row }));
  const transfers = new Map<string, EthereumHistoryRow>();
  for (const row of tokens) {
    const first = transfers.get(row.hash);
    // The history shows fees only on what leaves the account.
    if (!first || (first.direction === "in" && row.direction !== "in")) {
      transfers.set(row.hash, row);
    }
  }
  const ethers = ethRows.filter((row) => !joinTransfer(row, transfers.get(row.hash)));

  const mined = new Set([...ethRows, ...tokens].map(({ hash }) => hash));
  const pending = pendingRows.filter((row) => {
    if (!mined.has(row.hash)) return true;
    const transfer = transfers.get(row.hash);
    // The log of a transfer doesn't contain the fee.
    if (transfer && row.feeWei) transfer.feeWei ??= row.feeWei;
    return false;
  });
  return [...ethers, ...tokens, ...pending].sort(newestFirst);
}

/**
 * A token transfer and its transaction are the same event, so the transfer's row takes over what
 * only the transaction knows.
 */
function joinTransfer(row: EthereumHistoryRow, transfer: EthereumHistoryRow | undefined): boolean {
  if (!transfer || row.amountAtomic !== "0") return false;
  if (row.feeWei) transfer.feeWei ??= row.feeWei;
  transfer.nonce ??= row.nonce;
  if (row.status === "failed") transfer.status = "failed";
  return true;
}

function newestFirst(one: EthereumHistoryRow, other: EthereumHistoryRow): number {
  const blockOf = ({ blockNumber }: EthereumHistoryRow) => blockNumber || Infinity;
  const [block, otherBlock] = [blockOf(one), blockOf(other)];
  return block === otherBlock ? other.timestamp - one.timestamp : otherBlock - block;
}
