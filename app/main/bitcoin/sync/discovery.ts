// Finds out which of a wallet's addresses were used. A chain of addresses ends with a certain number of
// unused ones in a row. Up to there every answer is needed, but the requests run in parallel.
import { setImmediate as nextTurn } from "node:timers/promises";
import type {
  AddressEntry,
  AddressInfo,
  ChainIndex,
  ChainWalk,
  DiscoveredAccount,
  HistoryEntry,
  Purpose,
} from "../model.js";
import { badAnswer } from "./answers.js";
import type { AddressReader } from "./server-reader.js";

const GAP_LIMIT = 20;
const MAX_ACCOUNTS = 8;

/** How many more addresses than the gap needs are looked up early, while used ones keep coming. */
const MOST_AHEAD = 40;
/** The limit for one scan. Without it, a server that calls every address used would keep the wallet searching. */
const MAX_ADDRESSES = 50_000;
/**
 * Deriving an address takes a quarter of a millisecond, and thousands may be due, so other work gets its
 * turn in between.
 */
const DERIVING_SLICE_MS = 5;

export type WalletAddress = AddressInfo & { scriptHash: string };
export type AddressAt = (
  purpose: Purpose,
  account: number,
  chain: ChainIndex,
  index: number,
) => WalletAddress;

interface ScanOptions {
  reader: AddressReader;
  /** Called for the same addresses again at every scan. */
  addressAt: AddressAt;
  purposes: readonly Purpose[];
  /** Where the chains end is already known, so there is no need to look beyond it. */
  isRepeated?: boolean;
  onProgress?: (progress: { purpose: Purpose; account: number }) => void;
}

interface Scan extends ScanOptions {
  addressesAsked: number;
  isOver: boolean;
}

/** Returns the accounts that were used, and always the one on which the wallet receives. */
export async function scanForRestore(options: ScanOptions): Promise<DiscoveredAccount[]> {
  const scan: Scan = { ...options, addressesAsked: 0, isOver: false };
  const begun = new Map<string, Promise<DiscoveredAccount>>();

  function walk(purpose: Purpose, account: number): Promise<DiscoveredAccount> {
    const key = `${purpose}/${account}`;
    let found = begun.get(key);
    if (!found) {
      // The account after a used one is searched in any case, so that can start now.
      const onUsed = () => {
        if (account + 1 < MAX_ACCOUNTS) void walk(purpose, account + 1);
      };
      found = discoverAccount(scan, purpose, account, onUsed);
      found.catch(() => {});
      begun.set(key, found);
    }
    return found;
  }

  try {
    const kept: DiscoveredAccount[] = [];
    for (const purpose of options.purposes) void walk(purpose, 0);
    for (const purpose of options.purposes) {
      for (let account = 0; account < MAX_ACCOUNTS; account++) {
        options.onProgress?.({ purpose, account });
        const found = await walk(purpose, account);
        if (found.used || (purpose === 84 && account === 0)) kept.push(found);
        if (!found.used) break;
      }
    }
    return kept;
  } finally {
    scan.isOver = true;
  }
}

/** All addresses that were searched. */
export function addressesOf(accounts: readonly DiscoveredAccount[]): AddressEntry[] {
  return accounts.flatMap(({ receive, change }) => [...receive.entries, ...change.entries]);
}

async function discoverAccount(
  scan: Scan,
  purpose: Purpose,
  account: number,
  onUsed: () => void,
): Promise<DiscoveredAccount> {
  const discover = (chain: ChainIndex) =>
    discoverChain(scan, (index) => scan.addressAt(purpose, account, chain, index), onUsed);
  const [receive, change] = await Promise.all([discover(0), discover(1)]);
  const used = receive.nextIndex > 0 || change.nextIndex > 0;
  return { purpose, account, receive, change, used };
}

interface AskedAddress {
  address: WalletAddress;
  isUsed: Promise<boolean>;
  history: Promise<readonly HistoryEntry[]>;
}

async function discoverChain(
  scan: Scan,
  addressAt: (index: number) => WalletAddress,
  onUsed: () => void,
): Promise<ChainWalk> {
  const asked: AskedAddress[] = [];
  let sliceEnd = performance.now() + DERIVING_SLICE_MS;
  let unused = 0;
  let used = 0;
  let firstFailure = Infinity;
  for (let index = 0; unused < GAP_LIMIT && index <= firstFailure && !scan.isOver; index++) {
    const ahead = scan.isRepeated ? 0 : Math.min(used, MOST_AHEAD);
    const wanted = index + GAP_LIMIT - unused + ahead;
    while (asked.length < wanted) {
      if (++scan.addressesAsked > MAX_ADDRESSES) {
        throw badAnswer("The server calls more addresses used than a wallet can have");
      }
      const at = asked.length;
      asked.push(askAbout(scan.reader, addressAt(at)));
      asked[at]!.history.catch(() => (firstFailure = Math.min(firstFailure, at)));
      if (performance.now() < sliceEnd) continue;
      await nextTurn();
      sliceEnd = performance.now() + DERIVING_SLICE_MS;
    }
    if (await asked[index]!.isUsed) {
      unused = 0;
      used++;
      onUsed();
    } else unused++;
  }
  return endAtGap(asked);
}

function askAbout(reader: AddressReader, address: WalletAddress): AskedAddress {
  const history = reader.history(address.scriptHash);
  // The address may lie beyond the gap, and then nothing waits for the results.
  const readTransactions = (entries: readonly HistoryEntry[]) => {
    for (const { tx_hash } of entries) reader.transaction(tx_hash).catch(() => {});
  };
  history.then(readTransactions).catch(() => {});
  const isUsed = reader
    .status(address.scriptHash)
    .then(async (status) => typeof status === "string" || (await history).length > 0);
  isUsed.catch(() => {});
  return { address, isUsed, history };
}

/** The histories decide where the chain ends, not the statuses. */
async function endAtGap(asked: readonly AskedAddress[]): Promise<ChainWalk> {
  const entries: AddressEntry[] = [];
  let nextIndex = 0;
  for (const [index, { address, history }] of asked.entries()) {
    if (index === nextIndex + GAP_LIMIT) break;
    const known = (await history) as HistoryEntry[];
    const used = known.length > 0;
    entries.push({ ...address, index, used, history: known });
    if (used) nextIndex = index + 1;
  }
  return { entries, nextIndex };
}
