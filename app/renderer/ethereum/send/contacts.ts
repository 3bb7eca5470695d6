// The Ethereum page's contact book.
import { createContactBook } from "../../lib/contacts/contact-book.js";
import type { CheckContactAddress } from "../../lib/contacts/contact-dialog.js";
import { createContactStore } from "../../lib/contacts/contact-store.js";

const ADDRESS = /^0x[0-9a-f]{40}$/i;
const ENS_NAME = /\.eth$/i;

export const contactStore = createContactStore({
  storageKey: "zuderud_eviduv_ethereum_contacts",
  // Upper and lower case are only a checksum (EIP-55).
  isSame: (one, other) => one.toLowerCase() === other.toLowerCase(),
});

export const initContacts = () =>
  createContactBook({
    store: contactStore,
    neverAskKey: "zuderud_eviduv_ethereum_save_recipient_never",
    anAddress: "an Ethereum address",
    checkAddress,
  });

const checkAddress: CheckContactAddress = async (text) => {
  if (ENS_NAME.test(text)) {
    return refuse(
      "Save the 0x address, not the ENS name — an ENS record can be repointed by its owner at any time.",
    );
  }
  if (!ADDRESS.test(text)) {
    return refuse("That doesn't look like an Ethereum address (expected 0x + 40 hex characters).");
  }
  return eth.validateAddress(text);
};

const refuse = (reason: string) => ({ ok: false as const, reason });
