// The price of one bitcoin in dollars.
import { createListeners } from "../lib/listeners.js";

const listeners = createListeners("prices");

/** Called whenever there is another price. */
export const onPriceChange = listeners.add;

/** Null while none is known. */
export function getBtcPriceUsd(): number | null {
  return null;
}

/** Never fails. */
export async function loadBtcPrice(): Promise<void> {}
