// Loads the transfers of all accounts from the wallet program.
import { createListeners } from "../../lib/listeners.js";
import { forgetListed } from "../../lib/send/send-attempts.js";
import { COINBASE_UNLOCK_BLOCKS } from "../constants.js";
import { rpc } from "../rpc.js";
import { currentSession, type MoneroTransfer, state } from "../state.js";

/** Empty lists are omitted. The pool is null while the node that would know it is away. */
type TransferLists = Partial<
  Record<MoneroTransfer["bucket"], Omit<MoneroTransfer, "bucket">[] | null>
>;

const BUCKETS = ["pending", "pool", "in", "out", "failed"] as const;
const WANTED_LISTS = { in: true, out: true, pending: true, failed: true, pool: true };
/** A long history takes a while. */
const HISTORY_TIMEOUT_MS = 30_000;

const listeners = createListeners("history");

/** Called after each answer. */
export const onHistoryChange = listeners.add;

/** In epoch milliseconds. */
let readAt = 0;

/** When the confirmations in `state.transfers` were read. */
export const getHistoryReadAt = () => readAt;

/** Returns null if the wallet doesn't list the transaction. */
export function getTxConfirmations(txId: string): number | null {
  const transfer = state.transfers.find(({ txid }) => txid === txId);
  return transfer ? (transfer.confirmations ?? 0) : null;
}

/** Throws if there is no answer; the known history then stays. */
export function loadHistory(): Promise<void> {
  return readTransfers(0);
}

/** Like `loadHistory`, but reads only recent transfers: an old wallet has thousands. */
export function updateHistory(): Promise<void> {
  const settled = state.transfers.find(
    ({ confirmations = 0 }) => confirmations >= COINBASE_UNLOCK_BLOCKS,
  );
  return readTransfers(settled?.height ?? 0);
}

/** Reads only those transfers in blocks that are above `height`; the others stay. */
async function readTransfers(height: number): Promise<void> {
  const isCurrent = currentSession();
  const { transfers: known } = state;
  const range = height > 0 && { filter_by_height: true, min_height: height };
  const { result: lists = {} } = await rpc<TransferLists>(
    "get_transfers",
    { ...WANTED_LISTS, all_accounts: true, ...range },
    HISTORY_TIMEOUT_MS,
  );
  if (!isCurrent()) return;

  const read = BUCKETS.flatMap((bucket) =>
    (lists[bucket] ?? []).map((transfer): MoneroTransfer => ({
      ...transfer,
      bucket,
      // The program counts the whole chain for a failed payment, as if the first block had it.
      ...(bucket === "failed" && { confirmations: 0 }),
    })),
  );
  const mined = new Set(read.map(({ txid }) => txid));
  const kept = known.filter((transfer) =>
    transfer.height
      ? transfer.height <= height
      : transfer.bucket === "pool" && lists.pool === null && !mined.has(transfer.txid),
  );
  const byTime = (a: MoneroTransfer, b: MoneroTransfer) => (b.timestamp ?? 0) - (a.timestamp ?? 0);
  state.transfers = [...read, ...kept].sort(byTime);
  readAt = Date.now();
  // A payment that the program has only seen in the pool lacks its recipient, so the history can't warn of it yet.
  const settled = read.filter(({ height, destinations }) => height || destinations?.length);
  forgetListed(settled.map(({ txid = "" }) => txid));
  listeners.tell();
}
