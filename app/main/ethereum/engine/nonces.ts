// Chooses the nonce of a new transaction while others are pending. Two transactions with one nonce exclude
// each other, and a gap between nonces holds up all that come after it.
import type { PendingTx } from "../model.js";
import { TxPlanError } from "../plan/error.js";
import {
  isGivenUp,
  isOpen,
  isWrittenOff,
  nameOf,
  resendUntil,
  sameAddress,
  sameHash,
} from "./pending-record.js";
import type { EthereumSession } from "./session.js";

const MINUTE_MS = 60_000;

/** The records of the active account, and those of all others. */
export function pendingForActive({
  payload,
  address,
  accountIndex,
}: Pick<EthereumSession, "payload" | "address" | "accountIndex">): {
  mine: PendingTx[];
  others: PendingTx[];
} {
  const isMine = ({ from }: PendingTx) => (from ? sameAddress(from, address) : accountIndex === 0);
  return {
    mine: payload.pendingTxs.filter(isMine),
    others: payload.pendingTxs.filter((record) => !isMine(record)),
  };
}

/** The other records of the same account with the same nonce. At most one of them can be mined. */
export function sameNonce({ payload }: EthereumSession, record: PendingTx): PendingTx[] {
  const { hash, nonce, from } = record;
  if (!Number.isInteger(nonce)) return [];
  return payload.pendingTxs.filter(
    (other) =>
      other.nonce === nonce && sameAddress(from, other.from) && !sameHash(hash, other.hash),
  );
}

/** A written-off transaction doesn't hold its nonce, or the gap would strand every later transaction. */
export function heldNonces(session: EthereumSession): number[] {
  return pendingForActive(session)
    .mine.filter((record) => !isWrittenOff(record) && Number.isInteger(record.nonce))
    .map(({ nonce }) => nonce);
}

/**
 * The nonce for a new transaction; `usual` is the first that no transaction holds. A transaction that was
 * given up may still be with some node, so the next one gets its nonce: then only one of the two can be
 * mined.
 */
export function nonceForNext(session: EthereumSession, usual: number, to: string): number {
  const { mine } = pendingForActive(session);
  const givenUp = mine.filter((record) => isGivenUp(record) && Number.isInteger(record.nonce));

  const inDoubt = givenUp.find(
    (record) => record.nonceUsedSeenAt !== undefined && sameAddress(to, record.to),
  );
  if (inDoubt) {
    throw new TxPlanError(
      "earlier-transaction-checking",
      `An earlier ${nameOf(inDoubt)} to this address, which the wallet had stopped sending, may have gone through after all. The wallet is checking. Try again in a few minutes, and check your history first.`,
      { hash: inDoubt.hash },
    );
  }

  const live = givenUp.filter(({ nonceUsedSeenAt }) => nonceUsedSeenAt === undefined);
  const taken = new Set(mine.filter(isOpen).map(({ nonce }) => nonce));
  const free = live.map(({ nonce }) => nonce).filter((nonce) => nonce < usual && !taken.has(nonce));
  const next = Math.min(usual, ...free);

  const rival = live.find(({ nonce, to: payee }) => nonce !== next && sameAddress(to, payee));
  if (rival) {
    throw new TxPlanError(
      "earlier-transaction-unsettled",
      `An earlier ${nameOf(rival)} to this address was never confirmed and may still go through, so sending another now could pay twice. Wait until this account's pending transactions have confirmed, or until the earlier one is gone from your history, then try again.`,
      { hash: rival.hash },
    );
  }
  return next;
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
 * because the first one seems to have failed would pay twice.
 */
export function assertNoneUnconfirmed(session: EthereumSession): void {
  const waiting = pendingForActive(session).mine.find((record) => record.broadcastUnconfirmed);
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
    ? `A node refused an earlier transaction from this account (${record.refusal}), and no endpoint has confirmed receiving it. The wallet is still checking, for up to ${span}. ${untilThen}`
    : `An earlier transaction from this account has not been confirmed by the network yet. The wallet keeps sending it for up to ${span}. ${untilThen}`;
}
