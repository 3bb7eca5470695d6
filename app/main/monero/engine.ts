// The Monero wallet as the rest of the main process sees it: a wallet program that has one wallet open.
import type { Engine } from "../wallets/engines.js";
import { registerEngine } from "../wallets/engines.js";
import { checkPassword } from "./check-password.js";
import { stopMoneroWalletRpc } from "./program/stop.js";
import { getProcessInstance, isManagedProcessRunning, isStopRequested } from "./running-program.js";
import { init } from "./state.js";
import { handleSystemResume } from "./sync/wake.js";
import { isWalletOpen } from "./sync/wallet-open.js";

export const engine: Engine = {
  label: "monero",
  init,
  handleSystemResume,
  close: stopMoneroWalletRpc,
  isOpen: ({ instance }) =>
    isManagedProcessRunning() &&
    !isStopRequested() &&
    isWalletOpen() &&
    getProcessInstance() === instance,
  checkPassword,
};

registerEngine("monero", engine);
