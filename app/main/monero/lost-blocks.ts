// The wallet program drops its list of blocks, and fetches it again, if its node seems to know none of them. A node that is
// far behind, or a connection that is cut meanwhile, leaves the wallet with hardly any blocks. If that were saved, the wallet
// would read the chain once more, and list its payments twice.
import { jsonRpcCall } from "./rpc/calls.js";
import type { Program } from "./running-program.js";

/** A reorganisation of the chain takes back fewer blocks. */
const REORGANISED_BLOCKS = 10;

/** Call this once a wallet is open, before it reads any blocks. */
export async function noteOpenHeight(program: Program): Promise<void> {
  program.openHeight = await readHeight(program).catch(() => 0);
}

/** Throws if the program doesn't answer in time, or has no wallet open. */
export async function hasLostBlocks(program: Program, timeoutMs: number): Promise<boolean> {
  return isTooLow(program, await readHeight(program, timeoutMs));
}

/** Whether a wallet that has this many blocks had more when it was opened. */
export function isTooLow({ openHeight = 0 }: Program, height: number): boolean {
  return height < openHeight - REORGANISED_BLOCKS;
}

async function readHeight({ rpcUrl: url }: Program, timeoutMs?: number): Promise<number> {
  const { result } = await jsonRpcCall({ url, method: "get_height", timeoutMs });
  return (result as { height: number }).height;
}
