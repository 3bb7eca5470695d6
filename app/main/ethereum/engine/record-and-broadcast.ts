// Writes a signed transaction into the wallet file and only then broadcasts it. After a crash, the wallet
// sends the very same bytes again instead of signing a second transaction for the same purpose.
import type { EthSendResult } from "../../../contract/records/ethereum.js";
import { RpcError } from "../../ethereum-rpc/client.js";
import { offlineError } from "../../ethereum-rpc/offline-error.js";
import { markHandedOut } from "../../wallets/handed-out.js";
import type { PendingTx } from "../model.js";
import { explainRefusal, isNonceUsed } from "../pending/broadcast-verdict.js";
import { broadcastInTurn } from "../pending/broadcast.js";
import { checkStatus } from "../pending/check-status.js";
import { followUp } from "../pending/follow-up.js";
import { publishNotices } from "../pending/notices.js";
import { isWrittenOff, resendUntil } from "../pending/record.js";
import { persistPayload, saveChange } from "../persist-payload.js";
import { TxPlanError } from "../plan/error.js";
import { isSameHex } from "../same-hex.js";
import { type EthereumSession, isOpen } from "../session.js";

/** What the user is told about the broadcast: nothing once an endpoint has shown the transaction. */
type BroadcastReport = Pick<EthSendResult, "broadcastUnconfirmed" | "resendUntil" | "refusal">;

const NONCE_TAKEN =
  "Another transaction from this account took the place of this one, so it was not made. Please review it again.";
/** The pauses between attempts while the user waits for the outcome of a payment. */
const RETRY_DELAYS_MS = [1_000, 2_000, 4_000];

type SignedRecord = PendingTx & { rawTransaction: string };

/**
 * Throws only if nothing was sent. The record is in the list, and holds its nonce, as soon as the call has
 * returned its promise.
 */
export async function recordAndBroadcast(
  session: EthereumSession,
  fields: Omit<PendingTx, "rawTransaction" | "broadcastUnconfirmed">,
  rawTransaction: string,
): Promise<BroadcastReport> {
  const record: SignedRecord = { ...fields, rawTransaction, broadcastUnconfirmed: true };
  const twin = addRecord(session, record);
  session.broadcasting.add(record.hash);
  const refusal = await broadcast(session, record).catch((error: unknown) => {
    // The bytes may already have gone out.
    console.warn(`[eth] following up ${record.hash} failed:`, error);
  });
  session.broadcasting.delete(record.hash);

  // The file can't be changed any more, and the next session sends what is in it.
  if (!isOpen(session)) return stillSending(record);
  // The very same transaction may have used its nonce, when it was sent for the first time.
  const isNothingSent = refusal && !(twin && isNonceUsed(refusal));
  if (isNothingSent && record.broadcastUnconfirmed && removeRecord(session, record, twin)) {
    throw refusal instanceof RpcError ? refusedError(refusal) : refusal;
  }
  // The record stays, in case it was this transaction itself that used the nonce.
  if (record.status === "replaced") delete record.notice;
  persistPayload(session);
  if (record.status === "replaced") {
    throw new TxPlanError("nonce-taken", NONCE_TAKEN, { hash: record.hash });
  }
  return record.broadcastUnconfirmed || isWrittenOff(record) ? stillSending(record) : {};
}

/** The first broadcast. Returns the reason if no endpoint can have the bytes. */
async function broadcast(session: EthereumSession, record: SignedRecord): Promise<Error | void> {
  const sent = await broadcastInTurn(session, record);
  session.handed.set(record.hash, new Set(sent.handed));
  if (sent.handed.length === 0 && !sent.refusal) {
    const error = offlineError(session.manager, sent.unreached);
    return sent.isAnswered ? markHandedOut(error) : error;
  }
  await checkStatus(session, record, { sent });
  if (sent.handed.length === 0) return sent.refusal;
  for (const delayMs of RETRY_DELAYS_MS) {
    if (!record.broadcastUnconfirmed || !isOpen(session)) break;
    await session.sleep(delayMs);
    if (isOpen(session)) await followUp(session, record);
  }
}

/**
 * Repeating a payment that was given up can give the very same transaction. The new record then replaces the
 * old one, which is returned.
 */
function addRecord(session: EthereumSession, record: PendingTx): PendingTx | undefined {
  const before = session.payload.pendingTxs;
  const twin = before.find((other) => isWrittenOff(other) && isSameHex(record.hash, other.hash));
  // The page shows each notice's id only once, so those of both records are counted together.
  if (twin?.noticed) record.noticed = twin.noticed;
  const pendingTxs = [...before.filter((other) => other !== twin), record];
  const failure = "The transaction could not be saved in the wallet file, so it was not sent";
  saveChange(session, { pendingTxs }, failure);
  if (twin) publishNotices(session);
  return twin;
}

/** Returns false if the file can't be written. The next session sends what is in it, so the record stays. */
function removeRecord(
  session: EthereumSession,
  record: PendingTx,
  putBack: PendingTx | undefined,
): boolean {
  const others = session.payload.pendingTxs.filter((other) => other !== record);
  const pendingTxs = putBack ? [...others, putBack] : others;
  try {
    const failure = `${record.hash} could not be taken out of the wallet file`;
    saveChange(session, { pendingTxs }, failure);
  } catch (error) {
    console.warn(`[eth] ${(error as Error).message}`);
    return false;
  }
  if (putBack) publishNotices(session);
  return true;
}

function refusedError(refusal: RpcError): Error {
  const { advice } = explainRefusal(refusal.said);
  const text = `An Ethereum node refused this payment, and nothing was sent. ${advice}`;
  return markHandedOut(new Error(text, { cause: refusal }));
}

function stillSending(record: PendingTx): BroadcastReport {
  const { refusal } = record;
  return {
    broadcastUnconfirmed: true,
    resendUntil: resendUntil(record),
    ...(refusal && { refusal: explainRefusal(refusal).reason }),
  };
}
