// The functions of a token's contract that the wallet calls.
import { addressWord, numberWord } from "../abi.js";

/** The first bytes of the hash of each function's signature. */
export const SELECTORS = {
  transfer: "0xa9059cbb",
  balanceOf: "0x70a08231",
  name: "0x06fdde03",
  symbol: "0x95d89b41",
  decimals: "0x313ce567",
} as const;

export function erc20TransferData(recipient: string, amount: bigint): string {
  return SELECTORS.transfer + addressWord(recipient) + numberWord(amount);
}

export function erc20BalanceOfData(owner: string): string {
  return SELECTORS.balanceOf + addressWord(owner);
}
