// Keeps track of whose wallet is loaded. A password is only on record for the wallet that was requested last,
// and only if the program that got the request has opened it.
import { endSession } from "../../wallets/password-records.js";
import { recordPassword } from "../../wallets/wallet-session.js";
import {
  getProcessInstance,
  isManagedProcessRunning,
  isStopRequested,
} from "../running-program.js";
import { moneroWalletPathForName } from "./wallet-files.js";

export interface WalletCall {
  number: number;
  /** The number of the program that gets the request. */
  process: number;
}

let calls = 0;

/**
 * Call this as soon as a request is made that changes or ends the loaded wallet, before anything is awaited.
 * From then on, no payment from the wallet that was open can be confirmed.
 */
export function moneroWalletCall(): WalletCall {
  endSession("monero");
  return { number: ++calls, process: getProcessInstance() };
}

/** Notes the last call. The returned function tells whether there has been none since. */
export function newestWalletCall(): () => boolean {
  const noted = calls;
  return () => calls === noted;
}

export function moneroAnsweredBySameServer(call: WalletCall): boolean {
  return isManagedProcessRunning() && !isStopRequested() && getProcessInstance() === call.process;
}

export function moneroServerChangedError(): Error {
  return new Error("The Monero wallet backend stopped before the wallet was open. Try again.");
}

/** Call this for a wallet that has just been opened with the password. */
export function recordMoneroWallet(call: WalletCall, filename: string, password: string): void {
  if (call.number !== calls || !moneroAnsweredBySameServer(call)) return;
  const walletFile = moneroWalletPathForName(filename);
  recordPassword({ chain: "monero", walletFile, password, instance: call.process });
}
