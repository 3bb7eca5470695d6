// Transfers as the wallet program lists them. It leaves out what it has nothing to say about.
import { toFiniteNumber } from "../../lib/amounts/confirmations.js";

interface Subtransfer {
  asset_id?: string;
  /** In atomic units; as text where a number can't hold it. */
  amount?: number | string;
  is_income?: boolean;
}

interface PaymentGroup {
  payment_id?: string;
  subtransfers?: Subtransfer[];
}

/** An older program has one payment id for the whole transfer. */
export interface Transfer extends PaymentGroup {
  subtransfers_by_pid?: PaymentGroup[];
  tx_hash?: string;
  /** In seconds. */
  timestamp?: number;
  /** 0 until a block holds the transfer. */
  height?: number;
  confirmations?: number;
  fee?: number | string;
  remote_addresses?: string[];
  remote_aliases?: string[];
  comment?: string;
  is_failed?: boolean;
  status?: string;
  state?: string;
  is_stake_reward?: boolean;
  is_pos?: boolean;
  is_mining?: boolean;
  tx_type?: number;
  tx_type_label?: string;
  type?: string;
  category?: string;
}

export interface RecentTxs {
  transfers?: Transfer[];
  /** Counts those too that the request left out. */
  total_transfers?: number;
  /** Of the last transfer in this answer, among all. */
  last_item_index?: number;
  /** All 0 unless asked for. The program misspells the height. */
  pi?: { curent_height?: number; current_height?: number };
}

/** What a transfer moves of one asset. */
export interface Leg {
  assetId: string;
  /** What is no whole number stays as it came. */
  amount: bigint | string;
  isIncome?: boolean;
}

export function toAtomic(amount: number | string = 0): bigint | string {
  try {
    return BigInt(amount);
  } catch {
    return String(amount);
  }
}

export function getTransferSubtransfers(transfer: Transfer): Leg[] {
  return getTransferGroups(transfer)
    .flatMap(({ subtransfers }) => subtransfers ?? [])
    .map(({ asset_id: assetId = "", amount, is_income: isIncome }) => ({
      assetId,
      amount: toAtomic(amount),
      isIncome,
    }));
}

export function getTransferPaymentId(transfer: Transfer): string {
  const ids = [...getTransferGroups(transfer), transfer].map(({ payment_id }) =>
    payment_id?.trim(),
  );
  return ids.find(Boolean) ?? "";
}

/** What tells the transfer from all others, also while it has no hash yet. */
export function getTransferKey(transfer: Transfer): string {
  if (transfer.tx_hash) return transfer.tx_hash;
  const legs = getTransferSubtransfers(transfer).map(
    ({ amount, isIncome }) => `${amount}_${isIncome}`,
  );
  return ["pending", getTransferPaymentId(transfer), transfer.timestamp || "", legs.join(",")].join(
    ":",
  );
}

/** Of the wallet's top block, or null where the answer doesn't tell. */
export function getResultWalletHeight({ pi }: RecentTxs): number | null {
  return toFiniteNumber(pi?.curent_height || pi?.current_height) || null;
}

function getTransferGroups(transfer: Transfer): PaymentGroup[] {
  return transfer.subtransfers_by_pid?.length ? transfer.subtransfers_by_pid : [transfer];
}
