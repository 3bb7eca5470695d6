// The Monero wallet as the rest of the main process sees it: a wallet program that has one wallet open.
import { existsSync } from "node:fs";
import type { Engine } from "../wallets/engines.js";
import { registerEngine } from "../wallets/engines.js";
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
  // The only way to check it is to open the wallet, which would close the one that is open.
  checkPassword: async ({ walletFile }) =>
    existsSync(`${walletFile}.keys`)
      ? { status: "unverified" }
      : { status: "error", error: "Monero wallet not found (missing .keys file)" },
};

registerEngine("monero", engine);
