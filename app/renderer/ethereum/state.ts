// The changing data of the Ethereum page, in one record that its modules read and write directly, and the
// password of the open wallet.
import type {
  AccountView,
  EthereumHistoryRow,
  EthereumState,
  FeeLadderView,
  TokenBalance,
} from "../../contract/records/ethereum.js";
import { createSession } from "../lib/session/session.js";

interface EthereumPageState {
  /** The path that the main process has answered, once the wallet is open. */
  currentWalletFile: string;
  /** The last one pushed or asked for; null while the wallet is locked. */
  lastEthState: EthereumState | null;
  accounts: AccountView[];
  /** Everything below belongs to this account. */
  activeAccountIndex: number;
  receiveAddress: string;
  receivePath: string;
  /** Null while it isn't known. */
  balanceWei: bigint | null;
  tokens: TokenBalance[];
  history: EthereumHistoryRow[];
  /** Null for ether. */
  sendAsset: TokenBalance | null;
  /** The unit of the amount field: dollars, or the asset's own. */
  sendAmountMode: "ETH" | "USD";
  /** Everything is to be sent: the amount field holds a hint only. */
  sendSweep: boolean;
  feeTiers: FeeLadderView | null;
  /** The engine sends a payment. Questions that come before it don't count. */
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
  tokens: [],
  history: [],
  sendAsset: null,
  sendAmountMode: "ETH",
  sendSweep: false,
  feeTiers: null,
  sendInProgress: false,
};

/** A change of account ends a session, too, though the wallet stays unlocked. */
export const session = createSession(state);
export const {
  getSessionPassword,
  setSessionPassword,
  currentSession,
  isUnlocked,
  onSessionChange,
} = session;
