// A contract's author can name a token anything. If an unknown token's name could pass for that of a known
// one, it is always shown with its contract's address.
import { CURATED_TOKENS } from "../../contract/ethereum-tokens.js";
import type { EthereumToken } from "../../contract/records/ethereum.js";
import { shortenAddress } from "../lib/addresses/shorten-address.js";

type NamedToken = Pick<EthereumToken, "symbol" | "address">;

const KNOWN_TOKENS = Object.values(CURATED_TOKENS).flat();
const KNOWN_ADDRESSES = new Set(KNOWN_TOKENS.map(({ address }) => address.toLowerCase()));
const KNOWN_SYMBOLS = new Set(["ETH", ...KNOWN_TOKENS.map(({ symbol }) => symbol)].map(simplify));
const PLAIN = /^[\x21-\x7e]+$/;

export function tokenName(token: NamedToken): string {
  return [tokenSymbol(token), tellingAddress(token)].filter(Boolean).join(" ");
}

/** Removes characters that could change how the surrounding text reads. */
export function tokenSymbol({ symbol }: NamedToken): string {
  return symbol.replace(/\p{C}/gu, "");
}

/** The shortened contract address of a look-alike, or "" for all other tokens. */
export function tellingAddress(token: NamedToken): string {
  return isLookalike(token) ? shortenAddress(token.address) : "";
}

export function isLookalike({ symbol, address }: NamedToken): boolean {
  if (KNOWN_ADDRESSES.has(address.toLowerCase())) return false;
  // Other alphabets have letters that look like Latin ones.
  return !PLAIN.test(symbol) || KNOWN_SYMBOLS.has(simplify(symbol));
}

/** Whether a token that the user hasn't chosen may show its name: not if it poses as a known one or advertises a website. */
export function hasHarmlessName(token: NamedToken): boolean {
  return !isLookalike(token) && !namesWebsite(token.symbol);
}

export function namesWebsite(text: string): boolean {
  return /\.[a-z]{2}/i.test(text);
}

/** Reduces a symbol to what the eye sees: look-alike characters become one, and the rest is dropped. */
function simplify(symbol: string): string {
  return symbol
    .toUpperCase()
    .replace(/0/g, "O")
    .replace(/[1L|!]/g, "I")
    .replace(/[5$]/g, "S")
    .replace(/[^A-Z]/g, "");
}
