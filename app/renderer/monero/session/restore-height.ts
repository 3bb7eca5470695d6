/** Monero won't have more blocks for some decades. */
const HEIGHT = /^\d{0,7}$/;

/**
 * The block with which a restored wallet begins to read. One that doesn't exist yet would leave the wallet
 * empty for good, so that a date must not pass for a height.
 */
export function readRestoreHeight(text: string): number {
  if (HEIGHT.test(text.trim())) return Number(text);
  throw new Error(
    "The restore height is the number of a block, such as 3200000. Leave it empty to read the whole chain.",
  );
}
