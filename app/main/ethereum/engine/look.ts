// Finds out what became of a transaction that is pending or was written off. If the network has dropped it, it
// is sent again, since everything with a later nonce waits for it.
import type { PendingTx } from "../model.js";
import { askAbout, type Finding, hasAnswered, hasUsed, isNonceUsed, voices } from "./ask-about.js";
import { mayRestore, submitToAll } from "./broadcast.js";
import { sameNonce } from "./nonces.js";
import {
  isGivenUp,
  isLookedFor,
  isMined,
  isOpen as isOpenRecord,
  isWrittenOff,
} from "./pending-record.js";
import { type EthereumSession, isOpen } from "./session.js";
import { type InBlock, noteBlock, settle } from "./settle.js";
import { isCertain } from "./voices.js";

const LOOK_EVERY_MS = 60_000;
/** A replaced transaction can never be mined, but all endpoints may have been wrong about it. */
const REPLACED_LOOK_EVERY_MS = 300_000;
/** How long a nonce must stay used, or a transaction missing everywhere, before it is given up. */
const GIVE_UP_AFTER_MS = 120_000;
/** The same if the bytes are still there and are sent again with every look. */
const DROPPED_GIVE_UP_AFTER_MS = 300_000;
/** After a longer gap, as when the machine slept, a transaction counts as missing only from now on. */
const LOOK_GAP_MS = 3 * LOOK_EVERY_MS;

export function isLookDue(session: EthereumSession, record: PendingTx): boolean {
  if (!isLookedFor(record)) return false;
  const everyMs = record.status === "replaced" ? REPLACED_LOOK_EVERY_MS : LOOK_EVERY_MS;
  return sinceLook(session, record) >= everyMs;
}

/** The difference is absolute, or looks would stop after the clock was set back until that time came again. */
function sinceLook({ now, givenUpLookedAt }: EthereumSession, { hash }: PendingTx): number {
  return Math.abs(now() - (givenUpLookedAt.get(hash) ?? 0));
}

/**
 * Returns whether the record changed. `indexed` is what the history's indexer says about the transaction, which
 * counts as one more voice.
 */
export async function lookFor(
  session: EthereumSession,
  record: PendingTx,
  indexed?: InBlock,
): Promise<boolean> {
  const { hash } = record;
  if (sinceLook(session, record) > LOOK_GAP_MS) session.missingSince.delete(hash);
  session.givenUpLookedAt.set(hash, session.now());
  const findings = await askAbout(session, record);
  if (!isJudged(session, record)) return false;
  if (indexed) findings.push({ voice: "indexer", isHeld: true, isDenied: false, inBlock: indexed });

  const block = judgeBlocks(session, record, findings);
  if (block && block.to !== record.status) {
    settle(session, record, block);
    return true;
  }
  if (block) return noteBlock(record, block);
  if (isMined(record)) return judgeBlockless(session, record, findings);
  // An endpoint that is behind may keep it in its pool forever.
  if (voices(findings, ({ isHeld }) => isHeld).size > 0) {
    if (isWrittenOff(record)) {
      settle(session, record, { to: "pending" });
      return true;
    }
    // Some endpoints have dropped it, or it never reached them.
    if (findings.some(({ isDenied }) => isDenied)) await sendAgain(session, record);
    return clearDoubts(session, record);
  }
  if (record.status === "replaced") return false;
  return isNonceUsed(findings, record)
    ? judgeUsedNonce(session, record, findings)
    : judgeMissing(session, record, findings);
}

/** Whether the record still needs a verdict. It may have been settled or replaced meanwhile. */
function isJudged(session: EthereumSession, record: PendingTx): boolean {
  return isOpen(session) && isLookedFor(record) && session.payload.pendingTxs.includes(record);
}

/** What became of it in a block, once that is certain enough to tell the user. */
function judgeBlocks(
  session: EthereumSession,
  record: PendingTx,
  findings: readonly Finding[],
): (InBlock & { isCertain: boolean }) | null {
  const answered = voices(findings, hasAnswered);
  const holding = voices(findings, (finding) => finding.isHeld && hasAnswered(finding));
  for (const to of ["failed", "confirmed"] as const) {
    const by = voices(findings, ({ inBlock }) => inBlock?.to === to);
    const isAgreed = isCertain(session, { hash: record.hash, claim: to, by, answered });
    // A reported success never makes the user pay again, so one voice is enough. One without the transaction
    // may be late.
    const isUndisputed = by.size === 1 && holding.size === 1 && answered.size <= 2;
    const isHarmless = to === "confirmed" && isUndisputed && !hasRivals(session, record);
    const block = findings.find(({ inBlock }) => inBlock?.to === to)?.inBlock;
    if (block && (isAgreed || isHarmless)) return { ...block, isCertain: isAgreed };
  }
  return null;
}

