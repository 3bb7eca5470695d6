// The endpoints that the operator pays for. Their URLs carry access tokens, so no page and no log may see them.
import { OPERATOR_PROXY_BASE } from "../../../contract/build-settings.js";
import { fetchWhole } from "../../../contract/fetch-whole.js";
import type { EthereumSettings } from "../../../contract/records/configuration.js";
import { getConfig, setConfig } from "../../config/config.js";

type PremiumEndpointLists = EthereumSettings["premiumEndpoints"];

const MAX_ENDPOINTS_PER_NETWORK = 8;
const ETH_PREMIUM_TTL_MS = 60_000;

export const { refresh: refreshEthereumPremiumEndpoints, getHeld: getHeldPremiumEndpoints } =
  createPremiumEndpoints();

/** Keeps the last good lists for as long as the application runs. */
export function createPremiumEndpoints({ now = () => performance.now() } = {}) {
  let held: { lists: PremiumEndpointLists; at: number } | null = null;
  let running: Promise<PremiumEndpointLists | null> | null = null;

  /** Returns the lists that are held afterwards. Never throws. */
  function refresh(): Promise<PremiumEndpointLists | null> {
    running ??= fetchAndHold()
      .catch(() => getHeld())
      .finally(() => (running = null));
    return running;
  }

  async function fetchAndHold(): Promise<PremiumEndpointLists> {
    if (held && now() - held.at < ETH_PREMIUM_TTL_MS) return held.lists;
    const base = getConfig().zavarPartnerProxyBase.trim() || OPERATOR_PROXY_BASE;
    const lists = await fetchPremiumEndpoints(base);
    held = { lists, at: now() };
    save(lists);
    return lists;
  }

  function getHeld(): PremiumEndpointLists | null {
    return held?.lists ?? null;
  }

  return { refresh, getHeld };
}

async function fetchPremiumEndpoints(
  baseUrl: string,
  { timeoutMs = 4_000 } = {},
): Promise<PremiumEndpointLists> {
  const base = baseUrl.trim().replace(/\/+$/, "");
  if (!base) throw new Error("fetchPremiumEndpoints needs a proxy base URL");
  const request = { headers: { Accept: "application/json" }, credentials: "omit" } as const;
  const response = await fetchWhole(`${base}/eth/rpc-endpoints`, { timeoutMs }, request);
  if (!response.ok) throw new Error(`rpc-endpoints HTTP ${response.status}`);
  const answer: unknown = await response.json();
  const { mainnet, sepolia } = Object(answer) as Record<string, unknown>;
  // Otherwise an error message would count as an emptied list.
  if (!Array.isArray(mainnet) && !Array.isArray(sepolia)) throw new Error("rpc-endpoints: no list");
  return sanitizeEndpointLists(answer);
}

/** Keeps the usable part of an answer or of a saved copy. */
export function sanitizeEndpointLists(value: unknown): PremiumEndpointLists {
  const { mainnet, sepolia } = Object(value) as Record<string, unknown>;
  return { mainnet: acceptUrls(mainnet), sepolia: acceptUrls(sepolia) };
}

function acceptUrls(list: unknown): string[] {
  if (!Array.isArray(list)) return [];
  return (list as unknown[])
    .filter((entry) => typeof entry === "string")
    .map((entry) => entry.trim())
    .filter((entry) => /^https:\/\/\S+$/.test(entry))
    .slice(0, MAX_ENDPOINTS_PER_NETWORK);
}

/** The saved copy is used while the proxy is unavailable. */
function save(lists: PremiumEndpointLists): void {
  const saved = getConfig().ethereum.premiumEndpoints;
  if (JSON.stringify(lists) === JSON.stringify(saved)) return;
  setConfig({ ethereum: { premiumEndpoints: lists } });
}
