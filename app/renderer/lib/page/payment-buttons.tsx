import { $ } from "../ui/dom.js";

/** The buttons beside the title of the first view. */
export function PaymentButtons() {
  return (
    <>
      <button id="btnWalletReceive" class="button" type="button">
        Receive
      </button>
      <button id="btnWalletSend" class="button primary" type="button" data-busy-disable>
        Send
      </button>
    </>
  );
}

/** Makes them do the same as the sidebar's items of the same names. */
export function initPaymentButtons(): void {
  $("btnWalletReceive").addEventListener("click", () => $("btnOpenReceive").click());
  $("btnWalletSend").addEventListener("click", () => $("btnOpenSend").click());
}
