// Keeps the open wallet in step with the network, with a refresh for every new connection, block and
// payment.
import type { ServerAddress } from "../../../contract/records/configuration.js";
import type { ElectrumManager } from "../electrum/manager.js";
import { DEFAULT_PURPOSE } from "../keys.js";
import { badAnswer } from "../sync/answers.js";
import { createWalletSync, type WalletContents, type WalletSync } from "../sync/wallet-sync.js";
import { accountNode } from "./account-node.js";
import {
  type BitcoinSession,
  getBitcoinState,
  isOpen,
  REFRESH_DEBOUNCE_MS,
  updateState,
} from "./session.js";
import { statusProblem } from "./status-problem.js";

const HEADERS = "blockchain.headers.subscribe";
const ADDRESS = "blockchain.scripthash.subscribe";

/** What each session has learned from its servers. */
const syncs = new WeakMap<BitcoinSession, WalletSync>();

export function followConnection(session: BitcoinSession, manager: ElectrumManager): void {
  const { network, scanPurposes: purposes, txCache } = session;
  const sync = createWalletSync({
    connection: manager,
    network,
    purposes,
    accountNode: (purpose, account) => accountNode(session, purpose, account),
    txCache,
    isPaid: (scriptHex) =>
      [...session.pending, ...session.unsettled].some(({ payScript }) => payScript === scriptHex),
  });
  syncs.set(session, sync);

  let lastServer: ServerAddress | null = null;
  manager.on("status", ({ state, server }) => {
    if (!isOpen(session) || state === "stopped") return;
    if (state !== "connected") {
      updateState({ status: session.everSynced ? "running" : "connecting", server: null });
      return;
    }
    if (server.host !== lastServer?.host || server.port !== lastServer.port) sync.forgetPace();
    lastServer = server;
    sync.forgetStatuses();
    // A first scan that the old connection left unfinished continues.
    const goesOn = session.refreshBusy && !session.everSynced;
    updateState({ server, lastError: null, ...(goesOn && { status: "scanning" }) });
    void startConnection(session, manager, server);
  });
  manager.on("notification", (method, [first, second]) => {
    if (!isOpen(session)) return;
    if (method === HEADERS) {
      noteTip(first);
      // The notification of a payment can get lost, and this address is waiting for one.
      const scriptHash = nextReceiveHash(session);
      if (scriptHash) sync.forgetStatuses(scriptHash);
    } else if (method === ADDRESS) sync.noteStatus(String(first), second);
    else return;
    scheduleRefresh(session);
  });
}

/**
 * Many servers answer the handshake and are useless after it, so only one that has brought the wallet up to
 * date counts.
 */
function tellAdopted({ onServerAdopted, network }: BitcoinSession): void {
  const { server } = getBitcoinState();
  try {
    if (server) onServerAdopted?.(server, network);
  } catch (error) {
    // Remembering a server only makes the next unlock faster.
    console.warn("[btc] could not remember the server:", (error as Error).message);
  }
}

/** Without an answer there would be no news of blocks on this connection, so the request is repeated. */
async function startConnection(
  session: BitcoinSession,
  manager: ElectrumManager,
  server: ServerAddress,
): Promise<void> {
  // `currentServer` is a new object for each connection.
  const isCurrent = () => isOpen(session) && manager.currentServer === server;
  const pausesMs = session.timing.refreshRetryDelaysMs;
  for (let failures = 0; isCurrent(); failures++) {
    try {
      const header = await manager.request(HEADERS);
      if (!isCurrent()) return;
      if (!noteTip(header)) throw badAnswer("The server sent a block header that is not one");
      scheduleRefresh(session, 0);
      return;
    } catch (error) {
      if (!isCurrent()) return;
      updateState({ lastError: statusProblem(error) });
      void manager.leaveServer();
    }
    const pauseMs = pausesMs[failures] ?? pausesMs.at(-1);
    await new Promise((resolve) => setTimeout(resolve, pauseMs).unref());
  }
}

