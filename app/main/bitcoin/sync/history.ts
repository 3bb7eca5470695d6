// Works out how each transaction changed the wallet's funds.
import type {
  AddressEntry,
  DecodedInput,
  DecodedTx,
  DiscoveredAccount,
  HistoryItem,
  Outpoint,
} from "../model.js";
import { confirmationsFor } from "./balance.js";
import type { ServerReader } from "./server-reader.js";

type FindOutput = (outpoint: Outpoint) => DecodedTx["outputs"][number] | undefined;

export async function assembleHistory(
  reader: ServerReader,
  accounts: readonly DiscoveredAccount[],
  tipHeight: number,
): Promise<HistoryItem[]> {
  const entries = accounts.flatMap(({ receive, change }) => [
    ...receive.entries,
    ...change.entries,
  ]);
  const heights = listHeights(entries);
  const transactions = await readAll([...heights.keys()], (txid) => reader.transaction(txid));

  const ownKeys = new Set(entries.map(({ publicKey }) => toHex(publicKey)));
  // The wallet's coins are spent with its keys, so there is no need to look up where coins come from that
  // others signed for.
  const mayBeOwn = ({ shownKey }: DecodedInput) => !shownKey || ownKeys.has(shownKey);
  const elsewhere = [...transactions.values()]
    .flatMap(({ inputs }) => inputs)
    .filter((input) => !transactions.has(input.txid) && mayBeOwn(input));
  // If one can't be read, its coins don't count as the wallet's.
  const fundings = await readAll([...new Set(elsewhere.map(({ txid }) => txid))], (txid) =>
    reader.transaction(txid).catch(() => undefined),
  );

  const ownScripts = new Set(entries.map(({ script }) => toHex(script)));
  const findOutput: FindOutput = ({ txid, vout }) =>
    (transactions.get(txid) ?? fundings.get(txid))?.outputs[vout];
  const items = [...transactions].map(([txid, transaction]): HistoryItem => {
    const height = heights.get(txid)!;
    const deltaSat = computeDelta(transaction, ownScripts, findOutput);
    const direction = deltaSat >= 0n ? "in" : "out";
    const confirmations = confirmationsFor(height, tipHeight);
    return { txid, height, confirmations, deltaSat, direction };
  });
  return items.sort(compareItems);
}

/** What a transaction adds to the wallet's funds, minus what it takes from them. */
function computeDelta(
  { inputs, outputs }: DecodedTx,
  ownScripts: ReadonlySet<string>,
  findOutput: FindOutput,
): bigint {
  let delta = 0n;
  for (const { scriptHex, valueSat } of outputs) {
    if (ownScripts.has(scriptHex)) delta += valueSat;
  }
  for (const input of inputs) {
    const spent = findOutput(input);
    if (spent && ownScripts.has(spent.scriptHex)) delta -= spent.valueSat;
  }
  return delta;
}

/** The greatest height of each, since one address may already know its block and another not. */
function listHeights(entries: readonly AddressEntry[]): Map<string, number> {
  const heights = new Map<string, number>();
  for (const { tx_hash, height } of entries.flatMap(({ history }) => history)) {
    heights.set(tx_hash, Math.max(height, heights.get(tx_hash) ?? height));
  }
  return heights;
}

async function readAll<T>(
  txids: readonly string[],
  read: (txid: string) => Promise<T>,
): Promise<Map<string, T>> {
  const answers = await Promise.all(txids.map(read));
  return new Map(txids.map((txid, index) => [txid, answers[index]!]));
}

/** Unconfirmed transactions first, then the newest blocks. */
function compareItems(one: HistoryItem, other: HistoryItem): number {
  const [block, otherBlock] = [one, other].map(({ height }) => (height > 0 ? height : Infinity));
  if (block !== otherBlock) return otherBlock! - block!;
  return one.txid < other.txid ? -1 : 1;
}

function toHex(bytes: Uint8Array): string {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString("hex");
}
