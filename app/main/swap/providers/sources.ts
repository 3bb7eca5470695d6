// Where the rows and orders of the pages come from.
import { NATIVE_PROVIDER_NAME } from "../../../contract/native-provider.js";
import { getConfig } from "../../config/config.js";
import { exolixFetch } from "../exolix-fetch.js";
import { ProviderError, registeredBridge, type SwapProvider } from "../provider.js";

/** The proxy offers each kind of client its own choice of exchanges. */
const SWAP2_CHANNEL_PREFIX = "/desktop";

export const swap2Fetch: typeof exolixFetch = (path, request) =>
  exolixFetch(SWAP2_CHANNEL_PREFIX + path, request);

/** Null while the bridge takes no new orders. */
export function openBridge(): SwapProvider | null {
  return getConfig().qusdBridgeDisabled ? null : registeredBridge();
}

/** For orders that are on their way already. */
export function requireBridge(): SwapProvider {
  const bridge = registeredBridge();
  if (!bridge) throw new ProviderError(`${NATIVE_PROVIDER_NAME} is unavailable right now.`, 503);
  return bridge;
}

/** An answer without its list, as a notice of maintenance, says nothing of what there is. */
export function requireList(value: unknown, failure: string): unknown[] {
  if (!Array.isArray(value)) throw new Error(failure);
  return value;
}
