// Replies to "/getblocks.bin" in the node's binary format: named fields, each with its type before its value.

const HEADER_BYTES = 9;
const IS_LIST = 0x80;
const SECTION = 12;
/**
 * By type: signed and unsigned integers of 64 to 8 bits, a fraction, and a truth value. A text carries its own
 * length.
 */
const FIXED_BYTES: Record<number, number> = {
  1: 8,
  2: 4,
  3: 2,
  4: 1,
  5: 8,
  6: 4,
  7: 2,
  8: 1,
  9: 8,
  11: 1,
};
/** The lists with an entry for each block. */
const BY_BLOCK = new Set(["blocks", "output_indices"]);

export function keepFirstBlocks(reply: Buffer, count: number): Buffer {
  let at = HEADER_BYTES;

  /** The lowest two bits of the first byte give the length of the count itself. */
  function readCount(): number {
    const bytes = 1 << (reply[at]! & 3);
    const value = bytes === 8 ? Number(reply.readBigUInt64LE(at)) : reply.readUIntLE(at, bytes);
    at += bytes;
    return Math.floor(value / 4);
  }
  function skipValue(type: number): void {
    if (type === SECTION) for (let fields = readCount(); fields > 0; fields--) skipField();
    else {
      const bytes = FIXED_BYTES[type] ?? readCount();
      at += bytes;
    }
  }
  function skipField(): void {
    readName();
    const type = reply[at++]!;
    const values = type & IS_LIST ? readCount() : 1;
    for (let index = 0; index < values; index++) skipValue(type & ~IS_LIST);
  }
  function readName(): string {
    const start = at + 1;
    at = start + reply[at]!;
    return reply.toString("latin1", start, at);
  }

  const parts: Buffer[] = [];
  let copied = 0;
  for (let fields = readCount(); fields > 0; fields--) {
    const start = at;
    if (!BY_BLOCK.has(readName())) {
      at = start;
      skipField();
      continue;
    }
    const type = reply[at++]! & ~IS_LIST;
    const countAt = at;
    const values = readCount();
    const kept = Math.min(values, count);
    parts.push(reply.subarray(copied, countAt), writeCount(kept));
    copied = at;
    for (let index = 0; index < values; index++) {
      if (index === kept) parts.push(reply.subarray(copied, at));
      skipValue(type);
    }
    if (kept < values) copied = at;
  }
  return Buffer.concat([...parts, reply.subarray(copied)]);
}

function writeCount(count: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32LE(count * 4 + 2);
  return bytes;
}
