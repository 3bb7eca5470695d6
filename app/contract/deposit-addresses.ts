/** Also with a prefix such as "bitcoincash:". Anything else would be a text to the user. */
const ADDRESS = /^(?:[a-z]+:)?[a-z\d]{1,250}$/i;

/**
 * The addresses of a Direct Deposit account by coin, "" for a coin without one. The partner has sent them both as
 * a record and as a list of entries.
 */
export function readDepositAddresses(value: unknown): Record<string, string> {
  if (!Array.isArray(value)) {
    const entries = Object.entries(Object(value) as object);
    return Object.fromEntries(entries.map(([coin, entry]) => [coin, readAddress(entry)]));
  }
  const entries = value.map((entry: unknown) => {
    const { coin, asset, symbol } = Object(entry) as Record<string, unknown>;
    const key = coin ?? asset ?? symbol;
    return [typeof key === "string" ? key.toUpperCase() : "", readAddress(entry)] as const;
  });
  return Object.fromEntries(entries.filter(([coin]) => coin));
}

export function hasAnyAddress(addresses: Record<string, string>): boolean {
  return Object.values(addresses).some(Boolean);
}

function readAddress(entry: unknown): string {
  const { address, value } = Object(entry) as Record<string, unknown>;
  const found = typeof entry === "string" ? entry : (address ?? value);
  return typeof found === "string" && ADDRESS.test(found) ? found : "";
}
