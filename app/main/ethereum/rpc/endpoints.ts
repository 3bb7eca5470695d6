// The endpoints that a wallet may use.
import { ETHEREUM_ENDPOINTS } from "../../../contract/build-settings.js";
import type { EthereumNetwork } from "../../../contract/records/ethereum.js";
import { getConfig } from "../../config/config.js";
import { getHeldPremiumEndpoints, sanitizeEndpointLists } from "./premium.js";

const CHAIN_IDS: Readonly<Record<EthereumNetwork, number>> = { mainnet: 1, sepolia: 11_155_111 };

/** Throws if a wallet file or a page made up the name. */
export function chainIdFor(network: EthereumNetwork): number {
  if (Object.hasOwn(CHAIN_IDS, network)) return CHAIN_IDS[network];
  throw new Error(`Unknown Ethereum network: ${String(network)}`);
}

/** Never empty. */
export function ethereumRpcEndpointsFor(network: EthereumNetwork): string[] {
  chainIdFor(network);
  const saved = getConfig().ethereum.premiumEndpoints;
  const premium = getHeldPremiumEndpoints() ?? sanitizeEndpointLists(saved);
  const lists = [chosenEndpointsFor(network), premium[network]];
  return lists.find((list) => list.length > 0) ?? [...ETHEREUM_ENDPOINTS[network]];
}

/**
 * The endpoints that help out while the operator's paid ones fail, for example because the day's quota is used up. A
 * user who chose their own endpoints wants no others to see their addresses.
 */
export function spareEndpointsFor(network: EthereumNetwork): readonly string[] {
  return chosenEndpointsFor(network).length > 0 ? [] : ETHEREUM_ENDPOINTS[network];
}

/** The user's own list is for the configured network only; a wallet may be on another. */
function chosenEndpointsFor(network: EthereumNetwork): string[] {
  const { ethereum } = getConfig();
  return network === ethereum.network ? acceptUrls(ethereum.rpcEndpoints) : [];
}

function acceptUrls(list: readonly string[]): string[] {
  return list.map((url) => url.trim()).filter((url) => /^https?:\/\/\S+$/.test(url));
}
