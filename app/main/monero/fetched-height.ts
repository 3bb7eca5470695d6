// Reads from a node's reply to `/getblocks.bin` how far up its blocks reach, as it passes by. Its first
// field is the list of the blocks, whose count we need; the other figures follow behind them.

const HEAD_BYTES = 32;
const TAIL_BYTES = 512;
/** What precedes the first field: the marks and version of the format, and up to eight bytes of a count. */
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
    /** Null where the reply tells nothing. */
    read(): number | null {
      const blocks = head.indexOf(BLOCKS);
      // Without blocks the program has them all.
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

/** The two lowest bits say how many bytes a count has. */
function readCount(bytes: Buffer, at: number): number | null {
  const length = Math.min(1 << (bytes[at]! & 3), 4);
  return at + length > bytes.length ? null : Math.floor(bytes.readUIntLE(at, length) / 4);
}
