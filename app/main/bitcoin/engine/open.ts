// Opens a wallet: decrypts its file, then keeps it in step with the network until it is closed.
import type { HDKey } from "@scure/bip32";
import type { BitcoinNetwork } from "../../../contract/records/bitcoin.js";
import type { ServerAddress } from "../../../contract/records/configuration.js";
import { createHeldPlans } from "../../wallets/held-plans.js";
import type { CreateConnection } from "../electrum/client.js";
import { ElectrumManager } from "../electrum/manager.js";
import { getNetwork, mnemonicToSeed, rootFromSeed } from "../keys.js";
import type { PendingRecord, WalletPayload } from "../model.js";
import { sanitizeRecords } from "../pending/sanitize-records.js";
import { deriveKey, loadRecords, recordsFileFor } from "../pending-store.js";
import { openWalletFile } from "../store.js";
import { createClaims } from "./claims.js";
import { close } from "./close.js";
import { recordsNoticeFor } from "./records-notice.js";
import { followConnection } from "./refresh.js";
import { followUp } from "./resend.js";
import {
  type BitcoinSession,
  DEFAULT_TIMING,
  getSession,
  isOpen,
  resetState,
  setSession,
  type Timing,
  updateState,
} from "./session.js";
import { settlePendingSends } from "./settle.js";
import { pendingView, viewOf } from "./view.js";
import { isFirstOpening } from "./wallet-files.js";

/** Servers are looked up for the network that the wallet file names, whatever the settings say. */
export interface OpenOptions {
  /** An absolute path. */
  walletFile: string;
  password: string;
  serversFor: (network: BitcoinNetwork) => readonly ServerAddress[];
  /** The server that worked last, which is tried first. */
  preferredFor?: (network: BitcoinNetwork) => ServerAddress | null;
  /** Called with the current server after every completed refresh. */
  onServerAdopted?: (server: ServerAddress, network: BitcoinNetwork) => void;
  createConnection?: CreateConnection;
  /**
   * createSession takes the three extra settings out again: the timeout and the backoff go to the
   * manager, the clock goes to the session, and the rest overrides DEFAULT_TIMING.
   */
  timing?: Partial<Timing> & {
    requestTimeoutMs?: number;
    maxBackoffMs?: number;
    now?: () => number;
  };
}

export interface OpenedWallet {
  ok: true;
  walletFile: string;
  network: BitcoinNetwork;
  /**
   * Identifies this opening rather than the wallet. The engine's isOpen compares it with the
   * current session.
   */
  instance: number;
}

/**
 * Counts up for as long as the process runs and isn't reset on closing, so the first opening gets
 * 1 and no later one reuses a number, even for the same file.
 */
let openings = 0;

/** Doesn't wait for any server: the phrase and the addresses are in the file. The state shows the connection. */
export function open(options: OpenOptions): OpenedWallet {
  const { walletFile } = options;
  const unlocked = unlock(options);
  // Up to here, the wallet that was open before is untouched.
  close();
  resetState({ status: "opening", walletFile });

  let session: BitcoinSession;
  let manager: ElectrumManager;
  try {
    ({ session, manager } = createSession(options, unlocked));
    setSession(session);
    // Comes before connect() starts the manager, so what it sets up is in place when the first
    // connection is made.
    followConnection(session, manager);
    // Payments from the records file are shown at once, before a server has answered.
    updateState({
      status: "connecting",
      network: session.network,
      pendingSends: pendingView(session),
      recordsNotice: recordsNoticeFor(session),
    });
  } catch (error) {
    // The earlier wallet was closed above and doesn't come back. This half-made opening is closed
    // as well, and the state starts afresh with the error, which the caller also receives.
    close();
    resetState({ lastError: (error as Error).message });
    throw error;
  }

  // Not awaited, so open() returns while the first connection is still being tried.
  void connect(session, manager);
  return { ok: true, walletFile, network: session.network, instance: session.instance };
}

/** The first attempt can take most of a minute. The manager keeps trying after it. */
async function connect(session: BitcoinSession, manager: ElectrumManager): Promise<void> {
  await manager.start();
  // The wallet may have been closed or replaced during the wait, and the message would then appear
  // in the state of another one.
  if (isOpen(session) && !manager.connected) {
    updateState({
      lastError: "No server has answered. Check your internet connection — retrying automatically",
    });
  }
}

interface UnlockedWallet {
  payload: WalletPayload;
  salt: Buffer;
  network: BitcoinNetwork;
  servers: readonly ServerAddress[];
  preferredServer: ServerAddress | null;
  root: HDKey;
  /**
   * Derived from the seed, not from the password, so it stays the same whatever password protects
   * the wallet file. The saved history uses this key too.
   */
  recordsKey: Uint8Array;
}

/**
 * Does what can fail because of the password, the file or the settings without changing the
 * session, so that open() can close the earlier wallet afterwards.
 */
