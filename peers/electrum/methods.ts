// The methods of an Electrum server, protocol 1.4.
import type { ElectrumBehaviour } from "./behaviour.js";
import { type Chain, type KnownTransaction } from "./chain.js";
import { relay, RefusedError } from "./relay-rules.js";
import { sha256 } from "./transaction.js";

export const HEADERS = "blockchain.headers.subscribe";
export const SCRIPT_HASH = "blockchain.scripthash.subscribe";
export const BROADCAST = "blockchain.transaction.broadcast";

const MAX_HEADERS = 2016;
/** Fee rates for confirmation within so many blocks, in BTC per 1000 virtual bytes. */
const FEES = [
  { blocks: 2, btcPerKilobyte: 0.00012 },
  { blocks: 6, btcPerKilobyte: 0.00005 },
  { blocks: Infinity, btcPerKilobyte: 0.00002 },
];

/** An error that the client gets in place of a result. */
export class AnsweredError extends Error {
  constructor(
    message: string,
    readonly code: number = 1,
  ) {
    super(message);
  }
}

/** Subscribing returns the same as asking once; `server.ts` keeps track of the subscriptions. */
export function createMethods(
  chain: Chain,
  behaviour: ElectrumBehaviour = {},
): Record<string, (...params: never[]) => unknown> {
  const waits = (transaction?: KnownTransaction) => transaction?.height === null;
  /** The protocol's height of an unconfirmed transaction is 0, or -1 while an input is unconfirmed too. */
  const heightOf = (transaction: KnownTransaction) =>
    transaction.height ??
    (transaction.inputs.some((input) => waits(chain.transaction(input.txid))) ? -1 : 0);

  function find(txid: string): KnownTransaction {
    const transaction = chain.transaction(txid);
    if (transaction) return transaction;
    const text =
      "No such mempool or blockchain transaction. Use gettransaction for wallet transactions.";
    throw new AnsweredError(`daemon error: DaemonError({'code': -5, 'message': '${text}'})`, 2);
  }

  function historyOf(scriptHash: string): KnownTransaction[] {
    const history = chain.history(scriptHash);
    const confirmed = history.filter((transaction) => !waits(transaction));
    if (confirmed.length < (behaviour.tooLongHistory ?? Infinity)) return history;
    throw new AnsweredError(behaviour.tooLongError ?? "history too large");
  }

  function header(height: number): string {
    const bytes = chain.headerAt(height);
    if (!bytes) throw new AnsweredError(`height ${height} out of range`);
    return bytes.toString("hex");
  }

  return {
    "server.version": () => [behaviour.says ?? "Stand-in 1.0", "1.4"],
    "server.banner": () => behaviour.says ?? "",
    "server.donation_address": () => "",
    "server.peers.subscribe": () => [],
    "server.ping": () => null,
    "mempool.get_fee_histogram": () => [],
    "blockchain.relayfee": () => 0.00001,
    "blockchain.estimatefee": (blocks: number) =>
      behaviour.knowsNoFees ? -1 : FEES.find((fee) => blocks <= fee.blocks)!.btcPerKilobyte,
    [HEADERS]: () => ({ height: chain.height(), hex: header(chain.height()) }),
    "blockchain.block.header": header,
    "blockchain.block.headers": (start: number, wanted: number) => {
      const count = Math.max(0, Math.min(wanted, MAX_HEADERS, chain.height() + 1 - start));
      const headers = Array.from({ length: count }, (_, i) => header(start + i));
      return { count, hex: headers.join(""), max: MAX_HEADERS };
    },
    [SCRIPT_HASH]: (scriptHash: string) => {
      const entries = historyOf(scriptHash).map((t) => `${t.txid}:${heightOf(t)}:`);
      return entries.length ? sha256(Buffer.from(entries.join(""))).toString("hex") : null;
    },
    "blockchain.scripthash.unsubscribe": () => true,
    "blockchain.scripthash.get_history": (scriptHash: string) =>
      historyOf(scriptHash).map((transaction) => ({
        tx_hash: transaction.txid,
        height: heightOf(transaction),
        ...(waits(transaction) && { fee: Number(transaction.feeSat) }),
      })),
    "blockchain.scripthash.listunspent": (scriptHash: string) => listCoins(chain, scriptHash),
    "blockchain.transaction.get": (txid: string) => find(txid).bytes.toString("hex"),
    "blockchain.transaction.get_merkle": (txid: string, height: number) => {
      const transaction = find(txid);
      if (waits(transaction) || transaction.height !== height)
        throw new AnsweredError(`tx ${txid} not in block at height ${height}`);
      const merkle = chain.merkleBranch(transaction);
      return { block_height: height, merkle, pos: transaction.position };
    },
    [BROADCAST]: (hex: string) => {
      try {
        return relay(chain, Buffer.from(hex, "hex")).txid;
      } catch (error) {
        if (error instanceof RefusedError) throw refusal(error.message, hex);
        throw error;
      }
    },
  };
}

/** A node's refusal, as servers pass it on. */
export const refusal = (reason: string, hex: string) =>
  new AnsweredError(`the transaction was rejected by network rules.\n\n${reason}\n[${hex}]`);

function listCoins(chain: Chain, scriptHash: string) {
  return chain
    .history(scriptHash)
    .flatMap(({ txid, height, outputs, scriptHashes }) =>
      outputs.flatMap(({ valueSat }, vout) =>
        scriptHashes[vout] === scriptHash && !chain.spenderOf({ txid, vout })
          ? [{ tx_hash: txid, tx_pos: vout, height: height ?? 0, value: Number(valueSat) }]
          : [],
      ),
    );
}
