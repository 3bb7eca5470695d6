// One attempt to unlock a wallet, from the typed password to the open wallet.
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { isSameWalletFile } from "../../lib/page/same-wallet-file.js";
import { PAYMENT_OUT_TEXT } from "../../lib/session/close-question.js";
import { vaultCache } from "../../lib/session/kept-passwords.js";
import type { UnlockOutcome } from "../../lib/session/unlock-attempts.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { clearSleepDisconnectNotice } from "../../lib/wallet-program/sleep-notice.js";
import { leaveSilentNode } from "../backend/chosen-node.js";
import { readProgramState } from "../backend/program-state.js";
import { isWrongPasswordError, startWalletRpc, stopWalletRpc } from "../backend/start-stop.js";
import { getSessionPassword, setSessionPassword, state } from "../state.js";
import { endUnlock } from "../unlock-state.js";
import { failureText } from "../wallet/calls.js";
import { lockPage } from "./lock.js";
import { parseSimplewalletMilestone } from "./milestones.js";
import { checkProgram } from "./missing-program.js";
import { showUnlockedWallet } from "./open-wallet.js";
import { findNodeProblem, warnOfSilentNode } from "./unlock-node-check.js";
import {
  hideSettings,
  hideUnlockOverlay,
  offerChangeNode,
  offerSettings,
  refusePassword,
  showCancelling,
  showMessage,
} from "./unlock-prompt.js";
import { queuePostUnlockWarmup } from "./warmup.js";

const SILENT_START_MS = 2000;
/** Enough for the paths of folders, and short enough for a program's own words. */
const MAX_PROBLEM_LENGTH = 500;
const WRONG_PASSWORD = "Password is not correct.";
const STARTING = "Initializing…";
const SAVING = "This wallet is still being saved. It opens when that is done.";

/** Set once the current attempt has asked for the wallet program. */
let cancelStart: (() => void) | null = null;

const tellLog = (line: string) => appendLog($("logArea"), line);

/** Ends the current attempt. A program that the attempt didn't start keeps running. */
export function cancelUnlock(): void {
  if (cancelStart) return cancelStart();
  endUnlock();
  showMessage("");
}

/**
 * Opens the page's wallet, through its running program if there is one. The attempt may be cancelled during any
 * wait; its signal then ends it with an error.
 */
export async function openWallet(password: string, signal: AbortSignal): Promise<UnlockOutcome> {
  hideSettings();
  const hasProgram = await checkProgram();
  signal.throwIfAborted();
  if (!hasProgram) {
    offerSettings();
    return stop("");
  }
  const problem = await findNodeProblem(signal);
  if (problem) {
    offerChangeNode();
    return stop(problem);
  }

  showMessage("Verifying password…");
  const verdict = await verifyRunningWallet(password);
  signal.throwIfAborted();
  if (verdict === "wrong") {
    refusePassword(WRONG_PASSWORD);
    return "refused";
  }
  if (verdict === "unknown") {
    // A payment is under way, and its program would have to be stopped.
    if (state.sendInProgress) return stop(PAYMENT_OUT_TEXT);
    return openWithNewProgram(password, signal);
  }
  setSessionPassword(password);
  showWallet(password);
  return finish();
}

/** The typed password stays, for another attempt. */
function stop(problem: string): UnlockOutcome {
  showMessage(problem, "error");
  return "stopped";
}

/** After a soft lock, the wallet program still runs, so it is enough to compare the password. */
async function verifyRunningWallet(password: string): Promise<"right" | "wrong" | "unknown"> {
  const backend = await readProgramState().catch(() => null);
  // A program that its node has refused may have to be replaced.
  if (backend?.status !== "running" || backend.missesUpgrade) return "unknown";
  const wallet = { walletFile: state.currentWalletFile, password };
  // The first payment must still ask for the password.
  const answer = await zano.sessionVerify({ ...wallet, authorize: false }).catch(() => null);
  if (answer?.ok) return "right";
  return answer && "reason" in answer && answer.reason === "wrong_password" ? "wrong" : "unknown";
}

