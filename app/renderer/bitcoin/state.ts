// The Bitcoin page's mutable state, in one record that its modules read and write directly, and the open
// wallet's password.
import type {
  BitcoinHistoryRow,
  BitcoinState,
  FeeTiers,
  PendingHistoryRow,
} from "../../contract/records/bitcoin.js";
import { createSession } from "../lib/session/session.js";

/** The wallet's amounts in satoshis. */
export interface WalletFigures {
  confirmedSat: bigint;
  /** What "Max" can send. */
  sendableSat: bigint;
  totalSat: bigint;
  pendingSat: bigint;
  /** The file of the wallet that these amounts belong to. */
  balanceForWallet: string;
}

export interface BitcoinPageState extends WalletFigures {
  /** The path that the main process returned when it opened the wallet. */
  currentWalletFile: string;
  /** The wallet's very first address, used or not; "" until it is known. */
  firstAddress: string;
  /** The next unused address, once it is known. */
  receiveAddress: string;
  receivePath: string;
  /** The latest engine state, pushed or requested; null while the wallet is locked. */
  lastBtcState: BitcoinState | null;
  history: (BitcoinHistoryRow | PendingHistoryRow)[];
  sendAmountMode: "BTC" | "USD";
  /** The user chose to send everything, so the amount field only holds a hint. */
  sendSweep: boolean;
  feeTiers: FeeTiers | null;
  /** The engine is sending a payment. The questions before that don't count. */
  sendInProgress: boolean;
}

export const state: BitcoinPageState = {
  currentWalletFile: "",
  firstAddress: "",
  receiveAddress: "",
  receivePath: "",
  lastBtcState: null,
  confirmedSat: 0n,
  sendableSat: 0n,
  totalSat: 0n,
  pendingSat: 0n,
  balanceForWallet: "",
  history: [],
  sendAmountMode: "BTC",
  sendSweep: false,
  feeTiers: null,
  sendInProgress: false,
};

export const session = createSession(state);
export const {
  getSessionPassword,
  setSessionPassword,
  currentSession,
  isUnlocked,
  onSessionChange,
} = session;
