import { estimateHeight, KNOWN_BLOCK, SPARE_BLOCKS } from "../../../contract/monero-blocks.js";

export const RESTORE_HEIGHT_HINT =
  "The block at which the wallet was first used, or the year or month, such as 2023 or 2023-05. Leave the field empty to read the whole chain, which can take many hours.";
/** Monero won't need an eighth digit for decades. */
const HEIGHT = /^\d{0,7}$/;
/** Monero began in 2014, so its blocks with such numbers are as good as the first one. */
const MONTH = /^(20\d\d)(?:-(0?[1-9]|1[0-2]))?$/;

/**
 * The block from which a restored wallet starts reading; 0 for the whole chain. A block that doesn't exist yet would
 * leave the wallet empty for good, so a date must not pass for a height.
 */
export function readRestoreHeight(text: string): number {
  const typed = text.trim();
  const [, year, month = 1] = MONTH.exec(typed) ?? [];
  if (year) {
    const begins = new Date(Number(year), Number(month) - 1).getTime();
    if (begins <= Date.now()) return findBlockBefore(begins);
    throw new Error(
      `${typed} is still to come, according to this computer's date. Enter when the wallet was first used, or leave the field empty to read the whole chain.`,
    );
  }
  if (HEIGHT.test(typed)) return Number(typed);
  throw new Error(
    "The restore height is the number of a block, such as 3200000, or a year or month, such as 2023-05. Leave it empty to read the whole chain.",
  );
}

/** Early enough by a month, since a later block would hide payments. */
function findBlockBefore(time: number): number {
  const height = estimateHeight(time) - SPARE_BLOCKS;
  return height > KNOWN_BLOCK.height ? height : 0;
}
