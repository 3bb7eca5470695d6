// Looks in the active account's history for payments whose answers were lost.
import { createLogger } from "../../lib/logger.js";
import { isSince, type ListedTransfer, settleLostSends } from "../../lib/send/lost-sends.js";
import { listNotedSends, type NotedSend } from "../../lib/send/send-attempts.js";
import { confirmAmountText } from "../send/payment.js";
import { type MoneroTransfer, state } from "../state.js";
import { onHistoryChange } from "./load-history.js";

const log = createLogger("monero");

export function initLostPayments(): void {
  onHistoryChange(() => {
    // A payment under way can be listed before its answer has arrived.
    if (state.sendInProgress) return;
    const lost = listNotedSends(state.currentWalletFile);
    if (!lost.length) return;
    const sent = state.history.filter(({ bucket }) => bucket === "pending" || bucket === "out");
    settleLostSends(lost, sent.map(toListed)).catch((error) => {
      log.warn("could not settle a payment:", error);
    });
  });
}

function toListed(transfer: MoneroTransfer): ListedTransfer {
  const { txid = "", height } = transfer;
  return { txId: txid, isInBlock: Boolean(height), couldBe: (send) => couldBe(send, transfer) };
}

function couldBe({ amount, recipient, notedAt }: NotedSend, transfer: MoneroTransfer): boolean {
  // After a rescan, the program no longer knows the recipients.
  const { destinations = [] } = transfer;
  const isRecipient = ({ address }: { address: string }) => address === recipient;
  if (destinations.length && !destinations.some(isRecipient)) return false;
  const paid = confirmAmountText(BigInt(transfer.amount ?? 0));
  return paid === amount && isSince(transfer, notedAt);
}
