// The one Ethereum wallet that can be open, and its state as the page sees it. After every wait, callers
// check isOpen(session) or isCurrent(session, account) before they go on, since another wallet or account
// may have taken its place.
import type {
  EthereumNetwork,
  EthereumState,
  EthereumToken,
} from "../../contract/records/ethereum.js";
import type { RpcManager } from "../ethereum-rpc/manager.js";
import type { Stopwatch } from "../stopwatch.js";
import type { FileKey } from "../wallets/encrypted-file.js";
import type { createHeldPlans } from "../wallets/held-plans.js";
import { createPushedState } from "../wallets/pushed-state.js";
import type { AccountKey, EthereumWalletPayload, EthTxPlan, FeeReason } from "./model.js";

/** Several events often ask for the same refresh. */
export const REFRESH_DEBOUNCE_MS = 400;
export const POLL_INTERVAL_MS = 15_000;
/** The time from broadcasting a payment to the refresh that shows it. */
export const AFTER_SEND_REFRESH_MS = 1_500;

export interface HeldPlan {
  plan: EthTxPlan;
  /** The index of the account that the plan was made for; `from` is its address. */
  account: number;
  from: string;
  feeReasons: readonly FeeReason[];
}

export interface EthereumSession {
  /** Numbers the openings, so that two sessions with the same file can be told apart. */
  readonly instance: number;
  /** An absolute path. */
  readonly walletFile: string;
  /** Wiped when the wallet is closed, so that nothing can be saved after that. */
  readonly fileKey: FileKey;
  readonly network: EthereumNetwork;
  readonly chainId: number;
  readonly payload: EthereumWalletPayload;
  readonly manager: RpcManager;
  /** Called for every reading, since the user can add tokens at any time. */
  readonly tokensFor?: (network: EthereumNetwork) => readonly EthereumToken[];
  readonly spamFilterFor?: () => boolean;
  /** The proxy that is asked for the history. */
  readonly proxyBase?: string;
  /** Throws unless the key may sign now. Without this check, nothing is signed. */
  readonly authorize?: () => void;
  /** The time in epoch milliseconds, by which pending transactions are judged. */
  readonly now: () => number;
  readonly sleep: (ms: number) => Promise<unknown>;

  /** The active account's key, the only one in memory. */
  wallet: AccountKey;
  address: string;
  accountIndex: number;
  /** The operations that must end before the user can switch accounts. */
  readonly accountHolds: Set<{ reason: string }>;

  readonly plans: ReturnType<typeof createHeldPlans<HeldPlan>>;
  /** The hashes of transactions whose first broadcast is still running. */
  readonly broadcasting: Set<string>;
  /** The running pass over pending transactions, which all callers share. */
  settling: Promise<void> | null;
  /**
   * The URLs of the endpoints that may have a transaction that none has shown yet, keyed by hash. Any endpoint may have
   * one that an earlier session sent.
   */
  readonly handed: Map<string, Set<string>>;
  /** The newest block when an endpoint last showed a transaction, keyed by hash. */
  readonly shownAt: Map<string, number>;
  /** When a transaction was last checked, keyed by hash. */
  readonly checkedAt: Map<string, number>;
  /** Times what endpoints say about transactions. */
  readonly stopwatch: Stopwatch;

  /** The blocks that the accounts' balances are of, keyed by account index. Missing for those from the wallet file. */
  readonly balanceBlocks: Map<number, number>;
  /** The indexer's last complete answer for the active account. */
  lastGoodHistory: {
    feeds: { ethTxs: readonly unknown[]; tokenTxs: readonly unknown[] };
    at: number;
  } | null;
  scanBlockTimestamps: Map<number, number>;
  /** When to look for more accounts, in epoch milliseconds. Infinity while that happens, and once it is done. */
  accountSearchDueAt: number;
  /** When the histories of all accounts may be asked for again, in epoch milliseconds. */
  usageCheckDueAt: number;

  refreshBusy: boolean;
  refreshAgain: boolean;
  refreshTimer: NodeJS.Timeout | null;
  pollTimer: NodeJS.Timeout | null;
}

const INITIAL_STATE: EthereumState = {
  status: "stopped",
  walletFile: null,
  network: null,
  chainId: null,
  address: null,
  accountIndex: null,
  accounts: [],
  discoveringAccounts: false,
  endpoint: null,
  blockNumber: null,
  outdatedSince: null,
  refreshing: false,
  balance: null,
  historyUnavailable: null,
  txNotices: [],
  lastError: null,
  isWaitingForBlock: false,
};

export const {
  init,
  getState: getEthereumState,
  updateState,
  resetState,
} = createPushedState("eth:state", INITIAL_STATE);

let openSession: EthereumSession | null = null;

export function getSession(): EthereumSession | null {
  return openSession;
}

export function requireSession(): EthereumSession {
  assertOpen(openSession);
  return openSession;
}

export function isOpen(session: EthereumSession): boolean {
  return session === openSession;
}

export function assertOpen(session: EthereumSession | null): asserts session {
  if (!session || !isOpen(session)) throw new Error("No Ethereum wallet is open");
}

/** Whether the session is open and still on the account that the caller began with. */
export function isCurrent(session: EthereumSession, accountIndex: number): boolean {
  return isOpen(session) && session.accountIndex === accountIndex;
}

export function setSession(session: EthereumSession | null): void {
  openSession = session;
}
