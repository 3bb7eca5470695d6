// Another wallet with the same phrase can repeat a pending payment with a higher fee, or cancel it. The network then
// drops the first one. The record follows a repeated payment to its new hash.
import { RpcError } from "../../ethereum-rpc/client.js";
import { bigIntToHex, hexToBigInt } from "../../ethereum-rpc/quantities.js";
import { readHex } from "../history/rows.js";
import type { PendingTx } from "../model.js";
import { isSameHex } from "../same-hex.js";
import { type EthereumSession, isOpen } from "../session.js";
import { erc20TransferData } from "../tokens/erc20.js";
import { hostsThat, readReports } from "./endpoint-reports.js";
import { isGivenUp, isPending } from "./record.js";
import { endSearch, settle } from "./settle.js";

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
 * Looks among transactions from a node or the indexer for the one that has used the record's nonce. Returns whether
 * this has changed the record: it now counts as replaced, or follows the hash of the same payment, whose outcome still
 * has to be checked.
 */
export async function followSuccessor(
  session: EthereumSession,
  record: PendingTx,
  transactions: readonly unknown[],
  { isIndexer = false } = {},
): Promise<boolean> {
  const found = transactions
    .map((each) => Object(each) as Fields)
    .find((transaction) => hasItsNonce(record, transaction));
  const hash = readHex(found?.hash, 32);
  if (!hash) return false;
  // The wallet itself may have sent the payment twice, and then each has its record.
  const isKnown = () => session.payload.pendingTxs.some((other) => isSameHex(hash, other.hash));
  if (isKnown()) return false;

  const { hash: before, status } = record;
  const reports = await readReports(session, { ...record, hash });
  // Another check may have settled it meanwhile.
  const isSame = record.hash === before && record.status === status;
  if (!isOpen(session) || !isSame || isKnown()) return false;

  const repeating = hostsThat(reports, ({ transaction }) => isRepeated(record, transaction));
  if (repeating.size === 0) {
    const replacing = hostsThat(
      reports,
      ({ transaction, inBlock }) => inBlock !== undefined && hasItsNonce(record, transaction),
    );
    // The user is told to check before paying again, so one host alone doesn't decide.
    const isCertain = replacing.size + Number(isIndexer) > 1;
    if (!isCertain || !(isPending(record) || isGivenUp(record))) return false;
    settle(session, record, { to: "replaced", by: "other" });
    return true;
  }
  // A single host could have made the transaction up, so no other may say anything else.
  const answered = hostsThat(reports, ({ status: shown }) => shown !== undefined);
  if (repeating.size === 1 && answered.size > 1) return false;

  console.warn(`[eth] ${before} was repeated by another wallet as ${hash}`);
  endSearch(session, record);
  delete record.rawTransaction;
  // If that one's block is replaced, the first one can still be mined. The record then returns to the first hash.
  Object.assign(record, { hash, sentAs: before.toLowerCase() });
  return true;
}

type Fields = Partial<Record<"hash" | "from" | "nonce" | "to" | "value" | "input", unknown>>;

function hasItsNonce({ from, nonce }: PendingTx, shown: unknown): boolean {
  const transaction = Object(shown) as Fields;
  return isSameHex(from, transaction.from) && isSameNumber(nonce, transaction.nonce);
}

function isRepeated(record: PendingTx, shown: unknown): boolean {
  if (!hasItsNonce(record, shown)) return false;
  const { kind, to, amountAtomic, contractAddress } = record;
  const transaction = shown as Fields;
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