function unlock({ walletFile, password, serversFor, preferredFor }: OpenOptions): UnlockedWallet {
  let file: ReturnType<typeof openWalletFile>;
  try {
    file = openWalletFile(walletFile, password);
  } catch (error) {
    // With a wallet open, the state describes that wallet, and a failed attempt at another file
    // must not wipe it. The caller gets the error in both cases.
    if (!getSession()) resetState({ lastError: (error as Error).message });
    throw error;
  }
  const { payload } = file;
  // A file that names no network is a mainnet wallet.
  const network = payload.network ?? "mainnet";
  getNetwork(network);
  const servers = serversFor(network);
  if (servers.length === 0) throw new Error(`No Electrum servers configured for ${network}`);
  const preferredServer = preferredFor?.(network) ?? null;

  const seed = mnemonicToSeed(payload.mnemonic, payload.passphrase);
  // Both keys must be computed before the finally block overwrites the seed with zeros. That block
  // also runs if a derivation throws, so the seed doesn't stay in memory then either.
  try {
    const keys = { root: rootFromSeed(seed), recordsKey: deriveKey(seed) };
    return { ...file, network, servers, preferredServer, ...keys };
  } finally {
    seed.fill(0);
  }
}

function createSession(
  options: OpenOptions,
  { payload, salt, network, servers, preferredServer, root, recordsKey }: UnlockedWallet,
): { session: BitcoinSession; manager: ElectrumManager } {
  const { walletFile, onServerAdopted, createConnection } = options;
  // What remains in `timing` must hold nothing but overrides of DEFAULT_TIMING, since it is spread
  // over the defaults below, both for the session and for the claims.
  const { requestTimeoutMs, maxBackoffMs, now = Date.now, ...timing } = options.timing ?? {};
  const recordsFile = recordsFileFor(walletFile);
  const { records, recordsBlocked } = readPending(recordsFile, recordsKey, network);
  const manager = new ElectrumManager({
    network,
    servers,
    preferredServer,
    createConnection,
    requestTimeoutMs,
    maxBackoffMs,
  });
  // Starts with no accounts, coins or history and with the stage "nothing", so empty lists don't
  // mean an empty wallet yet. Code that draws conclusions from them has to ask hasReached first.
  // The loaded records are split by `wasConfirmed`, so each lands in exactly one of `pending` and
  // `unsettled`.
  const session: BitcoinSession = {
    instance: ++openings,
    walletFile,
    salt,
    network,
    payload,
    root,
    manager,
    timing: { ...DEFAULT_TIMING, ...timing },
    now,
    onServerAdopted,

    recordsFile,
    recordsKey,
    recordsBlocked,
    pending: records.filter(({ wasConfirmed }) => !wasConfirmed),
    // These were confirmed, so the user hears about them only if the history says otherwise.
    unsettled: records.filter(({ wasConfirmed }) => wasConfirmed),
    paymentsOnTheirWay: { settle: settlePendingSends, view: viewOf, followUp },
    inFlight: new Set(),
    stopUnsaved: false,
    resendBusy: false,
    resendAgain: false,
    recheckTimer: null,
    plans: createHeldPlans(),

    accountNodes: new Map(),
    isNew: isFirstOpening(payload),
    accounts: null,
    utxos: [],
    history: [],
    claims: createClaims(manager, servers, { ...DEFAULT_TIMING, ...timing }),
    txCache: new Map(),
    stage: "nothing",
    refreshBusy: false,
    refreshAgain: false,
    refreshTimer: null,
    refreshDueAt: 0,
    refreshFailures: 0,
  };
  return { session, manager };
}

function readPending(
  recordsFile: string,
  recordsKey: Uint8Array,
  network: BitcoinNetwork,
): { records: PendingRecord[]; recordsBlocked: BitcoinSession["recordsBlocked"] } {
  const loaded = loadRecords(recordsFile, recordsKey, network);
  // A problem doesn't stop the wallet from opening. It is logged, and what it means for payments
  // is carried by `recordsBlocked`.
  if ("problem" in loaded) {
    const outcome =
      "keptAs" in loaded
        ? `It was kept as ${loaded.keptAs}, and the wallet opens with no payments on their way.`
        : "It is still in place, so no payment is made until the wallet is unlocked again and can read it.";
    console.warn(
      `[btc] the records file ${recordsFile} could not be used (${loaded.problem}). ${outcome}`,
    );
  }
  // Tests whether the property is present, not its value. A file that was set aside, with neither
  // property, gives null and so doesn't block.
  const recordsBlocked =
    "outOfReach" in loaded ? "out-of-reach" : "inTheWay" in loaded ? "in-the-way" : null;
  // Cleaned up before createSession splits them, so both lists are made of sanitized records.
  return { records: sanitizeRecords(loaded.records), recordsBlocked };
}
