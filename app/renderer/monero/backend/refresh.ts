// Reads the chain up to its tip once a wallet is open, and then keeps what the page shows up to date. The
// wallet program opens a wallet in its last saved state, and reports nothing by itself.
import { createListeners } from "../../lib/listeners.js";
import { startAutoRefresh } from "../../lib/wallet-program/auto-refresh.js";
import { rpc, type RpcError } from "../rpc.js";
import { currentSession, isWalletOpen, onSessionChange, state } from "../state.js";
import { renderWallet, updateWallet } from "../wallet/render-wallet.js";

/** The program doesn't answer until it has read everything. */
const REFRESH_CALL_TIMEOUT_MS = 15 * 60_000;
/** As often as the program itself looks for new blocks. */
const RETRY_MS = 20_000;
const SECOND_TRY_MS = 1_000;

const listeners = createListeners("sync");

/** Called when a refresh has begun or ended. */
export const onSyncChange = listeners.add;

let newestRefresh = 0;
let isInFlight = false;
let problem = "";

/** The page has asked the wallet to read new blocks, and is waiting for the answer. */
export const isRefreshInFlight = (): boolean => isInFlight;

/** Why the last refresh failed, or "". */
export const getSyncProblem = (): string => problem;

export function initRefresh(): void {
  // The call can't be cancelled, but its answer will be ignored.
  onSessionChange(() => {
    newestRefresh += 1;
    note(false);
  });
  startAutoRefresh(async () => {
    // A wallet that is reading blocks would not answer until it is done.
    const isFree = !state.sendInProgress && !isInFlight && !state.program.isScanning;
    if (isFree && isWalletOpen() && state.program.status === "running") await updateWallet();
  });
}

/** Never throws. */
export function kickPostUnlockRefresh(): void {
  void readChain();
}

/** Keeps trying until the wallet has been read, because an unreachable node may come back. */
async function readChain(): Promise<void> {
  const own = ++newestRefresh;
  const isSameSession = currentSession();
  const isCurrent = () => own === newestRefresh && isSameSession();
  let failures = 0;
  while (isCurrent()) {
    note(true, problem);
    const error = await refresh();
    if (!isCurrent()) return;
    if (!error) {
      note(false);
      return renderWallet();
    }
    // The wallet is still reading, and the next call waits for the same scan.
    if (error.isTimeout) continue;
    failures += 1;
    // The first call after a broken connection always fails, even if the node is back.
    note(false, failures > 1 ? error.message : "");
    await new Promise((resolve) => setTimeout(resolve, failures > 1 ? RETRY_MS : SECOND_TRY_MS));
  }
}

async function refresh(): Promise<RpcError | null> {
  try {
    await rpc("refresh", {}, REFRESH_CALL_TIMEOUT_MS);
    return null;
  } catch (error) {
    return error as RpcError;
  }
}

function note(isUnderWay: boolean, newProblem = ""): void {
  isInFlight = isUnderWay;
  problem = newProblem;
  listeners.tell();
}
