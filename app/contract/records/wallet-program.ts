// What the wallet programs of Zano and Monero have in common.

export type ProcessStatus = "stopped" | "starting" | "running" | "stopping";

/** What has become of a wallet's files while the wallet was open. */
export type FileFault = "replaced" | "gone";

/**
 * What a managed wallet program is doing. Every field but `status` is absent until it is first set.
 */
export interface WalletProgramState {
  status: ProcessStatus;
  /** Message of the last failure to launch the program. */
  lastError?: string | null;
  /** Null when a signal ended the program. */
  lastExitCode?: number | null;
  walletHeight?: number | null;
  daemonHeight?: number | null;
  isSyncing?: boolean;
  /** The node is still reading the chain itself, so the wallet can't have read the newest blocks. */
  isNodeSyncing?: boolean;
  isScanning?: boolean;
  scanPct?: number | null;
  /** The scan verdict is certain enough to disable the wallet's screens. */
  scanConfident?: boolean;
  /** A restore or a manual rescan rather than a routine catch-up. */
  scanIsFullScan?: boolean;
  scanEtaMs?: number | null;
  scanBlocksRemaining?: number | null;
  syncStalled?: boolean;
  walletUnresponsive?: boolean;
  /** The wallet reads no new blocks, since its network has had a hard fork that this version doesn't know. */
  missesUpgrade?: boolean;
  recoveryAdvised?: boolean;
  lastAnswerAt?: number | null;
  lastHeightProgressAt?: number | null;
  /** Why the open wallet isn't saved to its file: it would be written over another one, or bring a deleted one back. */
  fileFault?: FileFault | null;
  /** The open wallet lacks its spend key, and can't pay. Absent while that isn't known. */
  isViewOnly?: boolean;
  stdoutTail?: string;
  stderrTail?: string;
}

export interface WalletRpcRequest {
  method: string;
  params?: unknown;
  id?: number | string;
  timeoutMs?: number;
}

/**
 * A JSON-RPC reply, whose `Result` is what the wallet program is known to send. Integers beyond the exact range
 * of a number are decimal text.
 */
export interface JsonRpcReply<Result = unknown> {
  id?: unknown;
  jsonrpc?: string;
  result?: Result;
}
