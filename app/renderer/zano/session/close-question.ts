// Whatever stops the wallet program asks here first: a payment that is cut off may have gone out, and
// nobody could tell.
import { confirmScanLoss, type ScanLoss } from "../../lib/sync/scan-loss.js";
import { showNotice } from "../../lib/ui/notice.js";
import { state } from "../state.js";

export const PAYMENT_OUT_TEXT =
  "A payment is still being sent. Wait for its result, and then try again.";

/** Answers false after telling the user what is in the way, or when he wants to keep the wallet open. */
export async function mayCloseWallet(loss: ScanLoss): Promise<boolean> {
  if (refuseDuringPayment()) return false;
  return (await confirmScanLoss(loss)) && !refuseDuringPayment();
}

/** Answers whether a payment is out. Then the user has been told. */
export function refuseDuringPayment(): boolean {
  if (!state.sendInProgress) return false;
  showNotice({ id: "paymentOutDialog", title: "Not now", text: PAYMENT_OUT_TEXT });
  return true;
}
