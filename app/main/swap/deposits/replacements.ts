// A wallet can replace a pending transaction, for example by one with a higher fee. The first one is then never found
// again, so its nonce has to tell.
import type { RpcRequest } from "../../ethereum-rpc/client.js";
import type { RpcManager } from "../../ethereum-rpc/manager.js";
import { hexToBigInt } from "../../ethereum-rpc/quantities.js";
import { askHosts, type Endpoints, hasOneHost } from "../../ethereum-rpc/quorum.js";
import { asRecord, asText } from "../read-values.js";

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

/**
 * The nonce with which the account has sent the transaction. It can differ from the one that was free before, since the
 * account may have made another payment meanwhile. Undefined unless the network shows the transaction. Never rejects.
 */
export async function findNonce(
  manager: Endpoints,
  { account, hash }: Omit<RequestedTransaction, "nonce">,
): Promise<number | undefined> {
  const ask = async (request: RpcRequest) => {
    const { from, nonce } = asRecord(await request("eth_getTransactionByHash", [hash]));
    const isOwn = asText(from).toLowerCase() === account.toLowerCase();
    if (!isOwn) throw new Error("The endpoint shows no such transaction of the account");
    return Number(hexToBigInt(nonce));
  };
  const told = await askHosts(manager, ask).catch(() => null);
  return told?.agreed ?? (hasOneHost(manager) ? told?.answers[0] : undefined);
}

/**
 * Whether a block holds another transaction with the same nonce. Every host that answers must say so, and there must be
 * two unless the wallet has only one; otherwise, the answer is undefined. Never rejects.
 */
export async function isReplaced(
  manager: Endpoints & Pick<RpcManager, "findsTransactions">,
  transaction: RequestedTransaction,
): Promise<boolean | undefined> {
  const ask = async (request: RpcRequest, url?: string) => {
    const fate = await findFate(request, transaction);
    // Some endpoints don't find any transaction.
    const isBelieved = fate !== "replaced" || (url && (await manager.findsTransactions(url)));
    if (!isBelieved) throw new Error("The endpoint may lack the transaction");
    return fate;
  };
  const told = await askHosts(manager, ask, { waitsForAll: true }).catch(() => null);
  const fates = told?.answers ?? [];
  if (fates.some((fate) => fate !== "replaced")) return false;
  return fates.length > 1 || (fates.length === 1 && hasOneHost(manager)) || undefined;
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
