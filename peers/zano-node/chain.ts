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

interface Block {
  timestamp: number;
  transactions: MinedTransaction[];
}

const BLOCK_REWARD = 10n ** 12n;
const BLOCK_SECONDS = 60;
/** How many blocks a wallet gets at a time. */
const BLOCKS_PER_PULL = 4000;

export const newHash = () => randomBytes(32).toString("hex");
export const nowInSeconds = () => Math.floor(Date.now() / 1000);

/** The `listed` assets are on the list that wallet programs fetch. */
export function createChain(
  assets: Map<string, AssetDescriptor>,
  firstBlocks: number,
  listed: string[] = [],
) {
  const start = nowInSeconds() - firstBlocks * BLOCK_SECONDS;
  const blocks: Block[] = Array.from({ length: firstBlocks }, (_, height) => ({
    timestamp: start + height * BLOCK_SECONDS,
    transactions: [],
  }));
  const aliases = new Map<string, Alias>();
  const spent = new Set<string>();
  let pool: Transaction[] = [];
  /** The height of the lowest block of each replacement. */
  const replacements: number[] = [];
  let isFrozen = false;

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
        blocks.push({
          timestamp,
          transactions: taken.map((transaction) => ({ ...transaction, height, timestamp })),
        });
        for (const { alias } of taken) if (alias) aliases.set(alias.alias, alias);
      }
    },
    /** Replaces the newest blocks with empty ones, of which there is one more. Their payments are pending again. */
    replaceBlocks: (count = 1): void => {
      const replaced = blocks.splice(-count).flatMap((block) => block.transactions);
      replacements.push(blocks.length);
      const payments = replaced.filter(({ kind }) => kind !== "mining");
      for (const { alias } of payments) if (alias) aliases.delete(alias.alias);
      pool = [...payments.map(({ height: _, ...transaction }) => transaction), ...pool];
      for (let i = 0; i <= count; i++) {
        blocks.push({ timestamp: nowInSeconds(), transactions: [] });
      }
    },
    /** Forgets the pending transactions, as the real network does after four days. */
    dropPending: (): void => {
      for (const input of pool.flatMap(({ inputs }) => inputs)) spent.delete(input);
      pool = [];
    },
    replacements: () => replacements,
    /** Returns false when a coin is already spent, the alias is taken or payments are frozen. */
    submit(transaction: Transaction): boolean {
      const { inputs, alias } = transaction;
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
    /** The transactions of the next blocks, from `from` up to but excluding `until`, and the pending ones. */
    pull(from: number) {
      const next = blocks.slice(from, from + BLOCKS_PER_PULL);
      const transactions = next.flatMap((block) => block.transactions);
      return { height: blocks.length, until: from + next.length, transactions, waiting: pool };
    },
    waitingCount: () => pool.length,
    asset: (id: string) => assets.get(id),
    listedAssets: () => Object.fromEntries(listed.map((id) => [id, assets.get(id)!])),
    aliasCount: () => aliases.size,
    findAlias: (alias: string) => aliases.get(alias),
    aliasesOf: (address: string) => [...aliases.values()].filter((a) => a.address === address),
  };
}

export type Chain = ReturnType<typeof createChain>;
