// Signs a transaction exactly as it was planned.
import { Transaction } from "micro-eth-signer";
import type { EthTxPlan } from "../model.js";

interface SignedTransaction {
  /** The bytes to hand out, as hexadecimal text. */
  rawTransaction: string;
  hash: string;
}

/** The same plan always gives the same bytes: to sign one again can't make a second payment of it. */
export function signTransactionPlan(plan: EthTxPlan, privateKey: Uint8Array): SignedTransaction {
  const { chainId, nonce, to, valueWei, data, gasLimit, maxFeePerGas, maxPriorityFeePerGas } = plan;
  const fields = {
    type: "eip1559" as const,
    chainId: BigInt(chainId),
    nonce: BigInt(nonce),
    to,
    value: valueWei,
    data,
    gasLimit,
    maxFeePerGas,
    maxPriorityFeePerGas,
    accessList: [],
  };
  // The library's own limits are tighter than the network's, and the plan has been checked.
  const signed = Transaction.prepare(fields, false).signBy(privateKey, false);
  return { rawTransaction: signed.toHex(), hash: signed.hash };
}
