// The Electrum servers that a wallet may use, and the one that worked last.
import { BITCOIN_SERVERS } from "../../../contract/build-settings.js";
import type { BitcoinNetwork, ProbedServers } from "../../../contract/records/bitcoin.js";
import type { ServerAddress } from "../../../contract/records/configuration.js";
import { getConfig, setConfig } from "../../config/config.js";
import { rankServers } from "./probes.js";
import type { VisitOptions } from "./visit.js";

/** The user's own list is for the configured network only; a wallet may be on another. */
export function bitcoinElectrumServersFor(network: BitcoinNetwork): ServerAddress[] {
  const { bitcoin } = getConfig();
  const chosen = network === bitcoin.network ? acceptServers(bitcoin.electrumServers) : [];
  return chosen.length ? chosen : acceptServers(BITCOIN_SERVERS[network]);
}

/** Also null if the user has chosen other servers since. */
export function bitcoinLastServerFor(network: BitcoinNetwork): ServerAddress | null {
  const last = getConfig().bitcoin.lastServers[network];
  const servers = bitcoinElectrumServersFor(network);
  return servers.find(({ host, port }) => host === last?.host && port === last.port) ?? null;
}

export function rememberBitcoinServer(server: ServerAddress, network: BitcoinNetwork): void {
  const { host, port } = server;
  const { lastServers } = getConfig().bitcoin;
  const last = lastServers[network];
  if (!host || (last?.host === host && last.port === port)) return;
  setConfig({ bitcoin: { lastServers: { ...lastServers, [network]: { host, port } } } });
}

/** Asks the servers given, or else those of the configured network. */
export async function probeEndpoints(
  servers?: readonly ServerAddress[],
  options?: Omit<VisitOptions, "network">,
): Promise<ProbedServers> {
  const given = acceptServers(servers);
  const { network } = getConfig().bitcoin;
  const { reached, ofOtherNetworks } = await rankServers(
    given.length ? given : bitcoinElectrumServersFor(network),
    { ...options, network },
  );
  return {
    servers: reached.map(({ server, latencyMs, version }) => ({ ...server, latencyMs, version })),
    ofOtherNetworks,
  };
}

/** Keeps the usable entries of a list from a file or a page. */
function acceptServers(list: unknown): ServerAddress[] {
  if (!Array.isArray(list)) return [];
  return (list as unknown[]).flatMap((entry) => {
    const { host, port } = (entry ?? {}) as { host?: unknown; port?: unknown };
    const name = typeof host === "string" ? host.trim() : "";
    const isPort = Number.isInteger(port) && Number(port) >= 1 && Number(port) <= 65_535;
    return name && !/[\s/]/.test(name) && isPort ? [{ host: name, port: Number(port) }] : [];
  });
}
