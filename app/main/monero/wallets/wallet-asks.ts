// Whose wallet is loaded. A password is on record only for the wallet that was asked for last, and only when
// the program that was asked for it has opened it.
import { endSession } from "../../wallets/password-records.js";
import { record } from "../../wallets/wallet-session.js";
import {
  getProcessInstance,
  isManagedProcessRunning,
  isStopRequested,
} from "../running-program.js";
import { moneroWalletPathForName } from "./wallet-files.js";

export interface WalletAsk {
  number: number;
  /** The number of the program that is asked. */
  process: number;
}

let asks = 0;

/**
 * To be called as soon as anything is asked that changes or ends the loaded wallet, before the first wait.
 * From then on nobody can confirm a payment of the wallet that was open.
 */
export function moneroWalletCall(): WalletAsk {
  endSession("monero");
  return { number: ++asks, process: getProcessInstance() };
}

export function moneroAnsweredBySameServer(ask: WalletAsk): boolean {
  return isManagedProcessRunning() && !isStopRequested() && getProcessInstance() === ask.process;
}

export function moneroServerChangedError(): Error {
  return new Error("The Monero wallet backend stopped before the wallet was open. Try again.");
}

/** For a wallet that has just been opened with the password. */
export function recordMoneroWallet(ask: WalletAsk, filename: string, password: string): void {
  if (ask.number !== asks || !moneroAnsweredBySameServer(ask)) return;
  const walletFile = moneroWalletPathForName(filename);
  record({ chain: "monero", walletFile, password, instance: ask.process });
}
