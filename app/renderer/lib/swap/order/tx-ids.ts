// Transaction ids, as providers and this wallet's engines give them.
import { readCode, readForm, readText } from "../read-values.js";
import type { TypedSwapReply } from "../typed-reply.js";

const HEX_NETWORKS = "ZANO BTC XMR TRX ZEC LTC BCH DOGE DASH XRP ADA ATOM".split(" ");
const PREFIXED_HEX_NETWORKS = "ETH BSC MATIC AVAXC ARBITRUM OPTIMISM BASE".split(" ");
const HEX_ID = /^(?:0x)?([0-9a-fA-F]{64})$/;
const SOLANA_ID = /^[1-9A-HJ-NP-Za-km-z]{64,90}$/;
const OTHER_ID = /^[a-z0-9][a-z0-9+/=_.:-]{15,127}$/i;
const OWN_ID = /^(?!\()[\x21-\x7e]{1,128}$/;
const MAX_SHOWN_ID_CHARS = 80;

/** Returns the id in its network's format, or "". Only a valid id is shown, linked or accepted as a payment. */
export function validTxHash(network: unknown, hash: unknown): string {
  const id = readText(hash);
  const code = readCode(network);
  if (code === "SOL") return SOLANA_ID.test(id) ? id : "";

  const isPrefixed = PREFIXED_HEX_NETWORKS.includes(code);
  if (!isPrefixed && !HEX_NETWORKS.includes(code)) return OTHER_ID.test(id) ? id : "";
  const digits = HEX_ID.exec(id)?.[1];
  if (!digits) return "";
  return isPrefixed ? `0x${digits}` : digits;
}

/** The id that this wallet's own engine returned for a payment, or "" for a placeholder like "(unknown)". */
export function ownTxId(value: unknown): string {
  const id = readText(value);
  return OWN_ID.test(id) ? id : "";
}

/** An order's id for a sentence, or "" if it doesn't have the form of one. */
export const orderIdText = (id: unknown) => readForm("orderId", id).slice(0, MAX_SHOWN_ID_CHARS);

/** Clears every hash of a reply that isn't a valid transaction id on its network. */
export function withValidHashes(
  reply: TypedSwapReply,
  networkFrom: string,
  networkTo: string,
): TypedSwapReply {
  const valid = { ...reply };
  if ("depositHash" in valid) valid.depositHash = validTxHash(networkFrom, valid.depositHash);
  if ("payoutHash" in valid) valid.payoutHash = validTxHash(networkTo, valid.payoutHash);
  if (valid.hashOut) {
    valid.hashOut = { ...valid.hashOut, hash: validTxHash(networkTo, valid.hashOut.hash) };
  }
  return valid;
}
