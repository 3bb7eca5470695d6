// Looks for a payment that the wallet lists, but that wasn't made with this copy of the application.
import { createLogger } from "../../lib/logger.js";
import { readHistory } from "./recent-txs.js";
import { getTransferSubtransfers, type Transfer } from "./transfer.js";
import { getSentRecipient, recordSentRecipient } from "./tx-recipients.js";

const MAX_SEARCH_MS = 3000;

const log = createLogger("wallet");

/** Records the payment if there is one. Never throws, and gives up when the wallet takes too long. */
export async function findPaymentTo(address: string): Promise<void> {
  const end = Date.now() + MAX_SEARCH_MS;
  const search = async () => {
    for await (const transfers of readHistory({ withMined: false })) {
      const payment = transfers.find((transfer) => isPaymentTo(address, transfer));
      if (payment) return record(payment, address);
      if (Date.now() > end) return;
    }
  };
  const failed = (error: Error) => log.warn("could not look for a payment:", error.message);
  await Promise.race([
    search().catch(failed),
    new Promise((resolve) => setTimeout(resolve, MAX_SEARCH_MS)),
  ]);
}

/** An incoming transfer can name its sender, who may want to pass for someone that the user has paid. */
function isPaymentTo(address: string, transfer: Transfer): boolean {
  const { tx_hash = "", is_failed, remote_addresses } = transfer;
  if (is_failed || !remote_addresses?.includes(address) || getSentRecipient(tx_hash)) return false;
  return getTransferSubtransfers(transfer).some(({ isIncome }) => isIncome === false);
}

function record({ tx_hash = "", timestamp = 0 }: Transfer, address: string): Promise<void> {
  return recordSentRecipient(tx_hash, { address }, timestamp * 1000);
}
