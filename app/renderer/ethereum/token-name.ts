// What a token calls itself is up to whoever wrote its contract. One that is not of the wallet's own list, and
// whose name could pass for one that is, never goes without its contract's address.
import type { EthereumToken } from "../../bridge/records/ethereum.js";

type NamedToken = Pick<EthereumToken, "symbol" | "address" | "custom">;

const KNOWN_SYMBOLS: readonly string[] = ["ETH", "USDT", "USDC", "DAI"].map(simplify);
const PLAIN = /^[\x21-\x7e]+$/;

export function tokenName(token: NamedToken): string {
  const symbol = token.symbol.replace(/\p{C}/gu, "");
  return isLookalike(token)
    ? `${symbol} ${token.address.slice(0, 6)}…${token.address.slice(-4)}`
    : symbol;
}

export function isLookalike({ symbol, custom }: NamedToken): boolean {
  // Other alphabets have letters that look like ours.
  return custom === true && (!PLAIN.test(symbol) || KNOWN_SYMBOLS.includes(simplify(symbol)));
}

/** Without what the eye takes for another letter, or for nothing. */
function simplify(symbol: string): string {
  return symbol
    .toUpperCase()
    .replace(/0/g, "O")
    .replace(/[1L|!]/g, "I")
    .replace(/[5$]/g, "S")
    .replace(/[^A-Z]/g, "");
}
