import { getConfig } from "./config/config.js";

/** The base address of the operator's proxy, without a slash at the end; "" in a build that has none. */
export function getProxyBase(): string {
  return getConfig().zavarPartnerProxyBase.trim().replace(/\/+$/, "");
}
