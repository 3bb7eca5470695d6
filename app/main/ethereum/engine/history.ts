// The history of the active account. What it learns from the indexer also settles the wallet's own records.
import type { EthereumHistory, EthereumHistoryRow } from "../../../bridge/records/ethereum.js";
import { hexToBigInt } from "../amounts.js";
import { type AssembledHistory, assembleHistory } from "../history/assemble.js";
import { fetchTokenTransfersViaRpc } from "../history/scan.js";
import type { PendingTx } from "../model.js";
import { pendingForActive } from "./nonces.js";
import { publishPending } from "./notices.js";
import { isOpen as isOpenRecord } from "./pending-record.js";
import { pruneRecords } from "./prune-records.js";
import {
  type EthereumSession,
  getEthereumState,
  isCurrent,
  isOpen,
  requireSession,
  updateState,
} from "./session.js";
import { settleByReceipt } from "./settle-by-receipt.js";
import { settle } from "./settle.js";
import { tokenListFor } from "./token-list.js";

/** For how long an older answer may stand in for an indexer that is away. */
const HISTORY_LAST_GOOD_TTL_MS = 30 * 60_000;

export async function getHistory(): Promise<EthereumHistory> {
  const session = requireSession();
  const { payload, accountIndex, address, chainId, manager, proxyBase } = session;
  // Another account has another one.
  const lastGood = session.lastGoodHistory;
  await settleByReceipt(session);
  const tipBlock = await readTip(session);
  if (!isOpen(session)) throw new Error("No Ethereum wallet is open");

  const tokens = tokenListFor(session);
  const isYoung = lastGood && session.now() - lastGood.at < HISTORY_LAST_GOOD_TTL_MS;
  const { scanBlockTimestamps: blockTimestamps } = session;
  const scan = { request: manager.request, address, tokens, tipBlock, blockTimestamps };
  const history = await assembleHistory({
    ...(proxyBase && { baseUrl: proxyBase }),
    address,
    chainId,
    tipBlock,
    tokens,
    readRecords: () => pendingForActive({ payload, address, accountIndex }).mine,
    trackedContracts: isSpamFiltered(session)
      ? new Set(tokens.map((token) => token.address.toLowerCase()))
      : null,
    lastGood: isYoung ? lastGood.feeds : null,
    scanTransfers: () => fetchTokenTransfersViaRpc(scan),
  });

  const { feeds, reason, rateLimited, fromCache, degraded } = history;
  if (!feeds) warn(history);
  if (isCurrent(session, accountIndex)) {
    if (feeds) session.lastGoodHistory = { feeds, at: session.now() };
    updateRecords(session, history);
    updateState({ historyUnavailable: !feeds });
  }
  const { callLabels = {} } = payload;
  return {
    rows: history.rows.map((row) => labelCall(row, callLabels)),
    accountIndex,
    unavailable: !feeds,
    ...(degraded && { degraded }),
    ...(rateLimited && { rateLimited }),
    ...(reason !== undefined && { reason }),
    ...(fromCache && { fromCache }),
  };
}

/** Before the first refresh the page would count no confirmations. */
async function readTip(session: EthereumSession): Promise<number | null> {
  const known = getEthereumState().blockNumber;
  if (known !== null) return known;
  const blockNumber = await session.manager
    .request("eth_blockNumber")
    .then((answer) => Number(hexToBigInt(answer)))
    .catch(() => null);
  if (blockNumber !== null && isOpen(session)) updateState({ blockNumber });
  return blockNumber;
}

/** On unless the user has switched it off. */
function isSpamFiltered({ spamFilterFor }: EthereumSession): boolean {
  return spamFilterFor?.() ?? true;
}

function warn({ reason = "unknown", rateLimited, fromCache }: AssembledHistory): void {
  const limit = rateLimited ? " (rate limited)" : "";
  const cache = fromCache ? " — serving last-good rows" : "";
  console.warn(`[ethereum] history unavailable: ${reason}${limit}${cache}`);
}

/** The list of records is read now: a payment may have been made while the indexer was asked. */
function updateRecords(session: EthereumSession, history: AssembledHistory): void {
  const { payload } = session;
  const { mine } = pendingForActive(session);
  const isIndexed = ({ hash }: PendingTx) =>
    history.feeds !== null && history.indexerHashes.has(hash.toLowerCase());
  const isSettled = history.feeds !== null && settleByRows(session, mine, history);
  const kept = pruneRecords(payload.pendingTxs, {
    isIndexed: (record) => mine.includes(record) && isIndexed(record),
    now: session.now(),
  });
  if (!isSettled && kept.length === payload.pendingTxs.length) return;
  payload.pendingTxs = kept;
  publishPending(session);
}

/** Answers whether a record changed. */
function settleByRows(
  session: EthereumSession,
  records: readonly PendingTx[],
  { rows, indexerHashes }: AssembledHistory,
): boolean {
  const rowOf = new Map(rows.toReversed().map((row) => [row.hash, row]));
  const found = records.flatMap((record) => {
    const row = rowOf.get(record.hash.toLowerCase());
    return row ? [{ record, row }] : [];
  });
  let isChanged = false;
  for (const { record, row } of found) {
    const isMined = record.status === "confirmed" || record.status === "failed";
    if (isMined || !indexerHashes.has(row.hash)) continue;
    const { blockNumber, feeWei } = row;
    const to = row.status === "failed" ? "failed" : "confirmed";
    settle(session, record, { to, blockNumber, ...(feeWei && { feeWei }) });
    isChanged = true;
  }
  // One that was mined with the same nonce may have settled it just now.
  for (const { record, row } of found) {
    if (row.status !== "replaced" || !isOpenRecord(record)) continue;
    settle(session, record, { to: "replaced", by: "other" });
    isChanged = true;
  }
  return isChanged;
}

/** Otherwise an approval would read as a payment of nothing. */
function labelCall(
  row: EthereumHistoryRow,
  labels: Readonly<Record<string, string>>,
): EthereumHistoryRow {
  const label = Object.hasOwn(labels, row.hash) ? labels[row.hash] : undefined;
  return label === undefined ? row : { ...row, kind: "call", label };
}
