// Restarts the open wallet's program: automatically after it was lost, and for the user.
import type { MoneroState } from "../../../contract/records/monero.js";
import { createLogger } from "../../lib/logger.js";
import { replaceSilentNode } from "../../lib/nodes/node-failover.js";
import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { isWorkUnattended } from "../../lib/page/unattended-work.js";
import { createReconnect, type ProgramReport } from "../../lib/wallet-program/reconnect.js";
import {
  clearSleepDisconnectNotice,
  hideSleepDisconnectNotice,
  showSleepDisconnectNotice,
  SLEEP_NOTICE,
} from "../../lib/wallet-program/sleep-notice.js";
import { knownNodes } from "../nodes/known-nodes.js";
import { nodeAddressOf } from "../nodes/node-address.js";
import { forgetDaemonProbe } from "../nodes/node-probe.js";
import { reopenOrLock } from "../session/lost-files.js";
import {
  currentSession,
  getSessionPassword,
  isUnlocked,
  isWalletOpen,
  onSessionChange,
  state,
} from "../state.js";
import { renderWallet } from "../wallet/render-wallet.js";
import { isRefreshInFlight, kickPostUnlockRefresh } from "./refresh.js";
import { startBackend } from "./start.js";

/** The limit for one session; after that, it's up to the user. */
const AUTO_RECOVER_MAX = 2;

const log = createLogger("reconnect");
let recoveries = 0;
let lastStatus: MoneroState["status"] = "stopped";
/** The program was told to stop, so its end is no loss. */
let isToldToEnd = false;

const reconnect = createReconnect({
  // While another wallet is being opened, none counts as open.
  mayRestart: isWalletOpen,
  mayStop: () => !state.sendInProgress && !isWorkUnattended(),
  currentSession,
  readState: async () => toReport(await monero.state()),
  leaveDeadNode,
  stop: () => monero.stop(),
  start: reopenWallet,
  countsManual: false,
});

export function initRestart(): void {
  onSessionChange(() => {
    recoveries = 0;
    if (isUnlocked()) clearSleepDisconnectNotice();
  });
}

/** Called when the user doesn't want to wait for the next automatic attempt. */
export function retrySyncNow(): Promise<void> {
  return reconnect.retrySyncNow();
}

/** Called with every report of the program. */
export function noteProgramReport(program: MoneroState): void {
  const { status, recoveryAdvised } = program;
  // A failed start doesn't count as a loss either.
  const isLost = status === "stopped" && lastStatus === "running";
  lastStatus = status;
  if (status !== "stopped") isToldToEnd = status === "stopping";
  if (status === "running") hideSleepDisconnectNotice();
  if (!isUnlocked()) {
    if (isLost) void tellOfLoss();
    return;
  }
  if (!isToldToEnd) reconnect.noteReport(toReport(program));
  // A wallet that reads a long stretch of the chain is silent too, but not stuck.
  if (!recoveryAdvised || isRefreshInFlight() || recoveries >= AUTO_RECOVER_MAX) return;
  recoveries += 1;
  reconnect.scheduleReconnect("stuck");
}

function toReport({ status, syncStalled, walletUnresponsive, nodeUnreachable }: MoneroState) {
  const report: ProgramReport = { status, syncStalled, walletUnresponsive };
  return { ...report, daemonLinkDown: nodeUnreachable };
}

/** Reopens the same wallet with the session's password. */
async function reopenWallet(): Promise<boolean> {
  const isCurrent = currentSession();
  await startBackend();
  const password = getSessionPassword();
  if (!isCurrent() || !password) return true;
  const wallet = { walletFile: state.currentWalletFile, password };
  if (!(await reopenOrLock(wallet))) return true;
  void renderWallet().then(() => {
    if (isCurrent()) kickPostUnlockRefresh();
  });
  return true;
}

function leaveDeadNode(isLasting: boolean): Promise<boolean> {
  return replaceSilentNode({
    knownNodes,
    isLasting,
    async readSettings() {
      const config = await readConfiguration();
      const { autoSelectNode } = config.monero;
      return { daemonAddress: nodeAddressOf(config), autoSelectNode };
    },
    async saveNode(daemonAddress) {
      await saveConfiguration({ monero: { daemonAddress } });
      forgetDaemonProbe();
    },
    tell: log.info,
    getUsedNode: () => state.program.daemonAddress ?? undefined,
  });
}

/** Without a wallet, there is nothing to unlock and so no notice. */
async function tellOfLoss(): Promise<void> {
  const config = await readConfiguration().catch(() => null);
  const hasWallet = state.currentWalletFile || config?.monero.lastWalletPath.trim();
  if (hasWallet && !isUnlocked()) showSleepDisconnectNotice(SLEEP_NOTICE);
}
