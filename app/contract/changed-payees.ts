// Notices when a contact comes to stand for another recipient. An edit isn't the only way: the contact can also be
// deleted or renamed, and another one can get its name.
import { sha256 } from "@noble/hashes/sha2.js";
import { hex } from "@scure/base";

interface Payee {
  id: string;
  name: string;
  /** May be empty if there is an alias. */
  address: string;
  alias?: string;
  /** In epoch milliseconds. Missing if it never changed. */
  addressChangedAt?: number;
}

/**
 * Whom a name stood for when its contact was deleted or renamed, by the name's digest. These are digests because the user
 * may have deleted the contact to hide it.
 */
export type FormerPayees = Record<string, { payee: string; addressChangedAt?: number }>;

/** Dates the changes from `before` to `after` in the contacts of `after`, and adds the names given up to `former`. */
export function markChangedPayees(before: Payee[], after: Payee[], former: FormerPayees): void {
  const earlier = new Map(before.map((contact) => [contact.id, contact]));
  const later = new Map(after.map((contact) => [contact.id, contact]));
  const givenUp = new Set<string>();
  for (const contact of before) {
    const name = nameOf(contact);
    if (!name || nameOf(later.get(contact.id)) === name) continue;
    const { addressChangedAt } = contact;
    former[digest(name)] = {
      payee: digest(payeeOf(contact)),
      ...(addressChangedAt && { addressChangedAt }),
    };
    givenUp.add(name);
  }
  for (const contact of after) {
    const name = nameOf(contact);
    const known = earlier.get(contact.id);
    const isNameNews = name !== nameOf(known) || givenUp.has(name);
    const namesake = name && isNameNews ? former[digest(name)] : undefined;
    const isChanged =
      (known && !isSamePayee(known, contact)) ||
      (namesake && namesake.payee !== digest(payeeOf(contact)));
    const { addressChangedAt = 0 } = contact;
    const changedAt = isChanged
      ? Date.now()
      : Math.max(addressChangedAt, namesake?.addressChangedAt ?? 0);
    if (changedAt) contact.addressChangedAt = changedAt;
  }
}

/** A contact can get the address that its alias stands for, which changes nothing. */
function isSamePayee(one: Payee, other: Payee): boolean {
  return one.address && other.address ? one.address === other.address : one.alias === other.alias;
}

const nameOf = (contact?: Payee) => contact?.name.trim().toLowerCase() ?? "";
const payeeOf = ({ address, alias }: Payee) => address || `@${alias}`;
const digest = (text: string) => hex.encode(sha256(new TextEncoder().encode(text)));
