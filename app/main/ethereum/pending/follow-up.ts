// Follows transactions up until their outcome is final.
import type { PendingTx } from "../model.js";
import { type EthereumSession, isOpen } from "../session.js";
import { broadcastToAll, type Submission } from "./broadcast.js";
import { checkStatus } from "./check-status.js";
import { publishPending } from "./notices.js";
import { isFinal, isPending, resendUntil } from "./record.js";
import type { InBlock } from "./settle.js";

const CHECK_EVERY_MS = 60_000;
/** A replaced transaction can never be mined, but all endpoints may have been wrong about it. */
const CHECK_REPLACED_EVERY_MS = 300_000;

/**
 * Follows up all transactions that are due. Runs one pass at a time, which all callers share. Two would judge a
 * transaction by different answers, and one might give it up while the other gets it through.
 */
export function followUpAll(session: EthereumSession): Promise<void> {
  const due = () => session.payload.pendingTxs.filter((record) => isDue(session, record));
  session.settling ??= followUpEach(session, due()).finally(() => {
    session.settling = null;
  });
  return session.settling;
}

/** Saves and shows what has changed. `indexed` is what the history's indexer says about each. */
export async function followUpEach(
  session: EthereumSession,
  records: readonly PendingTx[],
  indexed: ReadonlyMap<PendingTx, InBlock> = new Map(),
): Promise<void> {
  const read = () => JSON.stringify(session.payload.pendingTxs);
  const before = read();
  await Promise.all(records.map((record) => followUp(session, record, indexed.get(record))));
  if (isOpen(session) && read() !== before) publishPending(session);
}

/** Sends the transaction again while no endpoint has shown it, and checks what became of it. */
export async function followUp(
  session: EthereumSession,
  record: PendingTx,
  indexed?: InBlock,
): Promise<void> {
  const { hash, rawTransaction, broadcastUnconfirmed } = record;
  const now = session.now();
  let sent: Submission | undefined;
  if (broadcastUnconfirmed && rawTransaction) {
    // The clock was set back. Otherwise the account would be blocked until that time came again.
    if (record.createdAt > now) record.createdAt = now;
    if (now <= resendUntil(record)) sent = await broadcastToAll(session, { hash, rawTransaction });
    for (const url of sent?.handed ?? []) session.handed.get(hash)?.add(url);
  }
  await checkStatus(session, record, { sent, indexed });
}

/** The difference is absolute: otherwise a clock that was set back would stop the checks until it has caught up. */
function isDue({ now, checkedAt, broadcasting }: EthereumSession, record: PendingTx): boolean {
  const { hash, status } = record;
  if (isFinal(record) || broadcasting.has(hash)) return false;
  const everyMs = status === "replaced" ? CHECK_REPLACED_EVERY_MS : CHECK_EVERY_MS;
  return isPending(record) || Math.abs(now() - (checkedAt.get(hash) ?? 0)) >= everyMs;
}
