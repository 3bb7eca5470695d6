// Settles pending transactions, with every refresh and before every new transaction.
import type { PendingTx } from "../model.js";
import { handedKeys, lookUp, noteHanded, submitToAll } from "./broadcast.js";
import { isLookDue, lookFor } from "./look.js";
import { publishPending } from "./notices.js";
import { endpointKey, isOpen as isOpenRecord, refusalText, resendUntil } from "./pending-record.js";
import { type EthereumSession, isOpen, POLL_INTERVAL_MS } from "./session.js";
import { clearUnconfirmed, markAccepted, settle } from "./settle.js";
import { isCertain, voiceOf } from "./voices.js";

/** How long the endpoints must keep refusing. A node that is some blocks behind has caught up by then. */
const GIVE_UP_AFTER_MS = 120_000;
/** The same if an endpoint got the bytes and never said what it did with them. */
const GIVE_UP_UNCLEAR_AFTER_MS = 600_000;
/** After a longer gap, as when the machine slept or its clock was set, the time starts over. */
const PASS_GAP_MS = 3 * POLL_INTERVAL_MS;

/**
 * Runs one pass at a time, which all callers share. Two would judge a transaction by different answers,
 * and one might give it up while the other gets it through.
 */
export function settleUnconfirmed(session: EthereumSession): Promise<void> {
  session.settling ??= settleOnce(session).finally(() => {
    session.settling = null;
  });
  return session.settling;
}

async function settleOnce(session: EthereumSession): Promise<void> {
  const records = [...session.payload.pendingTxs];
  let isChanged = false;
  for (const record of records) {
    if (!record.broadcastUnconfirmed || session.broadcasting.has(record.hash)) continue;
    if (await followUp(session, record)) isChanged = true;
    if (!isOpen(session)) return;
  }
  const due = records.filter((record) => isLookDue(session, record));
  const looks = await Promise.all(due.map((record) => lookFor(session, record)));
  if (!isOpen(session)) return;
  if (isChanged || looks.includes(true)) publishPending(session);
}

/** Resends a transaction that no endpoint has shown yet. Returns whether its record changed. */
async function followUp(session: EthereumSession, record: PendingTx): Promise<boolean> {
  const { hash, rawTransaction } = record;
  if (!isOpenRecord(record) || !rawTransaction) {
    clearUnconfirmed(session, record);
    return true;
  }

  // The clock was set back. Otherwise the account would be blocked until that time came again.
  if (record.createdAt > session.now()) record.createdAt = session.now();
  const isResent = session.now() <= resendUntil(record);
  const sent = isResent ? await submitToAll(session, rawTransaction) : null;
  if (!isOpen(session)) return false;
  if (!record.broadcastUnconfirmed) return true;
  let isChanged = sent !== null && noteHanded(record, sent.handed);

  const { has, denying } = await lookUp(session, hash);
  if (!isOpen(session)) return false;
  if (!record.broadcastUnconfirmed) return true;
  if (has) {
    markAccepted(session, record);
    return true;
  }

  const by = denyingVoices(session, denying);
  const isMissing = isCertain(session, { hash, claim: "missing", by });
  // The lookup came after the bytes went out, so it covers this attempt, too.
  const isDenied = handedKeys(session, record).every((key) => denying.has(key));
  if (!sent) {
    if (!isMissing) return isChanged;
    settle(session, record, { to: isDenied ? "unsent" : "stopped", ...reasonOf(record) });
    return true;
  }

  const refusal = sent.refusal && refusalText(sent.refusal);
  if (refusal && refusal !== record.refusal) {
    record.refusal = refusal;
    isChanged = true;
  }
  // Silence alone isn't a refusal.
  const isRefused = isDenied && (refusal !== undefined || sent.isUnclear || sent.isClaimed);
  if (!isRefused) {
    session.refusalRuns.delete(hash);
    return isChanged;
  }
  if (!isRefusedForLong(session, hash, sent.handed.length > 0) || !isMissing) return isChanged;
  // A node that claims to have it may still pass it on.
  settle(session, record, { to: sent.isClaimed ? "stopped" : "unsent", ...reasonOf(record) });
  return true;
}

function denyingVoices(
  { manager }: EthereumSession,
  denying: ReadonlySet<string>,
): ReadonlySet<string> {
  const urls = manager.endpoints.filter((url) => denying.has(endpointKey(url)));
  return new Set(urls.flatMap((url) => voiceOf(manager, url) ?? []));
}

function isRefusedForLong(
  { refusalRuns, now }: EthereumSession,
  hash: string,
  isHanded: boolean,
): boolean {
  const seenAt = now();
  const run = refusalRuns.get(hash);
  const goesOn = run !== undefined && Math.abs(seenAt - run.seenAt) <= PASS_GAP_MS;
  const since = goesOn ? run.since : seenAt;
  const long = isHanded || (goesOn && run.long);
  refusalRuns.set(hash, { since, seenAt, long });
  return seenAt - since >= (long ? GIVE_UP_UNCLEAR_AFTER_MS : GIVE_UP_AFTER_MS);
}

function reasonOf({ refusal }: PendingTx): { reason?: string } {
  return refusal ? { reason: refusal } : {};
}
