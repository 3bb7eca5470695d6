// The link between Zano's wallet program and its node. The program drops what a wallet has read if its node refuses it, or
// has a much shorter chain. So it never sees such replies: it's told that the node is busy, and keeps everything.
import http from "node:http";
import { type BlocksReply, reachedHeight } from "../../wallet-program/blocks-reply.js";
import {
  createNodeLink,
  type LinkManners,
  type NodeLink,
  type NodeRoute,
  type WholeReply,
} from "../../wallet-program/node-link.js";

/** Counts requests: the program repeats a payment whose reply is lost. */
export interface PaymentCounts {
  /** Sent to the node, whether or not it has replied. */
  handedOut: number;
  accepted: number;
  refused: number;
}

export interface ChainLink extends NodeLink {
  /** The height of the node's chain; null before its first reply. */
  nodeHeight(): number | null;
  /** Whether the node refuses this version of the program. */
  isRefused(): boolean;
  /** Whether the node's chain is so short that the wallet would lose blocks. */
  isNodeBehind(): boolean;
  countPayments(): PaymentCounts;
}

const BLOCKS_PATH = "/getblocks.bin";
const POOL_PATH = "/get_tx_pool.bin";
const READING_PATHS = [BLOCKS_PATH, POOL_PATH];
const PAYMENT_PATH = "/sendrawtransaction";
/** Asks for the chain's first block. */
const FIRST_BLOCK_METHOD = '"get_blocks_details"';

/** What a busy node replies: `status` is "BUSY". The program ends its pass then, and asks again after 2 s. */
const BUSY = Buffer.from("01110101010102010104067374617475730a1042555359", "hex");
/** With any other status, the node may still keep the payment and send it later. */
const PAYMENT_REFUSALS: unknown[] = ["Failed", "BUSY"];
const REFUSED = "GENESIS_MISMATCH";
/** In a request for blocks: the wallet knows a single one, so it has nothing to lose. */
const SINGLE_BLOCK = Buffer.from("\x09block_ids\x0a\x80", "latin1");
/** A node that is a few blocks behind does no harm. */
const HARMLESS_BLOCKS = 10;
/** Shorter than servers keep an idle connection. */
const IDLE_CONNECTION_MS = 30_000;

const MANNERS: LinkManners = {
  blocksPath: BLOCKS_PATH,
  readingPaths: READING_PATHS,
  livenessPath: "/getheight",
  putOff: (path) => (READING_PATHS.includes(path) ? { status: 200, body: BUSY } : { status: 503 }),
  // Without a network, the program can't open a new one, not even to this computer.
  keepsConnection: true,
};

interface LinkOptions {
  /** How far the wallet has read the chain, as far as that is known outside of the link. */
  readHeight: () => number;
  silenceMs?: number;
  maxReplyBytes?: number;
}

export async function createChainLink(
  daemonAddress: string,
  { readHeight, ...options }: LinkOptions,
): Promise<ChainLink> {
  const payments: PaymentCounts = { handedOut: 0, accepted: 0, refused: 0 };
  let walletHeight = 0;
  let nodeHeight: number | null = null;
  let knowsFirstBlock = false;
  let isRefused = false;
  let isNodeBehind = false;

  function mayPassBlocks(request: Buffer, blocks: BlocksReply): boolean {
    if (blocks.status === REFUSED) {
      // A new wallet learns the chain's first block this way. If it's refused again, the node refuses the program.
      const isNewWallet = request.includes(SINGLE_BLOCK) && !knowsFirstBlock;
      isRefused = !isNewWallet;
      return isNewWallet;
    }
    if (blocks.status !== "OK" || blocks.nodeHeight === undefined) return false;
    isRefused = false;
    nodeHeight = blocks.nodeHeight;
    walletHeight = Math.max(walletHeight, readHeight());
    isNodeBehind = nodeHeight < walletHeight - HARMLESS_BLOCKS;
    if (isNodeBehind) return false;
    walletHeight = Math.max(walletHeight, reachedHeight(blocks) ?? 0);
    return true;
  }

  function mayPass(path: string, request: Buffer, { body, fields }: WholeReply): boolean {
    if (READING_PATHS.includes(path)) {
      if (fields.status === undefined) throw new Error("This isn't a node's reply.");
      return path === BLOCKS_PATH ? mayPassBlocks(request, fields) : fields.status === "OK";
    }
    if (path === PAYMENT_PATH) {
      const status = statusOf(parseJson(body));
      if (status === "OK") payments.accepted += 1;
      else if (PAYMENT_REFUSALS.includes(status)) payments.refused += 1;
    } else if (request.includes(FIRST_BLOCK_METHOD)) {
      knowsFirstBlock ||= statusOf(parseJson(body)?.result) === "OK";
    }
    return true;
  }

  const route = createNodeRoute(daemonAddress, (path) => {
    if (path === PAYMENT_PATH) payments.handedOut += 1;
  });
  const link = await createNodeLink(route, { ...MANNERS, mayPass }, options);
  return {
    ...link,
    nodeHeight: () => nodeHeight,
    isRefused: () => isRefused,
    isNodeBehind: () => isNodeBehind,
    countPayments: () => ({ ...payments }),
  };
}

/** Calls `onSent` once a request has left completely: before that, the node can't act on it. */
function createNodeRoute(daemonAddress: string, onSent: (path: string) => void): NodeRoute {
  const agent = new http.Agent({ keepAlive: true, timeout: IDLE_CONNECTION_MS });
  return {
    async request(path, options) {
      const url = new URL(`http://${daemonAddress.trim()}${path}`);
      const headers = { ...options.headers, host: url.host };
      return http.request(url, { ...options, headers, agent }).once("finish", () => onSent(path));
    },
    disconnect: () => agent.destroy(),
  };
}

function parseJson(body: Buffer): { result?: unknown } | null {
  try {
    return JSON.parse(body.toString()) as { result?: unknown } | null;
  } catch {
    return null;
  }
}

const statusOf = (value: unknown) => (Object(value) as { status?: unknown }).status;
