// What every module asks of a coin.
import type { Outpoint } from "../model.js";

/** By this text coins are compared. */
export function outpointKey({ txid, vout }: Outpoint): string {
  return `${txid}:${vout}`;
}

/** The sender of an unconfirmed coin can still replace the transaction that creates it. */
export function isConfirmedCoin({ height }: { height: number }): boolean {
  return Number.isInteger(height) && height > 0;
}
