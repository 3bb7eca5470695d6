// A hard fork that today's programs don't know.

/** The block after which a miner can spend the reward, counted from the reward's own. */
const REWARD_LOCK = 60;
const UNKNOWN_VERSION = 9;
/** More than the private chain ever gets after a fork. */
const MAX_BLOCKS = 1000;

/** Gives the rewards from block `height` on a version that no wallet program can read. */
export function forkBlocks(reply: Buffer, height: number): void {
  for (let block = height; block < height + MAX_BLOCKS; block++) {
    // A reward begins with its version, its lock, and its only input, which names the block.
    const reward = [2, ...varint(block + REWARD_LOCK), 1, 0xff, ...varint(block)];
    const at = reply.indexOf(Buffer.from(reward));
    if (at >= 0) reply[at] = UNKNOWN_VERSION;
  }
}

/** Raises the version in a reply to `hard_fork_info`. */
export function forkVersion(reply: Buffer) {
  const content = JSON.parse(reply.toString()) as { result: { version: number } };
  content.result.version += 1;
  return Buffer.from(JSON.stringify(content));
}

function varint(value: number): number[] {
  return value < 128 ? [value] : [(value % 128) + 128, ...varint(Math.floor(value / 128))];
}
