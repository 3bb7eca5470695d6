// The Monero page's contact book.
import { decodeMoneroAddress } from "../../../bridge/monero-address.js";
import { createContactBook } from "../../lib/contacts/contact-book.js";

export const initContacts = () =>
  createContactBook({
    storageKey: "zuderud_eviduv_monero_contacts",
    neverAskKey: "zuderud_eviduv_monero_save_recipient_never",
    anAddress: "a Monero address",
    checkAddress: async (address) =>
      decodeMoneroAddress(address) ? { ok: true, address } : { ok: false, reason: "" },
  });
