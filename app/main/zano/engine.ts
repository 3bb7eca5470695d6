// The Zano wallet as the rest of the main process sees it: a wallet program, and the proxy in front of it.
import type { Engine } from "../wallets/engines.js";
import { registerEngine } from "../wallets/engines.js";
import { checkPassword } from "./check-password.js";
import { stopCompanionProxy } from "./companion/proxy.js";
import {
  getProcessInstance,
  handleSystemResume,
  init,
  isManagedProcessRunning,
  isStopRequested,
  stopSimplewallet,
} from "./program/index.js";
import { cancelStart } from "./start-in-turn.js";

export const engine: Engine = {
  label: "simplewallet",
  init,
  handleSystemResume,
  close(options) {
    stopCompanionProxy();
    cancelStart();
    return stopSimplewallet(options);
  },
  isOpen: ({ instance }) =>
    isManagedProcessRunning() && !isStopRequested() && getProcessInstance() === instance,
  checkPassword,
};

registerEngine("zano", engine);

export { isManagedProcessRunning, onStatusChange, walletRpcCall } from "./program/index.js";
