// Judges what the endpoints report about a transaction: whether a block holds it, or the network has lost it.
import type { PendingTx } from "../model.js";
import { type EthereumSession, getEthereumState } from "../session.js";
import type { Submission } from "./broadcast.js";
import { hostsThat, isMissing, type Report } from "./endpoint-reports.js";
import { isCertain } from "./is-certain.js";
import { isMined, isPending, resendUntil, restoreUntil, rivalsOf } from "./record.js";
import type { Settlement } from "./settle.js";

/** How long a transaction must be missing, or its nonce used, before it is given up. */
const GIVE_UP_AFTER_MS = 120_000;
/** The same for one that was in a pool and is sent again with every check. */
const DROPPED_GIVE_UP_AFTER_MS = 300_000;
/** About as long, by a clock that nobody can set. */
const DROPPED_GIVE_UP_AFTER_BLOCKS = 25;
/** The same while an endpoint may have the bytes without showing them. */
const UNCLEAR_GIVE_UP_AFTER_MS = 600_000;
/** How late one of the nodes behind an endpoint can be. */
const NODES_APART_MS = 5_000;

/** Returns the block that holds the transaction, once that is certain enough to tell the user. */
export function judgeBlocks(
  session: EthereumSession,
  record: PendingTx,
  reports: readonly Report[],
): Settlement | undefined {
  const answered = hostsThat(reports, ({ status }) => status !== undefined);
  for (const to of ["failed", "confirmed"] as const) {
    const saySo = ({ status }: Report) => status === to;
    const by = hostsThat(reports, saySo);
    const isAgreed = isCertain(session, { record, claim: to, by, answered });
    // A reported success never makes the user pay again, so one host is enough if no other contradicts it. With rivals
    // it isn't, since they would count as not made.
    const isHarmless =
      to === "confirmed" &&
      by.size === 1 &&
      answered.size === 1 &&
      rivalsOf(session, record).length === 0;
    const block = reports.find(saySo)?.inBlock;
    if (block && (isAgreed || isHarmless)) return { ...block, isCertain: isAgreed };
  }
  return undefined;
}

/**
 * Returns why the transaction won't go through, once that is certain enough. `reports` must be empty if any host has
 * it, and `sent` says how the endpoints have just received the signed bytes.
 */
export function judgeLoss(
  session: EthereumSession,
  record: PendingTx,
  reports: readonly Report[],
  sent?: Submission,
): Settlement | undefined {
  const isReplaced = judgeNonce(session, record, reports, sent);
  const loss = judgeMissing(session, record, reports, sent);
  if (isMined(record) || record.status === "replaced") return undefined;
  if (isReplaced) return { to: "replaced", by: "other" };
  return isPending(record) && record.nonceUsedSeenAt === undefined ? loss : undefined;
}

/** Whether another transaction has its nonce. Marks the record for as long as it could also be this one. */
function judgeNonce(
  session: EthereumSession,
  record: PendingTx,
  reports: readonly Report[],
  sent: Submission | undefined,
): boolean {
  const hasUsed = ({ count }: Report) => count !== undefined && count > record.nonce;
  const counting = hostsThat(reports, ({ count }) => count !== undefined);
  const using = hostsThat(reports, hasUsed);
  const isUsed = using.size > 1 || (using.size === 1 && counting.size === 1);
  if (isUsed) record.nonceUsedSeenAt ??= session.now();
  else if (counting.size > 0) delete record.nonceUsedSeenAt;
  // If a new payment has just been refused as well, there is no doubt.
  const isRefused = record.broadcastUnconfirmed && sent?.refusal !== undefined;
  return isCertain(session, {
    record,
    claim: "replaced",
    by: hostsThat(isUsed ? reports : [], (report) => isMissing(report) && hasUsed(report)),
    forMs: isRefused ? NODES_APART_MS : GIVE_UP_AFTER_MS,
    isOneEnough: isRefused,
  });
}

function judgeMissing(
  session: EthereumSession,
  record: PendingTx,
  reports: readonly Report[],
  sent: Submission | undefined,
): Settlement | undefined {
  const { hash, rawTransaction, broadcastUnconfirmed } = record;
  const mayHaveIt = [...(session.handed.get(hash) ?? session.manager.endpoints)];
  const isDenied = mayHaveIt.every((url) =>
    reports.some((report) => report.url === url && isMissing(report)),
  );
  const isOver = isSendingOver(session, record);
  let forMs = isDenied && sent?.handed.length === 0 ? GIVE_UP_AFTER_MS : UNCLEAR_GIVE_UP_AFTER_MS;
  if (!broadcastUnconfirmed) forMs = rawTransaction ? DROPPED_GIVE_UP_AFTER_MS : GIVE_UP_AFTER_MS;
  if (isOver) forMs = 0;
  const by = hostsThat(reports, isMissing);
  const isLost = isCertain(session, { record, claim: "missing", by, forMs });
  if (isLost && broadcastUnconfirmed && isDenied && !sent?.isClaimed) return { to: "unsent" };
  // The next payment would wait in vain for one that nobody sends any more. It gets the same nonce, so only one of the
  // two can go through, even if a lone host is wrong.
  return isLost || (isOver && by.size > 0) ? { to: "stopped" } : undefined;
}

/**
 * Whether the wallet has stopped sending it for good. A clock that was set forward says so, too, and any endpoint can
 * miss a transaction once, so this never applies to one that was shown lately.
 */
function isSendingOver({ now, shownAt }: EthereumSession, record: PendingTx): boolean {
  const until = record.broadcastUnconfirmed ? resendUntil(record) : restoreUntil(record);
  const height = getEthereumState().blockNumber ?? 0;
  const blocksSince = height - (shownAt.get(record.hash) ?? -Infinity);
  return now() > until && blocksSince >= DROPPED_GIVE_UP_AFTER_BLOCKS;
}
