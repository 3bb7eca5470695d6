// Decides whether the account's earlier transactions allow another one.
import { formatUnits } from "../amounts.js";
import type { PendingTx } from "../model.js";
import { explainRefusal } from "../pending/broadcast-verdict.js";
import { followUpAll, followUpEach } from "../pending/follow-up.js";
import {
  isGivenUp,
  isWaiting,
  isWrittenOff,
  nameOf,
  ownRecords,
  resendUntil,
} from "../pending/record.js";
import { TxPlanError } from "../plan/error.js";
import { readMaxFeePerGas } from "../plan/sign.js";
import { isSameHex } from "../same-hex.js";
import { assertOpen, type EthereumSession } from "../session.js";
import { heldNonces } from "./choose-nonce.js";

const MINUTE_MS = 60_000;

/**
 * Called before a transaction is planned. Throws while another one of the account is unconfirmed. Also throws if one to
 * the same payee was reported as not made and has gone through after all, since the user may be about to repeat it.
 */
export async function settleBeforeSigning(session: EthereumSession, payee: string): Promise<void> {
  const toldBefore = writtenOff(session);
  await followUpAll(session);
  assertOpen(session);
  assertNoneUnconfirmed(session);

  const told = new Map([...writtenOff(session), ...toldBefore]);
  const doubtful = [...told.keys()].filter(
    (record) => isGivenUp(record) || (record.status === "replaced" && isSameHex(payee, record.to)),
  );
  await followUpEach(session, doubtful);
  assertOpen(session);

  const found = [...told.keys()].find(
    (record) => !isWrittenOff(record) && isSameHex(payee, record.to),
  );
  if (!found) return;
  const reported = told.get(found) === "replaced" ? "reported as replaced" : "stopped sending";
  throw new TxPlanError(
    "earlier-transaction-found",
    `An earlier ${nameOf(found)} to this address, which the wallet had ${reported}, ${becameOf(found)}. Check your history before you send another.`,
    { hash: found.hash },
  );
}

/**
 * Returns what the user calls the earlier transaction that keeps this nonce waiting, perhaps for hours, because it offers
 * less than the base fee. Null if there is none.
 */
export function findStuck(
  session: EthereumSession,
  nonce: number,
  baseFeeWei: bigint | null,
): string | null {
  if (baseFeeWei === null) return null;
  try {
    const stuck = ownRecords(session).find(
      (record) =>
        isWaiting(record) &&
        record.nonce < nonce &&
        record.rawTransaction &&
        readMaxFeePerGas(record.rawTransaction) < baseFeeWei,
    );
    if (!stuck) return null;
    const { kind, amountAtomic, decimals, symbol } = stuck;
    if (kind === "call") return nameOf(stuck);
    return `${nameOf(stuck)} of ${formatUnits(BigInt(amountAtomic), decimals)} ${symbol}`;
  } catch {
    // A damaged record must not stop the user from paying.
    return null;
  }
}

/** Called when signing, since another transaction may have been signed after this one was planned. */
export function assertNonceFree(
  session: EthereumSession,
  nonce: number,
  takenMessage: string,
): void {
  assertNoneUnconfirmed(session);
  if (heldNonces(session).includes(nonce)) throw new TxPlanError("nonce-taken", takenMessage);
}

/**
 * Another transaction would wait behind one that may never be mined, and a user who repeats a payment
 * because the first one seems to have failed would pay twice. Once its nonce is used, nothing waits for it any more,
 * and `nonceForNext` refuses such a repeat.
 */
function assertNoneUnconfirmed(session: EthereumSession): void {
  const waiting = ownRecords(session).find(
    (record) => record.broadcastUnconfirmed && isWaiting(record),
  );
  if (!waiting) return;
  throw new TxPlanError("broadcast-unconfirmed", heldSentence(waiting, session.now()), {
    hash: waiting.hash,
    resendUntil: resendUntil(waiting),
  });
}

export function heldSentence(record: PendingTx, now: number): string {
  const untilThen = "Until that is settled, nothing else can be sent from this account.";
  const leftMs = resendUntil(record) - now;
  if (leftMs <= 0) {
    return `An earlier transaction from this account was never confirmed by the network. The wallet has stopped sending it and is waiting for an Ethereum endpoint to say whether the network has it. ${untilThen}`;
  }
  const minutes = Math.ceil(leftMs / MINUTE_MS);
  const span = minutes === 1 ? "1 more minute" : `${minutes} more minutes`;
  return record.refusal
    ? `A node refused an earlier transaction from this account (${explainRefusal(record.refusal).reason}), and no endpoint has confirmed receiving it. The wallet is still checking, for up to ${span}. ${untilThen}`
    : `An earlier transaction from this account has not been confirmed by the network yet. The wallet keeps sending it for up to ${span}. ${untilThen}`;
}

function writtenOff(session: EthereumSession): Map<PendingTx, PendingTx["status"]> {
  const records = ownRecords(session).filter(isWrittenOff);
  return new Map(records.map((record) => [record, record.status]));
}

function becameOf({ status }: PendingTx): string {
  if (status === "confirmed") return "has gone through after all: the network has confirmed it";
  if (status === "failed") return "was included in a block after all and failed there";
  return "has reached the network after all and is pending";
}
