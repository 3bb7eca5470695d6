// Queries many contracts in one request, through a contract that has the same address on every network.
import { addressWord, numberWord, readBytes, readDynamic, readPlace, WORD_BYTES } from "./abi.js";
import type { RpcRequest } from "./client.js";
import { MULTICALL3_ADDRESS } from "./readable-answer.js";

/** aggregate3((address target, bool allowFailure, bytes callData)[]) */
const AGGREGATE3 = "0x82ad56cb";

export interface ContractCall {
  to: string;
  data: string;
  /** Without it, a failure of this call fails the whole request. */
  mayFail?: boolean;
}

/** The number and the time of the block as of which all calls of the same request are answered. */
export const GET_BLOCK_NUMBER: ContractCall = { to: MULTICALL3_ADDRESS, data: "0x42cbb15c" };
export const GET_BLOCK_TIMESTAMP: ContractCall = { to: MULTICALL3_ADDRESS, data: "0x0f28c97d" };

/** Returns the contracts' results in the order of the calls, with null for a call that failed. */
export async function callContracts(
  request: RpcRequest,
  calls: readonly ContractCall[],
): Promise<(Buffer | null)[]> {
  const transaction = { to: MULTICALL3_ADDRESS, data: encodeCalls(calls) };
  const answer = readBytes(await request("eth_call", [transaction, "latest"]));
  const results = answer && decodeResults(answer, calls.length);
  if (!results) throw new Error("Multicall3 returned a malformed result");
  return results;
}

function encodeCalls(calls: readonly ContractCall[]): string {
  const targets = new Map(
    [...new Set(calls.map(({ to }) => to))].map((to) => [to, addressWord(to)]),
  );
  const entries = calls.map(({ to, data, mayFail = false }) => {
    const digits = data.slice(2);
    const padded = digits.padEnd(Math.ceil(digits.length / 64) * 64, "0");
    const place = numberWord(3 * WORD_BYTES);
    const length = numberWord(digits.length / 2);
    return targets.get(to)! + numberWord(mayFail ? 1 : 0) + place + length + padded;
  });
  let place = entries.length * WORD_BYTES;
  const places = entries.map((entry) => {
    const word = numberWord(place);
    place += entry.length / 2;
    return word;
  });
  return (
    AGGREGATE3 +
    numberWord(WORD_BYTES) +
    numberWord(calls.length) +
    [...places, ...entries].join("")
  );
}

/** Null unless the answer has a result for each call. */
function decodeResults(answer: Buffer, count: number): (Buffer | null)[] | null {
  const list = readPlace(answer, 0);
  if (readPlace(answer, list) !== count) return null;
  const base = list + WORD_BYTES;
  const results: (Buffer | null)[] = [];
  for (let place = 0; place < count; place++) {
    const start = base + readPlace(answer, base + place * WORD_BYTES);
    const data = readDynamic(answer, start + WORD_BYTES, start);
    if (!data) return null;
    results.push(readPlace(answer, start) === 0 ? null : data);
  }
  return results;
}
