import type { Failure } from "./application.js";
import type { WalletProgramState } from "./wallet-program.js";

/** What the managed Zano wallet program is doing. */
export interface SimplewalletState extends WalletProgramState {
  /** The running program has shown that its password opened the wallet. */
  passwordVerified?: boolean;
  /** The name or path of the wallet now, since its own file was deleted or replaced while it was open. */
  keptAs?: string;
  /** The wallet's address, known once the program has read the wallet file. */
  walletAddress?: string;
  /** 0 is an answer (an empty local chain); null means none since the launch. */
  walletHeight?: number | null;
  transfersCount?: number | null;
  /** How many lines the program has printed so far. `stdoutTail` holds the last of them. */
  stdoutLines?: number;
  scanBlocksPerSec?: number | null;
  daemonLinkDown?: boolean;
  resumeStale?: boolean;
  /** The first scan is over and saved. Until its next start, the program depends on the server of known assets. */
  isRestartDue?: boolean;
  /** The program can't save the wallet, or has crashed when it tried to. */
  isDiskFull?: boolean;
  /** The wallet that the program was started on; the page may be on another by now. */
  walletFile?: string;
  /** The node that the program was started with; the configuration may name another by now. */
  daemonAddress?: string;
  /** A start waits until its wallet has been saved, which was closed just before. */
  isSavingLast?: boolean;
  rpcUrl?: string;
  reusedExisting?: boolean;
}

export interface SimplewalletStartOptions {
  walletFile?: string;
  password: string;
  rpcBindIp?: string;
  rpcBindPort?: number;
  daemonAddress?: string;
  /** On a node with a shorter chain the wallet would lose what it has read, so it isn't opened there. */
  minNodeHeight?: number;
}

export type SimplewalletStartAnswer =
  | { ok: true; state: SimplewalletState; rpcUrl: string; reusedExisting?: true }
  | { ok: false; stopped: true; state: SimplewalletState };

export interface RescanProgress {
  height: number | null;
  target: number | null;
  transferCount: number;
  pct: number | null;
  etaMs: number | null;
}

/** What a pair of the wallet's keys is for. */
export type KeyPower = "view" | "spend";

export interface ZanoRpcFailure extends Failure {
  /** What the user may read. The error itself, which may repeat what a node says, is only for matching. */
  ownWords?: string;
}

export interface NodeInfoAnswer {
  ok: boolean;
  /** The node is still reading the chain itself. */
  isSyncing?: boolean;
  outdated?: boolean;
  height?: number;
  status?: string;
  version?: string | null;
  error?: string;
}

export type AliasAnswer =
  | { ok: true; alias: string; address: string; comment: string }
  | {
      ok: false;
      notFound: boolean;
      alias?: string;
      error: string;
      /** Nodes have answered, but no two the same. */
      isUnconfirmed?: true;
    };

export type AliasRewardAnswer =
  | { ok: true; alias: string; /** Atomic units, as decimal text. */ reward: string }
  | (Failure & { alias?: string });

export interface CompanionState {
  ok: true;
  enabled: boolean;
  port: number;
  bindIp: string;
}
