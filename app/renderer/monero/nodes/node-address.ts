// The node that is set. Without one it is that of a fresh configuration.
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { readConfiguration } from "../../lib/page/configuration.js";
import { DEFAULT_DAEMON_ADDRESS } from "../constants.js";

export function nodeAddressOf({ monero: settings }: Pick<WindowConfiguration, "monero">): string {
  return settings.daemonAddress.trim() || DEFAULT_DAEMON_ADDRESS;
}

/** Never fails. */
export async function readNodeAddress(): Promise<string> {
  const config = await readConfiguration().catch(() => null);
  return config ? nodeAddressOf(config) : DEFAULT_DAEMON_ADDRESS;
}
