// Shows in the contact dialog, while the user types, whom the address field refers to. A contact is saved
// with both its address and its alias if both are known.
import { decodeChecked } from "../../../contract/cn-checksum.js";
import { isContactAddress, ZANO_ALIAS_RE } from "../../../contract/zano-recipient.js";
import type { CheckContactAddress, ContactDraft } from "../../lib/contacts/contact-dialog.js";
import { recipientOf } from "../../lib/contacts/contact-texts.js";
import { $ } from "../../lib/ui/dom.js";
import {
  createRecipientLookup,
  type FoundRecipient,
  UNCONFIRMED_ALIAS_TEXT,
} from "../recipient-lookup.js";

const isWholeAddress = (text: string) => isContactAddress(text) && decodeChecked(text) !== null;

const refuse = (reason: string) => ({ ok: false as const, reason });

export function watchContactAddress() {
  const nameField = $<HTMLInputElement>("contactNameInput");
  const addressField = $<HTMLInputElement>("contactAddressInput");
  let found: FoundRecipient | null = null;

  const lookUp = createRecipientLookup({
    statusId: "contactAliasStatus",
    isAddress: isWholeAddress,
    onFound(recipient) {
      found = recipient;
      if (recipient && !nameField.value.trim()) nameField.value = recipient.alias;
    },
    addressText: "Valid address",
    otherText: "Zx… or iZ… or @alias",
  });

  function onOpen(draft: ContactDraft): void {
    lookUp(recipientOf(draft));
    // An edit that leaves the address alone needs no lookup.
    if (draft.id) found = { alias: draft.alias ?? "", address: draft.address };
  }

  const checkAddress: CheckContactAddress = async (text) => {
    if (!text.startsWith("@")) {
      if (!isWholeAddress(text)) return refuse("That doesn't look like a Zano address.");
      return { ok: true, address: text, alias: found?.address === text ? found.alias : "" };
    }
    const alias = text.slice(1).toLowerCase();
    if (!ZANO_ALIAS_RE.test(alias)) return refuse("Aliases use a-z, 0-9, dots and hyphens only.");
    if (found?.alias === alias && found.address) return { ok: true, ...found };
    const { state } = $("contactAliasStatus").dataset;
    if (state === "not-found") return refuse("Nobody has that alias. Check the spelling.");
    // The user is told to wait for an answer, so ask again.
    if (state === "error" || state === "unconfirmed") lookUp(text);
    if (state === "unconfirmed") return refuse(UNCONFIRMED_ALIAS_TEXT);
    return refuse("Still resolving that alias — give it a second, or check the spelling.");
  };

  addressField.addEventListener("input", () => lookUp(addressField.value));
  return { onOpen, checkAddress };
}
