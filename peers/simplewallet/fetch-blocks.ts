// Asks the node for blocks, in the words and the order of the real program.
import { deserialize } from "node:v8";
import { readEpee, writeEpee } from "../epee-binary.js";
import { unpackBlock, type Transaction } from "../zano-node/index.js";
import { listKnownBlocks, type ChainPart } from "./known-blocks.js";
import { log } from "./output.js";
import { nameOf, type Session } from "./session.js";
import { pause } from "./settings.js";
import { forgetBlocks } from "./wallet-file.js";

/** Each of them tries three times. */
const PULL_ROUNDS = 4;
const RETRY_PAUSE_MS = 3000;
const REQUEST_NAME =
  "N8currency29COMMAND_RPC_GET_BLOCKS_FAST_TINS_20block_complete_entryEE7requestE";

/** Only the status is always there. */
interface BlocksReply {
  status: Buffer;
  start_height: bigint;
  current_height: bigint;
  blocks?: { block: Buffer }[];
}

interface PoolReply {
  status: Buffer;
  txs?: Buffer[];
}

/** Ends a pass early. The wallet keeps what it has read. The message is the program's own. */
export class PassEnded extends Error {}

/** Makes the requests of one pass. */
export function createBlockSource({ wallet, node }: Session, thread: string) {
  const name = `[W:${nameOf(wallet)}]`;
  /** Where a wallet that has read nothing begins. */
  let firstHeight: number | undefined;
  let hasNewGenesis = false;

  async function call<Result>(method: string, params = {}): Promise<Partial<Result>> {
    log(`[INVOKE_JSON_METHOD] ---> ${method}`, thread);
    const result = await node!.call<Result>(method, params).catch(() => {
      throw new PassEnded("no connection to the daemon");
    });
    log(`[INVOKE_JSON_METHOD] <---${method}`, thread);
    return result;
  }

  /** Undefined when the node can't be reached, or replies in another format. */
  const ask = <Reply>(path: string, request: Buffer) =>
    node!
      .request(path, request)
      .then(readEpee<Reply>)
      .catch(() => undefined);

  async function pull(): Promise<BlocksReply> {
    const request = writeEpee({
      block_ids: listKnownBlocks(wallet),
      m_return_compact: true,
      minimum_height: BigInt(firstHeight ?? 0),
    });
    for (let round = 1; round <= PULL_ROUNDS; round++) {
      log(`[INVOKE_BIN] --->${REQUEST_NAME}`, thread);
      const reply = await ask<BlocksReply>("/getblocks.bin", request);
      if (!reply) log(`Failed to invoke http request to  ${node!.address}/getblocks.bin`, thread);
      log(`[INVOKE_BIN] <---${REQUEST_NAME}`, thread);
      if (reply) return reply;
      if (round === PULL_ROUNDS) break;
      const advice = `wait and try pull_blocks again (try_count: ${round}, blocks_fetched: 0)`;
      log(`${name} no connection to the daemon, ${advice}`, thread);
      await pause(RETRY_PAUSE_MS);
    }
    throw new PassEnded("no connection to the daemon");
  }

  async function adoptGenesis(): Promise<void> {
    log(`${name} Reseting genesis block...`, thread);
    const params = { count: 1, height_start: 0, ignore_transactions: true };
    const { blocks } = await call<{ blocks: { id: string }[] }>("get_blocks_details", params);
    const id = blocks?.[0]?.id;
    if (!id) throw new PassEnded("failed to get the first block");
    log(`${name} New genesis set for wallet: ${id}`, thread);
    wallet.blockIds.set(0, id);
    // As if the program had been started without `--no-white-list`.
    wallet.usesFetchedList = true;
    hasNewGenesis = true;
  }

  async function fetchBlocks(): Promise<ChainPart> {
    if (wallet.height === 1 && firstHeight === undefined) {
      const estimate = { timestamp: wallet.createdAt };
      firstHeight = (await call<{ h: number }>("get_est_height_from_date", estimate)).h ?? 0;
    }
    const { status, start_height, current_height, blocks = [] } = await pull();
    if (String(status) === "GENESIS_MISMATCH") {
      if (wallet.height === 1 && !hasNewGenesis) {
        await adoptGenesis();
        return fetchBlocks();
      }
      forgetBlocks(wallet);
    }
    if (String(status) !== "OK") {
      throw new PassEnded(`failed to get blocks, status = ${String(status)}`);
    }
    return {
      start: Number(start_height),
      height: Number(current_height),
      blocks: blocks.map(({ block }) => unpackBlock(block)),
    };
  }

  async function fetchPending({ isAfterBlocks }: { isAfterBlocks: boolean }) {
    for (let times = isAfterBlocks ? 2 : 0; times > 0; times--) {
      await call("get_current_core_tx_expiration_median");
    }
    const reply = await ask<PoolReply>("/get_tx_pool.bin", writeEpee({}));
    if (!reply) throw new PassEnded("no connection to the daemon");
    const { status, txs = [] } = reply;
    if (String(status) !== "OK") {
      throw new PassEnded(`failed to get the pool, status = ${String(status)}`);
    }
    return txs.map((transaction) => deserialize(transaction) as Transaction);
  }

  return { fetchBlocks, fetchPending };
}
