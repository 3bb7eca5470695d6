// Checks coins against the transactions that they come from. Not every signature covers the value of its coin,
// so a server that gets away with a wrong value could have the difference paid to miners.
import type { CoinEntry, ParsedTx } from "../model.js";
import { TxPlanError } from "./error.js";
import { parseRawTx } from "./parse.js";

/** Returns what should be the raw hex of a transaction. */
export type GetPrevTxHex = (txid: string) => Promise<unknown>;

/** How many transactions are requested at a time. */
const PREV_TX_BATCH = 10;

/** A coin with the transaction that creates it, and the amount and script that this one states. */
export interface ProvenCoin {
  coin: CoinEntry;
  funding: ParsedTx;
  amountSat: bigint;
  script: Uint8Array;
}

export async function proveCoins(
  coins: readonly CoinEntry[],
  getPrevTxHex: GetPrevTxHex,
): Promise<ProvenCoin[]> {
  const fundings = await loadPrevTxs(new Set(coins.map(({ txid }) => txid)), getPrevTxHex);
  return coins.map((coin) => proveCoin(coin, fundings.get(coin.txid)));
}

async function loadPrevTxs(txids: ReadonlySet<string>, getPrevTxHex: GetPrevTxHex) {
  const waiting = [...txids];
  const fundings = new Map<string, ParsedTx>();
  while (waiting.length) {
    const batch = waiting.splice(0, PREV_TX_BATCH);
    const answers = await Promise.all(batch.map((txid) => loadPrevTx(txid, getPrevTxHex)));
    for (const funding of answers) fundings.set(funding.txid, funding);
  }
  return fundings;
}

async function loadPrevTx(txid: string, getPrevTxHex: GetPrevTxHex): Promise<ParsedTx> {
  const hex = await getPrevTxHex(txid);
  let funding: ParsedTx;
  try {
    funding = parseRawTx(hex);
  } catch {
    throw wrongPrevTx({ txid });
  }
  if (funding.txid !== txid) throw wrongPrevTx({ txid });
  return funding;
}

function proveCoin(coin: CoinEntry, funding: ParsedTx | undefined): ProvenCoin {
  const { txid, vout, valueSat } = coin;
  const output = funding?.outputs[vout];
  if (!output || Buffer.compare(output.script, coin.script) !== 0) {
    throw wrongPrevTx({ txid, vout });
  }
  if (output.amount !== valueSat) {
    throw new TxPlanError(
      "input-value-mismatch",
      "The server reported a wrong amount for one of this wallet's coins",
      { txid, vout, reportedSat: valueSat, actualSat: output.amount },
    );
  }
  return { coin, funding, amountSat: output.amount, script: output.script };
}

function wrongPrevTx(details: { txid: string; vout?: number }): TxPlanError {
  return new TxPlanError(
    "bad-prev-tx",
    "The server returned a previous transaction that does not match the coin being spent",
    details,
  );
}
