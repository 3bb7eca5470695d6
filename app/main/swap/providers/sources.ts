// The sources of the providers, quotes and orders that pages get.
import { NATIVE_PROVIDER_NAME } from "../../../contract/native-provider.js";
import { getConfig } from "../../config/config.js";
import { askExchanges } from "../ask-exchanges.js";
import { ProviderError, registeredBridge, type SwapProvider } from "../provider.js";

/** The proxy offers each type of client its own selection of exchanges. */
const SWAP2_CHANNEL_PREFIX = "/desktop";

export const swap2Fetch: typeof askExchanges = (path, request) =>
  askExchanges(SWAP2_CHANNEL_PREFIX + path, request);

/** Null while the bridge takes no new orders. */
export function openBridge(): SwapProvider | null {
  return getConfig().qusdBridgeDisabled ? null : registeredBridge();
}

/** Returns the bridge for existing orders, which continue while it takes no new ones. */
export function requireBridge(): SwapProvider {
  const bridge = registeredBridge();
  if (!bridge) throw new ProviderError(`${NATIVE_PROVIDER_NAME} is unavailable right now.`, 503);
  return bridge;
}

/** An answer without its list, such as a maintenance notice, doesn't mean that the list is empty. */
export function requireList(value: unknown, failure: string): unknown[] {
  if (!Array.isArray(value)) throw new Error(failure);
  return value;
}
