// The open wallet's next address, and the keys of its coins.
import { addressAt, privateKeyAt } from "../keys.js";
import type {
  AddressInfo,
  ChainIndex,
  CoinEntry,
  DiscoveredAccount,
  PendingRecord,
} from "../model.js";
import { isLive } from "../pending/standing.js";
import { parseRawTx } from "../tx/parse.js";
import { accountNode } from "./account-node.js";
import type { BitcoinSession } from "./session.js";

/** The wallet receives here, and its change goes here whatever is spent. */
const OWN_PURPOSE = 84;
const isOwnAccount = ({ purpose, account }: DiscoveredAccount) =>
  purpose === OWN_PURPOSE && account === 0;

/** The first address after the used ones, as far as the wallet has searched. */
export function nextAddress(
  session: BitcoinSession,
  chain: ChainIndex,
): AddressInfo & { index: number } {
  const own = session.accounts?.find(isOwnAccount);
  const index = (chain === 0 ? own?.receive : own?.change)?.nextIndex ?? 0;
  const node = accountNode(session, OWN_PURPOSE, 0);
  return { ...addressAt(node, OWN_PURPOSE, session.network, chain, index), index };
}

export function firstAddress(session: BitcoinSession): string {
  const node = accountNode(session, OWN_PURPOSE, 0);
  return addressAt(node, OWN_PURPOSE, session.network, 0, 0).address;
}

/** Leaves out the addresses of change that no server lists yet, since a shared address would show what is change. */
export function nextChangeAddress(session: BitcoinSession): string {
  const next = nextAddress(session, 1);
  const taken = new Set(session.pending.filter(isLive).flatMap(scriptsPaidBy));
  const own = session.accounts?.find(isOwnAccount);
  const free = own?.change.entries.find(
    ({ index, script }) => index >= next.index && !taken.has(Buffer.from(script).toString("hex")),
  );
  return (free ?? next).address;
}

function scriptsPaidBy({ hex }: PendingRecord): string[] {
  return parseRawTx(hex).outputs.map(({ script }) => Buffer.from(script).toString("hex"));
}

/** Throws if the wallet was closed, since its keys are wiped. */
export function privateKeyOf(session: BitcoinSession, coin: CoinEntry): Uint8Array {
  return privateKeyAt(accountNode(session, coin.purpose, coin.account), coin.chain, coin.index);
}
