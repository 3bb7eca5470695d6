// The binary format in which the programs of Monero and Zano speak with their nodes: named fields, each with its type
// before its value.

/** A value that only has to be written again as it was read. */
class OtherValue {
  constructor(
    readonly type: number,
    readonly bytes: Buffer,
  ) {}
}

type EpeeValue = bigint | boolean | Buffer | EpeeFields | OtherValue;
export interface EpeeFields {
  [name: string]: EpeeValue | EpeeValue[];
}

const HEADER = Buffer.from("011101010101020101", "hex");
const IS_LIST = 0x80;
const [NUMBER, TEXT, TRUTH, SECTION] = [5, 10, 11, 12];
/** By type: signed integers of 64 to 8 bits, unsigned ones, and a fraction. */
const NUMBER_BYTES = [0, 8, 4, 2, 1, 8, 4, 2, 1, 8];

/** `Fields` is what the caller expects. Numbers are read as `bigint`, and texts as `Buffer`. */
export function readEpee<Fields = EpeeFields>(data: Buffer): Fields {
  if (!data.subarray(0, HEADER.length).equals(HEADER)) throw new Error("This is another format");
  let at = HEADER.length;

  function take(length: number): Buffer {
    if (at + length > data.length) throw new Error("The data ends too early");
    at += length;
    return data.subarray(at - length, at);
  }
  /** The lowest two bits of the first byte say how many bytes the count has. */
  function readCount(): number {
    const first = take(1)[0]!;
    const rest = take((1 << (first & 3)) - 1);
    return rest.reduceRight((value, byte) => value * 256 + byte, 0) * 64 + (first >> 2);
  }
  function readValue(type: number): EpeeValue {
    if (type === NUMBER) return take(8).readBigUInt64LE();
    if (type === TEXT) return take(readCount());
    if (type === TRUTH) return take(1)[0] === 1;
    if (type === SECTION) return readFields();
    const bytes = NUMBER_BYTES[type];
    if (!bytes) throw new Error(`Unknown type ${type}`);
    return new OtherValue(type, take(bytes));
  }
  function readFields(): EpeeFields {
    const fields: EpeeFields = {};
    for (let left = readCount(); left > 0; left--) {
      const name = take(take(1)[0]!).toString("latin1");
      const type = take(1)[0]!;
      fields[name] =
        type & IS_LIST
          ? Array.from({ length: readCount() }, () => readValue(type & ~IS_LIST))
          : readValue(type);
    }
    return fields;
  }

  return readFields() as Fields;
}

/** Leaves out empty lists, as the programs do. */
export const writeEpee = (fields: EpeeFields): Buffer =>
  Buffer.concat([HEADER, writeFields(fields)]);

function writeFields(fields: EpeeFields): Buffer {
  const entries = Object.entries(fields).filter(([, value]) => !isList(value) || value.length);
  const parts = entries.flatMap(([name, value]) => {
    const head = [Buffer.from([name.length]), Buffer.from(name, "latin1")];
    if (!isList(value)) return [...head, Buffer.from([typeOf(value)]), writeValue(value)];
    const type = Buffer.from([typeOf(value[0]!) | IS_LIST]);
    return [...head, type, writeCount(value.length), ...value.map(writeValue)];
  });
  return Buffer.concat([writeCount(entries.length), ...parts]);
}

const isList = (value: EpeeValue | EpeeValue[]): value is EpeeValue[] => Array.isArray(value);

function typeOf(value: EpeeValue): number {
  if (typeof value === "bigint") return NUMBER;
  if (typeof value === "boolean") return TRUTH;
  if (value instanceof OtherValue) return value.type;
  return Buffer.isBuffer(value) ? TEXT : SECTION;
}

function writeValue(value: EpeeValue): Buffer {
  if (typeof value === "bigint") {
    const bytes = Buffer.alloc(8);
    bytes.writeBigUInt64LE(value);
    return bytes;
  }
  if (typeof value === "boolean") return Buffer.from([Number(value)]);
  if (value instanceof OtherValue) return value.bytes;
  if (Buffer.isBuffer(value)) return Buffer.concat([writeCount(value.length), value]);
  return writeFields(value);
}

/** Takes as few bytes as possible. */
function writeCount(count: number): Buffer {
  const size = [0, 1, 2].find((bits) => count < 2 ** (8 * 2 ** bits - 2));
  if (size === undefined) throw new Error(`${count} is too much`);
  const bytes = Buffer.alloc(2 ** size);
  bytes.writeUIntLE(count * 4 + size, 0, bytes.length);
  return bytes;
}
