// The wallet that each network's page opens on. Zano has its own setting, which is older than the other networks.
import type { Chain } from "../../contract/networks.js";
import type { Configuration, ConfigurationChange } from "../../contract/records/configuration.js";

/** Returns a string whatever the settings file contains. */
export function getLastWalletPath(config: Readonly<Configuration>, chain: Chain): string {
  const saved: unknown = (chain === "zano" ? config : config[chain]).lastWalletPath;
  return typeof saved === "string" ? saved.trim() : "";
}

export function lastWalletChange(chain: Chain, lastWalletPath: string): ConfigurationChange {
  return chain === "zano" ? { lastWalletPath } : { [chain]: { lastWalletPath } };
}
