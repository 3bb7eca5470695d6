import { hash256, toDisplay } from "../raw-transaction.js";

export const HEADER_BYTES = 80;
const TIME_OFFSET = 68;
const TARGET_OFFSET = 72;

export interface BlockHeader {
  /** In epoch seconds. */
  time: number;
  /** The lower, the more work the block took. */
  hash: number;
  /** The highest hash that the block was allowed to have. */
  target: number;
}

/** Returns null for anything but a block header in hex. */
export function readHeader(hex: unknown): BlockHeader | null {
  const bytes = Buffer.from(String(hex), "hex");
  if (bytes.length !== HEADER_BYTES) return null;
  // A floating-point number of three bytes, with one byte for the exponent.
  const target = bytes.readUInt32LE(TARGET_OFFSET);
  return {
    time: bytes.readUInt32LE(TIME_OFFSET),
    hash: Number(`0x${toDisplay(hash256([bytes]))}`),
    target: (target & 0xffffff) * 256 ** ((target >>> 24) - 3),
  };
}
