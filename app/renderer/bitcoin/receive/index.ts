// The Receive view: the wallet's next unused address, and a link for whoever is to pay it a certain amount.
import { atomicToDisplayString, parseAmountToAtomic } from "../../lib/amounts/currency.js";
import { createReceive, type PaymentRequest } from "../../lib/receive/receive.js";
import { $ } from "../../lib/ui/dom.js";
import { BTC_DECIMALS } from "../amounts.js";
import { currentSession, onSessionChange, state } from "../state.js";

interface Bip21Request {
  address: string;
  /** In BTC, as typed. */
  amount: string;
  name: string;
  description: string;
}

/** Read with more decimals than there are, so that the last one is rounded. */
const READ_DECIMALS = 18;

let showAddress: (address: string) => void = () => {};

export function initReceive(): void {
  ({ showAddress } = createReceive({
    fields: ["recvRequestAmount", "recvRequestDescription", "recvRequestName"],
    readRequest,
    scheme: "bitcoin:",
    onSessionChange,
  }));
}

/** Fails when there is no answer. The address shown stays then. */
export async function loadAddress(): Promise<void> {
  const isCurrent = currentSession();
  const { address, path } = await bitcoin.receiveAddress();
  if (!isCurrent()) return;
  Object.assign(state, { receiveAddress: address, receivePath: path });
  showAddress(address);
}

export function forgetAddress(): void {
  Object.assign(state, { receiveAddress: "", receivePath: "" });
}

/** Answers "" where nothing is asked for: the address alone says as much. */
export function buildBip21Uri({ address, amount, name, description }: Bip21Request): string {
  const atomic = parseAmountToAtomic(amount, READ_DECIMALS);
  const parameters = [
    ["amount", atomic > 0n ? toEightDecimals(atomic) : ""],
    ["label", encode(name)],
    ["message", encode(description)],
  ].filter(([, value]) => value);
  if (!address || !parameters.length) return "";
  return `bitcoin:${address}?${parameters.map((parameter) => parameter.join("=")).join("&")}`;
}

function toEightDecimals(atomic: bigint): string {
  const [whole, fraction = ""] = atomicToDisplayString(atomic, READ_DECIMALS, BTC_DECIMALS).split(
    ".",
  );
  return `${whole}.${fraction.padEnd(BTC_DECIMALS, "0")}`;
}

/** A letter that the end of its field has cut in half can't be encoded. */
function encode(text: string): string {
  return encodeURIComponent(text.trim().replace(/\p{Surrogate}/gu, "\uFFFD"));
}

function readRequest(address: string): PaymentRequest {
  const read = (id: string) => $<HTMLInputElement>(id).value;
  const amount = read("recvRequestAmount");
  const name = read("recvRequestName");
  const description = read("recvRequestDescription");
  return { link: buildBip21Uri({ address, amount, name, description }), amount, ticker: "BTC" };
}
