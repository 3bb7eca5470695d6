// The blocks that a wallet has read, by which it finds its place on its node's chain.
import type { Block } from "../zano-node/index.js";
import { forgetBlocks, type WalletState } from "./wallet-file.js";

/** A wallet that is on another chain for longer than that reads everything again. */
const KEPT_IDS = 10_080;
const NEWEST_IDS = 10;
/** A node may be behind by this many blocks before the wallet drops those that the node doesn't know. */
const PATIENCE_BLOCKS = 10;

export interface ChainPart {
  /** The height of the first of these blocks, which the wallet knows unless it skipped some. */
  start: number;
  blocks: Pick<Block, "id" | "transactions">[];
  /** How many blocks the node has. */
  height: number;
}

export function addBlock(wallet: WalletState, id: string): void {
  wallet.blockIds.set(wallet.height, id);
  if (wallet.height > KEPT_IDS) wallet.blockIds.delete(wallet.height - KEPT_IDS);
  wallet.height += 1;
}

/** The newest blocks, fewer and fewer of those before them, and the first one. */
export function listKnownBlocks({ blockIds, height }: WalletState): Buffer {
  const ids: (string | undefined)[] = [];
  for (let back = 1, step = 1; back < height; back += step) {
    ids.push(blockIds.get(height - back));
    if (ids.length >= NEWEST_IDS) step *= 2;
  }
  return Buffer.from([...ids, blockIds.get(0)].join(""), "hex");
}

/** The height from which on the wallet's blocks aren't on the node's chain; undefined if all of them are. */
export function findFork(wallet: WalletState, { start, blocks, height }: ChainPart) {
  const index = blocks.findIndex(({ id }, place) => id !== wallet.blockIds.get(start + place));
  const differing = index < 0 ? Infinity : start + index;
  const end = height < wallet.height - PATIENCE_BLOCKS ? height : Infinity;
  const fork = Math.min(differing, end);
  return fork < wallet.height ? fork : undefined;
}

/** The payments in the dropped blocks are pending again. */
export function dropBlocks(wallet: WalletState, fork: number): void {
  if (fork === 1) {
    const first = wallet.blockIds.get(0)!;
    forgetBlocks(wallet);
    wallet.blockIds.set(0, first);
    return;
  }
  for (let height = fork; height < wallet.height; height++) wallet.blockIds.delete(height);
  wallet.height = fork;
  wallet.pending.push(...wallet.transactions.filter(({ height }) => height >= fork));
  wallet.transactions = wallet.transactions.filter(({ height }) => height < fork);
}
