// Replies to "/getblocks.bin".
import { readEpee, writeEpee } from "../epee-binary.js";

/** The lists with an entry for each block. */
const BY_BLOCK = ["blocks", "output_indices"];

export function keepFirstBlocks(reply: Buffer, count: number): Buffer {
  const fields = readEpee(reply);
  for (const name of BY_BLOCK) {
    const list = fields[name];
    if (Array.isArray(list)) fields[name] = list.slice(0, count);
  }
  return writeEpee(fields);
}
