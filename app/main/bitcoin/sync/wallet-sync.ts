// Reads a wallet's contents from an Electrum server. What a session has learned is kept, so that reading
// again only asks about what changed.
import type { HDKey } from "@scure/bip32";
import type { BitcoinNetwork } from "../../../contract/records/bitcoin.js";
import { toScriptHash } from "../electrum/script-hash.js";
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
import { createServerReader } from "./server-reader.js";

export interface WalletSyncOptions {
  connection: ElectrumRequests;
  network: BitcoinNetwork;
  /** The address types to search. */
  purposes: readonly Purpose[];
  accountNode: (purpose: Purpose, account: number) => HDKey;
  txCache: TxCache;
  /** Whether a pending payment goes to this script. Anything else that pays it matters, too. */
  isPaid?: (scriptHex: string) => boolean;
}

interface ReadOptions {
  /** Called once the transactions are known, since a block may arrive in the meantime. */
  tipHeight: () => number;
  onProgress?: (progress: { purpose: Purpose; account: number }) => void;
}

export interface WalletContents {
  accounts: DiscoveredAccount[];
  utxos: CoinEntry[];
  history: HistoryItem[];
}

export interface WalletSync {
  read: (options: ReadOptions) => Promise<WalletContents>;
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
  const { connection, network, purposes, accountNode, txCache, isPaid } = options;
  const addresses = new Map<string, WalletAddress>();
  const ownScripts = new Set<string>();
  const reader = createServerReader(
    connection,
    txCache,
    (scriptHex) => ownScripts.has(scriptHex) || isPaid?.(scriptHex) === true,
  );

  const findAddress: AddressAt = (purpose, account, chain, index) => {
    const key = [purpose, account, chain, index].join("/");
    let found = addresses.get(key);
    if (!found) {
      const address = addressAt(accountNode(purpose, account), purpose, network, chain, index);
      found = { ...address, scriptHash: toScriptHash(address.script) };
      addresses.set(key, found);
      ownScripts.add(Buffer.from(address.script).toString("hex"));
    }
    return found;
  };

  return {
    async read({ tipHeight, onProgress }) {
      const accounts = await scanForRestore({
        reader,
        addressAt: findAddress,
        purposes,
        onProgress,
      });
      const transactions = await readOwnTransactions(reader, accounts);
      const history = await assembleHistory(reader, accounts, transactions, tipHeight());
      return { accounts, utxos: findCoins(accounts, transactions), history };
    },
    noteStatus: reader.noteStatus,
    forgetStatuses: reader.forgetStatuses,
    forgetPace: reader.forgetPace,
  };
}
