import { type Chain, NETWORKS } from "../../../contract/networks.js";

const MAX_NAME_LENGTH = 80;
/** Characters that wallet names can't have on any network. */
const FORBIDDEN = /[\p{Cc}/\\:*?"<>|]/gu;

/** A wallet's name is its file name without the ending. */
export function walletNameFromPath(walletFile: string, chain: Chain): string {
  const { walletFileEnding } = NETWORKS[chain];
  const fileName = walletFile.split(/[\\/]/).at(-1)!;
  const hasEnding = fileName.toLowerCase().endsWith(walletFileEnding);
  const length = fileName.length - (hasEnding ? walletFileEnding.length : 0);
  return fileName.slice(0, length) || "wallet";
}

/** Leaves out what a wallet's name can't have on any network. Returns "" if nothing is left. */
export function toWalletName(text: string): string {
  const name = text.replace(FORBIDDEN, " ").replace(/\s+/g, " ").trim();
  // Cut by characters, so that no surrogate pair is split.
  const short = [...name].slice(0, MAX_NAME_LENGTH).join("");
  return short.replace(/^[. ]+|[. ]+$/g, "");
}

/**
 * The same for Monero. On Windows its wallet program can't open a file whose name has accents or other special letters,
 * so these are left out too.
 */
export function toMoneroWalletName(text: string): string {
  if (!navigator.userAgent.includes("Windows")) return toWalletName(text);
  return toWalletName(text.normalize("NFD").replace(/\P{ASCII}/gu, ""));
}
