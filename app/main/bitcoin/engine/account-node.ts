import type { HDKey } from "@scure/bip32";
import { deriveAccount } from "../keys.js";
import type { Purpose } from "../model.js";
import type { BitcoinSession } from "./session.js";

/** Derived once, since three of its steps can't be shared. Fails for a wallet that was closed. */
export function accountNode(session: BitcoinSession, purpose: Purpose, account: number): HDKey {
  const key = `${purpose}/${account}`;
  let node = session.accountNodes.get(key);
  if (!node) {
    node = deriveAccount(session.root, purpose, session.network, account);
    session.accountNodes.set(key, node);
  }
  return node;
}
