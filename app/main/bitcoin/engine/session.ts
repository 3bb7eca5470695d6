// The one Bitcoin wallet that can be open, and the record of it that the page sees. Whoever waited for
// anything asks isOpen(session) before going on: another wallet may have taken its place.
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
  Purpose,
  RecordsErrorCode,
  TxCache,
  TxPlan,
  WalletPayload,
} from "../model.js";

/** A transaction touches several addresses, each with a notification of its own. */
export const REFRESH_DEBOUNCE_MS = 400;

export const DEFAULT_TIMING = {
  lostReplySpanMs: 20_000,
  lostReplyRounds: 5,
  lostReplyPauseMs: 3_000,
  /** From a server's taking a payment to the refresh that shows it. */
  afterSendRefreshMs: 1_500,
  /** 0 turns off the look at payments on their way between refreshes. */
  pendingRecheckMs: 60_000,
  /** Before another try after a failed refresh. The last pause repeats. */
  refreshRetryDelaysMs: [2_000, 5_000, 15_000, 30_000, 60_000],
  forgetRetries: 3,
  forgetRetryPauseMs: 500,
};
export type Timing = typeof DEFAULT_TIMING;

/** What the engine needs of the connection that it keeps to the servers. */
export interface SessionManager extends ElectrumRequests {
  readonly connected: boolean;
  stop(): void;
  /** Ends the current connection as if it had been lost, which makes it look for a new one. */
  dropConnection(error: Error): void;
  /** Goes on to another server if one answers. */
  leaveServer(): Promise<void>;
}

/** What a refresh does about payments on their way. Handed to it, since they ask for refreshes themselves. */
export interface PaymentsOnTheirWay {
  /** Closes the records that the coins and history just read decide. */
  settle(session: BitcoinSession): void;
  /** How the page sees them, and the balance that is left without them. */
  view(session: BitcoinSession): Partial<BitcoinState>;
  /** After every refresh, whatever came of it: asks about the live ones again, without being waited for. */
  followUp(session: BitcoinSession): void;
}

export interface HeldPlan {
  plan: TxPlan;
  /** The payee's output script. */
  payScript: string;
}

export interface BitcoinSession {
  /** Which opening of a wallet this is. */
  readonly instance: number;
  /** The absolute path. */
  readonly walletFile: string;
  readonly network: BitcoinNetwork;
  readonly payload: WalletPayload;
  readonly root: HDKey;
  readonly manager: SessionManager;
  readonly timing: Timing;
  /** Epoch milliseconds, by which payments on their way are timed. */
  readonly now: () => number;
  readonly onServerAdopted?: (server: ServerAddress, network: BitcoinNetwork) => void;

  readonly recordsFile: string;
  /** Null once the wallet is closed. */
  recordsKey: Uint8Array | null;
  /** Why the records file can't be used until the next unlock. */
  readonly recordsBlocked: "out-of-reach" | "in-the-way" | null;
  pending: PendingRecord[];
  /** Payments that the history shows, but not for good yet: the network can still forget them. */
  unsettled: PendingRecord[];
  readonly paymentsOnTheirWay: PaymentsOnTheirWay;
  /** The transactions that a send is still broadcasting itself. */
  readonly inFlight: Set<string>;
  /** A record was stopped in memory only. */
  stopUnsaved: boolean;
  resendBusy: boolean;
  resendAgain: boolean;
  recheckTimer: NodeJS.Timeout | null;
  recheckBusy: boolean;
  readonly plans: ReturnType<typeof createHeldPlans<HeldPlan>>;

  readonly scanPurposes: readonly Purpose[];
  /** Private nodes by "purpose/account". */
  readonly accountNodes: Map<string, HDKey>;
  /** None of its addresses can have been used before it was opened. */
  readonly isNew: boolean;
  /** Null before the first walk. */
  accounts: DiscoveredAccount[] | null;
  utxos: CoinEntry[];
  history: HistoryItem[];
  /** By script hash, what `historyKey` gave at the last completed refresh. */
  addressHistories: Map<string, string | null>;
  readonly txCache: TxCache;
  /** A refresh has completed. */
  everSynced: boolean;
  refreshBusy: boolean;
  refreshAgain: boolean;
  refreshTimer: NodeJS.Timeout | null;
  /** Of `performance.now()`. */
  refreshDueAt: number;
  refreshFailures: number;
}

/** The page is told the sentence for `why`, never the message, which may hold a path. */
export class RecordsError extends Error {
  override readonly name = "RecordsError";

  constructor(
    readonly why: RecordsErrorCode,
    detail?: string,
  ) {
    super(detail ?? why);
  }
}

export class CoinCheckError extends Error {
  override readonly name = "CoinCheckError";

  constructor(cause: unknown) {
    super("Could not fetch a funding transaction", { cause });
  }
}

const INITIAL_STATE: BitcoinState = {
  status: "stopped",
  walletFile: null,
  network: null,
  server: null,
  tipHeight: null,
  scanning: false,
  progress: null,
  balance: null,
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

export function setSession(session: BitcoinSession | null): void {
  openSession = session;
}
