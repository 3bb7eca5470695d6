// The changing data of the Monero page, in one record that its modules read and write directly, and the
// password of the open wallet.
import type { MoneroState } from "../../contract/records/monero.js";
import { createSession } from "../lib/session/session.js";

export interface MoneroAccount {
  index: number;
  label: string;
  baseAddress: string;
  balanceAtomic: bigint;
  unlockedAtomic: bigint;
}

/** A transfer as the wallet program lists it, with the list that it came from. */
export interface MoneroTransfer {
  bucket: "pending" | "pool" | "in" | "out" | "failed";
  txid?: string;
  /** "block" for mined coins. */
  type?: string;
  /** Whole numbers too large for a number are text. */
  amount?: number | string;
  fee?: number | string;
  /** In seconds. */
  timestamp?: number;
  height?: number;
  confirmations?: number;
  destinations?: { address: string; amount: number | string }[];
}

interface MoneroPageState {
  /** The path that the main process has answered, once the wallet is open. */
  currentWalletFile: string;
  /** The last one pushed or asked for. */
  program: MoneroState;
  /** The open wallet's, as last read; none while they aren't known. */
  accounts: MoneroAccount[];
  /**
   * What the accounts hold. While a wallet is read from its first block the program tells only a part of it, and
   * at first nothing.
   */
  areBalancesKnown: boolean;
  activeAccountIndex: number;
  /** The active account's, newest first. */
  history: MoneroTransfer[];
  /** The unit of the amount field. */
  sendAmountMode: "XMR" | "USD";
  /** From the confirmation until the outcome is known. */
  sendInProgress: boolean;
}

export const state: MoneroPageState = {
  currentWalletFile: "",
  program: { status: "stopped" },
  accounts: [],
  areBalancesKnown: false,
  activeAccountIndex: 0,
  history: [],
  sendAmountMode: "XMR",
  sendInProgress: false,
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

// Before any other listener: nothing of one session is seen in the next.
onSessionChange(() => Object.assign(state, { accounts: [], areBalancesKnown: false, history: [] }));

/** Null until the wallet program has told of it. */
export function getActiveAccount(): MoneroAccount | null {
  const { accounts, activeAccountIndex } = state;
  return accounts.find(({ index }) => index === activeAccountIndex) ?? null;
}

/** The active account's. Null while it isn't known. */
export function getBalance(): Pick<MoneroAccount, "balanceAtomic" | "unlockedAtomic"> | null {
  return state.areBalancesKnown ? getActiveAccount() : null;
}

/** The active account's. "" while it isn't known. */
export function getAddress(): string {
  return getActiveAccount()?.baseAddress ?? "";
}

/** Notes the open account. The function that it answers tells whether that is still the one on screen. */
export function currentAccount(): () => boolean {
  const isSameSession = currentSession();
  const { activeAccountIndex } = state;
  return () => isSameSession() && state.activeAccountIndex === activeAccountIndex;
}
