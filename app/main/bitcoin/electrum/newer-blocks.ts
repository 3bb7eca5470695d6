// Finds out whether a server stands still at an old block. The heights that servers name prove nothing, but
// their newest blocks do: making up a block takes as much work as finding one.
import type { ServerAddress } from "../../../contract/records/configuration.js";
import type { ElectrumRequests } from "../model.js";
import type { AskAnother } from "./ask-another.js";
import { type BlockHeader, HEADER_BYTES, readHeader } from "./block-header.js";

/** Enough to show how much work a block takes at the moment. */
const BLOCKS_COMPARED = 7;
/** The newest block may still be on its way to the other server. */
const MIN_NEWER_BLOCKS = 2;
/** The work of a block depends on luck, and changes over the weeks. */
const MAX_WORK_RATIO = 4;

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
async function readNewestBlocks(server: ElectrumRequests): Promise<BlockHeader[]> {
  const tipHeight = await readTipHeight(server);
  const count = Math.min(BLOCKS_COMPARED, tipHeight + 1);
  const answer = await server.request("blockchain.block.headers", [tipHeight + 1 - count, count]);
  const { hex } = answer as { hex: string };
  const digits = HEADER_BYTES * 2;
  const headers = Array.from({ length: count }, (_, index) =>
    readHeader(hex.slice(index * digits, (index + 1) * digits)),
  );
  return hex.length === count * digits ? headers.filter((header) => header !== null) : [];
}

function isAhead(blocks: readonly BlockHeader[], others: readonly BlockHeader[]): boolean {
  if (others.length === 0) return blocks.length > 0;
  const newestTime = Math.max(...others.map(({ time }) => time));
  const highestHash = Math.max(...others.map(({ hash }) => hash)) * MAX_WORK_RATIO;
  const newer = blocks.filter(({ time, hash }) => time > newestTime && hash <= highestHash);
  return newer.length >= MIN_NEWER_BLOCKS;
}
