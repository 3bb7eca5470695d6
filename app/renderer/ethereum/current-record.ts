// The engine reports every change with its whole state. The page applies the records of its own wallet,
// and everything that shows a part of them listens here.
import type { EthereumState } from "../../contract/records/ethereum.js";
import { createListeners } from "../lib/listeners.js";
import { isSameWalletFile } from "../lib/page/same-wallet-file.js";
import { isUnlocked, session, state } from "./state.js";

const listeners = createListeners<[record: EthereumState]>("eth-state");

/** Called with each state of the open wallet, after its accounts have been put into `state`. */
export const onEthState = listeners.add;

/** While a wallet opens, the engine may still report on the previous one. */
function isOfCurrentWallet({ walletFile }: Pick<EthereumState, "walletFile">): boolean {
  return walletFile !== null && isSameWalletFile(walletFile, state.currentWalletFile);
}

/** Returns whether the record belonged to the open wallet. */
export function applyEthState(record: EthereumState): boolean {
  // A record that names no wallet means that none is open any more.
  if (!isUnlocked() || (record.walletFile && !isOfCurrentWallet(record))) return false;
  const { accountIndex } = record;
  if (accountIndex !== null && accountIndex !== state.activeAccountIndex) {
    state.activeAccountIndex = accountIndex;
    // Everything that the page shows or waits for belongs to the other account.
    session.walletLeft();
  }
  state.lastEthState = record;
  state.accounts = record.accounts;
  listeners.tell(record);
  return true;
}
