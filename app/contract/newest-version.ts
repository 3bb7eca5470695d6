// What users read when their version has become too old.
import { PRODUCT_SITE } from "./build-settings.js";
import { type Chain, NETWORKS } from "./networks.js";

export const GET_NEWEST_TEXT = `Get the newest version from ${PRODUCT_SITE}.`;

/** For a wallet that can't read its network's blocks any more. */
export function describeMissedUpgrade(chain: Chain): string {
  const { name } = NETWORKS[chain];
  return `${name} has had an upgrade that this version doesn't know. Your coins are safe. ${GET_NEWEST_TEXT}`;
}
