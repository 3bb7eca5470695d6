import { zcashAddressKind } from "../../../../contract/coin-address.js";
import { asRecord, asText, isRecord, num } from "../../read-values.js";
import { type Coin, coinFieldName } from "./coins.js";

const COIN_DEPOSIT_STATUSES = ["WAITING", "SEEN", "CONFIRMED"] as const;
const SWAP_UUID_RE = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** A payment in a coin that the bridge expects or has received. */
export interface CoinDeposit {
  /** The bridge tracks the deposit by this id. */
  id: string;
  address: string;
  status: (typeof COIN_DEPOSIT_STATUSES)[number];
  /** In units of the coin. */
  received: number;
  confirmations: number;
  confirmationsRequired: number;
  /** Zcash only, for senders that can't pay to a unified address. */
  transparentAddress: string;
  txid: string;
  /** Null until the payment has been priced. */
  settlement: CoinSettlement | null;
}

interface CoinSettlement {
  /** False if the payment was too small to be converted. */
  isPaid: boolean;
  /** Identifies the credit on Zano; "" when there is none or it can't be read. */
  swapUuid: string;
  qusdCredit: number;
}

/** Null if the record isn't consistent enough to trust it with a payment. */
export function parseCoinDeposit(coin: Coin, value: unknown): CoinDeposit | null {
  const record = asRecord(value);
  const address = asText(record.address);
  if (!coin.isDepositAddress(address)) return null;
  const id = coin.depositIdOf(address);
  const statedId = coin.symbol === "XMR" ? asText(record.paymentId) : address;
  const status = COIN_DEPOSIT_STATUSES.find((known) => known === record.status);
  if (!id || id !== statedId || !status) return null;
  const transparentAddress = asText(record.transparentAddress);
  const isTransparent =
    coin.symbol === "ZEC" && zcashAddressKind(transparentAddress) === "transparent";
  const txid = asText(record.txid);
  return {
    id,
    address,
    status,
    received: Math.max(0, num(record[`received${coinFieldName(coin)}`])),
    confirmations: readCount(record.confirmations),
    confirmationsRequired: readCount(record.confirmationsRequired),
    transparentAddress: isTransparent ? transparentAddress : "",
    txid: /^[0-9a-f]{64}$/.test(txid) ? txid : "",
    settlement: readSettlement(record.settlements),
  };
}

function readSettlement(settlements: unknown): CoinSettlement | null {
  const records = Array.isArray(settlements) ? settlements.filter(isRecord) : [];
  // Each payment has its own, and a small first one to test the address isn't converted.
  const settlement = records.find(({ paid }) => paid === true) ?? records[0];
  if (!settlement) return null;
  const isPaid = settlement.paid === true;
  const swapUuid = asText(settlement.swapUuid);
  return {
    isPaid,
    swapUuid: isPaid && SWAP_UUID_RE.test(swapUuid) ? swapUuid : "",
    qusdCredit: num(settlement.qusdCredit),
  };
}

function readCount(value: unknown): number {
  const count = num(value);
  return Number.isInteger(count) && count >= 0 ? count : 0;
}
