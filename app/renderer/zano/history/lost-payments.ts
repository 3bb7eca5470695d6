// Looks among the wallet's transfers for payments whose answers were lost, and restores their recipient and note. The
// wallet program often knows neither.
import { STANDARD_ZANO_ADDRESS_RE } from "../../../contract/zano-recipient.js";
import { createLogger } from "../../lib/logger.js";
import {
  forgetFoundSend,
  keepFoundSend,
  listNotedSends,
  type NotedSend,
} from "../../lib/send/send-attempts.js";
import { getTxNote, setTxNote } from "../notes/own-notes.js";
import { currentSession, state } from "../state.js";
import { SWAP_RECIPIENT } from "../swap/swap-attempt.js";
import { isSince, readBack } from "./read-back.js";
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
    const sends = listLostPayments();
    const found = sends.map((send) => send.txId ?? findPayment(send, sends, transfers));
    for (const [index, txId] of found.entries()) {
      const send = sends[index]!;
      if (!txId) continue;
      if (!send.txId) await attach(send, txId);
      const isInBlock = transfers.some(({ tx_hash, height }) => tx_hash === txId && height);
      if (isInBlock) await forgetFoundSend(send, txId);
    }
  } catch (error) {
    log.warn("could not settle a payment:", (error as Error).message);
  }
}

/** Lost swaps are found elsewhere, by what they brought in. */
const listLostPayments = () =>
  listNotedSends(state.currentWalletFile).filter(({ recipient }) => recipient !== SWAP_RECIPIENT);

/**
 * Returns a match only if no other transfer can be the payment, and no payment to another recipient can be the
 * transfer. Equal payments to one recipient are told apart by their order.
 */
function findPayment(
  send: NotedSend,
  sends: NotedSend[],
  transfers: Transfer[],
): string | undefined {
  const alike = sends.filter(
    ({ assetId, amount, txId }) => !txId && assetId === send.assetId && amount === send.amount,
  );
  if (alike.some(({ recipient }) => recipient !== send.recipient)) return undefined;
  const candidates = transfers.filter((transfer) =>
    alike.some((other) => couldBe(other, transfer)),
  );
  if (candidates.length > alike.length) return undefined;
  const newestFirst = alike.toSorted((one, other) => other.notedAt - one.notedAt);
  return candidates[newestFirst.indexOf(send)]?.tx_hash;
}

function couldBe(send: NotedSend, transfer: Transfer): boolean {
  const { tx_hash, is_failed, remote_addresses } = transfer;
  if (!tx_hash || is_failed || getSentRecipient(tx_hash)) return false;
  if (!isSince(transfer, send.notedAt)) return false;
  // The program lists only the plain address behind an integrated one.
  const listed = STANDARD_ZANO_ADDRESS_RE.test(send.recipient) && remote_addresses?.[0];
  if (listed && listed !== send.recipient) return false;
  const { type, amountText, assetIds } = buildHistoryTxModel(transfer, {});
  return type === "sent" && amountText === send.amount && assetIds.includes(send.assetId);
}

async function attach(send: NotedSend, txId: string): Promise<void> {
  const { wallet, recipient, alias, note, notedAt } = send;
  if (note && !getTxNote(txId)) await setTxNote(txId, note, wallet);
  await recordSentRecipient(txId, { address: recipient, alias }, notedAt);
  await keepFoundSend(send, txId);
}
