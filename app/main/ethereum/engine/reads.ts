// What the page may know about the open wallet.
import type { SeedForDisplay } from "../../../contract/records/phrase-wallet.js";
import { describeSeed } from "../../wallets/recovery-phrase.js";
import { derivationPathAt } from "../keys.js";
import { requireSession } from "../session.js";

/** An account has only one address, so a new address means a new account. */
export function getReceiveAddress(): { address: string; path: string; accountIndex: number } {
  const { address, accountIndex } = requireSession();
  return { address, path: derivationPathAt(accountIndex), accountIndex };
}

/** Callers must have checked that the user has just confirmed the password. */
export function getSeedForDisplay(): SeedForDisplay {
  return describeSeed(requireSession().payload);
}
