// The functions that a deposit calls: those of the token, of the exchange that swaps it for DAI, and of the
// bridge.
import { createContract } from "micro-eth-signer/abi.js";
import { isRateLimit, type RpcRequest, TransportError } from "../../ethereum-rpc/client.js";

export const token = createContract([
  {
    type: "function",
    name: "approve",
    inputs: [
      { name: "spender", type: "address" },
      { name: "amount", type: "uint256" },
    ],
  },
  {
    type: "function",
    name: "allowance",
    inputs: [
      { name: "owner", type: "address" },
      { name: "spender", type: "address" },
    ],
  },
] as const);

/** Uniswap's router, in the version whose calls carry a deadline. */
export const exchange = createContract([
  {
    type: "function",
    name: "exactInputSingle",
    inputs: [
      {
        name: "params",
        type: "tuple",
        components: [
          { name: "tokenIn", type: "address" },
          { name: "tokenOut", type: "address" },
          { name: "fee", type: "uint24" },
          { name: "recipient", type: "address" },
          { name: "deadline", type: "uint256" },
          { name: "amountIn", type: "uint256" },
          { name: "amountOutMinimum", type: "uint256" },
          { name: "sqrtPriceLimitX96", type: "uint160" },
        ],
      },
    ],
  },
] as const);

export const router = createContract([
  {
    type: "function",
    name: "depositTokenForDai",
    inputs: [
      { name: "tokenIn", type: "address" },
      { name: "amountIn", type: "uint256" },
      { name: "minDaiOut", type: "uint256" },
      { name: "beneficiary", type: "address" },
      { name: "swapTarget", type: "address" },
      { name: "swapCalldata", type: "bytes" },
      { name: "encryptedPayload", type: "bytes" },
      { name: "deadline", type: "uint256" },
    ],
  },
  {
    type: "function",
    name: "allowedSwapTargets",
    inputs: [{ name: "target", type: "address" }],
  },
] as const);

export const vault = createContract([
  { type: "function", name: "maxPayloadBytes", inputs: [] },
  {
    type: "function",
    name: "authorizedDepositors",
    inputs: [{ name: "depositor", type: "address" }],
  },
] as const);

export function toHex(bytes: Uint8Array): string {
  return `0x${Buffer.from(bytes).toString("hex")}`;
}

/**
 * Returns the single number or boolean that a contract returns. Null for anything else, such as the empty answer of
 * an address without a contract.
 */
export async function callForNumber(
  request: RpcRequest,
  to: string,
  input: Uint8Array,
): Promise<bigint | null> {
  const call = { to, data: toHex(input) };
  const answer = await request("eth_call", [call, "latest"]).catch((error: Error) => {
    throw toNodeError(error);
  });
  return typeof answer === "string" && /^0x[0-9a-f]{64}$/i.test(answer) ? BigInt(answer) : null;
}

/** The bridge has just answered, so an error that blames the user's internet connection would mislead. */
function toNodeError(error: Error): Error {
  const { cause } = error;
  if (!(cause instanceof TransportError) || isRateLimit(cause)) return error;
  if (cause.timedOut) return new Error("Ethereum node timed out.");
  if (cause.httpStatus) return new Error(`Ethereum RPC error (HTTP ${cause.httpStatus})`);
  return new Error(`Ethereum node unreachable: ${cause.message}`);
}
