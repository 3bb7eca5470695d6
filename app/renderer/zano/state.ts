// The Zano page's mutable state, in one record that its modules read and write directly, and the open
// wallet's password.
import type { ListedContact } from "../../contract/records/contacts.js";
import { QUSD_ASSET_ID, type AssetDescription } from "../../contract/zano-assets.js";
import { createSession } from "../lib/session/session.js";

export interface BalanceEntry {
  totalAtomic: bigint;
  unlockedAtomic: bigint;
  awaitingInAtomic: bigint;
  awaitingOutAtomic: bigint;
  /** Including locked ones. Missing if the wallet program doesn't say. */
  coins?: { count: bigint; largestAtomic: bigint };
  /** The node's description of the asset, as received. */
  assetInfo: unknown;
}

export interface LockedUnlock {
  /** Until the last pending transfer is confirmed. */
  blocksRemaining: number;
  pendingCount: number;
  computedAtMs: number;
}

export interface ZanoPageState {
  currentWalletFile: string;
  /** The wallet's base address, once it is known. */
  walletAddress: string;
  selectedAssetId: string;
  balancesById: Map<string, BalanceEntry>;
  /** The descriptions of all known assets, including those without a balance. */
  assetsById: Map<string, AssetDescription>;
  /** The wallet can't pay, and its balances may include money that has been spent. Known before they are. */
  isViewOnly: boolean;
  lastZanoUnlockedAtomic: bigint | null;
  lastZanoTotalAtomic: bigint | null;
  /** Counted from 0. */
  historyPage: number;
  /** Whether the session's first history has been shown. */
  historyInitialized: boolean;
  /** An asset's id, or "all". */
  historyAssetFilter: string;
  historySearch: string;
  hideMiningTxs: boolean;
  /** Hashes of the incoming transfers seen in this session: only new ones are announced. */
  knownIncomeTxs: Set<string>;
  lockedUnlock: LockedUnlock | null;
  sendAmountMode: "ASSET" | "USD";
  contacts: ListedContact[];
  /** What the Send form's address field was resolved to. */
  resolvedAlias: { alias: string; address: string } | null;
  /** The aliases of the wallet's address, without the leading @. Anybody can register one for it. */
  aliases: string[];
  /** A chain size: one more than the height of the top block. */
  daemonHeight: number | null;
  /** The height of the wallet's top block. */
  walletHeight: number | null;
  uiBusy: boolean;
  uiBusyReason: string;
  /** The page is busy only because the user is choosing a file. */
  isChoosingFile: boolean;
  /** The page itself asked the backend to stop, so nothing may restart it. */
  intentionalBackendStop: boolean;
  sendInProgress: boolean;
  /** The rescan holds the wallet file and keeps the backend stopped. */
  rescanInProgress: boolean;
}

export const state: ZanoPageState = {
  currentWalletFile: "",
  walletAddress: "",
  selectedAssetId: QUSD_ASSET_ID,
  balancesById: new Map(),
  assetsById: new Map(),
  isViewOnly: false,
  lastZanoUnlockedAtomic: null,
  lastZanoTotalAtomic: null,
  historyPage: 0,
  historyInitialized: false,
  historyAssetFilter: "all",
  historySearch: "",
  hideMiningTxs: true,
  knownIncomeTxs: new Set(),
  lockedUnlock: null,
  sendAmountMode: "ASSET",
  contacts: [],
  resolvedAlias: null,
  aliases: [],
  daemonHeight: null,
  walletHeight: null,
  uiBusy: false,
  uiBusyReason: "",
  isChoosingFile: false,
  intentionalBackendStop: false,
  sendInProgress: false,
  rescanInProgress: false,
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
  walletLeft,
} = session;
