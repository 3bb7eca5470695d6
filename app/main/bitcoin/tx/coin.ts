// What every module needs to know about a coin.
import type { Outpoint } from "../model.js";

/** The text by which coins are compared. */
export function outpointKey({ txid, vout }: Outpoint): string {
  return `${txid}:${vout}`;
}

/** The sender of an unconfirmed coin can still replace the transaction that creates it. */
export function isConfirmedCoin({ height }: { height: number }): boolean {
  return Number.isInteger(height) && height > 0;
}
