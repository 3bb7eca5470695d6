import type { Chain, ChainChange, KnownTransaction } from "./chain.js";

const nothing = (): ChainChange => ({ scriptHashes: new Set(), newTip: false });

/**
 * The chain as a server knows it that reads its node's mempool only now and then. Single transactions come
 * from the node, so a new payment can be fetched before any history lists it.
 */
export function chainAsRead(chain: Chain, pauseMs: () => number): Chain {
  const listeners = new Set<(change: ChainChange) => void>();
  let height = 0;
  let mempool = new Map<string, KnownTransaction[]>();
  let unread = nothing();
  let nextRead: NodeJS.Timeout | undefined;

  function read() {
    const change = unread;
    unread = nothing();
    nextRead = undefined;
    height = chain.height();
    mempool = new Map();
    for (const transaction of chain.mempool()) {
      for (const scriptHash of new Set(chain.touchedScripts(transaction)))
        mempool.set(scriptHash, [...(mempool.get(scriptHash) ?? []), { ...transaction }]);
    }
    for (const listener of listeners) listener(change);
  }

  read();
  chain.onChange(({ scriptHashes, newTip }) => {
    for (const scriptHash of scriptHashes) unread.scriptHashes.add(scriptHash);
    unread.newTip ||= newTip;
    // A read is void if a block comes meanwhile, so quick blocks are reported together, after the last one.
    if (newTip) clearTimeout(nextRead);
    if (newTip || !nextRead) nextRead = setTimeout(read, pauseMs()).unref();
  });

  return {
    ...chain,
    height: () => height,
    // Blocks are read at once, so a transaction in the newest one is listed twice until the next read.
    history: (scriptHash) => [
      ...chain.history(scriptHash).filter((transaction) => transaction.height !== null),
      ...(mempool.get(scriptHash) ?? []),
    ],
    onChange(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}
