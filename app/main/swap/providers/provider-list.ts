import { NATIVE_PROVIDER_ID } from "../../../bridge/native-provider.js";
import type { SwapProviderEntry } from "../../../bridge/records/swap-requests.js";
import { openBridge, swap2Fetch } from "./sources.js";

interface ProviderList {
  providers: SwapProviderEntry[];
}

/** The operator changes his choice hardly ever, so one good answer serves for as long as the application runs. */
let held: ProviderList | null = null;

/** The bridge alone keeps swaps possible while the proxy is away. */
export async function listProviders(): Promise<ProviderList> {
  if (held) return held;
  const bridge = openBridge();
  const own = bridge ? [{ id: bridge.id, name: bridge.name, url: bridge.url }] : [];
  try {
    const answer = await swap2Fetch("/swap/providers");
    const exchanges = readEntries(answer.providers);
    const list = { ...answer, providers: [...(exchanges ?? []), ...own] };
    if (exchanges) held = list;
    return list;
  } catch (error) {
    if (!bridge) throw error;
    return { providers: own };
  }
}

function readEntries(value: unknown): SwapProviderEntry[] | null {
  if (!Array.isArray(value)) return null;
  return (value as (SwapProviderEntry | null)[]).filter(
    (entry) => entry !== null && entry.id !== NATIVE_PROVIDER_ID,
  ) as SwapProviderEntry[];
}
