// The Ethereum page's mutable state, in one record that its modules read and write directly, and the open
// wallet's password.
import type {
  AccountView,
  EthereumHistoryRow,
  EthereumState,
  FeeLadderView,
  TokenBalance,
  UnlistedToken,
} from "../../contract/records/ethereum.js";
import { createSession } from "../lib/session/session.js";

interface EthereumPageState {
  /** The path that the main process returned when it opened the wallet. */
  currentWalletFile: string;
  /** The latest engine state, pushed or requested; null while the wallet is locked. */
  lastEthState: EthereumState | null;
  accounts: AccountView[];
  /** Everything below belongs to this account. */
  activeAccountIndex: number;
  receiveAddress: string;
  receivePath: string;
  /** Null while unknown. */
  balanceWei: bigint | null;
  /** What pending transactions leave of it. */
  spendableWei: bigint | null;
  /** All tokens that the wallet knows, also those that the user has hidden. */
  tokens: TokenBalance[];
  history: EthereumHistoryRow[];
  /** The tokens in the account's transfers that `tokens` lacks. */
  unlistedTokens: UnlistedToken[];
  /** Null for ether. */
  sendAsset: TokenBalance | null;
  /** The unit of the amount field: dollars, or the asset's own. */
  sendAmountMode: "ETH" | "USD";
  /** The user chose to send everything, so the amount field only holds a hint. */
  sendSweep: boolean;
  feeTiers: FeeLadderView | null;
  /** The engine is sending a payment. The questions before that don't count. */
  sendInProgress: boolean;
}

export const state: EthereumPageState = {
  currentWalletFile: "",
  lastEthState: null,
  accounts: [],
  activeAccountIndex: 0,
  receiveAddress: "",
  receivePath: "",
  balanceWei: null,
  spendableWei: null,
  tokens: [],
  history: [],
  unlistedTokens: [],
  sendAsset: null,
  sendAmountMode: "ETH",
  sendSweep: false,
  feeTiers: null,
  sendInProgress: false,
};

/** Switching accounts also ends a session, although the wallet stays unlocked. */
export const session = createSession(state);
export const {
  getSessionPassword,
  setSessionPassword,
  currentSession,
  isUnlocked,
  onSessionChange,
} = session;
