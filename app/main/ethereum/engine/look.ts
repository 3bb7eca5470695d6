// Finds out what became of a transaction that is on its way or was written off. What the network has dropped
// is handed to it once more, since everything with a later nonce waits for it.
import { hexToBigInt } from "../amounts.js";
import type { PendingTx } from "../model.js";
import { ASK_TIMEOUT_MS, isTransaction, mayRestore, submitToAll } from "./broadcast.js";
import { gatherUntil } from "./gather-until.js";
import { sameNonce } from "./nonces.js";
import { isLookedFor, isOpen as isOpenRecord, isWrittenOff } from "./pending-record.js";
import { readReceipt } from "./read-receipt.js";
import { type EthereumSession, isOpen } from "./session.js";
import { settle } from "./settle.js";

const LOOK_EVERY_MS = 60_000;
/** What was replaced can never be mined, but all endpoints may have been wrong about it. */
const REPLACED_LOOK_EVERY_MS = 300_000;
/** For how long a used nonce, or a transaction that nobody has, must stay so. */
const GIVE_UP_AFTER_MS = 120_000;
/** The same where the bytes are there to be sent again with every look. */
const DROPPED_GIVE_UP_AFTER_MS = 300_000;
/** After a longer gap, as when the machine slept, a transaction counts as missing from now on. */
const LOOK_GAP_MS = 3 * LOOK_EVERY_MS;

export function isLookDue(session: EthereumSession, record: PendingTx): boolean {
  if (!isLookedFor(record)) return false;
  const everyMs = record.status === "replaced" ? REPLACED_LOOK_EVERY_MS : LOOK_EVERY_MS;
  return sinceLook(session, record) >= everyMs;
}

/** Also where the clock was set back: looks would stop until that time has come again. */
function sinceLook({ now, givenUpLookedAt }: EthereumSession, { hash }: PendingTx): number {
  return Math.abs(now() - (givenUpLookedAt.get(hash) ?? 0));
}

/** Answers whether the record changed. */
export async function lookFor(session: EthereumSession, record: PendingTx): Promise<boolean> {
  const { hash } = record;
  if (sinceLook(session, record) > LOOK_GAP_MS) session.missingSince.delete(hash);
  session.givenUpLookedAt.set(hash, session.now());
  const findings = await askAbout(session, record);
  if (!isJudged(session, record)) return false;

  if (findings.isHeld) {
    if (findings.receipt) settle(session, record, readReceipt(findings.receipt, record));
    else if (isWrittenOff(record)) settle(session, record, { to: "pending" });
    else return clearDoubts(session, record);
    return true;
  }
  if (record.status === "replaced") return false;
  return findings.isNonceUsed
    ? judgeUsedNonce(session, record, findings)
    : judgeMissing(session, record, findings);
}

/** Something else may have settled it meanwhile, or taken its place in the list. */
function isJudged(session: EthereumSession, record: PendingTx): boolean {
  return isOpen(session) && isLookedFor(record) && session.payload.pendingTxs.includes(record);
}

/** It lies in a pool, as it should. */
function clearDoubts(session: EthereumSession, record: PendingTx): boolean {
  session.missingSince.delete(record.hash);
  return forgetUsedNonce(record);
}

function forgetUsedNonce(record: PendingTx): boolean {
  if (record.nonceUsedSeenAt === undefined) return false;
  delete record.nonceUsedSeenAt;
  return true;
}

/** By another transaction, or by this one a moment ago. */
async function judgeUsedNonce(
  session: EthereumSession,
  record: PendingTx,
  { isPassedOver }: Findings,
): Promise<boolean> {
  if (await ownTransactionHasItsNonce(session, record)) return true;
  if (!isJudged(session, record) || record.status === "replaced") return false;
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
  { isDenied, isCounted }: Findings,
): Promise<boolean> {
  const { hash, rawTransaction } = record;
  const isChanged = isCounted && forgetUsedNonce(record);
  // Without an address, as in old files, no nonce can be counted.
  if (!isOpenRecord(record) || !isDenied || (record.from && !isCounted)) return isChanged;

  const now = session.now();
  const since = session.missingSince.get(hash) ?? now;
  session.missingSince.set(hash, since);
  if (now - since >= (rawTransaction ? DROPPED_GIVE_UP_AFTER_MS : GIVE_UP_AFTER_MS)) {
    settle(session, record, { to: "stopped" });
    return true;
  }
  if (rawTransaction && mayRestore(record, now)) await submitToAll(session, rawTransaction);
  return isChanged;
}

