// Reads a wallet the slow way, with a request for every address and every input. The application must get the
// same result with far fewer requests.
import { toScriptHash } from "../../../../app/main/bitcoin/electrum/script-hash.js";
import { addressAt } from "../../../../app/main/bitcoin/keys.js";
import type {
  AddressEntry,
  ChainIndex,
  ChainWalk,
  DecodedTx,
  DiscoveredAccount,
  HistoryEntry,
} from "../../../../app/main/bitcoin/model.js";
import { confirmationsFor } from "../../../../app/main/bitcoin/sync/balance.js";
import { decodeRawTx } from "../../../../app/main/bitcoin/sync/transactions.js";
import type {
  WalletContents,
  WalletSyncOptions,
} from "../../../../app/main/bitcoin/sync/wallet-sync.js";

/**
 * With no cache in the options, each transaction is requested again wherever it is needed, even
 * within one reading.
 */
type Options = Omit<WalletSyncOptions, "txCache">;
interface ServerCoin {
  tx_hash: string;
  tx_pos: number;
  value: number;
}

/**
 * The accounts come first, because the coins and the history are both read from the address
 * entries that walk has filled in. tipHeight only serves to count confirmations.
 */
export async function readPlainly(options: Options, tipHeight: number): Promise<WalletContents> {
  const accounts: DiscoveredAccount[] = [];
  for (const purpose of options.purposes) {
    // An account is looked at only if the one before it was used. With 0 and 1 used, 2 is walked
    // as well, found empty and left out.
    for (let account = 0; account < 8; account++) {
      const receive = await walk(options, purpose, account, 0);
      const change = await walk(options, purpose, account, 1);
      const used = [...receive.entries, ...change.entries].some((entry) => entry.used);
      const found = { purpose, account, receive, change, used };
      // The first account of purpose 84 is kept even when it is empty, so a new wallet still has
      // an account with addresses.
      if (used || (purpose === 84 && account === 0)) accounts.push(found);
      if (!used) break;
    }
  }
  const utxos = await readCoins(options, accounts);
  return { accounts, utxos, history: await readHistory(options, accounts, tipHeight) };
}

async function walk(
  { connection, network, accountNode }: Options,
  purpose: DiscoveredAccount["purpose"],
  account: number,
  chain: ChainIndex,
): Promise<ChainWalk> {
  const entries: AddressEntry[] = [];
  let nextIndex = 0;
  // The end moves along with nextIndex: a payment at index 5 makes nextIndex 6, so the loop goes
  // on to index 25. It stops after 20 unused addresses in a row.
  for (let index = 0; index < nextIndex + 20; index++) {
    const address = addressAt(accountNode(purpose, account), purpose, network, chain, index);
    const scriptHash = toScriptHash(address.script);
    const answer = await connection.request("blockchain.scripthash.get_history", [scriptHash]);
    const history = answer as HistoryEntry[];
    entries.push({ ...address, index, scriptHash, used: history.length > 0, history });
    if (history.length > 0) nextIndex = index + 1;
  }
  return { entries, nextIndex };
}

async function readCoins({ connection }: Options, accounts: DiscoveredAccount[]) {
  const coins: WalletContents["utxos"] = [];
  for (const { purpose, account, receive, change } of accounts) {
    // The position in the pair is the chain number: 0 for receive and 1 for change, as in the
    // calls of walk.
    for (const [chain, { entries }] of [receive, change].entries()) {
      for (const entry of entries) {
        const { scriptHash, address, path, script, redeemScript, index } = entry;
        const answer = await connection.request("blockchain.scripthash.listunspent", [scriptHash]);
        for (const { tx_hash: txid, tx_pos: vout, value } of answer as ServerCoin[]) {
          // The height comes from the history that walk stored earlier. A coin that arrives
          // between the two requests has no entry there, and the destructuring throws.
          const { height } = entry.history.find(({ tx_hash }) => tx_hash === txid)!;
          const key = { purpose, account, chain: chain as ChainIndex, index };
          const place = { address, path, script, redeemScript, ...key };
          coins.push({ txid, vout, valueSat: BigInt(value), height, ...place });
        }
      }
    }
  }
  return coins;
}

async function readHistory(
  { connection }: Options,
  accounts: DiscoveredAccount[],
  tipHeight: number,
) {
  const fetchTx = async (txid: string) =>
    decodeRawTx(await connection.request("blockchain.transaction.get", [txid]), txid, () => true);
  const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString("hex");
  const entries = accounts.flatMap(({ receive, change }) => [
    ...receive.entries,
    ...change.entries,
  ]);
  // Scripts are compared as hex, because a Set would compare byte arrays by identity and find none
  // of them.
  const own = new Set(entries.map(({ script }) => hex(script)));
  const heights = new Map<string, number>();
  for (const { tx_hash, height } of entries.flatMap(({ history }) => history)) {
    // A transaction can be in the history of several addresses, and the greatest height wins. A
    // comparison with undefined is false, so the first height is stored too; after that 5 replaces
    // 0, but 0 doesn't replace 5.
    if (!(heights.get(tx_hash)! >= height)) heights.set(tx_hash, height);
  }
  const history: WalletContents["history"] = [];
  for (const [txid, height] of heights) {
    const { inputs, outputs } = await fetchTx(txid);
    let deltaSat = 0n;
    for (const { scriptHex, valueSat } of outputs) if (own.has(scriptHex)) deltaSat += valueSat;
    for (const { txid: fundingTxid, vout } of inputs) {
      // An input whose funding transaction can't be fetched, such as that of a block reward,
      // counts as somebody else's: there is no output to find, and deltaSat stays as it is.
      const funding = await fetchTx(fundingTxid).catch((): DecodedTx => ({
        inputs: [],
        outputs: [],
      }));
      const spent = funding.outputs[vout];
      if (spent && own.has(spent.scriptHex)) deltaSat -= spent.valueSat;
    }
    // Only a payment with exactly one output to others gets a paidScript. Otherwise the key is
    // absent rather than undefined, which a strict comparison would tell apart.
    const others = outputs.filter(({ scriptHex }) => !own.has(scriptHex));
    const confirmations = confirmationsFor(height, tipHeight);
    history.push({
      txid,
      height,
      confirmations,
      deltaSat,
      direction: deltaSat < 0n ? "out" : "in",
      ...(deltaSat < 0n && others.length === 1 && { paidScript: others[0]!.scriptHex }),
    });
  }
  // Unconfirmed transactions, with a height of 0 or less, come first, then the newest blocks:
  // heights 5, 0 and 7 are listed as 0, 7, 5.
  const rank = ({ height }: { height: number }) => (height > 0 ? -height : -Infinity);
  // Equal ranks are handled before the subtraction, since -Infinity minus -Infinity is NaN. The
  // transaction id then decides, which makes the order repeatable.
  return history.sort((a, b) =>
    rank(a) === rank(b) ? (a.txid < b.txid ? -1 : 1) : rank(a) - rank(b),
  );
}
