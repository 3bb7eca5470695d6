// A wallet can replace a pending transaction, for example by one with a higher fee. The first one is then never found
// again, so its nonce has to tell.
import { setTimeout as delay } from "node:timers/promises";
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

/**
 * The nonce of the account's next transaction, or Infinity if no endpoint tells. Never rejects. Many hosts only count
 * transactions that are in a block, so two that agree may both miss a new one.
 */
export async function readNextNonce(manager: Endpoints, account: string): Promise<number> {
  const ask = (request: RpcRequest) => countTransactions(request, account, "pending");
  const { answers } = await askHosts(manager, ask, { waitsForAll: true }).catch(() => ({
    answers: [Infinity],
  }));
  return Math.max(...answers);
}

/**
 * Whether the account has sent anything since `readNextNonce` returned `nonce`. Undefined if the endpoints can't tell.
 * Never rejects.
 */
export async function hasSentSince(
  manager: Endpoints,
  { account, nonce }: Omit<RequestedTransaction, "hash">,
  { looks, pollMs }: { looks: number; pollMs: number },
): Promise<boolean | undefined> {
  if (nonce === Infinity) return undefined;
  for (let look = 1; ; look++) {
    const next = await readNextNonce(manager, account);
    if (next > nonce && next !== Infinity) return true;
    // A smaller nonce means that the host that knew more no longer answers.
    if (look === looks) return next === nonce ? false : undefined;
    await delay(pollMs);
  }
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
