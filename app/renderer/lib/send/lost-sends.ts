// Finds payments whose answers were lost among a wallet's transfers.
import {
  forgetFoundSend,
  keepExpectedTxId,
  keepFoundSend,
  keepLikelyUnsent,
  type RecordedSend,
} from "./send-attempts.js";

export interface ListedTransfer {
  txId: string;
  /** In epoch seconds: when it was first seen, or when its block was found. */
  timestamp?: number;
  isInBlock: boolean;
  /** The network has dropped the transfer. */
  hasFailed?: boolean;
  /** Whether the transfer may be this payment. */
  couldBe: (send: RecordedSend) => boolean;
}

/** A block's time may be earlier than this computer's clock was when the payment was made. */
const CLOCK_TOLERANCE_MS = 10 * 60_000;

/**
 * Whether a transfer may be of a payment that was made at this time, in epoch milliseconds, or later. Its own time is
 * in seconds.
 */
export const isSince = ({ timestamp = 0 }: { timestamp?: number }, madeAt: number) =>
  timestamp * 1000 >= madeAt - CLOCK_TOLERANCE_MS;

/** How long after an attempt its payment can still go out. Wallet programs give up after two minutes. */
const MAX_DELAY_MS = 15 * 60_000;
/** The same for a payment that was first seen in a block. */
const MAX_BLOCK_DELAY_MS = 60 * 60_000;
/** Nearly every payment that has gone out is in a block by then. */
const LISTED_AFTER_MS = 30 * 60_000;

/**
 * A payment is settled once it is in a block or has failed. `restore` is called when it is found, before it counts as
 * found.
 */
export async function settleLostSends(
  sends: RecordedSend[],
  transfers: ListedTransfer[],
  restore?: (send: RecordedSend, txId: string) => Promise<void>,
): Promise<void> {
  const found = sends.map((send) => send.txId ?? findTransfer(send, sends, transfers)?.txId);
  for (const [index, txId] of found.entries()) {
    const send = sends[index]!;
    if (!txId) continue;
    if (!send.txId) {
      // If a crash or a full disk interrupts this, `couldBe` may already reject the transfer.
      await keepExpectedTxId(send, txId);
      await restore?.(send, txId);
      await keepFoundSend(send, txId);
    }
    const isSettled = transfers.some(
      (transfer) => transfer.txId === txId && (transfer.isInBlock || transfer.hasFailed),
    );
    if (isSettled) await forgetFoundSend(send, txId);
  }
}

/**
 * Users may pay again because of this, so any transfer that could be the payment speaks against it, even one at an
 * unlikely time. `transfers` are all that the wallet has listed since the payments.
 */
export async function noteUnsentPayments(
  sends: RecordedSend[],
  transfers: ListedTransfer[],
  hasReadChain: () => boolean | Promise<boolean>,
): Promise<void> {
  for (const send of sends) {
    const { expectedTxId, isLikelyUnsent = false } = send;
    if (send.txId || Date.now() - send.notedAt < LISTED_AFTER_MS) continue;
    const isUnlisted = !transfers.some((transfer) =>
      expectedTxId ? transfer.txId === expectedTxId : transfer.couldBe(send),
    );
    if (isUnlisted === isLikelyUnsent) continue;
    if (isUnlisted && !(await hasReadChain())) continue;
    await keepLikelyUnsent(send, isUnlisted);
  }
}

/**
 * Without a hash to look for, this returns a match only if no other transfer can be the payment, and no payment to
 * another recipient can be the transfer. Equal payments to one recipient are told apart by their order.
 */
function findTransfer(
  send: RecordedSend,
  sends: RecordedSend[],
  transfers: ListedTransfer[],
): ListedTransfer | undefined {
  const { expectedTxId } = send;
  if (expectedTxId) return transfers.find(({ txId }) => txId === expectedTxId);
  const alike = sends.filter(
    ({ assetId, amount, txId, expectedTxId }) =>
      !txId && !expectedTxId && assetId === send.assetId && amount === send.amount,
  );
  if (alike.some(({ recipient }) => recipient !== send.recipient)) return undefined;
  const taken = new Set(sends.flatMap(({ txId, expectedTxId }) => [txId, expectedTxId]));
  const candidates = transfers.filter(
    (transfer) =>
      !taken.has(transfer.txId) &&
      alike.some((other) => isInTime(transfer, other.notedAt) && transfer.couldBe(other)),
  );
  if (candidates.length > alike.length) return undefined;
  const newestFirst = alike.toSorted((one, other) => other.notedAt - one.notedAt);
  return candidates[newestFirst.indexOf(send)];
}

/**
 * Whether a transfer may be of the payment that was made at this time, and not of the same one that another holder of
 * the wallet made later.
 */
export function isInTime(
  { timestamp = 0, isInBlock }: Pick<ListedTransfer, "timestamp" | "isInBlock">,
  madeAt: number,
): boolean {
  const latest = madeAt + (isInBlock ? MAX_BLOCK_DELAY_MS : MAX_DELAY_MS);
  return isSince({ timestamp }, madeAt) && timestamp * 1000 <= latest;
}