async function openWithNewProgram(password: string, signal: AbortSignal): Promise<UnlockOutcome> {
  let isOpen = false;
  const progress = new AbortController();
  signal.addEventListener("abort", () => {
    cancelStart = null;
    progress.abort();
  });
  const open = () => {
    if (isOpen) return;
    isOpen = true;
    progress.abort();
    showWallet(password);
  };

  // From here on an earlier wallet's program is replaced, and the new session drops the way back to that
  // wallet.
  setSessionPassword(password);
  cancelStart = () => {
    progress.abort();
    showCancelling();
    setSessionPassword();
    stopWalletRpc().catch(() => {});
  };
  followStart(progress.signal, open);
  void warnOfSilentNode(progress.signal);

  try {
    const answer = await startWalletRpc(password);
    signal.throwIfAborted();
    if (answer?.ok) {
      open();
      return finish();
    }
    if (isOpen) return "ended";
    setSessionPassword();
    showMessage("");
    return "ended";
  } catch (error) {
    signal.throwIfAborted();
    // The start was cancelled, so its error doesn't matter.
    if (!getSessionPassword()) {
      showMessage("");
      return "ended";
    }
    if (isOpen) lockPage();
    else setSessionPassword();
    refusePassword(describeFailure(error));
    if (isWrongPasswordError(error)) return "refused";
    offerSettings();
    tellLog(`unlock failed: ${(error as Error).message}`);
    return "stopped";
  }
}

function finish(): UnlockOutcome {
  queuePostUnlockWarmup();
  void leaveSilentNode();
  return "opened";
}

function showWallet(password: string): void {
  // The start may take minutes, and the user may switch to another network meanwhile.
  vaultCache("zano", state.currentWalletFile, password);
  hideUnlockOverlay();
  clearSleepDisconnectNotice();
  showUnlockedWallet();
}

/** Shows the start's progress until `signal` aborts, and reports when the program has accepted the password. */
function followStart(signal: AbortSignal, onPasswordTaken: () => void): void {
  let isNewRun = false;
  let isLong = false;
  let wait = STARTING;
  const noteWait = (record: SimplewalletState) => {
    const next = isStillSaved(record) ? SAVING : STARTING;
    if (signal.aborted || next === wait) return;
    wait = next;
    if (isLong) showMessage(wait);
  };
  const silence = setTimeout(() => {
    isLong = true;
    showMessage(wait);
  }, SILENT_START_MS);
  // While a program saves, it may report nothing.
  readProgramState().then(noteWait, () => {});
  const unsubscribe = zano.onSimplewalletState((record) => {
    noteWait(record);
    if (isStillSaved(record) || isOtherWallets(record)) return;
    // `passwordVerified` may still refer to the last run's password.
    isNewRun ||= record.status === "starting" || record.passwordVerified === false;
    if (!isNewRun) return;
    if (record.passwordVerified) return onPasswordTaken();
    const progress = parseSimplewalletMilestone(record.stdoutTail, record.stderrTail);
    if (!progress) return;
    clearTimeout(silence);
    showMessage(progress);
  });
  signal.addEventListener("abort", () => {
    clearTimeout(silence);
    unsubscribe();
  });
}

/** Whether the start waits for the program that had the same wallet open before. */
const isStillSaved = (record: SimplewalletState) =>
  record.isSavingLast === true || (record.status === "stopping" && !isOtherWallets(record));

/** Another wallet's program may still report its end. */
const isOtherWallets = ({ status, walletFile }: SimplewalletState) =>
  status !== "stopped" && walletFile && !isSameWalletFile(walletFile, state.currentWalletFile);

/** Logs an unexpected error. */
export function tellFailure(error: unknown): UnlockOutcome {
  console.error("[unlock] unexpected failure:", error);
  tellLog(`unlock failed unexpectedly: ${(error as Error).message}`);
  return "stopped";
}

function describeFailure(error: unknown): string {
  if (isWrongPasswordError(error)) return WRONG_PASSWORD;
  const line = failureText(error).split("\n", 1)[0]!;
  if (line.length <= MAX_PROBLEM_LENGTH) return line || "Couldn't unlock.";
  return `${line.slice(0, MAX_PROBLEM_LENGTH - 3)}…`;
}
