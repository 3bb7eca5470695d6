// Contracts that return what a test says, encoded by a library and not by the wallet.
import { createContract, MULTICALL3_ABI } from "micro-eth-signer/abi.js";
import { GET_BLOCK_NUMBER } from "../../../app/main/ethereum-rpc/multicall.js";
import { MULTICALL3_ADDRESS } from "../../../app/main/ethereum-rpc/readable-answer.js";

const [{ inputs, outputs }] = MULTICALL3_ABI;
/** With inputs and outputs swapped, to decode requests and to encode results. */
const { aggregate3 } = createContract([
  { type: "function", name: "aggregate3", inputs: outputs, outputs: inputs },
] as const);

export interface BalanceCall {
  /** Both in lower case. */
  contract: string;
  owner: string;
  isEther: boolean;
}

export const BLOCK_NUMBER = 0x10;

/**
 * Returns the answer to an `eth_call` for several balances. `answer` returns a contract's result in hexadecimal
 * digits, or null for a call that fails.
 */
export function answerBalances(
  [transaction]: readonly unknown[],
  answer: (call: BalanceCall) => string | null,
): string {
  const { data } = transaction as { data: string };
  const calls = aggregate3.decodeOutput(Buffer.from(data.slice(10), "hex"));
  const results = calls.map(({ target, callData }) => {
    const asked = Buffer.from(callData).toString("hex");
    if (`0x${asked}` === GET_BLOCK_NUMBER.data) return succeed(word(BLOCK_NUMBER));
    const contract = target.toLowerCase();
    const isEther = contract === MULTICALL3_ADDRESS.toLowerCase();
    const digits = answer({ contract, owner: `0x${asked.slice(-40)}`, isEther });
    return digits === null ? { success: false, returnData: new Uint8Array() } : succeed(digits);
  });
  return encode(results);
}

/** The answer to an `eth_call` for the newest block. */
export function answerBlock(height: number, timestamp: number): string {
  return encode([height, timestamp].map((figure) => succeed(word(figure))));
}

function encode(results: Parameters<typeof aggregate3.encodeInput>[0]): string {
  return `0x${Buffer.from(aggregate3.encodeInput(results).subarray(4)).toString("hex")}`;
}

const succeed = (digits: string) => ({ success: true, returnData: Buffer.from(digits, "hex") });

export const word = (value: bigint | number) => value.toString(16).padStart(64, "0");
