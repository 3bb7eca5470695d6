// The Receive view: the wallet's next unused address, and a link that asks for a certain amount.
import { createListeners } from "../../lib/listeners.js";
import {
  type PaymentLinkForm,
  readDescribedRequest,
  REQUEST_FIELDS,
} from "../../lib/receive/described-request.js";
import { createReceive } from "../../lib/receive/receive.js";
import { $ } from "../../lib/ui/dom.js";
import { BTC_DECIMALS } from "../amounts.js";
import { currentSession, onSessionChange, state } from "../state.js";

export const BIP21: PaymentLinkForm = {
  scheme: "bitcoin:",
  ticker: "BTC",
  decimals: BTC_DECIMALS,
  parameters: { amount: "amount", name: "label", description: "message" },
};

/** Scanning the code and paying takes longer than this, so newer text belongs to the next request. */
const FASTEST_PAYMENT_MS = 5_000;

const listeners = createListeners("receive");
/** When the user last typed in each field, by `performance.now()`. */
const typedAt = new Map<string, number>();

/** Called when the next address has been loaded, or is no longer known. */
export const onAddressChange = listeners.add;

let showAddress: (address: string) => void = () => {};

export function initReceive(): void {
  ({ showAddress } = createReceive({
    fields: REQUEST_FIELDS,
    readRequest: (address, amount) => readDescribedRequest(BIP21, address, amount),
    scheme: BIP21.scheme,
    onSessionChange,
  }));
  for (const id of REQUEST_FIELDS) {
    $(id).addEventListener("input", () => typedAt.set(id, performance.now()));
  }
}

/** Throws if there is no answer; the shown address then stays. */
export async function loadAddress(): Promise<void> {
  const isCurrent = currentSession();
  const { address, path, firstAddress, mayBeUsed } = await bitcoin.receiveAddress();
  if (!isCurrent()) return;
  // The unused address was paid, and the code for the next one mustn't ask for the same amount again.
  if (state.receiveAddress && address !== state.receiveAddress) clearPaidRequest();
  // The Swap view doesn't warn about reused addresses, so swaps wait for a fresh one.
  const receiveAddress = mayBeUsed ? "" : address;
  Object.assign(state, { firstAddress, receiveAddress, receivePath: path });
  $("receiveFreshHint").hidden = mayBeUsed === true;
  $("receiveMayBeUsedHint").hidden = !mayBeUsed;
  showAddress(address);
  listeners.tell();
}

/** Keeps the user's own name, and what they are typing for the next request. */
function clearPaidRequest(): void {
  const paidBefore = performance.now() - FASTEST_PAYMENT_MS;
  for (const id of REQUEST_FIELDS) {
    const isPaid = (typedAt.get(id) ?? 0) < paidBefore;
    if (isPaid && id !== "recvRequestName") $<HTMLInputElement>(id).value = "";
  }
}

export function forgetAddress(): void {
  Object.assign(state, { firstAddress: "", receiveAddress: "", receivePath: "" });
  listeners.tell();
}
