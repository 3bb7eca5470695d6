// What the main process has said about each wallet's Direct Deposit. Isn't stored: other networks' pages could put their
// own addresses there.
import { hasAnyAddress } from "../../../contract/deposit-addresses.js";
import { createListeners } from "../../lib/listeners.js";
import {
  type DepositAddresses,
  type DepositTerms,
  extractAddresses,
  extractTerms,
} from "./terms.js";

export interface DdCacheEntry {
  enabled: boolean;
  addresses: DepositAddresses;
  terms: DepositTerms;
}

const listeners = createListeners("zavar-dd");
/** Keyed by the wallets' Zano addresses. */
let known: ReadonlyMap<string, DdCacheEntry> = new Map();

/** The listener is called after every change. */
export const onDdChange = listeners.add;

export function getCachedDd(zanoAddress: string): DdCacheEntry | undefined {
  return known.get(zanoAddress);
}

/** Values that are missing, here or in a sparse record of the account, stay as they were. */
export function setCachedDd(
  zanoAddress: string,
  { enabled, account = {} }: { enabled?: boolean; account?: object },
): void {
  const before = getCachedDd(zanoAddress);
  const addresses = extractAddresses(account);
  const entry = {
    enabled: enabled ?? before?.enabled ?? false,
    addresses: before && !hasAnyAddress(addresses) ? before.addresses : addresses,
    terms: extractTerms(account, before?.terms),
  };
  save([...known, [zanoAddress, entry]]);
}

/** All wallets share one switch. Their addresses stay, for when it is turned on again. */
export function switchAllOff(): void {
  save([...known].map(([address, deposit]) => [address, { ...deposit, enabled: false }]));
}

export function clearCachedDd(zanoAddress: string): void {
  save([...known].filter(([address]) => address !== zanoAddress));
}

function save(entries: [string, DdCacheEntry][]): void {
  const write = (from: Iterable<[string, DdCacheEntry]>) =>
    JSON.stringify(Object.fromEntries(from));
  const before = write(known);
  known = new Map(entries);
  if (write(known) !== before) listeners.tell();
}
