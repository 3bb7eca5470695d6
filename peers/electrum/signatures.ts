// Checks whether a transaction may spend a coin, with Node's own cryptography and for the three types of
// address that a wallet here has. The messages are those of a Bitcoin node.
import { createHash, createPublicKey, verify } from "node:crypto";
import {
  encodeOutpoint,
  encodeOutput,
  encodeTransaction,
  hash256,
  sha256,
  uint32,
  withLength,
  type Output,
  type Transaction,
} from "./transaction.js";

const SIGHASH_ALL = 1;
/** The DER header of a compressed secp256k1 key. */
const KEY_PREFIX = Buffer.from("3036301006072a8648ce3d020106052b8104000a032200", "hex");
const HALF_CURVE_ORDER = 0x7fffffffffffffffffffffffffffffff5d576e7357a4501ddfe92f46681b20a0n;

const failed = (why: string) => `mandatory-script-verify-flag-failed (${why})`;
const WRONG_KEY = failed("Script failed an OP_EQUALVERIFY operation");
const WRONG_SIGNATURE = failed("Signature must be zero for failed CHECK(MULTI)SIG operation");
const NO_SIGNATURE = failed("Operation not valid with the current stack size");

/** Null, or why the input with this index may not spend `coin`. */
export function judgeInput(transaction: Transaction, index: number, coin: Output): string | null {
  const { script, witness } = transaction.inputs[index]!;
  const [kind, keyHash] = readScript(coin.script);
  if (kind === "p2pkh") {
    if (witness.length) return failed("Witness provided for non-witness script");
    const pushes = readPushes(script);
    if (pushes?.length !== 2) return NO_SIGNATURE;
    return judgeSignature(pushes, keyHash, (code) => legacyPreimage(transaction, index, code));
  }
  const preimage = (code: Buffer) => segwitPreimage(transaction, index, code, coin.valueSat);
  if (kind === "p2wpkh") {
    if (script.length) return failed("Witness requires empty scriptSig");
    if (witness.length !== 2) return failed("Witness program hash mismatch");
    return judgeSignature(witness, keyHash, preimage);
  }
  if (kind === "p2sh") {
    const [redeemScript, ...others] = readPushes(script) ?? [];
    if (!redeemScript || others.length) return NO_SIGNATURE;
    if (!hash160(redeemScript).equals(keyHash))
      return failed(
        "Script evaluated without error but finished with a false/empty top stack element",
      );
    const [innerKind, innerHash] = readScript(redeemScript);
    if (innerKind === "p2wpkh" && witness.length === 2)
      return judgeSignature(witness, innerHash, preimage);
  }
  return failed("unknown error");
}

function judgeSignature(
  pushes: Buffer[],
  keyHash: Buffer,
  preimage: (scriptCode: Buffer) => Buffer,
): string | null {
  const [signature, key] = pushes as [Buffer, Buffer];
  if (!hash160(key).equals(keyHash)) return WRONG_KEY;
  if (key.length !== 33) return failed("Using non-compressed keys in segwit");
  const der = signature.subarray(0, -1);
  const s = readS(der);
  if (s === null) return failed("Non-canonical DER signature");
  if (s > HALF_CURVE_ORDER) return failed("Non-canonical signature: S value is unnecessarily high");
  // Nodes accept other hash types too, but a wallet that signs the whole transaction uses this one.
  if (signature.at(-1) !== SIGHASH_ALL) return WRONG_SIGNATURE;
  const scriptCode = Buffer.from(`76a914${keyHash.toString("hex")}88ac`, "hex");
  try {
    const publicKey = createPublicKey({
      key: Buffer.concat([KEY_PREFIX, key]),
      format: "der",
      type: "spki",
    });
    // `verify` applies the second of the two hashes.
    if (verify("sha256", sha256(preimage(scriptCode)), publicKey, der)) return null;
  } catch {
    // The key isn't a point on the curve, so nothing can have been signed with it.
  }
  return WRONG_SIGNATURE;
}

const hash160 = (data: Buffer) => createHash("ripemd160").update(sha256(data)).digest();

function readScript(script: Buffer): [kind: "p2pkh" | "p2sh" | "p2wpkh" | "other", hash: Buffer] {
  const hex = script.toString("hex");
  const [, p2pkh] = /^76a914(.{40})88ac$/.exec(hex) ?? [];
  const [, p2sh] = /^a914(.{40})87$/.exec(hex) ?? [];
  const [, p2wpkh] = /^0014(.{40})$/.exec(hex) ?? [];
  const hash = Buffer.from(p2pkh ?? p2sh ?? p2wpkh ?? "", "hex");
  return [p2pkh ? "p2pkh" : p2sh ? "p2sh" : p2wpkh ? "p2wpkh" : "other", hash];
}

/** The data of a script that only pushes short data, or null. */
function readPushes(script: Buffer): Buffer[] | null {
  const pushes = [];
  for (let at = 0; at < script.length;) {
    const length = script[at]!;
    if (length < 1 || length > 75 || at + 1 + length > script.length) return null;
    pushes.push(script.subarray(at + 1, at + 1 + length));
    at += 1 + length;
  }
  return pushes;
}

/** The S value of a signature in its only valid encoding, or null. */
function readS(der: Buffer): bigint | null {
  const readNumber = (at: number) => {
    const length = der[at + 1] ?? 0;
    const bytes = der.subarray(at + 2, at + 2 + length);
    const [first = 0x80, second = 0] = bytes;
    const padded = first === 0 && length > 1 && second < 0x80;
    if (der[at] !== 2 || bytes.length !== length || first >= 0x80 || padded) return null;
    return { value: BigInt(`0x${bytes.toString("hex")}`), end: at + 2 + length };
  };
  if (der[0] !== 0x30 || der[1] !== der.length - 2) return null;
  const r = readNumber(2);
  const s = r && readNumber(r.end);
  return s?.end === der.length ? s.value : null;
}

/** BIP143. */
function segwitPreimage(
  { version, inputs, outputs, lockTime }: Transaction,
  index: number,
  scriptCode: Buffer,
  valueSat: bigint,
): Buffer {
  const input = inputs[index]!;
  const value = Buffer.alloc(8);
  value.writeBigUInt64LE(valueSat);
  return Buffer.concat([
    uint32(version),
    hash256(Buffer.concat(inputs.map(encodeOutpoint))),
    hash256(Buffer.concat(inputs.map(({ sequence }) => uint32(sequence)))),
    encodeOutpoint(input),
    withLength(scriptCode),
    value,
    uint32(input.sequence),
    hash256(Buffer.concat(outputs.map(encodeOutput))),
    uint32(lockTime),
    uint32(SIGHASH_ALL),
  ]);
}

/** The transaction with the coin's script in this input and none in the others. */
function legacyPreimage(transaction: Transaction, index: number, scriptCode: Buffer): Buffer {
  const inputs = transaction.inputs.map((input, i) => ({
    ...input,
    script: i === index ? scriptCode : Buffer.alloc(0),
  }));
  const bytes = encodeTransaction({ ...transaction, inputs }, { witness: false });
  return Buffer.concat([bytes, uint32(SIGHASH_ALL)]);
}
