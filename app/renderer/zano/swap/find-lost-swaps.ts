// Looks in the wallet's own history for swaps whose answers were lost.
import { ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { atomicToDisplayString } from "../../lib/amounts/currency.js";
import { isInTime, type ListedTransfer } from "../../lib/send/lost-sends.js";
import { forgetUnknownSend } from "../../lib/send/send-attempts.js";
import { UNKNOWN_STATUS, type SwapHistoryEntry } from "../../lib/swap/history-entry.js";
import type { FoundSwap } from "../../lib/swap-view/form/inner-swaps.js";
import { EXPLORER_TX_URL } from "../constants.js";
import { readBack } from "../history/read-back.js";
import { getTransferSubtransfers, type Transfer } from "../history/transfer.js";
import { currentSession, state } from "../state.js";
import { findAsset } from "./offer.js";
import { IONIC_SWAP_FEE_PAID_BY_A } from "./proposal.js";
import { toSwapAttempt } from "./swap-attempt.js";

interface SwapTransaction extends Omit<ListedTransfer, "couldBe"> {
  sentAssetId: string;
  /** In the form "1.5 ZANO", like the texts of a history entry. */
  fromText: string;
  toText: string;
}

/**
 * A transaction may belong to a swap if it moved exactly the same amounts. The match is certain if there are as
 * many such transactions as swaps.
 */
export async function findLostSwaps(
  listEntries: () => readonly SwapHistoryEntry[],
): Promise<FoundSwap[]> {
  const isCurrent = currentSession();
  const lostAt = listEntries()
    .filter(isLost)
    .map(({ ts }) => ts);
  if (!lostAt.length) return [];
  const transfers = await readBack(Math.min(...lostAt));
  // The wallet lists the transaction of a running swap before the swap has its answer.
  if (!isCurrent() || state.sendInProgress) return [];

  const entries = listEntries();
  const lost = entries.filter(isLost);
  const free = transfers
    .map(readSwap)
    .filter((swap) => swap !== null)
    .filter(({ txId }) => !entries.some((entry) => entry.txId === txId));
  return lost.flatMap((entry) => {
    const alike = lost.filter((other) => isAlike(other, entry));
    const candidates = free.filter(
      (swap) => isAlike(swap, entry) && alike.some(({ ts }) => isInTime(swap, ts)),
    );
    if (candidates.length !== alike.length) return [];
    // Both lists are sorted newest first.
    const { txId, sentAssetId, fromText } = candidates[alike.indexOf(entry)]!;
    // At worst, the user sees a needless warning.
    forgetUnknownSend(toSwapAttempt(sentAssetId, fromText)).catch(() => {});
    return { id: entry.id, txId, explorerUrl: EXPLORER_TX_URL + txId };
  });
}

const isLost = ({ kind, status, walletFile }: SwapHistoryEntry) =>
  kind === "native" && status === UNKNOWN_STATUS && walletFile === state.currentWalletFile;

type Amounts = Pick<SwapHistoryEntry, "fromText" | "toText">;

const isAlike = (one: Amounts, other: Amounts) =>
  one.fromText === other.fromText && one.toText === other.toText;

/** Returns null for any other transfer. */
function readSwap(transfer: Transfer): SwapTransaction | null {
  const { tx_hash: txId, timestamp, height } = transfer;
  // The wallet pays the fee, and lists it in one sum with the ZANO that it sends or receives.
  const changes = new Map([[ZANO_ASSET_ID, BigInt(IONIC_SWAP_FEE_PAID_BY_A)]]);
  for (const { assetId, amount, isIncome } of getTransferSubtransfers(transfer)) {
    if (typeof amount !== "bigint") return null;
    changes.set(assetId, (changes.get(assetId) ?? 0n) + (isIncome ? amount : -amount));
  }
  const moved = [...changes].filter(([, change]) => change !== 0n);
  const sent = moved.find(([, change]) => change < 0n);
  const received = moved.find(([, change]) => change > 0n);
  if (!txId || transfer.is_failed || moved.length !== 2 || !sent || !received) return null;
  return {
    txId,
    timestamp,
    isInBlock: Boolean(height),
    sentAssetId: sent[0],
    fromText: describeAmount(sent[0], -sent[1]),
    toText: describeAmount(...received),
  };
}

function describeAmount(assetId: string, atomic: bigint): string {
  const asset = findAsset(assetId);
  return asset ? `${atomicToDisplayString(atomic, asset.decimals)} ${asset.ticker}` : "";
}
