// Keys and seed phrases in a format of the stand-in's own: it can't read a real seed phrase, nor can a real
// wallet read one of these.
import { createHash } from "node:crypto";
import { formatAddress } from "../zano-address.js";

const SECRET_BYTES = 16;
const CHECK_BYTES = 2;
const SECRET_WORDS = 24;
/** 64 words, so that a word stands for 6 bits. */
const WORDS = (
  "add another ask away bar begin blossom cheat comfort couch delight descend driver during egg embrace " +
  "enjoy eventually felicity front gather gay give grew guilt guitar hero hollow holy knock leg lift " +
  "lucky misery nature nice nowhere past pattern phone planet poor quick rare replace rich sanity save " +
  "scale shelter shimmer skip soon sorrow spin spot stretch strike such swallow thigh tickle void youth"
).split(" ");
const [OPEN, PROTECTED] = WORDS as [string, string];

export interface Keys {
  spendSecret: string;
  spendPublic: string;
  viewSecret: string;
  viewPublic: string;
  address: string;
}

const digest = (...parts: (string | Uint8Array)[]) =>
  parts.reduce((hash, part) => hash.update(part), createHash("sha256")).digest();

const lastWord = (words: string[]) => WORDS[digest(words.join(" "))[0]! % WORDS.length]!;
const withCheck = (secret: Buffer) =>
  Buffer.concat([secret, digest(secret).subarray(0, CHECK_BYTES)]);

export const isProtected = (seed: string) => seed.split(" ")[SECRET_WORDS] === PROTECTED;

export function deriveKeys(secret: Uint8Array): Keys {
  const [spendSecret, viewSecret] = [digest("spend", secret), digest("view", secret)];
  const [spendPublic, viewPublic] = [digest("public", spendSecret), digest("public", viewSecret)];
  return {
    spendSecret: spendSecret.toString("hex"),
    spendPublic: spendPublic.toString("hex"),
    viewSecret: viewSecret.toString("hex"),
    viewPublic: viewPublic.toString("hex"),
    address: formatAddress(Buffer.concat([spendPublic, viewPublic])),
  };
}

export function writeSeed(secret: Buffer, passphrase = ""): string {
  const number = BigInt(`0x${mask(withCheck(secret), passphrase).toString("hex")}`);
  const words = Array.from(
    { length: SECRET_WORDS },
    (_, i) => WORDS[Number((number >> BigInt(6 * i)) & 63n)]!,
  );
  words.push(passphrase ? PROTECTED : OPEN);
  return [...words, lastWord(words)].join(" ");
}

export function isSeed(text: string): boolean {
  const words = text.split(" ");
  return words.length === SECRET_WORDS + 2 && words.every((word) => WORDS.includes(word));
}

/** The secret of a seed phrase; undefined when a word or the passphrase is wrong. */
export function readSeed(seed: string, passphrase = ""): Buffer | undefined {
  const words = seed.split(" ");
  if (words.pop() !== lastWord(words)) return undefined;
  const number = words
    .slice(0, SECRET_WORDS)
    .reduceRight((sum, word) => (sum << 6n) | BigInt(WORDS.indexOf(word)), 0n);
  const hex = number.toString(16).padStart(2 * (SECRET_BYTES + CHECK_BYTES), "0");
  const data = mask(Buffer.from(hex, "hex"), passphrase);
  const secret = data.subarray(0, SECRET_BYTES);
  return withCheck(secret).equals(data) ? secret : undefined;
}

/** Hides the secret behind a passphrase. A second call reveals it again. */
function mask(data: Buffer, passphrase: string): Buffer {
  if (!passphrase) return data;
  const pad = digest("seed", passphrase);
  return Buffer.from(data.map((byte, i) => byte ^ pad[i]!));
}
