// Finds out what became of a transaction, and settles its record once that is certain enough to tell the user. If the
// network has dropped it, it is sent again, since everything with a later nonce waits for it.
import { shortLine } from "../../node-refusals.js";
import { withTimeLimit } from "../../time-limit.js";
import type { PendingTx } from "../model.js";
import { isSameHex } from "../same-hex.js";
import { type EthereumSession, getEthereumState, isOpen } from "../session.js";
import { broadcastToAll, type Submission } from "./broadcast.js";
import { hasTransaction, isIncluded, isMissing, readReports } from "./endpoint-reports.js";
import { judgeBlocks, judgeLoss } from "./judge-reports.js";
import { isFinal, isMined, isPending, isWrittenOff, restoreUntil } from "./record.js";
import { followSuccessor, mayBeRepeated, readBlockOfNonce } from "./repeated-payment.js";
import { endSearch, type InBlock, settle } from "./settle.js";

/** The history and the next payment wait for the search, which takes up to 30 requests. */
const SEARCH_LIMIT_MS = 6_000;

interface News {
  /** How the endpoints have just received the signed bytes. */
  sent?: Submission;
  /** What the history's indexer says, which counts like one more host. */
  indexed?: InBlock;
}

/** Changes records only in memory; the caller saves them. */
export async function checkStatus(
  session: EthereumSession,
  record: PendingTx,
  { sent, indexed }: News = {},
): Promise<void> {
  session.checkedAt.set(record.hash, session.now());
  if (sent?.refusal && record.broadcastUnconfirmed) record.refusal = shortLine(sent.refusal.said);
  const isHeld = () => isOpen(session) && session.payload.pendingTxs.includes(record);
  const reports = await readReports(session, record);
  // It may have been settled or replaced meanwhile.
  if (!isHeld() || isFinal(record)) return;
  if (indexed) reports.push({ host: "indexer", status: indexed.to, inBlock: indexed });

  const { nonceUsedSeenAt } = record;
  const isFound = reports.some(hasTransaction);
  if (isFound) {
    endSearch(session, record);
    session.shownAt.set(record.hash, getEthereumState().blockNumber ?? Infinity);
  }
  // Claims are timed, so all must be judged every time.
  const loss = judgeLoss(session, record, isFound ? [] : reports, sent);
  // Where one endpoint only shows that a block holds it, others may still have the receipt.
  const isInBlock = reports.some(isIncluded);
  const telling = isInBlock ? reports.filter(({ inBlock }) => inBlock) : reports;
  const block = judgeBlocks(session, record, telling);
  // The block that held it may have been replaced by one without it.
  const isUndone =
    isMined(record) && telling.some(({ status }) => status && status !== record.status);
  const isBack = isUndone || (isFound && isWrittenOff(record));
  const settlement = block ?? (isBack ? ({ to: "pending" } as const) : loss);
  // A repeated payment is looked for at once, since the history would show it beside the one that it replaced.
  const isNonceNews = nonceUsedSeenAt === undefined && !settlement;
  if ((isNonceNews || settlement?.to === "replaced") && mayBeRepeated(session, record)) {
    const { hash, status } = record;
    const search = readBlockOfNonce(session, record);
    const transactions = await withTimeLimit(search, SEARCH_LIMIT_MS).catch(() => []);
    if (await followSuccessor(session, record, transactions)) {
      return isWrittenOff(record) ? undefined : checkStatus(session, record);
    }
    // Another check may have settled it meanwhile.
    if (!isHeld() || record.status !== status || record.hash !== hash) return;
    // It was this one itself that used the nonce. Some endpoints find only newer transactions by their hash.
    if (transactions.some((each) => isSameHex(hash, (Object(each) as PendingTx).hash))) return;
  }
  if (settlement) settle(session, record, settlement);
  // Whether it succeeded isn't certain yet, but it no longer waits, and the balance is already without it.
  const isMinedSomewhere = reports.some((report) => report.inBlock ?? isIncluded(report));
  const isNonceFree = reports.some(({ count = Infinity }) => count <= record.nonce);
  if (isMinedSomewhere && !isNonceFree && isPending(record)) {
    record.nonceUsedSeenAt = nonceUsedSeenAt ?? session.now();
  }

  if (!sent && isPending(record) && reports.some(isMissing)) await restore(session, record);
}

async function restore(session: EthereumSession, record: PendingTx): Promise<void> {
  const { hash, rawTransaction, broadcastUnconfirmed } = record;
  if (!rawTransaction || broadcastUnconfirmed) return;
  if (session.now() > restoreUntil(record)) return;
  await broadcastToAll(session, { hash, rawTransaction });
}
