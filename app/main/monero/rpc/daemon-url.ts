/**
 * Where a node takes calls. What is published on port 443 is behind TLS, the usual ports of Monero nodes
 * are not; an address that names its scheme is used as it stands.
 */
export function daemonRpcUrl(daemonAddress: string, endpoint = "/json_rpc"): string {
  const address = daemonAddress.trim();
  if (/^https?:\/\//i.test(address)) return address.replace(/\/+$/, "") + endpoint;
  return `${address.endsWith(":443") ? "https" : "http"}://${address}${endpoint}`;
}

/** Whether only the node knows if it wants TLS. Such nodes have certificates from nobody. */
export function leavesTlsOpen(daemonAddress: string): boolean {
  const address = daemonAddress.trim();
  return !address.includes("://") && !address.endsWith(":443");
}
