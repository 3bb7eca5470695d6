// What the user should know about a contact before paying it. Other holders of the user's wallets can change
// the contacts that they share, and thereby whom the user pays.
import { MAX_CONTACT_NAME_LENGTH } from "../../../contract/limits.js";
import type { ContactRecord } from "../../../contract/records/contacts.js";
import { shortenAddress, titleOf } from "../../lib/contacts/contact-texts.js";
import { cleanForeignText } from "../history/tx-comment.js";
import { wasPaidSince } from "../history/tx-recipients.js";
import { state } from "../state.js";

interface PaidRecipient {
  /** The address that gets paid. */
  toRaw: string;
  /** The recipient's alias with its leading @, or "". */
  aliasLabel: string;
}

/** Returns a warning for the confirmation of a payment, or "". */
export function contactWarning(recipient: PaidRecipient): string {
  const foreignChanges = findForeignChanges(recipient).map(describeForeignChange);
  return [describeMovedAlias(recipient), ...foreignChanges].filter(Boolean).join(" ");
}

/** An alias's owner can move it at any time, and another holder can give a contact another alias. */
function describeMovedAlias({ toRaw, aliasLabel }: PaidRecipient): string {
  const contact = state.contacts.find(
    ({ alias, address }) => `@${alias}` === aliasLabel && address && address !== toRaw,
  );
  if (!contact) return "";
  const savedAs = `${titleOf(contact)} (${shortenAddress(contact.address)})`;
  return `${aliasLabel} doesn't lead to the address that your contacts have for ${savedAs}. Ask whom you mean to pay before you send.`;
}

/** The recipient's contacts that another holder added or changed, and that the user hasn't paid since. */
function findForeignChanges({ toRaw, aliasLabel }: PaidRecipient): ContactRecord[] {
  return state.contacts.filter((contact) => {
    const { address, alias, changedByOthersAt } = contact;
    const isPaid = address ? address === toRaw : `@${alias}` === aliasLabel;
    return isPaid && changedByOthersAt !== undefined && !wasPaidSince(contact, changedByOthersAt);
  });
}

function describeForeignChange(contact: ContactRecord): string {
  const name = cleanForeignText(titleOf(contact), MAX_CONTACT_NAME_LENGTH, 1);
  const verb = contact.changedByOthersAt ? "was" : "may have been";
  return `Your contact “${name}” ${verb} added or changed on another computer that holds one of your wallets. Ask whom you mean to pay whether this address is theirs before you send.`;
}
