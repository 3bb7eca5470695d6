// What the wallet program tells about its wallet.
import type { Program } from "./program.js";
import { callProgram } from "./rpc.js";

const TIMEOUT_MS = 30_000;

export interface WalletInfo {
  address: string;
  /** 0 for a wallet that has read nothing. */
  height: number;
  transfersCount: number | null;
  isViewOnly: boolean;
}

export async function askWallet(program: Program): Promise<WalletInfo> {
  const call = { method: "get_wallet_info", params: {}, timeoutMs: TIMEOUT_MS };
  const info = ((await callProgram(program, call)).result ?? {}) as Record<string, unknown>;
  const { address, current_height: height, transfers_count: transfers } = info;
  const known = {
    address: typeof address === "string" ? address : "",
    height: typeof height === "number" && height > 0 ? height : 0,
    transfersCount: typeof transfers === "number" ? transfers : null,
    // Version 2.2 misspells the name.
    isViewOnly: [info.is_watch_only, info.is_whatch_only].includes(true),
  };
  program.copy.noteHeight(known.height);
  return known;
}
