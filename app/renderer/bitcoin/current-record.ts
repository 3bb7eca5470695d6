import type { BitcoinState } from "../../bridge/records/bitcoin.js";
import { isSameWalletFile } from "../lib/session/same-wallet-file.js";
import { state } from "./state.js";

/**
 * While the user is asked for the password of another wallet, the one before is still open in the engine. What
 * it reports then is not about the wallet that the page names.
 */
export function isOfCurrentWallet({ walletFile }: Pick<BitcoinState, "walletFile">): boolean {
  return walletFile !== null && isSameWalletFile(walletFile, state.currentWalletFile);
}
