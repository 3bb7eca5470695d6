// Transfers as the wallet program lists them. It omits fields that it has no value for.
import { toFiniteNumber } from "../../lib/amounts/confirmations.js";

/** The wallet program's `tx_type` for a transaction that registers an alias. */
const ALIAS_REGISTRATION = 4;

interface Subtransfer {
  asset_id?: string;
  /** In atomic units; text if a number can't hold it. */
  amount?: number | string;
  is_income?: boolean;
}

interface PaymentGroup {
  payment_id?: string;
  subtransfers?: Subtransfer[];
}

/** An older program reports one payment id for the whole transfer. */
export interface Transfer extends PaymentGroup {
  subtransfers_by_pid?: PaymentGroup[];
  tx_hash?: string;
  /** In seconds. */
  timestamp?: number;
  /** 0 until the transfer is in a block. */
  height?: number;
  confirmations?: number;
  /** Until when the sender has locked it: a block, or a time in seconds. Text if a number can't hold it. */
  unlock_time?: number | string;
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
  /** Also counts the transfers that the request filtered out. */
  total_transfers?: number;
  /** The index of the answer's last transfer, among all transfers. */
  last_item_index?: number;
  /** All 0 unless requested. The program misspells the height's name. */
  pi?: { curent_height?: number; current_height?: number };
}

/** The amount of one asset that a transfer moves. */
export interface Leg {
  assetId: string;
  /** An amount that isn't a whole number stays as it came. */
  amount: bigint | string;
  isIncome?: boolean;
}

export const isAliasRegistration = ({ tx_type }: Transfer) => tx_type === ALIAS_REGISTRATION;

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

/** Identifies the transfer, even while it has no hash. */
export function getTransferKey(transfer: Transfer): string {
  if (transfer.tx_hash) return transfer.tx_hash;
  const legs = getTransferSubtransfers(transfer).map(
    ({ amount, isIncome }) => `${amount}_${isIncome}`,
  );
  return ["pending", getTransferPaymentId(transfer), transfer.timestamp || "", legs.join(",")].join(
    ":",
  );
}

/** The height of the wallet's top block, or null if the answer doesn't include it. */
export function getResultWalletHeight({ pi }: RecentTxs): number | null {
  return toFiniteNumber(pi?.curent_height || pi?.current_height) || null;
}

function getTransferGroups(transfer: Transfer): PaymentGroup[] {
  return transfer.subtransfers_by_pid?.length ? transfer.subtransfers_by_pid : [transfer];
}