async function ownTransactionHasItsNonce(
  session: EthereumSession,
  record: PendingTx,
): Promise<boolean> {
  for (const rival of sameNonce(session, record)) {
    if (rival.status === "confirmed" || rival.status === "failed") {
      settle(session, record, { to: "replaced", by: "other" });
      return true;
    }
    if (isWrittenOff(rival)) continue;
    const receipt = await session.manager
      .request("eth_getTransactionReceipt", [rival.hash])
      .catch(() => null);
    if (!isJudged(session, record)) return false;
    if (!isMined(receipt) || !isOpenRecord(rival)) continue;
    // Which settles this one as replaced.
    settle(session, rival, readReceipt(receipt, rival));
    return true;
  }
  return false;
}

interface Findings {
  /** An endpoint has it, in its pool or in a block. */
  isHeld: boolean;
  receipt?: object;
  /** An endpoint has no such transaction. */
  isDenied: boolean;
  /** An endpoint has counted the account's mined transactions. */
  isCounted: boolean;
  /** One of them has this nonce. */
  isNonceUsed: boolean;
  /** The same endpoint counts the nonce as used and has no such transaction. */
  isPassedOver: boolean;
}

/** Asks every endpoint for itself. A request that fails is no answer. */
async function askAbout(session: EthereumSession, record: PendingTx): Promise<Findings> {
  const answers = await gatherUntil(
    session.manager.endpoints.map((url) => askEndpoint(session, record, url)),
    // What was written off may lie in one pool while another endpoint has it in a block.
    ({ isHeld, receipt }) => receipt !== undefined || (isHeld && !isWrittenOff(record)),
  );
  const some = (finding: keyof Findings) => answers.some((answer) => answer[finding]);
  const receipt = answers.find((answer) => answer.receipt)?.receipt;
  return {
    isHeld: some("isHeld"),
    ...(receipt && { receipt }),
    isDenied: some("isDenied"),
    isCounted: some("isCounted"),
    isNonceUsed: some("isNonceUsed"),
    isPassedOver: some("isPassedOver"),
  };
}

async function askEndpoint(
  { manager }: EthereumSession,
  { hash, from, nonce }: PendingTx,
  url: string,
): Promise<Findings> {
  const ask = (method: string, params: readonly unknown[]) =>
    manager.requestTo(url, method, params, { timeoutMs: ASK_TIMEOUT_MS }).catch(() => undefined);
  const isCountable = from && Number.isInteger(nonce);
  const [transaction, count] = await Promise.all([
    ask("eth_getTransactionByHash", [hash]),
    isCountable ? ask("eth_getTransactionCount", [from, "latest"]) : undefined,
  ]);
  const isHeld = isTransaction(transaction, hash);
  // Some nodes show a mined transaction without its block, so the receipt is asked for in any case.
  const receipt = isHeld ? await ask("eth_getTransactionReceipt", [hash]) : undefined;

  const mined = readQuantity(count);
  const isDenied = transaction === null;
  const isNonceUsed = mined !== null && mined > nonce;
  return {
    isHeld,
    ...(isMined(receipt) && { receipt }),
    isDenied,
    isCounted: mined !== null,
    isNonceUsed,
    isPassedOver: isNonceUsed && isDenied,
  };
}

function isMined(receipt: unknown): receipt is object {
  const { blockNumber } = (receipt ?? {}) as { blockNumber?: unknown };
  return blockNumber !== undefined && blockNumber !== null;
}

function readQuantity(value: unknown): number | null {
  try {
    return Number(hexToBigInt(value));
  } catch {
    return null;
  }
}
