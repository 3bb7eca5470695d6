// How the pages and the main process recognise the addresses and aliases of Zano.

export const STANDARD_ZANO_ADDRESS_RE = /^Zx[1-9A-HJ-NP-Za-km-z]{90,120}$/;

/** A standard address with a payment id of up to 128 bytes, which tells an exchange whom to credit. */
export const INTEGRATED_ZANO_ADDRESS_RE = /^iZ[1-9A-HJ-NP-Za-km-z]{90,280}$/;

/** Without the at sign that people write in front. */
export const ZANO_ALIAS_RE = /^[a-z0-9.-]{1,25}$/;

/** Whether the contact book accepts the address, judged only by its form. */
export const isContactAddress = (text: string) =>
  STANDARD_ZANO_ADDRESS_RE.test(text) || INTEGRATED_ZANO_ADDRESS_RE.test(text);
