import { type Chain, NETWORKS } from "../../../bridge/networks.js";

/** What the user calls a wallet: its file's name without the ending. */
export function walletNameOf(walletFile: string, chain: Chain): string {
  const fileName = walletFile.split(/[\\/]/).at(-1)!;
  const ending = NETWORKS[chain].walletFileEnding;
  const isEnded = fileName.toLowerCase().endsWith(ending);
  return (isEnded && fileName.slice(0, fileName.length - ending.length)) || fileName;
}
