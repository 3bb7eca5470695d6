// What the user should know about a contact before paying it. Other holders of the user's wallets can change
// the contacts that they share, and thereby whom the user pays.
import { MAX_CONTACT_NAME_LENGTH } from "../../../contract/limits.js";
import type { ContactRecord } from "../../../contract/records/contacts.js";
import { shortenAddress } from "../../lib/addresses/shorten-address.js";
import { titleOf } from "../../lib/contacts/contact-texts.js";
import { cleanForeignText } from "../history/tx-comment.js";
import { wasPaidSince } from "../history/tx-recipients.js";
import { state } from "../state.js";
import { findCounterparts } from "./contact-list.js";

interface PaidRecipient {
  /** The address that gets paid. */
  toRaw: string;
  /** The recipient's alias with its leading @, or "". */
  aliasLabel: string;
}

/** Returns a warning for the confirmation of a payment, or "". */
export function contactWarning(recipient: PaidRecipient): string {
  const replacements = findForeignContacts(recipient).map(describeReplacement);
  return [describeMovedAlias(recipient), ...replacements].filter(Boolean).join(" ");
}

/** Returns the recipient's names, for the confirmation of a payment. */
export function describeRecipient(recipient: PaidRecipient): string {
  const names = findForeignContacts(recipient)
    // 0 for a contact that may just as well be the user's own.
    .filter(({ changedByOthersAt }) => changedByOthersAt !== 0)
    .map((contact) => `${cleanTitle(contact)}, from another computer`);
  return [recipient.aliasLabel, ...names].filter(Boolean).join(" · ");
}

/** An alias's owner can move it at any time, and another holder can give a contact another alias. */
function describeMovedAlias({ toRaw, aliasLabel }: PaidRecipient): string {
  const contact = state.contacts.find(
    ({ alias, address }) => `@${alias}` === aliasLabel && address && address !== toRaw,
  );
  if (!contact) return "";
  const savedAs = `${titleOf(contact)} (${shortenAddress(contact.address)})`;
  return `${aliasLabel} doesn't point to the address that your contacts have for ${savedAs}. Before you send, ask the person you want to pay for their address.`;
}

/** The recipient's contacts that another holder added or changed, and that the user hasn't paid since. */
function findForeignContacts({ toRaw, aliasLabel }: PaidRecipient): ContactRecord[] {
  return state.contacts.filter((contact) => {
    const { address, alias, changedByOthersAt } = contact;
    const isPaid = address ? address === toRaw : `@${alias}` === aliasLabel;
    return isPaid && changedByOthersAt !== undefined && !wasPaidSince(contact, changedByOthersAt);
  });
}

/** Returns "" if the user has never paid the contact, or another under its name, at a different address. */
function describeReplacement(contact: ContactRecord): string {
  const earlier = findCounterparts(contact).find(
    (other) => addressOf(other) !== addressOf(contact) && wasPaidSince(other, 0),
  );
  if (!earlier) return "";
  return `You have paid “${cleanTitle(earlier)}” at a different address before: ${addressOf(earlier)}. The new address comes from another computer that has one of your wallets. Before you send, ask the person you want to pay whether it is theirs.`;
}

const addressOf = ({ address, alias }: ContactRecord) => address || `@${alias}`;

const cleanTitle = (contact: ContactRecord) =>
  cleanForeignText(titleOf(contact), MAX_CONTACT_NAME_LENGTH, 1);
