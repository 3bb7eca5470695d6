// Changes which wallet the wallet program has open. It has only one, keeps that if another can't be opened, and
// would pay from it. So the old one is closed first, and a program that may have opened a wallet too late is
// ended.
import path from "node:path";
import type { OpenedMoneroWallet } from "../../../contract/records/monero.js";
import type { JsonRpcReply, WalletRpcRequest } from "../../../contract/records/wallet-program.js";
import { isAnswered } from "../../request-errors.js";
import { refusalCodeOf } from "../../wallet-program/json-rpc.js";
import { replyWasLost } from "../../wallet-program/send-outcome.js";
import { rememberLastWallet } from "../../wallets/wallet-requests.js";
import { noteOpenHeight } from "../lost-blocks.js";
import { markOpenFiles } from "../open-files.js";
import { resumeThawing, thawCoins } from "../payments/largest-coins.js";
import { resumeSettling } from "../payments/settle.js";
import { stopMoneroWalletRpc } from "../program/stop.js";
import { isTimeout, walletRpcCall } from "../rpc/calls.js";
import { NO_WALLET_CODE } from "../rpc/refusal-codes.js";
import { getLiveProgram, isManagedProcessRunning, isStopRequested } from "../running-program.js";
import { setMoneroState } from "../state.js";
import { loadForFirstLook } from "../sync/first-look.js";
import { noteWalletClosed, noteWalletOpened } from "../sync/wallet-open.js";
import { inTurn, pauseScan } from "../turns.js";
import { isViewOnly } from "./view-only.js";
import {
  moneroAnsweredBySameServer,
  moneroServerChangedError,
  moneroWalletCall,
  recordMoneroWallet,
} from "./wallet-calls.js";
import { moneroWalletPathForName } from "./wallet-files.js";

type Call = (request: WalletRpcRequest) => Promise<JsonRpcReply>;

interface WalletToLoad {
  filename: string;
  password: string;
  /** Makes the program open the wallet, through the `call` that it is given. */
  load: (call: Call) => Promise<JsonRpcReply>;
}

const CLOSE_TIMEOUT_MS = 20_000;
/** The user is waiting for the wallet, which hardly ever has frozen coins. */
const THAW_TIMEOUT_MS = 2_000;

/** Also saves the wallet, unless its files belong to another one by now. Harmless if none is open. */
export function closeMoneroWallet(): Promise<JsonRpcReply> {
  moneroWalletCall();
  return inTurn(closeLoaded);
}

export async function loadMoneroWallet(wallet: WalletToLoad): Promise<OpenedMoneroWallet> {
  const { filename, password, load } = wallet;
  const walletFile = moneroWalletPathForName(filename);
  const call = moneroWalletCall();
  const isOtherProgram = () => isManagedProcessRunning() && !moneroAnsweredBySameServer(call);
  const data = await inTurn(async () => {
    if (isOtherProgram()) throw moneroServerChangedError();
    await closeLoaded();
    if (isOtherProgram()) throw moneroServerChangedError();
    const noteOpen = markOpenFiles(walletFile);
    const reply = await loadForFirstLook(() => load(callOrEnd));
    const program = getLiveProgram();
    noteOpen(program);
    if (program) await noteOpenHeight(program);
    if (!moneroAnsweredBySameServer(call)) throw moneroServerChangedError();
    // This comes first, because it determines whose scan is reported.
    rememberLastWallet("monero", walletFile);
    noteWalletOpened();
    setMoneroState({ isViewOnly: await isViewOnly() });
    await thawCoins(THAW_TIMEOUT_MS).catch((error: Error) => {
      console.warn("[monero] some coins may still be frozen:", error.message);
    });
    return reply;
  });
  recordMoneroWallet(call, filename, password);
  // The wallet itself contains the record of a payment that a crash or a lock left unsettled.
  void resumeSettling();
  void resumeThawing();
  return { ok: true, data, walletFile, filename: path.basename(walletFile) };
}

async function closeLoaded(): Promise<JsonRpcReply> {
  noteWalletClosed();
  // The pause has already saved the wallet.
  const params = { autosave_current: false };
  const call = { method: "close_wallet", params, timeoutMs: CLOSE_TIMEOUT_MS };
  try {
    const reply = await pauseScan(() => walletRpcCall(call));
    delete getLiveProgram()?.openKeys;
    return reply;
  } catch (error) {
    const isStillOpen = refusalCodeOf(error) !== NO_WALLET_CODE && hasReachedProgram(error);
    if (isStillOpen) endProgram(error);
    return {};
  }
}

/** A request that has timed out may still be carried out, and the wallet would then be open behind a locked page. */
async function callOrEnd(request: WalletRpcRequest): Promise<JsonRpcReply> {
  try {
    return await walletRpcCall(request);
  } catch (error) {
    if (!isAnswered(error) && hasReachedProgram(error)) endProgram(error);
    throw error;
  }
}

function hasReachedProgram(error: unknown): boolean {
  return isAnswered(error) || isTimeout(error) || replyWasLost(error);
}

/** Not awaited, because another stop may be waiting for this very turn. */
function endProgram(error: unknown): void {
  if (isStopRequested()) return;
  console.warn("[monero] the wallet program is ended:", (error as Error).message);
  void stopMoneroWalletRpc();
}
