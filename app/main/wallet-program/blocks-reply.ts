// Reads the fields of a node's binary reply, while the reply passes through. It follows the reply field by field and
// doesn't search for names: newer nodes send the payments in their pool first, and a payment can contain any bytes that its
// sender likes.

/** Which blocks a reply brings. Each field is missing if the reply doesn't have it. */
export interface BlocksReply {
  status?: string;
  /** The height of the first block. */
  start?: number;
  count?: number;
  /** The height of the node's chain. */
  nodeHeight?: number;
}

const HEADER_BYTES = 9;
const IS_LIST = 0x80;
const NUMBER = 5;
const TEXT = 10;
const SECTION = 12;
/** The size of each type's values, or 0 if it varies: integers of 64 to 8 bits, a fraction, text, and a truth value. */
const FIXED_BYTES = [0, 8, 4, 2, 1, 8, 4, 2, 1, 8, 0, 1];

/** Longer texts are skipped. */
const MAX_TEXT_BYTES = 64;

interface Fields {
  /** The values of large numbers, and the lengths of lists, by name. */
  numbers: Map<string, number>;
  texts: Map<string, string>;
}
/** Is given the next chunk of the reply whenever it has used up the last one. */
type Reading<Result> = Generator<undefined, Result, Buffer>;

export function createReplyReader() {
  let fields: Fields | void;
  const reading = readReply();
  reading.next();
  return {
    pass(chunk: Buffer): void {
      try {
        fields ??= reading.next(chunk).value;
      } catch {
        // The reply isn't in this format, like an error page.
      }
    },
    /** Empty if the reply isn't complete, or in another format. */
    read(): BlocksReply {
      return {
        status: fields?.texts.get("status"),
        start: fields?.numbers.get("start_height"),
        count: fields?.numbers.get("blocks"),
        nodeHeight: fields?.numbers.get("current_height"),
      };
    },
  };
}

/** The height that the program has fetched blocks up to with this reply; null if the reply doesn't reveal it. */
export function reachedHeight({ status, start, count, nodeHeight }: BlocksReply): number | null {
  // A refusal can name heights, too.
  if (status !== "OK") return null;
  // A reply without blocks means that the program already has them all.
  if (count === undefined) return nodeHeight ?? null;
  return start === undefined ? null : start + count;
}

function* readReply(): Reading<Fields> {
  let bytes: Buffer = Buffer.alloc(0);

  function* take(length: number): Reading<Buffer> {
    while (bytes.length < length) bytes = bytes.length ? Buffer.concat([bytes, yield]) : yield;
    const taken = bytes.subarray(0, length);
    bytes = bytes.subarray(length);
    return taken;
  }
  function* skip(length: number): Reading<void> {
    let left = length;
    while (bytes.length < left) {
      left -= bytes.length;
      bytes = yield;
    }
    bytes = bytes.subarray(left);
  }
  /** The lowest two bits of the first byte say how many bytes the count has. */
  function* readCount(): Reading<number> {
    const first = (yield* take(1))[0]!;
    const rest = yield* take((1 << (first & 3)) - 1);
    return rest.reduceRight((value, byte) => value * 256 + byte, 0) * 64 + (first >> 2);
  }
  function* readFields(): Reading<Fields> {
    const fields: Fields = { numbers: new Map(), texts: new Map() };
    for (let left = yield* readCount(); left > 0; left--) {
      const nameLength = (yield* take(1))[0]!;
      const name = (yield* take(nameLength)).toString("latin1");
      const type = (yield* take(1))[0]!;
      if (type === NUMBER) {
        fields.numbers.set(name, Number((yield* take(8)).readBigUInt64LE()));
      } else if (type & IS_LIST) {
        const count = yield* readCount();
        fields.numbers.set(name, count);
        yield* skipValues(type & ~IS_LIST, count);
      } else if (type === TEXT) {
        const length = yield* readCount();
        if (length > MAX_TEXT_BYTES) yield* skip(length);
        else fields.texts.set(name, (yield* take(length)).toString("latin1"));
      } else yield* skipValues(type, 1);
    }
    return fields;
  }
  function* skipValues(type: number, count: number): Reading<void> {
    const size = FIXED_BYTES[type];
    if (size) return yield* skip(size * count);
    for (let left = count; left > 0; left--) {
      if (type === TEXT) yield* skip(yield* readCount());
      else if (type === SECTION) yield* readFields();
      else throw new Error(`Unknown type ${type}`);
    }
  }

  yield* skip(HEADER_BYTES);
  return yield* readFields();
}
