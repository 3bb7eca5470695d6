// The Zano page's contact book.
import { createContactBook } from "../../lib/contacts/contact-book.js";
import { onAliasResolved } from "../send/alias.js";
import { state } from "../state.js";
import { watchContactAddress } from "./contact-address.js";
import { contactStore, findContactByAddress, onContactsLoaded } from "./contact-list.js";
import { renderDeletedContacts, renderReplacedContacts } from "./deleted-contacts.js";
import { initImportExport } from "./import-export.js";

export function initContacts() {
  const { repaint, paintRecipientName, ...book } = createContactBook({
    store: contactStore,
    neverAskKey: "zuderud_eviduv_save_recipient_never",
    anAddress: "an address or @alias",
    getResolvedAddress: () => state.resolvedAlias?.address,
    renderHead: renderDeletedContacts,
    renderFoot: renderReplacedContacts,
    ...watchContactAddress(),
  });
  onContactsLoaded(() => repaint());
  onAliasResolved(paintRecipientName);
  initImportExport(repaint);
  return { ...book, findContact };
}

/** Finds the contact that a payment to the address goes to. It may only have the alias that was typed. */
function findContact(address: string) {
  const { resolvedAlias, contacts } = state;
  return (
    findContactByAddress(address) ??
    contacts.find(
      (contact) =>
        !contact.address &&
        contact.alias === resolvedAlias?.alias &&
        resolvedAlias.address === address,
    )
  );
}
