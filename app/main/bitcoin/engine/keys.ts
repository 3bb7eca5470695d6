// The open wallet's next address, and the keys of its coins.
import { addressAt, privateKeyAt } from "../keys.js";
import type { AddressInfo, ChainIndex, CoinEntry } from "../model.js";
import { accountNode } from "./account-node.js";
import type { BitcoinSession } from "./session.js";

/** The wallet receives here, and its change goes here whatever is spent. */
const OWN_PURPOSE = 84;

/** The first address after the used ones, as far as the wallet has searched. */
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

/** Throws if the wallet was closed, since its keys are wiped. */
export function privateKeyOf(session: BitcoinSession, coin: CoinEntry): Uint8Array {
  return privateKeyAt(accountNode(session, coin.purpose, coin.account), coin.chain, coin.index);
}
