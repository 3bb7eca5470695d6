// The one Bitcoin wallet that can be open, and its state as the page sees it. After every wait, callers check
// isOpen(session) before they go on, since another wallet may have taken its place.
import type { HDKey } from "@scure/bip32";
import type { BitcoinNetwork, BitcoinState } from "../../../contract/records/bitcoin.js";
import type { ServerAddress } from "../../../contract/records/configuration.js";
import type { createHeldPlans } from "../../wallets/held-plans.js";
import { createPushedState } from "../../wallets/pushed-state.js";
import type {
  CoinEntry,
  DiscoveredAccount,
  ElectrumRequests,
  HistoryItem,
  PendingRecord,
  RecordsErrorCode,
  TxCache,
  TxPlan,
  WalletPayload,
} from "../model.js";
import type { Claims } from "./claims.js";

/** A transaction touches several addresses, and each sends its own notification. */
export const REFRESH_DEBOUNCE_MS = 400;

export const DEFAULT_TIMING = {
  lostReplySpanMs: 20_000,
  lostReplyRounds: 5,
  lostReplyPauseMs: 3_000,
  /** The time from a server's taking a payment to the refresh that shows it. */
  afterSendRefreshMs: 1_500,
  /** 0 turns off the checks on pending payments between refreshes. */
  pendingRecheckMs: 60_000,
  /** The pauses before a failed refresh is retried. The last one repeats. */
  refreshRetryDelaysMs: [2_000, 5_000, 15_000, 30_000, 60_000],
  /** How long a server may take for the first look at the wallet. Each further one may take twice as long. */
  firstLookMs: 15_000,
  /** How long other servers must contradict the current one before the wallet leaves it. */
  disputeMs: 60_000,
  /** The pause before they are asked again. */
  disputePauseMs: 10_000,
  forgetRetries: 3,
  forgetRetryPauseMs: 500,
};
export type Timing = typeof DEFAULT_TIMING;

/** What the engine needs of its connection to the servers. */
export interface SessionManager extends ElectrumRequests {
  readonly connected: boolean;
  stop(): void;
  /** Tries at once to connect, if there is no connection, and waits a few seconds for it. */
  connectNow(): Promise<void>;
  /** Checks the connection after a sleep. */
  wake(): Promise<void>;
  /** Switches to another server if one answers. */
  leaveServer(): Promise<void>;
}

/** What a refresh does about pending payments. Passed in, since they request refreshes themselves. */
export interface PaymentsOnTheirWay {
  /** Closes the records that are decided by the coins and the history just read. */
  settle(session: BitcoinSession): void;
  /** Pending payments as the page sees them, and the balance that is left without them. */
  view(session: BitcoinSession): Partial<BitcoinState>;
  /**
   * Called on every new connection and after every refresh, even a failed one. Asks about the live payments again, in
   * the background.
   */
  followUp(session: BitcoinSession): void;
}

/**
 * What the wallet knows of its coins and its history, in this order. With "from-file" they are those of the last
 * time: they are shown, but before a payment a server must confirm the coins that it spends. With
 * "coins-confirmed" that has happened for all coins. Only with "complete" does a payment that the history doesn't
 * show, or one that contradicts it, mean anything.
 */
const STAGES = ["nothing", "from-file", "coins-confirmed", "complete"] as const;
export type Stage = (typeof STAGES)[number];

export interface HeldPlan {
  plan: TxPlan;
  /** The payee's output script. */
  payScript: string;
}

export interface BitcoinSession {
  /** Numbers the openings, so that two sessions with the same file can be told apart. */
  readonly instance: number;
  /** An absolute path. */
  readonly walletFile: string;
  /** The salt in the wallet's file, by which the file is recognised. */
  readonly salt: Buffer;
  readonly network: BitcoinNetwork;
  readonly payload: WalletPayload;
  readonly root: HDKey;
  readonly manager: SessionManager;
  readonly timing: Timing;
  /** The time in epoch milliseconds, by which pending payments are judged. */
  readonly now: () => number;
  readonly onServerAdopted?: (server: ServerAddress, network: BitcoinNetwork) => void;

  readonly recordsFile: string;
  /** Null once the wallet is closed. */
  recordsKey: Uint8Array | null;
  /** Why the records file can't be used until the next unlock. */
  readonly recordsBlocked: "out-of-reach" | "in-the-way" | null;
  /** Payments that the history doesn't show. */
  pending: PendingRecord[];
  /** Payments that the history shows, but that aren't final: the network can still drop them. */
  unsettled: PendingRecord[];
  readonly paymentsOnTheirWay: PaymentsOnTheirWay;
  /** The ids of payments that a running `send` is still working on. */
  readonly inFlight: Set<string>;
  /** A record was stopped in memory, but that couldn't be saved. */
  stopUnsaved: boolean;
  resendBusy: boolean;
  resendAgain: boolean;
  recheckTimer: NodeJS.Timeout | null;
  readonly plans: ReturnType<typeof createHeldPlans<HeldPlan>>;

  /** Private nodes, keyed by "purpose/account". */
  readonly accountNodes: Map<string, HDKey>;
  /** The wallet was just created, so none of its addresses can have been used before. */
  readonly isNew: boolean;
  /** Null before the first scan. */
  accounts: DiscoveredAccount[] | null;
  utxos: CoinEntry[];
  history: HistoryItem[];
  readonly claims: Claims;
  readonly txCache: TxCache;
  stage: Stage;
  refreshBusy: boolean;
  refreshAgain: boolean;
  refreshTimer: NodeJS.Timeout | null;
  /** As `performance.now()` gives it. */
  refreshDueAt: number;
  refreshFailures: number;
}

/**
 * The page gets a sentence for `why`. The message may contain a path, except for "replaced", where it is written for the
 * user.
 */
export class RecordsError extends Error {
  override readonly name = "RecordsError";

  constructor(
    readonly why: RecordsErrorCode,
    detail?: string,
  ) {
    super(detail ?? why);
  }
}

const INITIAL_STATE: BitcoinState = {
  status: "stopped",
  walletFile: null,
  network: null,
  server: null,
  wrongServer: null,
  tipHeight: null,
  tipTime: null,
  scanning: false,
  progress: null,
  balance: null,
  isCutShort: false,
  hasReceived: null,
  pendingSends: [],
  recordsNotice: null,
  lastError: null,
};

export const {
  init,
  getState: getBitcoinState,
  updateState,
  resetState,
} = createPushedState("btc:state", INITIAL_STATE);

let openSession: BitcoinSession | null = null;

export function getSession(): BitcoinSession | null {
  return openSession;
}

export function requireSession(): BitcoinSession {
  if (!openSession) throw new Error("No Bitcoin wallet is open");
  return openSession;
}

export function isOpen(session: BitcoinSession): boolean {
  return session === openSession;
}

export function hasReached({ stage }: Pick<BitcoinSession, "stage">, wanted: Stage): boolean {
  return STAGES.indexOf(stage) >= STAGES.indexOf(wanted);
}

export function setSession(session: BitcoinSession | null): void {
  openSession = session;
}
