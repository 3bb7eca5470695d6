// Reads the bytes of a transaction that came from outside. It can be as large as a block, and consist
// almost entirely of signatures. These are skipped, since decoding them with a library would block the
// whole application.
import { createHash } from "node:crypto";
import type { Outpoint } from "./model.js";

/** The first transaction of a block, which creates its reward, spends this instead of a coin. */
export const NO_COIN_TXID = "0".repeat(64);

/** A block holds no more, so no transaction can. */
const MAX_WEIGHT = 4_000_000;
/** In hex, if every byte belonged to a signature and so weighed 1. */
const MAX_HEX_LENGTH = MAX_WEIGHT * 2;
const MARKED_BYTES = 2;
const HASH_BYTES = 32;

export interface RawTransaction {
  /** Computed from the bytes. */
  txid: string;
  /** `proof` is the last thing that the spender reveals. For a coin of one key, it ends with that key. */
  inputs: (Outpoint & { proof: Buffer })[];
  /** The scripts share the memory of the whole transaction. */
  outputs: { amount: bigint; script: Buffer }[];
}

/** Throws for anything but the hex of exactly one transaction. */
export function readRawTransaction(hex: unknown): RawTransaction {
  if (typeof hex !== "string" || hex.length > MAX_HEX_LENGTH) throw notATransaction();
  const bytes = Buffer.from(hex, "hex");
  // Decoding stops at the first character that isn't a hex digit.
  if (bytes.length * 2 !== hex.length) throw notATransaction();

  const reader = new ByteReader(bytes, 4);
  const isMarked = bytes[4] === 0 && bytes[5] === 1;
  if (isMarked) reader.take(MARKED_BYTES);
  const start = reader.at;
  const inputs = reader.list(() => ({
    txid: toDisplay(reader.take(HASH_BYTES)),
    vout: reader.uint32(),
    proof: reader.sized(),
    sequence: reader.uint32(),
  }));
  const outputs = reader.list(() => ({ amount: reader.uint64(), script: reader.sized() }));
  const end = reader.at;
  if (isMarked) for (const input of inputs) input.proof = reader.lastSized() ?? input.proof;
  const lockTime = reader.take(4);

  const strippedBytes = end - start + 8;
  const isTooHeavy = strippedBytes * 3 + bytes.length > MAX_WEIGHT;
  if (reader.at !== bytes.length || inputs.length === 0 || isTooHeavy) throw notATransaction();
  const txid = toDisplay(hash256([bytes.subarray(0, 4), bytes.subarray(start, end), lockTime]));
  return {
    txid,
    inputs: inputs.map(({ txid, vout, proof }) => ({ txid, vout, proof })),
    outputs,
  };
}

/** Every method throws if the bytes end too early. */
class ByteReader {
  constructor(
    readonly bytes: Buffer,
    public at: number,
  ) {}

  take(length: number): Buffer {
    const from = this.at;
    this.skip(length);
    return this.bytes.subarray(from, this.at);
  }

  uint32(): number {
    this.skip(4);
    return this.bytes.readUInt32LE(this.at - 4);
  }

  uint64(): bigint {
    this.skip(8);
    return this.bytes.readBigUInt64LE(this.at - 8);
  }

  /** Bytes that follow their own length. */
  sized(): Buffer {
    return this.take(this.count());
  }

  /** The last item of a list, or null if the list is empty. */
  lastSized(): Buffer | null {
    const count = this.count();
    for (let passed = 1; passed < count; passed++) this.skip(this.count());
    return count > 0 ? this.sized() : null;
  }

  list<T>(readOne: () => T): T[] {
    const items: T[] = [];
    for (let left = this.count(); left > 0; left--) items.push(readOne());
    return items;
  }

  private count(): number {
    this.skip(1);
    const first = this.bytes[this.at - 1]!;
    if (first < 0xfd) return first;
    if (first === 0xff) throw notATransaction();
    const length = first === 0xfd ? 2 : 4;
    this.skip(length);
    return this.bytes.readUIntLE(this.at - length, length);
  }

  private skip(length: number): void {
    this.at += length;
    if (this.at > this.bytes.length) throw notATransaction();
  }
}

export function hash256(parts: readonly Buffer[]): Buffer {
  const hash = createHash("sha256");
  for (const part of parts) hash.update(part);
  return createHash("sha256").update(hash.digest()).digest();
}

/** Ids are displayed with their bytes reversed. */
export function toDisplay(hash: Buffer): string {
  return Buffer.from(hash).reverse().toString("hex");
}

function notATransaction(): Error {
  return new Error("Not a transaction");
}
