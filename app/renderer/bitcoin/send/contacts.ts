// The Bitcoin page's contact book.
import { createContactBook } from "../../lib/contacts/contact-book.js";
import type { CheckContactAddress } from "../../lib/contacts/contact-dialog.js";
import { createContactStore } from "../../lib/contacts/contact-store.js";

const UPPER_CASE_BECH32 = /^(BC1|TB1)[AC-HJ-NP-Z02-9]{11,87}$/;
const ADDRESS = /^([13][1-9A-HJ-NP-Za-km-z]{25,34}|(bc1|tb1)[ac-hj-np-z02-9]{11,87})$/;

export const contactStore = createContactStore({
  storageKey: "zuderud_eviduv_bitcoin_contacts",
  isSame: (one, other) => normalizeAddress(one) === normalizeAddress(other),
});

export const initContacts = () =>
  createContactBook({
    store: contactStore,
    neverAskKey: "zuderud_eviduv_bitcoin_save_recipient_never",
    anAddress: "a Bitcoin address",
    checkAddress,
  });

const checkAddress: CheckContactAddress = async (text) => {
  const address = normalizeAddress(text);
  if (!ADDRESS.test(address)) return { ok: false, reason: "" };
  const check = await bitcoin.validateAddress(address);
  return check.ok ? { ok: true, address } : check;
};

/** QR codes often contain an address in upper case, which means the same address (BIP173). */
function normalizeAddress(address: string): string {
  return UPPER_CASE_BECH32.test(address) ? address.toLowerCase() : address;
}
