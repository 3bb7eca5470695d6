// Looks for a payment that the wallet lists, but that wasn't made with this copy of the application.
import { createLogger } from "../../lib/logger.js";
import { readHistory } from "./recent-txs.js";
import { getTransferSubtransfers, type Transfer } from "./transfer.js";
import { getSentRecipient } from "./tx-recipients.js";

const MAX_SEARCH_MS = 3000;

const log = createLogger("wallet");

/** Never throws. Returns false if the wallet doesn't answer, or takes too long. */
export async function hasPaymentTo(address: string): Promise<boolean> {
  const end = Date.now() + MAX_SEARCH_MS;
  const search = async () => {
    for await (const transfers of readHistory({ withMined: false })) {
      if (transfers.some((transfer) => isPaymentTo(address, transfer))) return true;
      if (Date.now() > end) break;
    }
    return false;
  };
  return Promise.race([
    search().catch((error: Error) => {
      log.warn("could not look for a payment:", error.message);
      return false;
    }),
    new Promise<false>((resolve) => setTimeout(resolve, MAX_SEARCH_MS, false)),
  ]);
}

function isPaymentTo(address: string, transfer: Transfer): boolean {
  const { tx_hash = "", is_failed, remote_addresses } = transfer;
  // The program lists only the plain address behind an integrated one, so the recorded recipient is more exact.
  if (is_failed || !remote_addresses?.includes(address) || getSentRecipient(tx_hash)) return false;
  // An incoming transfer names its sender, who may want to pass for someone that the user has paid.
  return getTransferSubtransfers(transfer).some(({ isIncome }) => isIncome === false);
}
