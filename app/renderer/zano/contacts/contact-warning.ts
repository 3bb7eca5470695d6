// What the user should know about a contact before paying it. Other holders of the user's wallets can change
// the contacts that they share, and thereby whom the user pays.
import { MAX_CONTACT_NAME_LENGTH } from "../../../contract/limits.js";
import { shortenAddress } from "../../lib/addresses/shorten-address.js";
import { changedAddressWarning } from "../../lib/contacts/changed-address.js";
import type { Contact } from "../../lib/contacts/contact-store.js";
import { recipientOf, titleOf } from "../../lib/contacts/contact-texts.js";
import { hasPaymentTo } from "../history/find-payment.js";
import { cleanForeignText } from "../history/tx-comment.js";
import { wasPaid } from "../history/tx-recipients.js";
import { state } from "../state.js";
import { findContactByAddress } from "./contact-list.js";

interface PaidRecipient {
  /** The address that gets paid. */
  toRaw: string;
  /** The recipient's alias with its leading @, or "". */
  aliasLabel: string;
}

/** The addresses that were only found paid in a wallet's history. */
const foundPaid = new Set<string>();

/** Returns a warning for the confirmation of a payment, or "". */
export function contactWarning(recipient: PaidRecipient): string {
  return [describeMovedAlias, describeUnpaidContact, describeNamesake]
    .map((describe) => describe(recipient))
    .filter(Boolean)
    .join(" ");
}

/** Called before the confirmation. A wallet can know payments that this computer has no record of. */
export async function lookForPayments(recipient: PaidRecipient): Promise<void> {
  const { toRaw } = recipient;
  if (describeUnpaidContact(recipient) && (await hasPaymentTo(toRaw))) foundPaid.add(toRaw);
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

/** Says if only another holder has written the address, and the user has never paid it. */
function describeUnpaidContact({ toRaw, aliasLabel }: PaidRecipient): string {
  const contact =
    findContactByAddress(toRaw) ??
    state.contacts.find(({ address, alias }) => !address && `@${alias}` === aliasLabel);
  if (!contact?.isForeign || foundPaid.has(toRaw)) return "";
  const alias = contact.address ? "" : contact.alias;
  if (wasPaid({ address: toRaw, alias })) return "";
  const origin = `This computer has no record of a payment to this address. “${cleanName(contact)}” comes from another computer that has one of your wallets.`;
  // The confirmation already gives this advice where it says that the address was changed.
  if (changedAddressWarning(findContactByAddress(toRaw), state.currentWalletFile)) return origin;
  return `${origin} If you didn't add it there yourself, ask the person you want to pay for their address before you send.`;
}

/** An imported or shared book can have the payee's new address beside the one that they no longer use. */
function describeNamesake({ toRaw }: PaidRecipient): string {
  const contact = findContactByAddress(toRaw);
  const name = contact?.name.toLowerCase();
  const other = state.contacts.find((each) => each !== contact && each.name.toLowerCase() === name);
  if (!name || !other) return "";
  const recipient = shortenAddress(other.address) || recipientOf(other);
  return `You have another contact named “${cleanName(other)}”, with ${recipient}. Make sure that you pay the right one.`;
}

const cleanName = (contact: Contact) =>
  cleanForeignText(titleOf(contact), MAX_CONTACT_NAME_LENGTH, 1);
