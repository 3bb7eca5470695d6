// The Receive view: the active account's address, and a link that asks for a certain amount.
import {
  type PaymentLinkForm,
  readDescribedRequest,
  REQUEST_FIELDS,
} from "../../lib/receive/described-request.js";
import { createReceive } from "../../lib/receive/receive.js";
import { $ } from "../../lib/ui/dom.js";
import { onBalanceChange } from "../accounts/accounts.js";
import { XMR } from "../constants.js";
import { getAddress, onSessionChange } from "../state.js";

export const MONERO_LINK: PaymentLinkForm = {
  scheme: "monero:",
  ticker: XMR.ticker,
  decimals: XMR.decimalPoint,
  parameters: {
    amount: "tx_amount",
    name: "recipient_name",
    description: "tx_description",
  },
};

export function initReceive(): void {
  const { showAddress } = createReceive({
    fields: REQUEST_FIELDS,
    readRequest: (address, amount) => readDescribedRequest(MONERO_LINK, address, amount),
    scheme: MONERO_LINK.scheme,
    captionDecimals: XMR.decimalPoint,
    onSessionChange,
  });
  const field = $<HTMLInputElement>("receiveAddress");
  onBalanceChange(() => {
    const address = getAddress();
    // Balances change more often than the address, and redrawing the QR code would make it flicker.
    if (address && address === field.value) return;
    showAddress(address, "Waiting for sync…");
  });
}
