// Reads the height that the blocks in a node's reply to `/getblocks.bin` reach, while the reply passes through.
// Its first field is the list of blocks, of which we need the count; the other figures come after it.

const HEAD_BYTES = 32;
const TAIL_BYTES = 512;
/**
 * The name and type of the first field. Before it come the signature and version of the format, and a count of
 * up to eight bytes.
 */
const BLOCKS = Buffer.from("\x06blocks\x8c", "latin1");
const START_HEIGHT = Buffer.from("\x0cstart_height\x05", "latin1");
const CURRENT_HEIGHT = Buffer.from("\x0ecurrent_height\x05", "latin1");

export function createFetchedHeight() {
  let head = Buffer.alloc(0);
  let tail = Buffer.alloc(0);
  return {
    pass(chunk: Buffer): void {
      if (head.length < HEAD_BYTES) head = Buffer.concat([head, chunk.subarray(0, HEAD_BYTES)]);
      tail = Buffer.concat([tail, chunk.subarray(-TAIL_BYTES)]).subarray(-TAIL_BYTES);
    },
    /** Null if the reply doesn't reveal the height. */
    read(): number | null {
      const blocks = head.indexOf(BLOCKS);
      // A reply without blocks means that the program already has them all.
      if (blocks < 0) return readNumber(tail, CURRENT_HEIGHT);
      const start = readNumber(tail, START_HEIGHT);
      const count = readCount(head, blocks + BLOCKS.length);
      return start === null || count === null ? null : start + count;
    },
  };
}

function readNumber(bytes: Buffer, name: Buffer): number | null {
  const at = bytes.lastIndexOf(name) + name.length;
  if (at < name.length || at + 8 > bytes.length) return null;
  return Number(bytes.readBigUInt64LE(at));
}

/** The two lowest bits say how many bytes the count has. */
function readCount(bytes: Buffer, at: number): number | null {
  const length = Math.min(1 << (bytes[at]! & 3), 4);
  return at + length > bytes.length ? null : Math.floor(bytes.readUIntLE(at, length) / 4);
}
