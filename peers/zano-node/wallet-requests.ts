// What only wallet programs ask a node for: blocks, pending transactions, decoys, and to pass a payment on.
import { deserialize, serialize } from "node:v8";
import { readEpee, writeEpee, type EpeeFields } from "../epee-binary.js";
import { toEpeeJson, type Reply } from "../epee-rpc.js";
import {
  nowInSeconds,
  type Block,
  type Chain,
  type MinedTransaction,
  type Transaction,
} from "./chain.js";

/** A real node sends up to 4,000. Here, a short chain takes several replies, too. */
const [MOST_BLOCKS, FEWEST_BLOCKS] = [4000, 100];
/**
 * Ids are 64 hex digits elsewhere, but travel as raw bytes.
 */
const ID_BYTES = 32;

interface BlocksRequest {
  /** One after the other. */
  block_ids: Buffer;
  minimum_height: bigint;
}

/** What the node refuses: payments, for the reason that it gives, or all programs. */
interface Refusals {
  says?: string;
  refusesPrograms: boolean;
}

export function walletRequests(
  chain: Chain,
  { hardForks, refusals }: { hardForks: number; refusals: () => Refusals },
): Record<string, (body: Buffer) => Reply> {
  return {
    "/getblocks.bin"(body) {
      const { block_ids, minimum_height } = readEpee<BlocksRequest>(body);
      // With `endsAt`, this is lower than the real chain's height, so every limit below uses it.
      const height = chain.height();
      // The first id in the wallet's order that this chain has decides where to resume. Ids of
      // replaced blocks are gone, so a wallet falls back to a block from before the replacement.
      // Height 0 is a valid match, hence the comparison with undefined.
      const found = refusals().refusesPrograms
        ? undefined
        : splitIds(block_ids)
            .map(chain.findBlock)
            .find((known) => known !== undefined && known < height);
      // Hard forks count from 0 here, so 8 of them make number 7 the current one.
      const heights = {
        current_hardfork: BigInt(hardForks - 1),
        current_height: BigInt(height),
      };
      if (found === undefined) {
        return binary({ ...heights, start_height: 0n, status: Buffer.from("GENESIS_MISMATCH") });
      }
      // The reply starts with the shared block itself, or later if the wallet asks for that.
      // Capping at the newest block keeps it from being empty: at height 1000, a minimum of 5000
      // starts at 999.
      const start = Math.max(found, Math.min(Number(minimum_height), height - 1));
      // One percent of the chain, within the limits: 1,000 blocks give 100, 50,000 give 500.
      const count = Math.min(Math.max(FEWEST_BLOCKS, Math.ceil(height / 100)), MOST_BLOCKS);
      // `chain.blocks` knows nothing of `endsAt`, so the end is cut here.
      const blocks = chain.blocks(start, Math.min(start + count, height));
      return binary({
        blocks: blocks.map((block) => ({ block: packBlock(block) })),
        ...heights,
        start_height: BigInt(start),
        status: Buffer.from("OK"),
      });
    },
    "/get_tx_pool.bin": () =>
      binary({
        status: Buffer.from("OK"),
        tx_expiration_ts_median: BigInt(nowInSeconds()),
        txs: chain.pending().map((transaction) => serialize(transaction)),
      }),
    "/getrandom_outs4.bin"(body) {
      const { batches = [] } = readEpee<{ batches?: EpeeFields[] }>(body);
      const { says } = refusals();
      return binary({
        // Nothing here is hidden, so the decoys are empty.
        blocks_batches: says ? [] : batches.map(() => ({})),
        status: Buffer.from(says ?? "OK"),
      });
    },
    "/sendrawtransaction"(body) {
      const { tx_as_hex } = JSON.parse(body.toString()) as { tx_as_hex: string };
      const { says } = refusals();
      // A refusing node doesn't submit, so the coins stay unspent. Sending a transaction that is
      // already pending succeeds again.
      const isAccepted =
        !says && chain.submit(deserialize(Buffer.from(tx_as_hex, "hex")) as Transaction);
      const status = isAccepted ? "OK" : (says ?? "Failed");
      return { status: 200, type: "application/json", body: toEpeeJson({ status }) };
    },
  };
}

/** Most blocks are empty, and have only an id. */
const packBlock = ({ id, transactions }: Block): Buffer =>
  Buffer.concat([
    Buffer.from(id, "hex"),
    ...(transactions.length ? [serialize(transactions)] : []),
  ]);

/**
 * Undoes `packBlock`: the id comes first, then the serialized transactions. An empty block has no
 * bytes after its id, and `deserialize` would throw on those.
 */
export function unpackBlock(block: Buffer): Pick<Block, "id" | "transactions"> {
  const transactions = block.subarray(ID_BYTES);
  return {
    id: block.toString("hex", 0, ID_BYTES),
    transactions: transactions.length ? (deserialize(transactions) as MinedTransaction[]) : [],
  };
}

/**
 * The length should be a multiple of 32: 96 bytes give three ids, and an incomplete one at the end
 * is dropped.
 */
const splitIds = (ids: Buffer) =>
  Array.from({ length: ids.length / ID_BYTES }, (_, index) =>
    ids.toString("hex", index * ID_BYTES, (index + 1) * ID_BYTES),
  );

const binary = (fields: EpeeFields): Reply => ({
  status: 200,
  type: "application/octet-stream",
  body: writeEpee(fields),
});
