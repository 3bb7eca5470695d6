// Notices a wallet that stands still because its network has had a hard fork that the wallet program doesn't know.
// The program fails to read the blocks from there on, and keeps trying without a word.

/** A wallet that is closer to its node may only wait for the newest blocks. */
const BEHIND_BLOCKS = 3;
/** Shorter than what makes a wallet count as stalled or cut off, because an upgrade explains both. */
const STANDSTILL_MS = 30_000;

/** `hasUnknownFork` asks the wallet's node, and returns null if that doesn't say. */
export function createUpgradeWatch(hasUnknownFork: () => Promise<boolean | null>) {
  let height = 0;
  let since = 0;
  let missesUpgrade = false;

  return {
    /** Takes the current heights of the wallet and its node, or null for one that gave no answer. */
    async judge(walletHeight: number | null, nodeHeight: number | null): Promise<boolean> {
      if (!walletHeight || !nodeHeight) return missesUpgrade;
      if (walletHeight !== height) {
        height = walletHeight;
        since = performance.now();
        missesUpgrade = false;
      }
      const standsStill =
        nodeHeight >= height + BEHIND_BLOCKS &&
        (missesUpgrade || performance.now() - since >= STANDSTILL_MS);
      // A node may claim any fork, and the program may be able to read a new one. So the claim only counts while the
      // wallet reads nothing.
      missesUpgrade = standsStill && ((await hasUnknownFork()) ?? missesUpgrade);
      return missesUpgrade;
    },
    /** The time asleep proves nothing. */
    noteWake(): void {
      since = performance.now();
    },
  };
}
