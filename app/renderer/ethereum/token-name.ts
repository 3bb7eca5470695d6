// A contract's author can name a token anything. If an unknown token's name could pass for that of a known
// one, it is always shown with its contract's address.
import { CURATED_TOKENS } from "../../contract/ethereum-tokens.js";
import type { EthereumToken } from "../../contract/records/ethereum.js";
import { shortenAddress } from "../lib/addresses/shorten-address.js";

type NamedToken = Pick<EthereumToken, "symbol" | "address">;

const KNOWN_TOKENS = Object.values(CURATED_TOKENS).flat();
const KNOWN_ADDRESSES = new Set(KNOWN_TOKENS.map(({ address }) => address.toLowerCase()));
const KNOWN_SYMBOLS = ["ETH", ...KNOWN_TOKENS.map(({ symbol }) => symbol)];
const PLAIN = /^[\x21-\x7e]+$/;
/** The letters of the known symbols, with characters from other alphabets that look like them. */
const TWINS = Object.entries({
  A: "АΑᎪꓮᴀ",
  C: "СϹᏟꓚᴄ",
  D: "ԁᎠꓓᴅ",
  E: "ЕΕᎬꓰᴇ",
  H: "НΗᎻꓧʜ",
  I: "ІӀΙꓲɪ",
  S: "ЅՏᏚꓢꜱ",
  T: "ТΤᎢꓔᴛ₮",
  U: "Սꓴᴜ",
}).map(([letter, twins]) => ({ letter, pattern: new RegExp(`[${twins}]`, "giu") }));
/** Between words. What follows a hyphen is left out: it says what a pool or a wrapper holds, as in "PT-USDC". */
const SEPARATOR = /^\$|[-/][A-Z0-9]*|[^A-Z0-9$!|]+/;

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

export function isLookalike(token: NamedToken): boolean {
  if (isKnown(token)) return false;
  // There are more letters that look like Latin ones than any table has.
  return !PLAIN.test(token.symbol) || findImitated(token) !== undefined;
}

/** Tells the user which known token this one isn't, or "" if it doesn't pose as one. */
export function describeImitation(token: NamedToken): string {
  const imitated = isKnown(token) ? undefined : findImitated(token);
  return imitated ? `Not the ${imitated} that this wallet knows. It may be worth nothing.` : "";
}

/** Whether a token that the user hasn't chosen may show its name: not if it poses as a known one or advertises a website. */
export function hasHarmlessName(token: NamedToken): boolean {
  return !isLookalike(token) && !namesWebsite(token.symbol);
}

export function namesWebsite(text: string): boolean {
  return /\.[a-z]{2}/i.test(text);
}

const isKnown = ({ address }: NamedToken) => KNOWN_ADDRESSES.has(address.toLowerCase());

/** Finds the known symbol that someone would read in the whole text, or in one of its words. */
function findImitated({ symbol }: NamedToken): string | undefined {
  const text = TWINS.reduce(
    (changed, { letter, pattern }) => changed.replace(pattern, letter),
    symbol.normalize("NFKD"),
  ).toUpperCase();
  const readings = [text, ...text.split(SEPARATOR)].map(simplify);
  return KNOWN_SYMBOLS.find((known) => readings.includes(known));
}

/** Look-alike characters become one, and everything but letters is dropped. */
function simplify(text: string): string {
  return text
    .replace(/0/g, "O")
    .replace(/[1L|!]/g, "I")
    .replace(/[5$]/g, "S")
    .replace(/[^A-Z]/g, "");
}
