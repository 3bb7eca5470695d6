// Reads a wallet's contents from an Electrum server. What the wallet has learned is kept, so that reading again
// only asks about what may have changed.
import type { HDKey } from "@scure/bip32";
import type { BitcoinNetwork } from "../../../contract/records/bitcoin.js";
import { toScriptHash } from "../electrum/script-hash.js";
import type { SavedHistory } from "../history-store.js";
import { addressAt } from "../keys.js";
import type {
  CoinEntry,
  DiscoveredAccount,
  ElectrumRequests,
  HistoryItem,
  Purpose,
  TxCache,
} from "../model.js";
import { findCoins } from "./coins.js";
import { type AddressAt, scanForRestore, type WalletAddress } from "./discovery.js";
import { assembleHistory } from "./history.js";
import { readOwnTransactions } from "./own-transactions.js";
import { findReplaced } from "./replaced.js";
import { type AddressReader, createServerReader } from "./server-reader.js";
import { type AddressPlace, findQuiet, findSpendable, findWaiting } from "./worth-asking.js";

/** How often a read covers the quiet addresses, too. A short session may end before `checkQuiet` reaches the last one. */
const ALL_ASKED_EVERY_MS = 24 * 60 * 60_000;
/** ElectrumX forgives about as much in the same time, so these questions don't slow down the next unlocks. */
const QUIET_AT_ONCE = 20;
const QUIET_PAUSE_MS = 3_000;

export interface WalletSyncOptions {
  connection: ElectrumRequests;
  network: BitcoinNetwork;
  /** The address types to search. */
  purposes: readonly Purpose[];
  accountNode: (purpose: Purpose, account: number) => HDKey;
  txCache: TxCache;
  /** Whether a pending payment goes to this script. Anything else that pays it matters, too. */
  isPaid?: (scriptHex: string) => boolean;
  /** What an earlier session learned. */
  saved?: SavedHistory | null;
  /** In epoch milliseconds. */
  now?: () => number;
}

interface ReadOptions {
  /** Called once the transactions are known, since a block may arrive in the meantime. */
  tipHeight: () => number;
  onProgress?: (progress: { purpose: Purpose; account: number }) => void;
  /** Called with what is known so far, if the wallet was read before and the server is slow. */
  onStep?: (contents: WalletContents, step: { areCoinsConfirmed: boolean }) => void;
}

export interface WalletContents {
  accounts: DiscoveredAccount[];
  utxos: CoinEntry[];
  history: HistoryItem[];
}

export interface WalletSync {
  /** Makes no request. Returns null unless an earlier session has read the whole wallet. */
  recall: (options: Pick<ReadOptions, "tipHeight">) => Promise<WalletContents | null>;
  read: (options: ReadOptions) => Promise<WalletContents>;
  /**
   * Asks about the addresses that a read leaves out, as far as that hasn't happened on this connection. Returns true as
   * soon as one has news, which the next read includes, and false when it is done, or overtaken by another call or a new
   * connection.
   */
  checkQuiet: () => Promise<boolean>;
  /** Whether nothing has happened on the addresses of these coins. Asks about them before all others. */
  areUnchanged: (coins: readonly CoinEntry[]) => Promise<boolean>;
  /** Whether an address has transactions that the server can't list. */
  isCutShort: () => boolean;
  /** Grows whenever there is something new to save. */
  changes: () => number;
  /** All that is worth keeping for the next session. */
  learned: () => Pick<SavedHistory, "allAskedAt" | "histories" | "transactions">;
  /** Called when the server reports that something happened on an address. */
  noteStatus: (scriptHash: string, status: unknown) => void;
  /**
   * Asks about an address again, or about every one: on a new connection, and when the wallet doubts what
   * it was told.
   */
  forgetStatuses: (scriptHash?: string) => void;
  /** Another server may accept more requests at a time. */
  forgetPace: () => void;
}

