// The changing data of the Monero page, in one record that its modules read and write directly, and the
// password of the open wallet.
import type { MoneroState } from "../../bridge/records/monero.js";
import { createSession } from "../lib/session/session.js";

export interface MoneroAccount {
  index: number;
  label: string;
  baseAddress: string;
  balanceAtomic: bigint;
  unlockedAtomic: bigint;
}

/** Of an account: a figure that belongs to another one is shown nowhere. */
export interface AccountStamp {
  walletFile: string;
  accountIndex: number;
}

export interface AccountBalance extends AccountStamp {
  balanceAtomic: bigint;
  unlockedAtomic: bigint;
}

export interface AccountAddress extends AccountStamp {
  address: string;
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
  accounts: MoneroAccount[];
  activeAccountIndex: number;
  /** Of all accounts. */
  totalBalanceAtomic: bigint;
  totalUnlockedAtomic: bigint;
  /** Read through `getBalance` and `getAddress`, which know whether they belong to the open account. */
  lastBalance: AccountBalance | null;
  lastAddress: AccountAddress | null;
  /** The active account's, newest first. */
  history: MoneroTransfer[];
  /** The unit of the amount field. */
  sendAmountMode: "XMR" | "USD";
  /** From the confirmation until the outcome is known. */
  sendInProgress: boolean;
  /** The page itself has the program stopped or restarted: its end is no crash. */
  intentionalBackendStop: boolean;
}

export const state: MoneroPageState = {
  currentWalletFile: "",
  program: { status: "stopped" },
  accounts: [],
  activeAccountIndex: 0,
  totalBalanceAtomic: 0n,
  totalUnlockedAtomic: 0n,
  lastBalance: null,
  lastAddress: null,
  history: [],
  sendAmountMode: "XMR",
  sendInProgress: false,
  intentionalBackendStop: false,
};

export const session = createSession(state);
export const {
  getSessionPassword,
  setSessionPassword,
  currentSession,
  isUnlocked,
  isWalletOpen,
  onSessionChange,
} = session;

/** Null until the open account's balance has been read. */
export function getBalance(): AccountBalance | null {
  return isOfOpenAccount(state.lastBalance) ? state.lastBalance : null;
}

/** "" until the open account's address has been read. */
export function getAddress(): string {
  return isOfOpenAccount(state.lastAddress) ? state.lastAddress.address : "";
}

/** Notes the open account. The function that it answers tells whether that is still the one on screen. */
export function currentAccount(): () => boolean {
  const isSameSession = currentSession();
  const { activeAccountIndex } = state;
  return () => isSameSession() && state.activeAccountIndex === activeAccountIndex;
}

function isOfOpenAccount<Figure extends AccountStamp>(figure: Figure | null): figure is Figure {
  if (!figure || !isWalletOpen()) return false;
  const { currentWalletFile, activeAccountIndex } = state;
  return figure.walletFile === currentWalletFile && figure.accountIndex === activeAccountIndex;
}
