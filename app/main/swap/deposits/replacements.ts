// A wallet can replace a pending transaction, for example by one with a higher fee. The first one is then never found
// again, so its nonce has to tell.
import type { RpcRequest } from "../../ethereum-rpc/client.js";
import { hexToBigInt } from "../../ethereum-rpc/quantities.js";
import { askHosts, type Endpoints } from "../../ethereum-rpc/quorum.js";
import { asRecord } from "../read-values.js";

export interface RequestedTransaction {
  account: string;
  hash: string;
  /** What `readNextNonce` returned before the wallet was asked. */
  nonce: number;
}

/** The nonce of the account's next transaction. Never rejects. */
export async function readNextNonce(manager: Endpoints, account: string): Promise<number> {
  const ask = (request: RpcRequest) => countTransactions(request, account, "pending");
  const { answers } = await askHosts(manager, ask).catch(() => ({ answers: [Infinity] }));
  // A host that is behind knows a smaller one.
  return Math.max(...answers);
}

export async function findFate(
  request: RpcRequest,
  { account, hash, nonce }: RequestedTransaction,
): Promise<"pending" | "mined" | "replaced"> {
  const transaction = asRecord(await request("eth_getTransactionByHash", [hash]));
  if (transaction.hash) return transaction.blockNumber ? "mined" : "pending";
  return (await countTransactions(request, account, "latest")) > nonce ? "replaced" : "pending";
}

async function countTransactions(
  request: RpcRequest,
  account: string,
  block: "latest" | "pending",
): Promise<number> {
  return Number(hexToBigInt(await request("eth_getTransactionCount", [account, block])));
}
