// The changing data of the Bitcoin page, in one record that its modules read and write directly, and the
// password of the open wallet.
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
  totalSat: bigint;
  pendingSat: bigint;
  /** The wallet that they belong to. */
  balanceForWallet: string;
}

export interface BitcoinPageState extends WalletFigures {
  /** The path that the main process has answered, once the wallet is open. */
  currentWalletFile: string;
  /** The next unused address, once it is known. */
  receiveAddress: string;
  receivePath: string;
  /** The last one pushed or asked for; null while the wallet is locked. */
  lastBtcState: BitcoinState | null;
  history: (BitcoinHistoryRow | PendingHistoryRow)[];
  sendAmountMode: "BTC" | "USD";
  /** Everything is to be sent: the amount field holds a hint only. */
  sendSweep: boolean;
  feeTiers: FeeTiers | null;
  /** The engine sends a payment. Questions that come before it don't count. */
  sendInProgress: boolean;
}

export const state: BitcoinPageState = {
  currentWalletFile: "",
  receiveAddress: "",
  receivePath: "",
  lastBtcState: null,
  confirmedSat: 0n,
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
