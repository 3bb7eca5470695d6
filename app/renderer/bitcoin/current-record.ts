import type { BitcoinState } from "../../contract/records/bitcoin.js";
import { isSameWalletFile } from "../lib/page/same-wallet-file.js";
import { state } from "./state.js";

/** While a wallet opens, the engine may still report on the previous one. */
export function isOfCurrentWallet({ walletFile }: Pick<BitcoinState, "walletFile">): boolean {
  return walletFile !== null && isSameWalletFile(walletFile, state.currentWalletFile);
}
