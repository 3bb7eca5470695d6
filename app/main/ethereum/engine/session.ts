// The one Ethereum wallet that can be open, and the record of it that the page sees. Whoever waited for
// anything asks isOpen(session) or isCurrent(session, account) before going on: another wallet or another
// account may have taken its place.
import type {
  EthereumNetwork,
  EthereumState,
  EthereumToken,
} from "../../../contract/records/ethereum.js";
import type { FileKey } from "../../wallets/encrypted-file.js";
import type { createHeldPlans } from "../../wallets/held-plans.js";
import { createPushedState } from "../../wallets/pushed-state.js";
import type { AccountKey, EthereumWalletPayload, EthTxPlan, FeeReason } from "../model.js";
import type { RpcManager } from "../rpc/manager.js";

/** Several events often ask for the same refresh. */
export const REFRESH_DEBOUNCE_MS = 400;
export const POLL_INTERVAL_MS = 15_000;
/** From a payment's going out to the refresh that shows it. */
export const AFTER_SEND_REFRESH_MS = 1_500;

export interface HeldPlan {
  plan: EthTxPlan;
  /** The index of the account that it was made for, and that account's address. */
  account: number;
  from: string;
  feeReasons: readonly FeeReason[];
}

export interface EthereumSession {
  /** Which opening of a wallet this is. */
  readonly instance: number;
  /** The absolute path. */
  readonly walletFile: string;
  /** Forgotten once the wallet is closed, so that nothing is saved after that. */
  readonly fileKey: FileKey;
  readonly network: EthereumNetwork;
  readonly chainId: number;
  readonly payload: EthereumWalletPayload;
  readonly manager: RpcManager;
  /** Asked anew for every reading, since the user can add tokens at any time. */
  readonly tokensFor?: (network: EthereumNetwork) => readonly EthereumToken[];
  readonly spamFilterFor?: () => boolean;
  /** Where the history is asked for. */
  readonly proxyBase?: string;
  /** Fails unless the key may sign now. Without it nothing is signed. */
  readonly authorize?: () => void;
  /** Epoch milliseconds, by which transactions on their way are timed. */
  readonly now: () => number;
  readonly sleep: (ms: number) => Promise<unknown>;

  /** The key of the active account, the only one that is held. */
  wallet: AccountKey;
  address: string;
  accountIndex: number;
  /** What must end before another account can be chosen. */
  readonly accountHolds: Set<{ reason: string }>;

  readonly plans: ReturnType<typeof createHeldPlans<HeldPlan>>;
  /** The transactions that a send is still broadcasting itself. */
  readonly broadcasting: Set<string>;
  /** The running look at transactions on their way, which callers share. */
  settling: Promise<void> | null;
  /** By hash, for how long the endpoints have refused a transaction without a break. */
  readonly refusalRuns: Map<string, { since: number; seenAt: number; long: boolean }>;
  /** Their bytes may lie with any endpoint, since an earlier session may have ended while sending them. */
  readonly handedAnywhere: Set<string>;
  /** By hash, when a transaction was last looked for. */
  readonly givenUpLookedAt: Map<string, number>;
  /** By hash, since when no endpoint has shown it. */
  readonly missingSince: Map<string, number>;
  /** What only one endpoint says of a transaction, and for how long it has. */
  readonly loneClaims: Map<string, { since: number; seenAt: number }>;

  /** By endpoint, until when it isn't asked for fees. */
  readonly feeRestUntil: Map<string, number>;
  /** Of the active account. */
  lastGoodHistory: {
    feeds: { ethTxs: readonly unknown[]; tokenTxs: readonly unknown[] };
    at: number;
  } | null;
  scanBlockTimestamps: Map<number, number>;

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
  refreshing: false,
  balance: null,
  historyUnavailable: null,
  txNotices: [],
  lastError: null,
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
  if (!openSession) throw new Error("No Ethereum wallet is open");
  return openSession;
}

export function isOpen(session: EthereumSession): boolean {
  return session === openSession;
}

/** Whether the session is open and still on the account that the caller began with. */
export function isCurrent(session: EthereumSession, accountIndex: number): boolean {
  return isOpen(session) && session.accountIndex === accountIndex;
}

export function setSession(session: EthereumSession | null): void {
  openSession = session;
}
