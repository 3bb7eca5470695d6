// Another wallet with the same phrase can repeat a pending payment with a higher fee. This gives the payment another
// hash, and the network drops the first one. The payment's record then follows the new hash.
import { RpcError } from "../../ethereum-rpc/client.js";
import { bigIntToHex, hexToBigInt } from "../../ethereum-rpc/quantities.js";
import { readHex } from "../history/rows.js";
import type { PendingTx } from "../model.js";
import { isSameHex } from "../same-hex.js";
import { type EthereumSession, isOpen } from "../session.js";
import { erc20TransferData } from "../tokens/erc20.js";
import { hasTransaction, hostsThat, isMissing, readReports } from "./endpoint-reports.js";
import { endSearch } from "./settle.js";

/** More than a day. */
const SEARCHED_BLOCKS = 8192;

/**
 * Whether another transaction may have used its nonce. A payment that is just being sent doesn't count: the user is
 * told to review it again.
 */
export function mayBeRepeated(
  { broadcasting }: EthereumSession,
  { hash, status, nonceUsedSeenAt }: PendingTx,
): boolean {
  return (status === "replaced" || nonceUsedSeenAt !== undefined) && !broadcasting.has(hash);
}

/**
 * Reads the transactions of the block in which the record's nonce was used. Returns those of some other block if that
 * was too long ago: many nodes know only for the last 128 blocks how many transactions an account had made.
 */
export async function readBlockOfNonce(
  { manager }: EthereumSession,
  { from, nonce }: PendingTx,
): Promise<readonly unknown[]> {
  const wasUsedAt = async (height: number) => {
    try {
      const block = bigIntToHex(BigInt(height));
      const count = await manager.request("eth_getTransactionCount", [from, block]);
      return hexToBigInt(count) > BigInt(nonce);
    } catch (error) {
      if (error instanceof RpcError) return false;
      throw error;
    }
  };
  let used = Number(hexToBigInt(await manager.request("eth_blockNumber")));
  const oldest = Math.max(-1, used - SEARCHED_BLOCKS);
  // It was most likely in one of the last blocks.
  let unused = used - 1;
  for (let step = 1; unused > oldest && (await wasUsedAt(unused)); step *= 2) {
    used = unused;
    unused = Math.max(oldest, used - step);
  }
  while (used - unused > 1) {
    const middle = Math.floor((used + unused) / 2);
    if (await wasUsedAt(middle)) used = middle;
    else unused = middle;
  }
  const block = await manager.request("eth_getBlockByNumber", [bigIntToHex(BigInt(used)), true]);
  const { transactions } = Object(block) as { transactions?: unknown };
  return Array.isArray(transactions) ? (transactions as unknown[]) : [];
}

/**
 * Looks for the record's payment among transactions from a node or the indexer. Returns whether the record now follows
 * another hash, whose outcome still has to be checked.
 */
export async function followRepeatedPayment(
  session: EthereumSession,
  record: PendingTx,
  transactions: readonly unknown[],
): Promise<boolean> {
  const found = transactions
    .map((each) => Object(each) as Fields)
    .find((transaction) => isRepeated(record, transaction));
  const hash = readHex(found?.hash, 32);
  if (!hash) return false;
  // The wallet itself may have sent the payment twice, and then each has its record.
  const isKnown = () => session.payload.pendingTxs.some((other) => isSameHex(hash, other.hash));
  if (isKnown()) return false;

  const { hash: before, status } = record;
  const isShown = await isShownByHosts(session, { ...record, hash });
  // Another check may have settled it meanwhile.
  const isSame = record.hash === before && record.status === status;
  if (!isShown || !isOpen(session) || !isSame || isKnown()) return false;

  console.warn(`[eth] ${before} was repeated by another wallet as ${hash}`);
  endSearch(session, record);
  delete record.rawTransaction;
  // If that one's block is replaced, the first one can still be mined. The record then returns to the first hash.
  Object.assign(record, { hash, sentAs: before.toLowerCase() });
  return true;
}

/** A single host could have made the transaction up, so no other may deny it. */
async function isShownByHosts(session: EthereumSession, record: PendingTx): Promise<boolean> {
  const reports = await readReports(session, record);
  const showing = hostsThat(reports, hasTransaction);
  return showing.size > 1 || (showing.size === 1 && !reports.some(isMissing));
}

type Fields = Partial<Record<"hash" | "from" | "nonce" | "to" | "value" | "input", unknown>>;

function isRepeated(record: PendingTx, transaction: Fields): boolean {
  const { kind, from, nonce, to, amountAtomic, contractAddress } = record;
  if (!isSameHex(from, transaction.from) || !isSameNumber(nonce, transaction.nonce)) return false;
  // Not every indexer returns the call data.
  const data = transaction.input || "0x";
  switch (kind) {
    case "eth":
      return (
        isSameHex(to, transaction.to) &&
        isSameNumber(amountAtomic, transaction.value) &&
        data === "0x"
      );
    case "token":
      return (
        isSameHex(contractAddress, transaction.to) &&
        isSameHex(erc20TransferData(to, BigInt(amountAtomic)), data)
      );
    default:
      // The record doesn't say what a contract call does.
      return false;
  }
}

/** Nodes write numbers in hexadecimal, and the indexer in decimal digits. */
function isSameNumber(own: string | number, other: unknown): boolean {
  const isNumber = typeof other === "string" && /^(0x[0-9a-f]+|\d+)$/i.test(other);
  return isNumber && String(BigInt(other)) === String(own);
}
