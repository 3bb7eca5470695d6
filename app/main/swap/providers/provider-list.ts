import { NATIVE_PROVIDER_ID } from "../../../contract/native-provider.js";
import type { SwapProviderEntry } from "../../../contract/records/swap-requests.js";
import { createCachedAnswer } from "../cached-answer.js";
import { asRecord, asText } from "../read-values.js";
import { openBridge, requireList, swap2Fetch } from "./sources.js";

interface ProviderList {
  providers: SwapProviderEntry[];
}

/** While the proxy is unreachable, the bridge alone keeps swaps possible. */
export const listProviders = () => list.get();

const list = createCachedAnswer<ProviderList>(async () => {
  const bridge = openBridge();
  const own = bridge ? [{ id: bridge.id, name: bridge.name, url: bridge.url }] : [];
  try {
    const answer = await swap2Fetch("/swap/providers");
    const exchanges = requireList(answer.providers, "Provider list unavailable").flatMap(readEntry);
    // The list rarely changes: one good answer lasts until the application quits.
    return { value: { ...answer, providers: [...exchanges, ...own] }, lifeMs: Infinity };
  } catch (error) {
    if (!bridge) throw error;
    return { value: { providers: own }, lifeMs: 0 };
  }
});

function readEntry(value: unknown): SwapProviderEntry[] {
  const { id, name, url } = asRecord(value);
  const entry = { id: asText(id), name: asText(name), url: asText(url) };
  return entry.id && entry.id !== NATIVE_PROVIDER_ID ? [entry] : [];
}
