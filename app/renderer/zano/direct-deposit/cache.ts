// What is known about each wallet's Direct Deposit, cached so that the page can paint at once. The main
// process's configuration has the final say.
import { hasAnyAddress } from "../../../contract/deposit-addresses.js";
import { createListeners } from "../../lib/listeners.js";
import { readItem, writeItem } from "../../lib/page/page-storage.js";
import { isRecord } from "../../lib/swap/read-values.js";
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

const STORAGE_KEY = "qw_zavar_dd_v1";

const listeners = createListeners("zavar-dd");
/** Keyed by the wallets' Zano addresses. */
let known: ReadonlyMap<string, DdCacheEntry> | undefined;

/** The listener is called after every change. */
export const onDdChange = listeners.add;

export function getCachedDd(zanoAddress: string): DdCacheEntry | undefined {
  return load().get(zanoAddress);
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
  save([...load(), [zanoAddress, entry]]);
}

/** All wallets share one switch. Their addresses stay, for when it is turned on again. */
export function switchAllOff(): void {
  save([...load()].map(([address, deposit]) => [address, { ...deposit, enabled: false }]));
}

export function clearCachedDd(zanoAddress: string): void {
  save([...load()].filter(([address]) => address !== zanoAddress));
}

function load(): ReadonlyMap<string, DdCacheEntry> {
  known ??= parse(readItem(STORAGE_KEY));
  return known;
}

function parse(text: string): ReadonlyMap<string, DdCacheEntry> {
  try {
    const stored: unknown = JSON.parse(text);
    return new Map(Object.entries(isRecord(stored) ? stored : {}).filter(isEntry));
  } catch {
    return new Map();
  }
}

/** Other versions stored other fields. The next look at the configuration fills the gap. */
function isEntry(stored: [string, unknown]): stored is [string, DdCacheEntry] {
  const [, entry] = stored;
  return isRecord(entry) && isRecord(entry.addresses) && isRecord(entry.terms);
}

function save(entries: [string, DdCacheEntry][]): void {
  const write = (from: Iterable<[string, DdCacheEntry]>) =>
    JSON.stringify(Object.fromEntries(from));
  const before = write(load());
  known = new Map(entries);
  const text = write(known);
  if (text === before) return;
  writeItem(STORAGE_KEY, text);
  listeners.tell();
}
