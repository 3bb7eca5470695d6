export const RESTORE_HEIGHT_HINT =
  "The block at which the wallet was first used, or an earlier one. Leave the field empty to read the whole chain, which can take many hours.";
/** Monero won't need an eighth digit for decades. */
const HEIGHT = /^\d{0,7}$/;

/**
 * The block from which a restored wallet starts reading. A block that doesn't exist yet would leave the
 * wallet empty for good, so a date must not pass for a height.
 */
export function readRestoreHeight(text: string): number {
  if (HEIGHT.test(text.trim())) return Number(text);
  throw new Error(
    "The restore height is the number of a block, such as 3200000. Leave it empty to read the whole chain.",
  );
}
