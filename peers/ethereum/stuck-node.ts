// A node that no longer gets new blocks. It keeps answering as of its last one, and doesn't pass payments on.
import { keccak_256 } from "@noble/hashes/sha3.js";
import { Transaction } from "micro-eth-signer";
import { NodeError, type Rpc } from "./node.js";

interface KeptPayment {
  hash: string;
  from: string;
  blockNumber: null;
}

/** How old its newest block is, at least. */
const STUCK_FOR_S = 600;

const hex = (value: number) => `0x${value.toString(16)}`;

export function createStuckNode(rpc: Rpc) {
  const pool = new Map<string, KeptPayment>();

  function keep(signed: string): string {
    const hash = hashOf(signed);
    if (pool.has(hash)) throw new NodeError({ code: -32000, message: "already known" });
    const from = Transaction.fromHex(signed).recoverSender().address.toLowerCase();
    pool.set(hash, { hash, from, blockNumber: null });
    return hash;
  }

  async function countOf(address: string, tag: string, height: number): Promise<string> {
    const mined = Number(await rpc("eth_getTransactionCount", address, hex(height)));
    if (tag !== "pending") return hex(mined);
    const waiting = [...pool.values()].filter(({ from }) => from === address.toLowerCase());
    return hex(mined + waiting.length);
  }

  /** Null for what was mined after its last block, or is pending elsewhere. */
  async function findMined(method: string, hash: string, height: number): Promise<unknown> {
    const found = await rpc<{ blockNumber: string | null } | null>(method, hash);
    return found?.blockNumber && Number(found.blockNumber) <= height ? found : null;
  }

  async function getBlock(tag: unknown, isFull: unknown, height: number) {
    const block = await rpc<{ timestamp: string }>(
      "eth_getBlockByNumber",
      endAt(tag, height),
      isFull,
    );
    return { ...block, timestamp: hex(Number(block.timestamp) - STUCK_FOR_S) };
  }

  /** Contracts see the same time as in the block. */
  async function call(transaction: unknown, tag: unknown, height: number): Promise<unknown> {
    const { timestamp: time } = await getBlock(tag, false, height);
    return rpc("eth_call", transaction, endAt(tag, height), {}, { time });
  }

  return async (height: number, method: string, params: unknown[]): Promise<unknown> => {
    const [first, second] = params as [string, string];
    switch (method) {
      case "eth_blockNumber":
        return hex(height);
      case "eth_sendRawTransaction":
        return keep(first);
      case "eth_getTransactionCount":
        return countOf(first, second, height);
      case "eth_getTransactionByHash":
        return pool.get(first) ?? findMined(method, first, height);
      case "eth_getTransactionReceipt":
        return findMined(method, first, height);
      case "eth_getBlockByNumber":
        return getBlock(first, second, height);
      case "eth_call":
        return call(first, second, height);
      case "eth_estimateGas":
        return rpc(method, first, hex(height));
      default:
        return rpc(method, ...params.map((param) => endAt(param, height)));
    }
  };
}

/** For this node, "latest" is its own last block, also at the end of a range of blocks. */
function endAt(param: unknown, height: number): unknown {
  if (param === "latest" || param === "pending") return hex(height);
  const { toBlock } = Object(param) as { toBlock?: unknown };
  return toBlock === "latest" ? { ...(param as object), toBlock: hex(height) } : param;
}

export function hashOf(signed: string): string {
  const hash = keccak_256(Buffer.from(signed.slice(2), "hex"));
  return `0x${Buffer.from(hash).toString("hex")}`;
}
