// Whether two texts name the same account. In most address formats, upper and lower case matter.

const HEX_ADDRESS = /^0x[0-9a-fA-F]{40}$/;
const BECH32 = /^[a-z]{2,10}1[02-9ac-hj-np-z]{6,}$/;
const WITH_SCHEME = /^([a-z][a-z0-9+.-]*):(.+)$/is;

export function isSameAddress(one: string, other: string): boolean {
  if (one === other) return true;
  const lower = one.toLowerCase();
  if (lower !== other.toLowerCase()) return false;
  if (HEX_ADDRESS.test(one) && HEX_ADDRESS.test(other)) return true;
  return BECH32.test(lower) && isOneCase(one) && isOneCase(other);
}

/** Also true if only one of them has a network prefix, such as "bitcoincash:". */
export function isSamePayoutAccount(one: string, other: string): boolean {
  if (isSameAddress(one, other)) return true;
  const [, scheme, account = one] = WITH_SCHEME.exec(one) ?? [];
  const [, otherScheme, otherAccount = other] = WITH_SCHEME.exec(other) ?? [];
  if (scheme && otherScheme && scheme.toLowerCase() !== otherScheme.toLowerCase()) return false;
  return isSameAddress(account, otherAccount);
}

const isOneCase = (text: string) => text === text.toLowerCase() || text === text.toUpperCase();
