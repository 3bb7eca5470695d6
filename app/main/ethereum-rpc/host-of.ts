import { isIP } from "node:net";

/**
 * Who answers at this address, for counting votes: the domain that its provider registered. Several machines on one
 * IP address, as in a home network, differ in their ports.
 */
export function hostOf(url: string): string {
  const { hostname, host } = new URL(url);
  const isAddress = isIP(hostname.replace(/^\[|\]$/g, "")) > 0;
  return isAddress ? host : hostname.split(".").slice(-2).join(".");
}
