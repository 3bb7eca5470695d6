// Zano's wallet program: starts it on a wallet, keeps track of its state, calls it and stops it.
import { endWithApplication } from "../../wallet-program/exit-hooks.js";
import { getLiveProgram } from "./program.js";

export {
  NO_ASSET_LIST_OPTION,
  NODE_TIMEOUT_OPTION,
  spawnSimplewalletEnv,
  startSimplewallet,
} from "./start.js";
export {
  clearStartArgs,
  getActiveJwtSecret,
  getLaunch,
  getLiveProgram,
  getLastStartedDaemonAddress,
  getProcessInstance,
  getWalletRpcHeaders,
  isManagedProcessRunning,
  isStopRequested,
  type LaunchArguments,
  onProcessEvent,
  runningWalletRpcUrl,
} from "./program.js";
export { copyWallet, createPrivatePath, deleteCopy } from "./copies.js";
export { emptyFinishedLog, emptyLeftLog } from "./finished-log.js";
export { FULL_DISK_TEXT, isDiskFull } from "./full-disk.js";
export { findLostName } from "./kept-wallets.js";
export { settleLeftCopies } from "./left-copies.js";
export { endLeftRun, waitForLeftRuns } from "./left-run.js";
export { findMissingWallet } from "./missing-wallet.js";
export { waitForWalletRpcReady } from "./readiness.js";
export { redactWalletOutput } from "./redact.js";
export { checkContents, checkNode, checkPayment, storeWallet, walletRpcCall } from "./rpc.js";
export { refuseShortChain } from "./short-chain.js";
export { getSimplewalletState, init, onStatusChange, setSimplewalletState } from "./state.js";
export { stopSimplewallet, waitForLeftPrograms } from "./stop.js";
export { parseSyncProgress } from "./sync-progress.js";
export { findClosedScan, takeBack } from "./take-back.js";
export { handleSystemResume } from "./wake.js";
export { createLogReader, walletLogBeside } from "./wallet-log.js";
export { toProgramPath } from "./wallet-path.js";
export { openCopy, waitForLastSaves } from "./working-copy.js";

endWithApplication(getLiveProgram);
