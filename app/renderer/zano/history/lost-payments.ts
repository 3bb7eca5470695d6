// Looks among the wallet's transfers for payments whose answers were lost, and restores their recipient and note. The
// wallet program often knows neither.
import { STANDARD_ZANO_ADDRESS_RE } from "../../../contract/zano-recipient.js";
import { createLogger } from "../../lib/logger.js";
import {
  type ListedTransfer,
  noteUnsentPayments,
  settleLostSends,
} from "../../lib/send/lost-sends.js";
import { groupThousands } from "../../lib/send/send-amount.js";
import { listRecordedSends, type RecordedSend } from "../../lib/send/send-attempts.js";
import { hasReadChain } from "../backend/has-read-chain.js";
import { getTxNote, setTxNote } from "../notes/own-notes.js";
import { currentSession, state } from "../state.js";
import { SWAP_RECIPIENT } from "../swap/swap-attempt.js";
import { readBack } from "./read-back.js";
import type { RecentTxs, Transfer } from "./transfer.js";
import { buildHistoryTxModel } from "./tx-model.js";
import { getSentRecipient, recordSentRecipient } from "./tx-recipients.js";

const log = createLogger("wallet");

/** Takes the open wallet's newest transfers. Never throws: the next refresh tries again. */
export async function settleLostPayments(newest: RecentTxs): Promise<void> {
  const lost = listLostPayments();
  if (!lost.length) return;
  const isCurrent = currentSession();
  try {
    const oldest = Math.min(...lost.map(({ notedAt }) => notedAt));
    const transfers = await readBack(oldest, newest.transfers);
    // A payment under way can be listed before its answer has arrived.
    if (!isCurrent() || state.sendInProgress) return;
    const listed = transfers.map(toListed);
    await settleLostSends(listLostPayments(), listed, restore);
    if (!isCurrent()) return;
    const isComplete = async () => (await hasReadChain()) && isCurrent();
    await noteUnsentPayments(listLostPayments(), listed, isComplete);
  } catch (error) {
    log.warn("could not settle a payment:", (error as Error).message);
  }
}

/** Lost swaps are found elsewhere, by what they brought in. */
const listLostPayments = () =>
  listRecordedSends(state.currentWalletFile).filter(
    ({ recipient }) => recipient !== SWAP_RECIPIENT,
  );

function toListed(transfer: Transfer): ListedTransfer {
  const { tx_hash: txId = "", height, timestamp, is_failed: hasFailed = false } = transfer;
  const isInBlock = Boolean(height);
  return { txId, timestamp, isInBlock, hasFailed, couldBe: (send) => couldBe(send, transfer) };
}

function couldBe(send: RecordedSend, transfer: Transfer): boolean {
  const { tx_hash, is_failed, remote_addresses } = transfer;
  if (!tx_hash || is_failed || getSentRecipient(tx_hash)) return false;
  // The program lists only the plain address behind an integrated one.
  const listed = STANDARD_ZANO_ADDRESS_RE.test(send.recipient) && remote_addresses?.[0];
  if (listed && listed !== send.recipient) return false;
  const { type, amountText, assetIds } = buildHistoryTxModel(transfer, {});
  // Earlier versions saved amounts without separators.
  const isSameAmount = amountText === groupThousands(send.amount);
  return type === "sent" && isSameAmount && assetIds.includes(send.assetId);
}

async function restore(
  { wallet, recipient, alias, note, notedAt }: RecordedSend,
  txId: string,
): Promise<void> {
  if (note && !getTxNote(txId)) await setTxNote(txId, note, wallet);
  await recordSentRecipient(txId, { address: recipient, alias }, notedAt);
}
