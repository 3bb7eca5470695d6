// The functions that a deposit calls: those of the token, of the exchange that swaps it for DAI, and of the
// bridge.
import { createContract } from "micro-eth-signer/abi.js";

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
 * The single number or boolean that a contract returned. Null for anything else, such as the empty answer of an
 * address without a contract.
 */
export function readNumber(answer: unknown): bigint | null {
  return typeof answer === "string" && /^0x[0-9a-f]{64}$/i.test(answer) ? BigInt(answer) : null;
}
