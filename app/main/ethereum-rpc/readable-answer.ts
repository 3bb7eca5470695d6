// Checks whether an answer makes sense. An endpoint that has lost its state can answer every request with
// nothing in it.

/** Multicall3 has this address on every network. */
export const MULTICALL3_ADDRESS = "0xcA11bde05977b3631167028862bE2a173976CA11";
/** Finds names in both versions of the Ethereum Name Service. It has this address on every network. */
export const ENS_UNIVERSAL_RESOLVER = "0xeEeEEEeE14D718C2B47D9923Deab1335E144EeEe";

type Check = (answer: unknown, params: readonly unknown[]) => boolean;

const isQuantity: Check = (answer) => typeof answer === "string" && /^0x[0-9a-f]+$/i.test(answer);
/** Empty bytes are valid, too: they mean that there is no code at the address. */
const isBytes: Check = (answer) => typeof answer === "string" && /^0x[0-9a-f]*$/i.test(answer);
/** Null means that the endpoint doesn't know the transaction. */
const isRecordOrNull: Check = (answer) => typeof answer === "object";

const CHECKS: Readonly<Record<string, Check>> = {
  eth_chainId: isQuantity,
  eth_blockNumber: isQuantity,
  eth_getBalance: isQuantity,
  eth_getTransactionCount: isQuantity,
  eth_estimateGas: isQuantity,
  eth_gasPrice: isQuantity,
  eth_maxPriorityFeePerGas: isQuantity,
  eth_getCode: isBytes,
  eth_call: (answer, params) =>
    isBytes(answer, params) && !(answer === "0x" && isAlwaysThere(params)),
  eth_getLogs: (answer) => Array.isArray(answer),
  eth_getTransactionByHash: isRecordOrNull,
  eth_getTransactionReceipt: isRecordOrNull,
};

export function isReadable(method: string, params: readonly unknown[], answer: unknown): boolean {
  return CHECKS[method]?.(answer, params) ?? true;
}

/** An endpoint that finds no code at these addresses knows no contracts at all. */
function isAlwaysThere([call]: readonly unknown[]): boolean {
  const { to } = Object(call) as { to?: unknown };
  return to === MULTICALL3_ADDRESS || to === ENS_UNIVERSAL_RESOLVER;
}
