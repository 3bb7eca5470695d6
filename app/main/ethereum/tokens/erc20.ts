// The functions of a token's contract that the wallet calls.
import { addressWord, numberWord } from "../../ethereum-rpc/abi.js";

/** The first bytes of the hash of each function's signature. */
export const SELECTORS = {
  transfer: "0xa9059cbb",
  balanceOf: "0x70a08231",
  name: "0x06fdde03",
  symbol: "0x95d89b41",
  decimals: "0x313ce567",
} as const;

/** The hash of the event `Transfer(address,address,uint256)`, which a token logs when it moves. */
export const TRANSFER_TOPIC = "0xddf252ad1be2c89b69c2b068fc378daa952ba7f163c4a11628f55a4df523b3ef";

export function erc20TransferData(recipient: string, amount: bigint): string {
  return SELECTORS.transfer + addressWord(recipient) + numberWord(amount);
}

export function erc20BalanceOfData(owner: string): string {
  return SELECTORS.balanceOf + addressWord(owner);
}
