import { $ } from "../ui/dom.js";

/** Beside the title of the view that the user sees first. */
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

/** They do what the sidebar's items of the same names do. */
export function initPaymentButtons(): void {
  $("btnWalletReceive").addEventListener("click", () => $("btnOpenReceive").click());
  $("btnWalletSend").addEventListener("click", () => $("btnOpenSend").click());
}
