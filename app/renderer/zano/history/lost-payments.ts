// Finds the payments whose answers got lost among the wallet's transfers, and gives them their recipient and
// their note. The wallet program often knows neither.
import { STANDARD_ZANO_ADDRESS_RE } from "../../../bridge/zano-recipient.js";
import { createLogger } from "../../lib/logger.js";
import {
  forgetFoundSend,
  keepFoundSend,
  listNotedSends,
  type NotedSend,
} from "../../lib/send/send-attempts.js";
import { getTxNote, setTxNote } from "../notes/own-notes.js";
import { state } from "../state.js";
import { SWAP_RECIPIENT } from "../swap/swap-attempt.js";
import type { RecentTxs, Transfer } from "./transfer.js";
import { buildHistoryTxModel } from "./tx-model.js";
import { getSentRecipient, recordSentRecipient } from "./tx-recipients.js";

/** A block may carry an earlier time than this computer had when the payment was made. */
const CLOCK_TOLERANCE_MS = 10 * 60_000;

const log = createLogger("wallet");

/** Takes an answer about the open wallet. Never fails: the next answer gives another chance. */
export async function settleLostPayments(answer: RecentTxs): Promise<void> {
  // A payment under way is among the transfers before it has its answer.
  if (state.sendInProgress) return;
  const { transfers = [] } = answer;
  const sends = listNotedSends(state.currentWalletFile).filter(
    ({ recipient }) => recipient !== SWAP_RECIPIENT,
  );
  try {
    for (const send of sends) {
      const txId = send.txId ?? findPayment(send, sends, answer);
      if (!txId) continue;
      if (!send.txId) await attach(send, txId);
      const isInBlock = transfers.some(({ tx_hash, height }) => tx_hash === txId && height);
      if (isInBlock) await forgetFoundSend(send, txId);
    }
  } catch (error) {
    log.warn("could not settle a payment:", (error as Error).message);
  }
}

/** Certain only when a single transfer can be the payment, and no other lost payment can be that transfer. */
function findPayment(send: NotedSend, sends: NotedSend[], answer: RecentTxs): string | undefined {
  const isAlike = ({ assetId, amount, txId }: NotedSend) =>
    !txId && assetId === send.assetId && amount === send.amount;
  if (sends.filter(isAlike).length > 1) return undefined;
  const candidates = (answer.transfers ?? []).filter((transfer) => {
    if (!couldBe(send, transfer)) return false;
    const { type, amountText, assetIds } = buildHistoryTxModel(transfer, answer);
    return type === "sent" && amountText === send.amount && assetIds.includes(send.assetId);
  });
  return candidates.length === 1 ? candidates[0]!.tx_hash : undefined;
}

function couldBe({ recipient, notedAt }: NotedSend, transfer: Transfer): boolean {
  const { tx_hash, timestamp = 0, is_failed, remote_addresses } = transfer;
  if (!tx_hash || is_failed || getSentRecipient(tx_hash)) return false;
  if (timestamp * 1000 < notedAt - CLOCK_TOLERANCE_MS) return false;
  // Of an integrated address the program lists only the plain one.
  const listed = STANDARD_ZANO_ADDRESS_RE.test(recipient) && remote_addresses?.[0];
  return !listed || listed === recipient;
}

async function attach(send: NotedSend, txId: string): Promise<void> {
  const { wallet, recipient, alias, note, notedAt } = send;
  if (note && !getTxNote(txId)) await setTxNote(txId, note, wallet);
  await recordSentRecipient(txId, { address: recipient, alias }, notedAt);
  await keepFoundSend(send, txId);
}
