import type { Failure } from "./application.js";
import type { JsonRpcReply, WalletProgramState } from "./wallet-program.js";

/** What the managed Monero wallet program is doing. */
export interface MoneroState extends WalletProgramState {
  /** The wallet program's address. */
  rpcUrl?: string | null;
  /** The node that the program was started with; the configuration may name another by now. */
  daemonAddress?: string | null;
  /** A start waits for a wallet program of the last session to end. */
  awaitsLeftRun?: boolean;
  /** The node hasn't answered for a while, so it isn't known whether the wallet is up to date. */
  nodeUnreachable?: boolean;
  /** Why the wallet can't read on, and what to do, if its node has other blocks than it has read. */
  chainProblem?: string | null;
  /** The program is old, and couldn't read what the open wallet had saved. A newer one may have saved it. */
  mayNeedNewerProgram?: boolean;
}

/** Replaces the configuration's values for one start of the wallet program. */
export interface MoneroStartOptions {
  daemonAddress?: string;
  rpcBindIp?: string;
}

export type MoneroStartAnswer =
  | { ok: true; state: MoneroState; rpcUrl: string; reusedExisting: boolean }
  /** A stop was requested while the start waited. */
  | { ok: false; stopped: true; state: MoneroState };

export interface MoneroRpcFailure extends Failure {
  /** No reply came in time: the wallet is busy rather than broken. */
  timedOut?: boolean;
  /** Identifies a payment that may have gone out. */
  txid?: string;
  /** `HANDED_OUT_CODE`, if it applies. */
  code?: string;
}

/** The wallet that a request has opened. */
export interface OpenedMoneroWallet {
  ok: true;
  data: JsonRpcReply;
  walletFile: string;
  filename: string;
}

/** The most that an account can pay in one transaction, which combines only so many coins. */
export interface LargestPayment {
  /** Without the fee, as text. */
  atomic: string;
  /** Whether the account has more coins than that. */
  leavesCoins: boolean;
}

export interface MoneroKeys {
  seed: string;
  /** The end of the chain when the wallet was created; "" if it was created elsewhere. */
  restoreHeight: string;
  viewSecret: string;
  spendSecret: string;
  address: string;
  publicViewKey: string;
  publicSpendKey: string;
}
