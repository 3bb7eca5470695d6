// The open wallet's next address, and the keys of its coins.
import { addressAt, privateKeyAt } from "../keys.js";
import type { AddressInfo, ChainIndex, CoinEntry } from "../model.js";
import { accountNode } from "./account-node.js";
import type { BitcoinSession } from "./session.js";

/** Where the wallet receives, and where its change goes whatever is spent. */
const OWN_PURPOSE = 84;

/** The first address after those that were used, as far as the wallet has looked. */
export function nextAddress(
  session: BitcoinSession,
  chain: ChainIndex,
): AddressInfo & { index: number } {
  const own = session.accounts?.find(
    ({ purpose, account }) => purpose === OWN_PURPOSE && account === 0,
  );
  const index = (chain === 0 ? own?.receive : own?.change)?.nextIndex ?? 0;
  const node = accountNode(session, OWN_PURPOSE, 0);
  return { ...addressAt(node, OWN_PURPOSE, session.network, chain, index), index };
}

/** Fails for a wallet that was closed, whose keys are wiped. */
export function privateKeyOf(session: BitcoinSession, coin: CoinEntry): Uint8Array {
  return privateKeyAt(accountNode(session, coin.purpose, coin.account), coin.chain, coin.index);
}
