// A chain in memory. Nothing on it is hidden: a wallet finds its coins by its own address.
import { randomBytes } from "node:crypto";

export const ZANO_ASSET_ID = "d6329b5b1f7c0805b5c345f4957554002a2f557845f64d7645dae0e051a6498a";
export const UNKNOWN_KEY = "0".repeat(64);

/** With the field names of Zano's programs. */
export interface AssetDescriptor {
  current_supply: bigint;
  decimal_point: number;
  full_name: string;
  hidden_supply: boolean;
  meta_info: string;
  owner: string;
  owner_eth_pub_key: string;
  ticker: string;
  total_max_supply: bigint;
}

export interface Alias {
  alias: string;
  address: string;
  comment: string;
}

export interface Output {
  address: string;
  assetId: string;
  amount: bigint;
  /** Hex, or empty. */
  paymentId: string;
}

export interface Transaction {
  hash: string;
  kind: "payment" | "mining" | "alias";
  /** The outputs that it spends, each as the hash of its transaction, a colon and its index. */
  inputs: string[];
  outputs: Output[];
  fee: bigint;
  comment: string;
  /** In seconds; once mined, the block's. */
  timestamp: number;
  alias?: Alias;
}

export interface MinedTransaction extends Transaction {
  height: number;
}

export interface Block {
  id: string;
  timestamp: number;
  transactions: MinedTransaction[];
}

const BLOCK_REWARD = 10n ** 12n;
const BLOCK_SECONDS = 60;

export const newHash = () => randomBytes(32).toString("hex");
export const nowInSeconds = () => Math.floor(Date.now() / 1000);

export function createChain(assets: Map<string, AssetDescriptor>, firstBlocks: number) {
  const start = nowInSeconds() - firstBlocks * BLOCK_SECONDS;
  const blocks: Block[] = [];
  const heights = new Map<string, number>();
  const aliases = new Map<string, Alias>();
  const spent = new Set<string>();
  let pool: Transaction[] = [];
  let isFrozen = false;

  // Some tests have long chains, for which random ids would take seconds.
  const idStart = newHash().slice(0, 48);
  let idCount = 0;

  function addBlock(timestamp: number, transactions: MinedTransaction[] = []): void {
    const id = idStart + (idCount++).toString(16).padStart(16, "0");
    heights.set(id, blocks.length);
    blocks.push({ id, timestamp, transactions });
  }
  for (let height = 0; height < firstBlocks; height++) addBlock(start + height * BLOCK_SECONDS);

  function isTaken(alias: string): boolean {
    return aliases.has(alias) || pool.some((waiting) => waiting.alias?.alias === alias);
  }

  function reward(address: string): Transaction {
    // The real wallet finds a reward as two coins.
    const outputs = [(BLOCK_REWARD * 3n) / 10n, (BLOCK_REWARD * 7n) / 10n].map((amount) => ({
      address,
      assetId: ZANO_ASSET_ID,
      amount,
      paymentId: "",
    }));
    const timestamp = nowInSeconds();
    return {
      hash: newHash(),
      kind: "mining",
      inputs: [],
      outputs,
      fee: 0n,
      comment: "",
      timestamp,
    };
  }

  return {
    /** Adds blocks, whose rewards go to `rewardTo`, if given. The first one takes the pending transactions. */
    mine: (count = 1, rewardTo?: string): void => {
      for (let i = 0; i < count; i++) {
        const [height, timestamp] = [blocks.length, nowInSeconds()];
        const taken = rewardTo ? [reward(rewardTo), ...pool] : pool;
        pool = [];
        const mined = taken.map((transaction) => ({ ...transaction, height, timestamp }));
        addBlock(timestamp, mined);
        for (const { alias } of taken) if (alias) aliases.set(alias.alias, alias);
      }
    },
    /** Replaces the newest blocks with empty ones, of which there is one more. Their payments are pending again. */
    replaceBlocks: (count = 1): void => {
      const replaced = blocks.splice(-count);
      for (const { id } of replaced) heights.delete(id);
      const payments = replaced
        .flatMap((block) => block.transactions)
        .filter(({ kind }) => kind !== "mining");
      for (const { alias } of payments) if (alias) aliases.delete(alias.alias);
      pool = [...payments.map(({ height: _, ...transaction }) => transaction), ...pool];
      for (let i = 0; i <= count; i++) addBlock(nowInSeconds());
    },
    /** Forgets the pending transactions, as the real network does after four days. */
    dropPending: (): void => {
      for (const input of pool.flatMap(({ inputs }) => inputs)) spent.delete(input);
      pool = [];
    },
    /** Returns false when a coin is already spent, the alias is taken or payments are frozen. */
    submit(transaction: Transaction): boolean {
      const { hash, inputs, alias } = transaction;
      if (pool.some((waiting) => waiting.hash === hash)) return true;
      if (isFrozen) return false;
      if (inputs.some((input) => spent.has(input)) || (alias && isTaken(alias.alias))) return false;
      inputs.forEach((input) => spent.add(input));
      pool.push(transaction);
      return true;
    },
    /** In the hour before a hard fork, nodes refuse all transactions. */
    setFrozen: (value: boolean): void => {
      isFrozen = value;
    },
    isFrozen: () => isFrozen,
    /** How many blocks there are, which is what a node calls its height. */
    height: () => blocks.length,
    heightAt(timestamp: number): number {
      const height = blocks.findIndex((block) => block.timestamp >= timestamp);
      return height < 0 ? blocks.length - 1 : height;
    },
    /** The height of a block, or undefined if it isn't on this chain. */
    findBlock: (id: string) => heights.get(id),
    /** The blocks from `from` up to but excluding `until`. */
    blocks: (from: number, until?: number) => blocks.slice(from, until),
    pending: () => pool,
    asset: (id: string) => assets.get(id),
    aliasCount: () => aliases.size,
    findAlias: (alias: string) => aliases.get(alias),
    aliasesOf: (address: string) => [...aliases.values()].filter((a) => a.address === address),
  };
}

export type Chain = ReturnType<typeof createChain>;
