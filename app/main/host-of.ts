// The provider behind an address, for counting votes: the domain that it registered. Several machines on one IP
// address, as in a home network, differ in their ports.
import { isIP } from "node:net";

export function hostOf(url: string): string {
  const { hostname, port } = new URL(url);
  return hostOfServer({ host: hostname, port });
}

export function hostOfServer({ host, port }: { host: string; port: number | string }): string {
  const isAddress = isIP(host.replace(/^\[|\]$/g, "")) > 0;
  return isAddress ? `${host}:${port}` : host.toLowerCase().split(".").slice(-2).join(".");
}
