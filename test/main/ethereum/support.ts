// Contracts that return what a test says, encoded by a library and not by the wallet.
import { createContract, MULTICALL3_ABI } from "micro-eth-signer/abi.js";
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
    const contract = target.toLowerCase();
    const isEther = contract === MULTICALL3_ADDRESS.toLowerCase();
    const owner = `0x${Buffer.from(callData).toString("hex").slice(-40)}`;
    const digits = answer({ contract, owner, isEther });
    return { success: digits !== null, returnData: Buffer.from(digits ?? "", "hex") };
  });
  return `0x${Buffer.from(aggregate3.encodeInput(results).subarray(4)).toString("hex")}`;
}

export const word = (value: bigint | number) => value.toString(16).padStart(64, "0");
