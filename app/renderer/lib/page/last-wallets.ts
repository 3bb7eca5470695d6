import type { Chain } from "../../../contract/networks.js";
import { readConfiguration } from "./configuration.js";

/** Returns a function that gives the wallet file that a network's page opens with, or "" if none is known. */
export async function readLastWallets(): Promise<(chain: Chain) => string> {
  const config = await readConfiguration().catch(() => null);
  return (chain) => {
    const path = chain === "zano" ? config?.lastWalletPath : config?.[chain].lastWalletPath;
    return path?.trim() ?? "";
  };
}
