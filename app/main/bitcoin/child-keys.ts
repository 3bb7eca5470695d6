// Derives the public keys of a chain of addresses, of which a large wallet has thousands. The library's own
// derivation takes several times as long, because it protects secrets, and here there are none.
import { createHmac } from "node:crypto";
import { secp256k1 } from "@noble/curves/secp256k1.js";
import type { HDKey } from "@scure/bip32";

const { Point } = secp256k1;

/** Keeps no private data of the node. */
export function childKeysOf({ publicKey, chainCode }: HDKey): (index: number) => Uint8Array {
  const parent = Point.fromBytes(publicKey!);
  return (index) => {
    const step = Buffer.alloc(4);
    step.writeUInt32BE(index);
    const hash = createHmac("sha512", chainCode!).update(publicKey!).update(step).digest();
    const factor = BigInt(`0x${hash.toString("hex", 0, 32)}`);
    // Throws if the number is out of the curve's range, which is too unlikely to ever happen.
    return parent.add(Point.BASE.multiplyUnsafe(factor)).toBytes(true);
  };
}
