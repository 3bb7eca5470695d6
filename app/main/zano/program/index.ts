// Zano's wallet program: starts it on a wallet, keeps track of its state, calls it and stops it.
import { endWithApplication } from "../../wallet-program/exit-hooks.js";
import { getLiveProgram } from "./program.js";

export { NO_ASSET_LIST_OPTION, spawnSimplewalletEnv, startSimplewallet } from "./start.js";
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
export { FULL_DISK_TEXT, isDiskFull } from "./full-disk.js";
export { findLostName } from "./kept-wallets.js";
export { settleLeftCopies } from "./left-copies.js";
export { waitForLeftRuns } from "./left-run.js";
export { findMissingWallet } from "./missing-wallet.js";
export { waitForWalletRpcReady } from "./readiness.js";
export { redactWalletOutput } from "./redact.js";
export {
  checkNode,
  checkPayment,
  followPayment,
  pauseScan,
  storeWallet,
  walletRpcCall,
} from "./rpc.js";
export { refuseShortChain } from "./short-chain.js";
export { getSimplewalletState, init, onStatusChange, setSimplewalletState } from "./state.js";
export { makeRoom, stopSimplewallet, waitForEndings } from "./stop.js";
export { handleSystemResume } from "./wake.js";
export { emptyFinishedLog, emptyLeftLog, followWalletLog } from "./wallet-log.js";
export { toProgramPath } from "./wallet-path.js";
export { openCopy, waitForLastSaves } from "./working-copy.js";

endWithApplication(getLiveProgram);
