// Looks among the wallet's transfers for payments whose answers were lost, and restores their notes.
import { createLogger } from "../../lib/logger.js";
import {
  type ListedTransfer,
  noteUnsentPayments,
  settleLostSends,
} from "../../lib/send/lost-sends.js";
import { listRecordedSends, type RecordedSend } from "../../lib/send/send-attempts.js";
import { recordAnswered, wasAnswered } from "../send/answered-payments.js";
import { confirmAmountText } from "../send/payment.js";
import { type MoneroTransfer, state } from "../state.js";
import { hasReadAll } from "../sync/is-caught-up.js";
import { txNotes } from "../tx-notes.js";
import { onHistoryChange } from "./load-history.js";
import { isIncoming } from "./row-words.js";

const log = createLogger("monero");

export function initLostPayments(): void {
  onHistoryChange(() => {
    // A payment under way can be listed before its answer has arrived.
    if (state.sendInProgress || state.isStartingOver) return;
    settleLostPayments().catch((error) => log.warn("could not settle a payment:", error));
  });
}

async function settleLostPayments(): Promise<void> {
  const { currentWalletFile, program } = state;
  const lost = listRecordedSends(currentWalletFile);
  if (!lost.length) return;
  const sent = state.transfers.filter((transfer) => !isIncoming(transfer)).map(toListed);
  await settleLostSends(lost, sent, restore);
  await noteUnsentPayments(listRecordedSends(currentWalletFile), sent, () => hasReadAll(program));
}

function toListed(transfer: MoneroTransfer): ListedTransfer {
  const { txid: txId = "", height, timestamp, bucket } = transfer;
  return {
    txId,
    timestamp,
    isInBlock: Boolean(height),
    hasFailed: bucket === "failed",
    couldBe: (send) => couldBe(send, transfer),
  };
}

function couldBe({ amount, recipient }: RecordedSend, transfer: MoneroTransfer): boolean {
  const { txid = "", bucket, destinations = [] } = transfer;
  if (bucket === "failed" || wasAnswered(txid)) return false;
  // After a rescan, the program no longer knows the recipients.
  const isRecipient = ({ address }: { address: string }) => address === recipient;
  if (destinations.length && !destinations.some(isRecipient)) return false;
  return confirmAmountText(BigInt(transfer.amount ?? 0)) === amount;
}

async function restore({ note }: RecordedSend, txId: string): Promise<void> {
  if (note && !txNotes.getTxNote(txId)) await txNotes.setTxNote(txId, note);
  await recordAnswered(txId);
}
