// Works out how each transaction changed the wallet's funds.
import type {
  DecodedInput,
  DecodedTx,
  DiscoveredAccount,
  HistoryItem,
  Outpoint,
} from "../model.js";
import { confirmationsFor } from "./balance.js";
import { addressesOf } from "./discovery.js";
import type { OwnTransactions } from "./own-transactions.js";
import type { AddressReader } from "./server-reader.js";

type FindOutput = (outpoint: Outpoint) => DecodedTx["outputs"][number] | undefined;

export async function assembleHistory(
  reader: AddressReader,
  accounts: readonly DiscoveredAccount[],
  transactions: OwnTransactions,
  tipHeight: number,
): Promise<HistoryItem[]> {
  const entries = addressesOf(accounts);
  const ownKeys = new Set(entries.map(({ publicKey }) => toHex(publicKey)));
  // The wallet's coins are spent with its keys, so there is no need to look up where coins come from that
  // others signed for.
  const mayBeOwn = ({ shownKey }: DecodedInput) => !shownKey || ownKeys.has(shownKey);
  const elsewhere = [...transactions.values()]
    .flatMap(({ inputs }) => inputs)
    .filter((input) => !transactions.has(input.txid) && mayBeOwn(input));
  const fundings = new Map<string, DecodedTx>();
  await Promise.all(
    [...new Set(elsewhere.map(({ txid }) => txid))].map(async (txid) => {
      // If one can't be read, its coins don't count as the wallet's.
      const funding = await reader.transaction(txid).catch(() => null);
      if (funding) fundings.set(txid, funding);
    }),
  );

  const ownScripts = new Set(entries.map(({ script }) => toHex(script)));
  const findOutput: FindOutput = ({ txid, vout }) =>
    (transactions.get(txid) ?? fundings.get(txid))?.outputs[vout];
  const items = [...transactions].map(([txid, transaction]): HistoryItem => {
    const { height } = transaction;
    const deltaSat = computeDelta(transaction, ownScripts, findOutput);
    const direction = deltaSat >= 0n ? "in" : "out";
    const confirmations = confirmationsFor(height, tipHeight);
    const paidScript = direction === "out" && findPaidScript(transaction, ownScripts);
    return {
      txid,
      height,
      confirmations,
      deltaSat,
      direction,
      ...(paidScript && { paidScript }),
    };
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

function findPaidScript({ outputs }: DecodedTx, ownScripts: ReadonlySet<string>) {
  const others = outputs.filter(({ scriptHex }) => !ownScripts.has(scriptHex));
  return others.length === 1 && others[0]!.scriptHex;
}

/** Unconfirmed transactions first, then the newest blocks. */
export function compareItems(one: HistoryItem, other: HistoryItem): number {
  const [block, otherBlock] = [one, other].map(({ height }) => (height > 0 ? height : Infinity));
  if (block !== otherBlock) return otherBlock! - block!;
  return one.txid < other.txid ? -1 : 1;
}

function toHex(bytes: Uint8Array): string {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString("hex");
}
