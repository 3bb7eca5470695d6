// The payment whose outcome isn't known yet. It is saved in the wallet file: there it survives a crash, is
// restored with its wallet, and can only be read by those who can read the wallet itself.
import { walletRpcCall } from "../rpc/calls.js";
import { readAttribute, writeAttribute } from "./attributes.js";

export interface OpenPayment {
  txid: string;
  /** What the wallet program needs to send the payment and record it. */
  metadata: string;
  /** The transaction itself, in the form that nodes accept. */
  transaction: string;
  /** The account that pays. */
  account: number;
  recipients: string[];
  /** In epoch milliseconds. */
  madeAt: number;
}

const ATTRIBUTE = "zuderud_eviduv_open_payment";

/** Null if every payment is settled. */
export async function readOpenPayment(): Promise<OpenPayment | null> {
  const value = await readAttribute(ATTRIBUTE);
  return value ? (JSON.parse(value) as OpenPayment) : null;
}

/** Resolves once the wallet program has saved the payment. */
export function keepOpenPayment(payment: OpenPayment): Promise<void> {
  return write(JSON.stringify(payment));
}

/** Also saves what the wallet program has recorded in the meantime. */
export function forgetOpenPayment(): Promise<void> {
  return write("");
}

async function write(value: string): Promise<void> {
  await writeAttribute(ATTRIBUTE, value);
  await walletRpcCall({ method: "store" });
}
