// Tracks whether a wallet's endpoints still get new blocks. One that is stuck answers as readily as any other, but
// its answers are stale.
import { newestAgreed } from "../newest-agreed.js";
import { decodeUint } from "./abi.js";
import type { RpcRequest } from "./client.js";
import { callContracts, GET_BLOCK_NUMBER, GET_BLOCK_TIMESTAMP } from "./multicall.js";

/** Healthy endpoints are a block or two apart, and a slow one needs a moment for each block. */
const MAX_BLOCKS_APART = 5;
/** A block comes every 12 seconds, and now and then a few are missed. */
const OLD_AFTER_MS = 120_000;
/** The same for an endpoint that can't be compared with others. Many computers' clocks are a few minutes off. */
const OLD_ALONE_AFTER_MS = 300_000;

interface NewestBlock {
  height: number;
  /** When the endpoint was last seen with a newer block than before. */
  movedAt?: number;
  isOld: boolean;
  /** When it was made, in epoch milliseconds, if it is old even for a lone endpoint. */
  outdatedSince: number | null;
  isMoving: boolean;
}

/**
 * Asks a contract, because the block itself comes with the hashes of all its transactions. With several endpoints, an
 * idle wallet would download 20 MB an hour.
 */
export async function readNewestBlock(
  request: RpcRequest,
): Promise<{ height: number; minedAt: number }> {
  const results = await callContracts(request, [GET_BLOCK_NUMBER, GET_BLOCK_TIMESTAMP]);
  const [height, timestamp] = results.map(decodeUint);
  if (!height || !timestamp) throw new Error("Multicall3 returned a malformed block");
  return { height: Number(height), minedAt: Number(timestamp) * 1_000 };
}

export class NewestBlocks {
  readonly #newest = new Map<string, NewestBlock>();
  readonly #now: () => number;

  constructor(now: () => number) {
    this.#now = now;
  }

  note(url: string, height: number, minedAt: number): void {
    const now = this.#now();
    const last = this.#newest.get(url);
    const movedAt = last && height > last.height ? now : last?.movedAt;
    const isMoving = movedAt !== undefined && Math.abs(now - movedAt) <= OLD_AFTER_MS;
    const isOld = now - minedAt > OLD_AFTER_MS;
    const outdatedSince = now - minedAt > OLD_ALONE_AFTER_MS ? minedAt : null;
    this.#newest.set(url, { height, movedAt, isOld, outdatedSince, isMoving });
  }

  /** If every block looks old, this computer's clock may be wrong, and only a new block can tell. */
  isBehind(url: string, endpoints: readonly string[]): boolean {
    const own = this.#newest.get(url);
    if (!own?.isOld) return false;
    return !own.isMoving || endpoints.some((other) => this.#newest.get(other)?.isOld === false);
  }

  outdatedSince(url: string): number | null {
    return this.#newest.get(url)?.outdatedSince ?? null;
  }

  /** Returns the height that one endpoint claims, or what others agree on if the claim is far ahead of that. */
  limit(claimed: number, endpoints: readonly string[]): number {
    const heights = endpoints
      .filter((url) => !this.isBehind(url, endpoints))
      .flatMap((url) => this.#newest.get(url)?.height ?? []);
    const agreed = newestAgreed(heights, MAX_BLOCKS_APART) ?? claimed;
    return claimed - agreed > MAX_BLOCKS_APART ? agreed : claimed;
  }
}
