// The Monero page's mutable state, in one record that its modules read and write directly, and the open wallet's
// password.
import type { MoneroState } from "../../contract/records/monero.js";
import { createSession } from "../lib/session/session.js";

export interface MoneroAccount {
  index: number;
  label: string;
  baseAddress: string;
  balanceAtomic: bigint;
  unlockedAtomic: bigint;
}

/** A transfer as the wallet program lists it, with the name of its list. */
export interface MoneroTransfer {
  bucket: "pending" | "pool" | "in" | "out" | "failed";
  txid?: string;
  /** "block" for mined coins. */
  type?: string;
  /** Text if a number can't hold it. */
  amount?: number | string;
  fee?: number | string;
  /** In seconds. */
  timestamp?: number;
  height?: number;
  confirmations?: number;
  /** Until when the sender has locked it: a block, or a time in seconds. Text if a number can't hold it. */
  unlock_time?: number | string;
  destinations?: { address: string; amount: number | string }[];
  /** `major` is the index of the account that has paid or received it. */
  subaddr_index?: { major: number };
}

interface MoneroPageState {
  /** The path that the main process returned when it opened the wallet. */
  currentWalletFile: string;
  /** The latest program state, pushed or requested. */
  program: MoneroState;
  /** The open wallet's accounts, as last read; empty while unknown. */
  accounts: MoneroAccount[];
  /**
   * Whether the accounts' balances are known. While a wallet is scanned from its first block, the program
   * reports nothing at first, and then only a part.
   */
  areBalancesKnown: boolean;
  activeAccountIndex: number;
  /** The transfers of all accounts, newest first. */
  transfers: MoneroTransfer[];
  /** The unit of the amount field. */
  sendAmountMode: "XMR" | "USD";
  /** From the confirmation until the outcome is known. */
  sendInProgress: boolean;
  /** The wallet is about to forget its transfers, so those that it still lists settle nothing. */
  isStartingOver: boolean;
}

export const state: MoneroPageState = {
  currentWalletFile: "",
  program: { status: "stopped" },
  accounts: [],
  areBalancesKnown: false,
  activeAccountIndex: 0,
  transfers: [],
  sendAmountMode: "XMR",
  sendInProgress: false,
  isStartingOver: false,
};

export const session = createSession(state);
export const {
  currentWallet,
  getSessionPassword,
  setSessionPassword,
  currentSession,
  isUnlocked,
  isWalletOpen,
  onSessionChange,
} = session;

// Registered before any other listener, so that nothing from one session shows in the next.
onSessionChange(() =>
  Object.assign(state, { accounts: [], areBalancesKnown: false, transfers: [] }),
);

/** Null until the wallet program has reported the account. */
export function getActiveAccount(): MoneroAccount | null {
  const { accounts, activeAccountIndex } = state;
  return accounts.find(({ index }) => index === activeAccountIndex) ?? null;
}

/** The active account's balance. Null while unknown. */
export function getBalance(): Pick<MoneroAccount, "balanceAtomic" | "unlockedAtomic"> | null {
  return state.areBalancesKnown ? getActiveAccount() : null;
}

/** The active account's transfers, newest first. */
export function getHistory(): MoneroTransfer[] {
  const { transfers, activeAccountIndex } = state;
  return transfers.filter(({ subaddr_index }) => subaddr_index?.major === activeAccountIndex);
}

/** The active account's address. "" while unknown. */
export function getAddress(): string {
  return getActiveAccount()?.baseAddress ?? "";
}

/** Returns a function that tells whether the account that is active now still is. */
export function currentAccount(): () => boolean {
  const isSameSession = currentSession();
  const { activeAccountIndex } = state;
  return () => isSameSession() && state.activeAccountIndex === activeAccountIndex;
}