/** Whether other transactions with its nonce would count as not made once this one is in a block. */
function hasRivals(session: EthereumSession, record: PendingTx): boolean {
  return sameNonce(session, record).some((rival) => isOpenRecord(rival) || isGivenUp(rival));
}

/** The block that held it may have been replaced by one without it. */
async function judgeBlockless(
  session: EthereumSession,
  record: PendingTx,
  findings: readonly Finding[],
): Promise<boolean> {
  const isContradicted = findings.some(
    (finding) =>
      finding.voice !== null && hasAnswered(finding) && finding.inBlock?.to !== record.status,
  );
  if (!isContradicted) return false;
  settle(session, record, { to: "pending" });
  await sendAgain(session, record);
  return true;
}

/** The transaction is in a pool, as it should be. */
function clearDoubts(session: EthereumSession, record: PendingTx): boolean {
  session.missingSince.delete(record.hash);
  return forgetUsedNonce(record);
}

function forgetUsedNonce(record: PendingTx): boolean {
  if (record.nonceUsedSeenAt === undefined) return false;
  delete record.nonceUsedSeenAt;
  return true;
}

/** Finds out whether another transaction used the nonce, or this one did a moment ago. */
async function judgeUsedNonce(
  session: EthereumSession,
  record: PendingTx,
  findings: readonly Finding[],
): Promise<boolean> {
  if (await ownTransactionHasItsNonce(session, record)) return true;
  if (!isJudged(session, record) || record.status === "replaced") return false;
  // The same endpoint counts the nonce as used and doesn't know the transaction.
  const by = voices(findings, (finding) => finding.isDenied && hasUsed(finding, record));
  const isPassedOver = isCertain(session, { hash: record.hash, claim: "replaced", by });
  const now = session.now();
  if (record.nonceUsedSeenAt === undefined || record.nonceUsedSeenAt > now) {
    record.nonceUsedSeenAt = now;
    return true;
  }
  if (!isPassedOver || now - record.nonceUsedSeenAt < GIVE_UP_AFTER_MS) return false;
  settle(session, record, { to: "replaced", by: "other" });
  return true;
}

async function judgeMissing(
  session: EthereumSession,
  record: PendingTx,
  findings: readonly Finding[],
): Promise<boolean> {
  const { hash, rawTransaction } = record;
  const isCounted = findings.some(({ count }) => count !== undefined);
  const isChanged = isCounted && forgetUsedNonce(record);
  const by = voices(findings, ({ isDenied }) => isDenied);
  // Records in old files can lack the address, and then there is no count to check the nonce with.
  if (!isOpenRecord(record) || by.size === 0 || (record.from && !isCounted)) return isChanged;

  const isMissing = isCertain(session, { hash, claim: "missing", by });
  const now = session.now();
  const since = session.missingSince.get(hash) ?? now;
  session.missingSince.set(hash, since);
  const limitMs = rawTransaction ? DROPPED_GIVE_UP_AFTER_MS : GIVE_UP_AFTER_MS;
  if (isMissing && now - since >= limitMs) {
    settle(session, record, { to: "stopped" });
    return true;
  }
  await sendAgain(session, record);
  return isChanged;
}

async function sendAgain(session: EthereumSession, record: PendingTx): Promise<void> {
  const { rawTransaction } = record;
  if (rawTransaction && mayRestore(record, session.now())) {
    await submitToAll(session, rawTransaction);
  }
}

async function ownTransactionHasItsNonce(
  session: EthereumSession,
  record: PendingTx,
): Promise<boolean> {
  for (const rival of sameNonce(session, record)) {
    if (isMined(rival)) {
      settle(session, record, { to: "replaced", by: "other" });
      return true;
    }
    if (isWrittenOff(rival)) continue;
    const findings = await askAbout(session, rival);
    if (!isJudged(session, record)) return false;
    const verdict = isOpenRecord(rival) && judgeBlocks(session, rival, findings);
    if (!verdict) continue;
    // This also settles the current record as replaced.
    settle(session, rival, verdict);
    return true;
  }
  return false;
}
