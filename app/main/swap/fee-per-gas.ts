import { asRecord } from "./read-values.js";

/** In wei, from a node's latest block and the tip that it suggests. 0 if the block has no base fee. */
export function readFeePerGasWei(block: unknown, tip: unknown): number {
  const baseFee = readHex(asRecord(block).baseFeePerGas);
  return baseFee > 0 ? baseFee + readHex(tip) : 0;
}

function readHex(value: unknown): number {
  return typeof value === "string" && /^0x[0-9a-f]+$/i.test(value) ? Number(value) : 0;
}
