/**
 * The URL for calls to a node. Nodes on port 443 are behind TLS, while those on Monero's usual ports aren't. An
 * address with a scheme is used as it is.
 */
export function daemonRpcUrl(daemonAddress: string, endpoint = "/json_rpc"): string {
  const address = daemonAddress.trim();
  if (/^https?:\/\//i.test(address)) return address.replace(/\/+$/, "") + endpoint;
  return `${address.endsWith(":443") ? "https" : "http"}://${address}${endpoint}`;
}

/** Whether the address leaves it open if the node uses TLS. Such nodes have self-signed certificates. */
export function leavesTlsOpen(daemonAddress: string): boolean {
  const address = daemonAddress.trim();
  return !address.includes("://") && !address.endsWith(":443");
}
