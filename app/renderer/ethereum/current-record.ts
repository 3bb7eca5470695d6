// The engine reports every change with its whole state. The page takes over what is of its own wallet, and
// whoever shows a part of it listens here.
import type { EthereumState } from "../../contract/records/ethereum.js";
import { createListeners } from "../lib/listeners.js";
import { isSameWalletFile } from "../lib/page/same-wallet-file.js";
import { isUnlocked, session, state } from "./state.js";

const listeners = createListeners<[record: EthereumState]>("eth-state");

/** Called with each state of the open wallet, of which `state` then has the accounts. */
export const onEthState = listeners.add;

/** While a wallet opens, the engine may still have news of the one before. */
function isOfCurrentWallet({ walletFile }: Pick<EthereumState, "walletFile">): boolean {
  return walletFile !== null && isSameWalletFile(walletFile, state.currentWalletFile);
}

/** Answers whether the record was the open wallet's. */
export function applyEthState(record: EthereumState): boolean {
  // One that names no wallet says that none is open any more.
  if (!isUnlocked() || (record.walletFile && !isOfCurrentWallet(record))) return false;
  const { accountIndex } = record;
  if (accountIndex !== null && accountIndex !== state.activeAccountIndex) {
    state.activeAccountIndex = accountIndex;
    // All that the page shows or waits for is of the other account.
    session.walletLeft();
  }
  state.lastEthState = record;
  state.accounts = record.accounts;
  listeners.tell(record);
  return true;
}