/** The script hash of the address that the user is shown. */
function nextReceiveHash({ accounts }: BitcoinSession): string | undefined {
  const own = accounts?.find(
    ({ purpose, account }) => purpose === DEFAULT_PURPOSE && account === 0,
  );
  return own?.receive.entries[own.receive.nextIndex]?.scriptHash;
}

function noteTip(header: unknown): boolean {
  const { height } = (header ?? {}) as { height?: unknown };
  if (!Number.isInteger(height)) return false;
  updateState({ tipHeight: height as number });
  return true;
}

/** Schedules one refresh at a time. The earlier due time wins, so a burst of events never delays it. */
export function scheduleRefresh(session: BitcoinSession, delayMs = REFRESH_DEBOUNCE_MS): void {
  if (!isOpen(session)) return;
  const waitMs = Math.max(0, delayMs);
  const dueAt = performance.now() + waitMs;
  if (session.refreshTimer) {
    if (session.refreshDueAt <= dueAt) return;
    clearTimeout(session.refreshTimer);
  }
  session.refreshDueAt = dueAt;
  session.refreshTimer = setTimeout(() => {
    session.refreshTimer = null;
    refresh(session).catch((error: unknown) => {
      if (!isOpen(session)) return;
      updateState({ scanning: false, lastError: statusProblem(error) });
      void session.manager.leaveServer();
      retryLater(session);
    });
  }, waitMs);
  session.refreshTimer.unref();
}

/** Asks again about all addresses, or those given, when something doesn't fit what the server said. */
export function refreshInDoubt(
  session: BitcoinSession,
  scriptHashes: readonly (string | undefined)[] = [undefined],
): void {
  for (const scriptHash of scriptHashes) syncs.get(session)?.forgetStatuses(scriptHash);
  scheduleRefresh(session, 0);
}

async function refresh(session: BitcoinSession): Promise<void> {
  if (!isOpen(session) || !session.manager.connected) return;
  if (session.refreshBusy) {
    session.refreshAgain = true;
    return;
  }
  session.refreshBusy = true;
  const started = performance.now();
  try {
    updateState({ status: session.everSynced ? "running" : "scanning", scanning: true });
    const contents = await syncs.get(session)!.read({
      tipHeight: () => getBitcoinState().tipHeight ?? 0,
      onProgress: (progress) => {
        if (isOpen(session) && !session.everSynced) updateState({ progress });
      },
    });
    if (!isOpen(session)) return;
    takeContents(session, contents);
    void checkClaims(session, contents);
    const { utxos, history } = contents;
    const elapsedMs = Math.round(performance.now() - started);
    console.log(
      `[btc] refresh done in ${elapsedMs}ms — ${utxos.length} utxo(s), ${history.length} tx(s)`,
    );
  } finally {
    session.refreshBusy = false;
    if (session.refreshAgain) {
      session.refreshAgain = false;
      scheduleRefresh(session);
    }
    if (isOpen(session)) session.paymentsOnTheirWay.followUp(session);
  }
}

/** Takes over everything at once, so that a half-known balance is never shown. */
function takeContents(session: BitcoinSession, contents: WalletContents): void {
  Object.assign(session, session.claims.holdBackIncomes(contents));
  session.everSynced = true;
  session.refreshFailures = 0;
  session.paymentsOnTheirWay.settle(session);
  updateState({
    ...session.paymentsOnTheirWay.view(session),
    status: "running",
    scanning: false,
    progress: null,
    lastError: null,
  });
  tellAdopted(session);
}

async function checkClaims(session: BitcoinSession, { accounts }: WalletContents): Promise<void> {
  const waitMs = await session.claims.check(accounts);
  if (waitMs !== null) scheduleRefresh(session, waitMs);
}

/** The next block may take long, and until then a received payment would not show. */
function retryLater(session: BitcoinSession): void {
  const pausesMs = session.timing.refreshRetryDelaysMs;
  scheduleRefresh(session, pausesMs[session.refreshFailures++] ?? pausesMs.at(-1));
}
