import type { LaunchArguments } from "./program.js";

export type StartedProgram =
  | { rpcUrl: string; reusedExisting: boolean }
  /** A stop was asked for while the start waited. */
  | { stopped: true };

/** Starts the wallet program, or takes the one that runs on the same node. */
export function startMoneroWalletRpc(_launch: LaunchArguments): Promise<StartedProgram> {
  return Promise.reject(new Error("monero-wallet-rpc not found."));
}
