import type { Chain } from "../../../contract/networks.js";
import { readConfiguration } from "./configuration.js";

/** Answers the path of the wallet that each network's page opens on, or "" where none is known. */
export async function readLastWallets(): Promise<(chain: Chain) => string> {
  const config = await readConfiguration().catch(() => null);
  return (chain) => {
    const path = chain === "zano" ? config?.lastWalletPath : config?.[chain].lastWalletPath;
    return path?.trim() ?? "";
  };
}
