// The configured node, or else the one from a fresh configuration.
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { readConfiguration } from "../../lib/page/configuration.js";
import { DEFAULT_DAEMON_ADDRESS } from "../constants.js";

export function nodeAddressOf({ monero: settings }: Pick<WindowConfiguration, "monero">): string {
  return settings.daemonAddress.trim() || DEFAULT_DAEMON_ADDRESS;
}

/** Never throws. */
export async function readNodeAddress(): Promise<string> {
  const config = await readConfiguration().catch(() => null);
  return config ? nodeAddressOf(config) : DEFAULT_DAEMON_ADDRESS;
}
