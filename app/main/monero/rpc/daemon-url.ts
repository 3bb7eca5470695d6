/**
 * Where a node takes calls. What is published on port 443 is behind TLS, the usual ports of Monero nodes
 * are not; an address that names its scheme is used as it stands.
 */
export function daemonRpcUrl(daemonAddress: string, endpoint = "/json_rpc"): string {
  const address = daemonAddress.trim();
  if (/^https?:\/\//i.test(address)) return address.replace(/\/+$/, "") + endpoint;
  return `${address.endsWith(":443") ? "https" : "http"}://${address}${endpoint}`;
}
