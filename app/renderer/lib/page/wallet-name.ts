import { type Chain, NETWORKS } from "../../../contract/networks.js";

/** A wallet's name is its file name without the ending. */
export function walletNameFromPath(walletFile: string, chain: Chain): string {
  const { walletFileEnding } = NETWORKS[chain];
  const fileName = walletFile.split(/[\\/]/).at(-1)!;
  const hasEnding = fileName.toLowerCase().endsWith(walletFileEnding);
  const length = fileName.length - (hasEnding ? walletFileEnding.length : 0);
  return fileName.slice(0, length) || "wallet";
}
