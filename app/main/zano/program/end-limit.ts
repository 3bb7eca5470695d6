// How long a wallet program may take after it was told to end.
import { doesNodeAnswer } from "./rpc.js";

/** Saving takes two to four seconds. */
export const SAVE_LIMIT_MS = 6_000;
/** A program may have to finish a batch of blocks first, or save a large wallet. */
export const BUSY_LIMIT_MS = 40_000;

/**
 * Returns a function that tells the limit, which becomes shorter once the node is found silent. The program keeps trying
 * to reach such a node for up to six minutes before it saves. Only a scan of the whole chain is worth that wait:
 * payments are stored when they are made, and a few blocks are read again in seconds.
 */
export function createEndLimit(daemonAddress: string, isScanKept: () => boolean): () => number {
  let isNodeSilent = false;
  void doesNodeAnswer(daemonAddress).then((answers) => (isNodeSilent = !answers));
  return () => {
    if (isScanKept()) return Infinity;
    return isNodeSilent ? SAVE_LIMIT_MS : BUSY_LIMIT_MS;
  };
}
