// What the page may know of the open wallet.
import type { SeedForDisplay } from "../../../bridge/records/bitcoin.js";
import { derivationPathAt } from "../keys.js";
import { requireSession } from "./session.js";

/** An account has one address, so that a new address means a new account. */
export function getReceiveAddress(): { address: string; path: string; accountIndex: number } {
  const { address, accountIndex } = requireSession();
  return { address, path: derivationPathAt(accountIndex), accountIndex };
}

/** Only behind a fresh confirmation of the password. The passphrase is never shown. */
export function getSeedForDisplay(): SeedForDisplay {
  const { mnemonic, passphrase } = requireSession().payload;
  if (!mnemonic) throw new Error("Seed is not available");
  return {
    mnemonic,
    wordCount: mnemonic.split(" ").length,
    passphraseProtected: Boolean(passphrase),
  };
}
