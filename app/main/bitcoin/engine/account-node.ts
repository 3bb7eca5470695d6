import type { HDKey } from "@scure/bip32";
import { deriveAccount } from "../keys.js";
import type { Purpose } from "../model.js";
import type { BitcoinSession } from "./session.js";

/** The node is cached: otherwise its three steps would be repeated for every address. Throws for a closed wallet. */
export function accountNode(session: BitcoinSession, purpose: Purpose, account: number): HDKey {
  const key = `${purpose}/${account}`;
  let node = session.accountNodes.get(key);
  if (!node) {
    node = deriveAccount(session.root, purpose, session.network, account);
    session.accountNodes.set(key, node);
  }
  return node;
}
