import { RETIRED_ZANO_NODES } from "../../contract/build-settings.js";
import { getConfig, setConfig } from "../config/config.js";
import { DEFAULTS } from "../config/defaults.js";

/**
 * Moves a configuration off a Zano node that no longer runs, once; later choices are the user's.
 */
export function migrateRetiredZanoNodes(): void {
  const { retiredZanoNodesMigrated, daemonAddress } = getConfig();
  if (retiredZanoNodesMigrated) return;
  const isRetired = RETIRED_ZANO_NODES.includes(daemonAddress.trim());
  setConfig({
    retiredZanoNodesMigrated: true,
    ...(isRetired && { daemonAddress: DEFAULTS.daemonAddress }),
  });
}
