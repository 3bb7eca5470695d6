// The Zano wallet as the rest of the main process sees it: a wallet program, and the proxy in front of it.
import { getUserDataPaths } from "../config/folders.js";
import type { Engine } from "../wallets/engines.js";
import { registerEngine } from "../wallets/engines.js";
import { checkPassword } from "./check-password.js";
import { stopCompanionProxy } from "./companion/proxy.js";
import { killOneShots } from "./one-shot.js";
import {
  emptyLeftLog,
  getProcessInstance,
  handleSystemResume,
  init,
  isManagedProcessRunning,
  isStopRequested,
  settleLeftCopies,
  stopSimplewallet,
  waitForEndings,
} from "./program/index.js";
import { cancelStart } from "./start-in-turn.js";

export const engine = {
  label: "simplewallet",
  init(window) {
    // Calls the imported `init`, not this method: a method's name isn't in scope inside its own
    // body.
    init(window);
    const { simplewalletRuntimePath } = getUserDataPaths();
    void settleLeftCopies(simplewalletRuntimePath);
    void emptyLeftLog(simplewalletRuntimePath);
  },
  handleSystemResume,
  async close({ save, isQuit }: { save?: boolean; isQuit?: boolean } = {}) {
    // The proxy goes first, so the extension can't send new calls to a program that is closing.
    // This also cancels a proxy start that is still looking for a port.
    stopCompanionProxy();
    cancelStart();
    // Closing just the wallet leaves one-shot runs, such as a password check, to finish.
    if (isQuit) killOneShots();
    await stopSimplewallet({ save });
    if (isQuit) await waitForEndings();
  },
  // Turns false as soon as a stop is requested, even if the process still runs, and for an
  // instance that another has replaced.
  isOpen: ({ instance }) =>
    isManagedProcessRunning() && !isStopRequested() && getProcessInstance() === instance,
  checkPassword,
} satisfies Engine;

registerEngine("zano", engine);

export { isManagedProcessRunning, onStatusChange, walletRpcCall } from "./program/index.js";
