const MAX_NAMES = 5;
const listNames = new Intl.ListFormat("en-GB");

/** Warns that a payment leaves nothing to pay the next fee with. `names` are the other assets that the wallet holds. */
export function describeStuckAssets(names: readonly string[], feeTicker: string): string {
  if (!names.length) return "";
  const list = listNames.format(names.slice(0, MAX_NAMES));
  return `Your ${list} can't be sent without ${feeTicker}. Send ${names.length > 1 ? "them" : "it"} first.`;
}
