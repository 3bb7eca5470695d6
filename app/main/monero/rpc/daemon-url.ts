/**
 * The nodes that have used TLS since the application started. They are never called over plain HTTP again, which
 * would show a wallet's requests to eavesdroppers. A node that has given up TLS works again after a restart.
 */
const tlsNodes = new Set<string>();

export function noteTls(daemonAddress: string): void {
  tlsNodes.add(daemonAddress.trim());
}

/**
 * The URL for calls to a node. Nodes on port 443 are behind TLS, while those on Monero's usual ports may not be. An
 * address with a scheme is used as it is.
 */
export function daemonRpcUrl(daemonAddress: string, endpoint = "/json_rpc"): string {
  const address = daemonAddress.trim();
  if (/^https?:\/\//i.test(address)) return address.replace(/\/+$/, "") + endpoint;
  const isTls = address.endsWith(":443") || tlsNodes.has(address);
  return `${isTls ? "https" : "http"}://${address}${endpoint}`;
}

/** Whether the address leaves it open if the node uses TLS. Such nodes have self-signed certificates. */
export function leavesTlsOpen(daemonAddress: string): boolean {
  const address = daemonAddress.trim();
  return !address.includes("://") && !address.endsWith(":443");
}
