// The payment whose outcome isn't known yet. It is kept in the wallet file: there it outlives a crash, comes
// back with its wallet, and nobody reads it who can't read the wallet itself.
import { isAnswered } from "../../request-errors.js";
import { walletRpcCall } from "../rpc/calls.js";

export interface OpenPayment {
  txid: string;
  /** What the wallet program sends the payment from, and books it. */
  metadata: string;
  /** The transaction itself, as nodes take it. */
  transaction: string;
  /** The account that pays. */
  account: number;
  recipients: string[];
  /** In epoch milliseconds. */
  madeAt: number;
}

const ATTRIBUTE = "zuderud_eviduv_open_payment";
const NO_ATTRIBUTE = /attribute not found/i;

/** Null where every payment is settled. */
export async function readOpenPayment(): Promise<OpenPayment | null> {
  try {
    const { result } = await walletRpcCall({ method: "get_attribute", params: { key: ATTRIBUTE } });
    const { value } = result as { value: string };
    return value ? (JSON.parse(value) as OpenPayment) : null;
  } catch (error) {
    if (isAnswered(error) && NO_ATTRIBUTE.test((error as Error).message)) return null;
    throw error;
  }
}

/** Answers once it is on the disk. */
export function keepOpenPayment(payment: OpenPayment): Promise<void> {
  return write(JSON.stringify(payment));
}

/** Saves with it what the wallet program has booked meanwhile. */
export function forgetOpenPayment(): Promise<void> {
  return write("");
}

async function write(value: string): Promise<void> {
  await walletRpcCall({ method: "set_attribute", params: { key: ATTRIBUTE, value } });
  await walletRpcCall({ method: "store" });
}