export function createWalletSync(options: WalletSyncOptions): WalletSync {
  const { connection, network, purposes, accountNode, txCache, isPaid, saved } = options;
  const { now = Date.now } = options;
  const addresses = new Map<string, WalletAddress>();
  const places = new Map<string, AddressPlace>();
  const ownScripts = new Set<string>();
  let known: WalletContents | null = null;
  let allAskedAt = saved?.allAskedAt ?? null;
  let timesAllAsked = 0;
  let newestBlock = () => Infinity;
  /** Grows whenever a running `checkQuiet` has to end. */
  let quietChecks = 0;
  for (const [txid, transaction] of saved?.transactions ?? []) txCache.set(txid, transaction);
  const reader = createServerReader(connection, {
    txCache,
    isWanted: (scriptHex) => ownScripts.has(scriptHex) || isPaid?.(scriptHex) === true,
    histories: saved?.histories,
    isCalm: () => known !== null,
    tipHeight: () => newestBlock(),
  });

  const findAddress: AddressAt = (purpose, account, chain, index) => {
    const key = [purpose, account, chain, index].join("/");
    let found = addresses.get(key);
    if (!found) {
      const address = addressAt(accountNode(purpose, account), purpose, network, chain, index);
      found = { ...address, scriptHash: toScriptHash(address.script) };
      addresses.set(key, found);
      places.set(found.scriptHash, { purpose, account, chain, index });
      ownScripts.add(Buffer.from(address.script).toString("hex"));
    }
    return found;
  };

  async function readFrom(
    source: AddressReader,
    { tipHeight, onProgress }: ReadOptions,
  ): Promise<WalletContents> {
    const accounts = await scanForRestore({
      reader: source,
      addressAt: findAddress,
      purposes,
      isRepeated: known !== null || source === reader.memory,
      onProgress,
    });
    const transactions = await readOwnTransactions(source, accounts);
    const listed = await assembleHistory(source, accounts, transactions, tipHeight());
    const replaced = findReplaced(listed, transactions);
    const history = listed.filter(({ txid }) => !replaced.has(txid));
    const current = new Map([...transactions].filter(([txid]) => !replaced.has(txid)));
    known = { accounts, utxos: findCoins(accounts, current), history };
    return known;
  }

  /** Shows what is new on a slow server long before it has answered everything. */
  async function readInSteps(
    before: WalletContents,
    isAll: boolean,
    readOptions: ReadOptions,
  ): Promise<WalletContents> {
    const tipHeight = readOptions.tipHeight();
    const findLeftOut = (contents: WalletContents) =>
      isAll ? new Set<string>() : findQuiet(contents, places, tipHeight);
    let contents = before;
    let leftOut = findLeftOut(before);
    while (connection.connected !== false) {
      void reader.askFirst(findSpendable(contents, tipHeight));
      // A new block has the wallet ask again about the address that the user is shown.
      void reader.askFirst(findWaiting(contents));
      const skipped = leftOut;
      const { source, unanswered } = reader.glance((scriptHash) => !skipped.has(scriptHash));
      contents = await readFrom(source, readOptions);
      leftOut = findLeftOut(contents);
      // A coin on an address that was quiet before may have been spent since.
      for (const scriptHash of skipped) if (!leftOut.has(scriptHash)) unanswered.add(scriptHash);
      if (unanswered.size === 0) return contents;
      const spendable = findSpendable(contents, tipHeight);
      const areCoinsConfirmed = ![...unanswered].some((hash) => spendable.has(hash));
      readOptions.onStep?.(contents, { areCoinsConfirmed });
    }
    return readFrom(reader.server, readOptions);
  }

  /** Also true if the clock was set back. */
  const isAllDue = () => allAskedAt === null || Math.abs(now() - allAskedAt) > ALL_ASKED_EVERY_MS;

  return {
    recall: async (readOptions) =>
      allAskedAt === null ? null : readFrom(reader.memory, readOptions),
    async read(readOptions) {
      newestBlock = readOptions.tipHeight;
      const isAll = !known || isAllDue();
      const contents = known
        ? await readInSteps(known, isAll, readOptions)
        : await readFrom(reader.server, readOptions);
      if (isAll) {
        allAskedAt = now();
        timesAllAsked++;
      }
      return contents;
    },
    async checkQuiet() {
      const check = ++quietChecks;
      const quiet = known ? [...findQuiet(known, places, newestBlock())] : [];
      const waiting = quiet.filter((scriptHash) => !reader.isAsked(scriptHash));
      while (waiting.length > 0) {
        await new Promise((resolve) => setTimeout(resolve, QUIET_PAUSE_MS).unref());
        if (check !== quietChecks || connection.connected === false) return false;
        const batch = waiting.splice(0, QUIET_AT_ONCE);
        // A read reports errors, and asks about all of these addresses now and then.
        const news = batch.map((scriptHash) => reader.findNews(scriptHash).catch(() => false));
        if ((await Promise.all(news)).includes(true)) return true;
      }
      return false;
    },
    areUnchanged: (coins) =>
      reader.areUnchanged(new Set(coins.map(({ script }) => toScriptHash(script)))),
    isCutShort: () => reader.isCutShort,
    changes: () => reader.changes + timesAllAsked,
    learned: () => ({ allAskedAt, histories: reader.histories, transactions: txCache }),
    noteStatus: reader.noteStatus,
    forgetStatuses(scriptHash) {
      if (!scriptHash) quietChecks++;
      reader.forgetStatuses(scriptHash);
    },
    forgetPace: reader.forgetPace,
  };
}
