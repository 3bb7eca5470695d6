// Everything that closes the open wallet asks here first: an interrupted payment may have been sent, and its
// outcome would stay unknown.
import { isWorkUnattended } from "../page/unattended-work.js";
import { showNotice } from "../ui/notice.js";

export const PAYMENT_OUT_TEXT =
  "A payment is still being sent. Wait for its result, then try again.";

export function createCloseQuestion(isPaymentOut: () => boolean) {
  /** Returns true if a payment is being sent, after telling the user. */
  function refuseDuringPayment(): boolean {
    if (!isPaymentOut()) return false;
    showNotice({ id: "paymentOutDialog", title: "Not now", text: PAYMENT_OUT_TEXT });
    return true;
  }

  /** Returns false after telling the user what is in the way. */
  const mayCloseWallet = (): boolean => !refuseDuringPayment() && !refuseDuringWork();

  /** Makes the browser ask, with its own text, before the window is closed. */
  function holdWindow(event: BeforeUnloadEvent): void {
    if (!isPaymentOut() && !isWorkUnattended()) return;
    event.preventDefault();
    // Tells a user who stays what is under way, unless an open dialog already does.
    if (!document.querySelector("dialog[open]")) mayCloseWallet();
  }

  return { refuseDuringPayment, mayCloseWallet, holdWindow };
}

function refuseDuringWork(): boolean {
  if (!isWorkUnattended()) return false;
  showNotice({
    id: "workUnderWayDialog",
    title: "Not now",
    text: "Something you started is still in progress. Wait until it has finished, then try again.",
  });
  return true;
}
