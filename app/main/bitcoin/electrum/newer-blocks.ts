// Finds out whether a server stands still at an old block. The heights that servers name prove nothing, but
// their newest blocks do: making up a block takes as much work as finding one.
import type { ServerAddress } from "../../../contract/records/configuration.js";
import type { ElectrumRequests } from "../model.js";
import { hash256, toDisplay } from "../raw-transaction.js";
import type { AskAnother } from "./ask-another.js";

const HEADER_BYTES = 80;
const TIME_OFFSET = 68;
/** Enough to show how much work a block takes at the moment. */
const BLOCKS_COMPARED = 7;
/** The newest block may still be on its way to the other server. */
const MIN_NEWER_BLOCKS = 2;
/** The work of a block depends on luck, and changes over the weeks. */
const MAX_WORK_RATIO = 4;

interface Block {
  /** In epoch seconds. */
  time: number;
  /** The lower, the more work the block took. */
  hash: number;
}

/** Returns another server if it has newer blocks than the current one. */
export async function findServerAhead(
  current: ElectrumRequests,
  askAnother: AskAnother,
): Promise<ServerAddress | null | undefined> {
  const own = await readNewestBlocks(current);
  return askAnother(async (server) => {
    const blocks = await readNewestBlocks(server);
    if (isAhead(own, blocks)) throw new Error("This server is further behind");
    return isAhead(blocks, own) ? { host: server.host, port: server.port } : null;
  });
}

/** Whether a server lacks blocks that another one has. */
export async function standsStill(
  server: ElectrumRequests,
  other: ElectrumRequests,
): Promise<boolean> {
  const [blocks, otherBlocks] = await Promise.all([server, other].map(readNewestBlocks));
  return isAhead(otherBlocks!, blocks!);
}

export async function readTipHeight(server: ElectrumRequests): Promise<number> {
  const tip = (await server.request("blockchain.headers.subscribe")) as { height: number };
  return tip.height;
}

/** Returns none if the server can't show the blocks that it names. */
async function readNewestBlocks(server: ElectrumRequests): Promise<Block[]> {
  const tipHeight = await readTipHeight(server);
  const count = Math.min(BLOCKS_COMPARED, tipHeight + 1);
  const answer = await server.request("blockchain.block.headers", [tipHeight + 1 - count, count]);
  const bytes = Buffer.from((answer as { hex: string }).hex, "hex");
  if (bytes.length !== count * HEADER_BYTES) return [];
  return Array.from({ length: count }, (_, index) => {
    const header = bytes.subarray(index * HEADER_BYTES, (index + 1) * HEADER_BYTES);
    return {
      time: header.readUInt32LE(TIME_OFFSET),
      hash: Number(`0x${toDisplay(hash256([header]))}`),
    };
  });
}

function isAhead(blocks: readonly Block[], others: readonly Block[]): boolean {
  if (others.length === 0) return blocks.length > 0;
  const newestTime = Math.max(...others.map(({ time }) => time));
  const highestHash = Math.max(...others.map(({ hash }) => hash)) * MAX_WORK_RATIO;
  const newer = blocks.filter(({ time, hash }) => time > newestTime && hash <= highestHash);
  return newer.length >= MIN_NEWER_BLOCKS;
}
