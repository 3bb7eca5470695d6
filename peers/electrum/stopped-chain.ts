/*
 * Wraps a chain so that its view can be frozen at a height, which is looked up anew on each use.
 * Confirmed transactions up to that height stay visible; later ones and unconfirmed ones vanish,
 * because a height of null counts as Infinity. Listeners hear nothing while it is frozen.
 */
import type { Chain, KnownTransaction } from "./chain.js";
import { txidOf } from "./transaction.js";

/** The chain as a server knows it that has had no news since a block. Infinity means that it goes on. */
export function chainUntil(chain: Chain, lastHeight: () => number): Chain {
  const isStopped = () => lastHeight() < Infinity;
  const isKnown = (transaction?: KnownTransaction): transaction is KnownTransaction =>
    transaction !== undefined && (!isStopped() || (transaction.height ?? Infinity) <= lastHeight());
  const known = (transaction?: KnownTransaction) =>
    isKnown(transaction) ? transaction : undefined;
  return {
    ...chain,
    height: () => Math.min(chain.height(), lastHeight()),
    headerAt: (height) => (height <= lastHeight() ? chain.headerAt(height) : undefined),
    transaction: (txid) => known(chain.transaction(txid)),
    spenderOf: (outpoint) => known(chain.spenderOf(outpoint)),
    history: (scriptHash) => chain.history(scriptHash).filter(isKnown),
    // While frozen, the caller still gets a txid, but the wrapped chain never receives the
    // transaction.
    accept: (transaction) =>
      isStopped()
        ? ({ ...transaction, txid: txidOf(transaction) } as KnownTransaction)
        : chain.accept(transaction),
    onChange: (listener) => chain.onChange((change) => isStopped() || listener(change)),
  };
}
