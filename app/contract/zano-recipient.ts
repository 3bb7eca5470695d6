// How the pages and the main process recognise the addresses and aliases of Zano.
import { decodeChecked } from "./cn-checksum.js";

export const STANDARD_ZANO_ADDRESS_RE = /^Zx[1-9A-HJ-NP-Za-km-z]{90,120}$/;

/** A standard address with a payment id of up to 128 bytes, which tells an exchange whom to credit. */
export const INTEGRATED_ZANO_ADDRESS_RE = /^iZ[1-9A-HJ-NP-Za-km-z]{90,280}$/;

/** Without the at sign that people write in front. */
export const ZANO_ALIAS_RE = /^[a-z0-9.-]{1,25}$/;

const CHECKED_ADDRESS_RE = /^(Zx|aZ|iZ|aiZ)[1-9A-HJ-NP-Za-km-z]{88,}$/;
/** The format of a gateway's address is left to the wallet to check. */
const GATEWAY_ADDRESS_RE = /^gwi?Z/;

/** Whether a payment to the address can be tried. */
export const isPayableAddress = (text: string) =>
  GATEWAY_ADDRESS_RE.test(text) || (CHECKED_ADDRESS_RE.test(text) && decodeChecked(text) !== null);

/** Whether the contact book accepts the address, judged only by its form. */
export const isContactAddress = (text: string) =>
  STANDARD_ZANO_ADDRESS_RE.test(text) || INTEGRATED_ZANO_ADDRESS_RE.test(text);
