// What a token calls itself is up to whoever wrote its contract. One that the wallet doesn't know, and whose
// name could pass for one that it knows, never goes without its contract's address.
import { CURATED_TOKENS } from "../../contract/ethereum-tokens.js";
import type { EthereumToken } from "../../contract/records/ethereum.js";

type NamedToken = Pick<EthereumToken, "symbol" | "address">;

const KNOWN_TOKENS = Object.values(CURATED_TOKENS).flat();
const KNOWN_ADDRESSES = new Set(KNOWN_TOKENS.map(({ address }) => address.toLowerCase()));
const KNOWN_SYMBOLS = new Set(["ETH", ...KNOWN_TOKENS.map(({ symbol }) => symbol)].map(simplify));
const PLAIN = /^[\x21-\x7e]+$/;

export function tokenName(token: NamedToken): string {
  return [tokenSymbol(token), tellingAddress(token)].filter(Boolean).join(" ");
}

/** Without what would change how the text around it reads. */
export function tokenSymbol({ symbol }: NamedToken): string {
  return symbol.replace(/\p{C}/gu, "");
}

/** The shortened address of a look-alike's contract, and "" for all others. */
export function tellingAddress(token: NamedToken): string {
  const { address } = token;
  return isLookalike(token) ? `${address.slice(0, 6)}…${address.slice(-4)}` : "";
}

export function isLookalike({ symbol, address }: NamedToken): boolean {
  if (KNOWN_ADDRESSES.has(address.toLowerCase())) return false;
  // Other alphabets have letters that look like ours.
  return !PLAIN.test(symbol) || KNOWN_SYMBOLS.has(simplify(symbol));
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
