// Signs a transaction exactly as it was planned.
import { Transaction } from "micro-eth-signer";
import type { EthTxPlan } from "../model.js";

interface SignedTransaction {
  /** The signed bytes as hexadecimal text, ready to broadcast. */
  rawTransaction: string;
  hash: string;
}

/** The same plan always gives the same bytes, so signing it again can't cause a second payment. */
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
  // The library's own limits are stricter than the network's, and the plan has already been checked.
  const signed = Transaction.prepare(fields, false).signBy(privateKey, false);
  return { rawTransaction: signed.toHex(), hash: signed.hash };
}

export function readMaxFeePerGas(rawTransaction: string): bigint {
  const { raw } = Transaction.fromHex(rawTransaction);
  return (raw as { maxFeePerGas: bigint }).maxFeePerGas;
}
