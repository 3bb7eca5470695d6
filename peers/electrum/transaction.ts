// Encodes and decodes Bitcoin transactions without the wallet's library, so that one can check the other.
import { createHash } from "node:crypto";

export interface Outpoint {
  /** In display order, with its bytes reversed. */
  txid: string;
  vout: number;
}

export interface Input extends Outpoint {
  script: Buffer;
  sequence: number;
  witness: Buffer[];
}

export interface Output {
  valueSat: bigint;
  script: Buffer;
}

export interface Transaction {
  version: number;
  inputs: Input[];
  outputs: Output[];
  lockTime: number;
}

export const sha256 = (data: Buffer) => createHash("sha256").update(data).digest();
export const hash256 = (data: Buffer) => sha256(sha256(data));
/** Hashes are displayed with their bytes reversed. */
export const toDisplay = (hash: Buffer) => Buffer.from(hash).reverse().toString("hex");
export const fromDisplay = (hex: string) => Buffer.from(hex, "hex").reverse();

/**
 * Without witnesses, so adding those doesn't change the txid.
 */
export const txidOf = (transaction: Transaction) =>
  toDisplay(hash256(encodeTransaction(transaction, { witness: false })));
const hasWitness = ({ inputs }: Transaction) => inputs.some((input) => input.witness.length);

/** In virtual bytes: witness data counts for a quarter. */
export function virtualSize(transaction: Transaction): number {
  const stripped = encodeTransaction(transaction, { witness: false }).length;
  // Three times the size without witnesses plus the full size, over 4: with 113 and 222 bytes that
  // is 561 / 4 = 140.25, rounded up to 141.
  return Math.ceil((stripped * 3 + encodeTransaction(transaction).length) / 4);
}

export function uint32(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  // `version` is decoded as a signed number. The shift turns -1 into 0xffffffff, where
  // `writeUInt32LE` would throw for a negative value.
  bytes.writeUInt32LE(value >>> 0);
  return bytes;
}

function uint64(value: bigint): Buffer {
  const bytes = Buffer.alloc(8);
  bytes.writeBigUInt64LE(value);
  return bytes;
}

/**
 * One byte up to 252; above that, a prefix tells how many bytes follow, lowest first. 253 becomes
 * fd fd 00, and 65,536 becomes fe 00 00 01 00.
 */
function compactSize(value: number): Buffer {
  if (value < 0xfd) return Buffer.from([value]);
  if (value <= 0xffff) return Buffer.from([0xfd, value & 0xff, value >> 8]);
  return Buffer.concat([Buffer.from([0xfe]), uint32(value)]);
}

export const withLength = (data: Buffer) => Buffer.concat([compactSize(data.length), data]);
export const encodeOutpoint = ({ txid, vout }: Outpoint) =>
  Buffer.concat([fromDisplay(txid), uint32(vout)]);
export const encodeOutput = ({ valueSat, script }: Output) =>
  Buffer.concat([uint64(valueSat), withLength(script)]);

export function encodeTransaction(transaction: Transaction, { witness = true } = {}): Buffer {
  const { version, inputs, outputs, lockTime } = transaction;
  // The marker is written only if some input has a witness. Then every input gets a list, an empty
  // one as a single 0.
  const marked = witness && hasWitness(transaction);
  return Buffer.concat([
    uint32(version),
    Buffer.from(marked ? [0, 1] : []),
    compactSize(inputs.length),
    ...inputs.flatMap((input) => [
      encodeOutpoint(input),
      withLength(input.script),
      uint32(input.sequence),
    ]),
    compactSize(outputs.length),
    ...outputs.map(encodeOutput),
    ...(marked
      ? inputs.flatMap((input) => [
          compactSize(input.witness.length),
          ...input.witness.map(withLength),
        ])
      : []),
    uint32(lockTime),
  ]);
}

/** Throws for anything but one whole transaction. */
export function decodeTransaction(bytes: Buffer): Transaction {
  // The position that all the helpers below share. Each call moves it on, so they have to run in
  // the order of the format.
  let at = 0;
  const take = (length: number) => {
    // `subarray` would silently return fewer bytes.
    if (at + length > bytes.length) throw new Error("The transaction ends too early");
    return bytes.subarray(at, (at += length));
  };
  const takeSize = () => {
    const first = take(1).readUInt8();
    if (first < 0xfd) return first;
    if (first === 0xfd) return take(2).readUInt16LE();
    if (first === 0xfe) return take(4).readUInt32LE();
    throw new Error("No transaction is that long");
  };
  const takeBytes = () => take(takeSize());
  const takeList = <T>(takeOne: () => T) => Array.from({ length: takeSize() }, takeOne);

  const version = take(4).readInt32LE();
  // The marker stands where the number of inputs would be. It is only looked at here, so without
  // it the 0 or any other count is still there to be read.
  const marked = bytes[at] === 0 && bytes[at + 1] === 1;
  if (marked) take(2);
  // The fields are evaluated as written, so their order here is that of the bytes and can't be
  // changed.
  const inputs = takeList((): Input => ({
    txid: toDisplay(take(32)),
    vout: take(4).readUInt32LE(),
    script: takeBytes(),
    sequence: take(4).readUInt32LE(),
    witness: [],
  }));
  const outputs = takeList((): Output => ({
    valueSat: take(8).readBigUInt64LE(),
    script: takeBytes(),
  }));
  // The witnesses follow all the outputs, one list per input in the same order.
  if (marked) for (const input of inputs) input.witness = takeList(takeBytes);
  const lockTime = take(4).readUInt32LE();
  if (at !== bytes.length) throw new Error("Something follows the transaction");
  return { version, inputs, outputs, lockTime };
}
