// What the page may know of the open wallet.
import type { SeedForDisplay } from "../../../bridge/records/bitcoin.js";
import type { BalanceSnapshot } from "../../../bridge/records/ethereum.js";
import { derivationPathAt } from "../keys.js";
import { getEthereumState, requireSession } from "./session.js";

/** An account has one address, so that a new address means a new account. */
export function getReceiveAddress(): { address: string; path: string; accountIndex: number } {
  const { address, accountIndex } = requireSession();
  return { address, path: derivationPathAt(accountIndex), accountIndex };
}

export function getBalance(): BalanceSnapshot {
  requireSession();
  return getEthereumState().balance ?? { wei: "0", tokens: [] };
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
