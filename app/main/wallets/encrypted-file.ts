// Files encrypted with a password, such as the wallets of the networks that have no wallet program.
import { randomBytes, scryptSync, timingSafeEqual } from "node:crypto";
import path from "node:path";
import { DAMAGED_FILE_CODE, WRONG_PASSWORD_CODE } from "../../contract/error-marks.js";
import { type Chain, NETWORKS } from "../../contract/networks.js";
import { listPasswordForms } from "../../contract/typed-password.js";
import { readIfExists, writeFileAtomic } from "../atomic-file.js";
import { throwDescribed } from "../describe-fault.js";
import {
  CIPHER,
  decodeBase64,
  decodeEncrypted,
  decryptJson,
  encryptJson,
} from "./encrypted-json.js";
import { findNameFault, MAX_CHARACTERS } from "./file-name.js";

const VERSION = 1;
const KEY_BYTES = 32;
const SALT_BYTES = 16;
/** The cost of a new file's key: 32 MiB and some tens of milliseconds. */
const NEW_KEY_COST: KeyCost = { N: 2 ** 15, r: 8, p: 1 };
const MAX_KEY_MEMORY_BYTES = 128 * 2 ** 20;
const READ_PATIENCE_MS = 300;

/** A kind of encrypted file. */
export interface FileKind {
  /** Names the kind inside the file. */
  format: string;
  /** The ending of its files, with the dot. */
  extension: string;
  /** What messages call it: "wallet", and "Bitcoin wallet" where the kind matters. */
  noun: string;
  title: string;
  /** What messages call its password. */
  passwordName?: string;
  /** Its files carry a label. */
  isLabelled?: boolean;
  /** How the user saves what is lost with an open file that is gone. */
  rescue: string;
}

/** A label can be read without the password, but not changed: the file wouldn't open any more. */
export interface FileLabel {
  name: string;
  /** In epoch milliseconds. */
  updatedAt: number;
}

export type WalletStoreErrorCode =
  | "bad-name"
  | "bad-file"
  | "not-found"
  | typeof DAMAGED_FILE_CODE
  | "bad-version"
  | "empty-password"
  | "replaced"
  | typeof WRONG_PASSWORD_CODE;

export class WalletStoreError extends Error {
  override readonly name = "WalletStoreError";
  constructor(
    readonly code: WalletStoreErrorCode,
    message: string,
  ) {
    super(message);
  }
}

/** The parameters of scrypt. */
interface KeyCost {
  N: number;
  r: number;
  p: number;
}

/**
 * The key derived from the password for one file. A caller that saves a file often keeps it, since deriving it
 * blocks the process for tens of milliseconds, and forgets it when the file is closed.
 */
export interface FileKey {
  readonly salt: Buffer;
  readonly cost: KeyCost;
  /** Null once forgotten. */
  secret: Buffer | null;
}

/** The content of a file before it is checked. */
interface Envelope {
  format?: unknown;
  version?: unknown;
  meta?: Partial<Record<keyof FileLabel, unknown>>;
  kdf?: Partial<Record<"name" | "salt" | keyof KeyCost, unknown>>;
  cipher?: { name?: unknown; iv?: unknown };
  data?: unknown;
}

/** The result of checking a wallet's password. */
export type PasswordCheck =
  | { status: "verified" | "bad-password" }
  /** The password can't be checked now; `error` is left out for wallets where it never can. */
  | { status: "unverified"; error?: string }
  | { status: "error"; error: string };

/** Checks whether the password opens the file. Nothing is changed, and none of the content is kept. */
export function checkFilePassword(kind: FileKind, file: string, password: string): PasswordCheck {
  try {
    loadEncryptedFile(kind, file, password);
    return { status: "verified" };
  } catch (error) {
    const isWrong = error instanceof WalletStoreError && error.code === WRONG_PASSWORD_CODE;
    return isWrong
      ? { status: "bad-password" }
      : { status: "error", error: (error as Error).message };
  }
}

export function walletFileKind(chain: Chain): FileKind {
  const { name, walletFileEnding } = NETWORKS[chain];
  return {
    format: walletFileEnding.slice(1),
    extension: walletFileEnding,
    noun: "wallet",
    title: `${name} wallet`,
    rescue:
      "If you may still need this wallet, first write down its recovery phrase from Settings.",
  };
}

/** Returns the path of the file with this name. Throws if the name can't be used. */
export function resolveFile(kind: FileKind, folder: string, name: string): string {
  const fault = findNameFault(capitalize(kind.noun), name);
  if (fault) throw new WalletStoreError("bad-name", fault);
  return path.resolve(folder, name.trim() + kind.extension);
}

export function isFileOf(kind: FileKind, file: string): boolean {
  return file.toLowerCase().endsWith(kind.extension);
}

/**
 * Replaces an existing file. Throws for a key that was forgotten. The name is for the label, if the kind has one.
 */
export function saveEncryptedFile(
  kind: FileKind,
  file: string,
  content: unknown,
  password: string | FileKey,
  name?: string,
): void {
  if (!isFileOf(kind, file)) {
    const message = `${capitalize(kind.noun)} file must end in ${kind.extension}`;
    throw new WalletStoreError("bad-name", message);
  }
  if (typeof password === "object") return write(kind, file, content, password, name);
  const key = deriveKey(password);
  try {
    write(kind, file, content, key, name);
  } finally {
    forgetKey(key);
  }
}

/**
 * Call this before an open file is saved again: another file is never overwritten, and a deleted one doesn't come back.
 * Throws with the message for the user.
 */
export function assertInPlace(kind: FileKind, file: string, key: Pick<FileKey, "salt">): void {
  if (isInPlace(kind, file, key)) return;
  const { noun, rescue } = kind;
  throw new WalletStoreError(
    "replaced",
    `The ${noun}'s file, ${path.basename(file)}, was moved, deleted or replaced. Put it back and try again, or lock the ${noun} to open the file that is there now. ${rescue}`,
  );
}

/**
 * Whether the path still leads to the file that was opened with the key. Each new file gets a salt of its own and
 * keeps it, so a backup of the same file counts, too. Throws if the file can't be read now.
 */
export function isInPlace(kind: FileKind, file: string, { salt }: Pick<FileKey, "salt">): boolean {
  try {
    const envelope = readEnvelope(kind, file, READ_PATIENCE_MS);
    return decodeBase64(envelope?.kdf?.salt).equals(salt);
  } catch (error) {
    if (error instanceof WalletStoreError) return false;
    return throwDescribed(error);
  }
}

export function loadEncryptedFile(kind: FileKind, file: string, password: string): unknown {
  const { content, key } = openEncryptedFile(kind, file, password);
  forgetKey(key);
  return content;
}

/** Loads a file that will be saved again. */
export function openEncryptedFile(
  kind: FileKind,
  file: string,
  password: string,
): { content: unknown; key: FileKey; label?: FileLabel } {
  const { salt, cost, encrypted, label } = checkEnvelope(kind, readEnvelope(kind, file));
  const key = deriveKey(password, salt, cost);
  let content: unknown;
  try {
    content = decryptJson(encrypted, key.secret, labelBytes(kind, label));
  } finally {
    if (content === undefined) forgetKey(key);
  }
  if (content !== undefined) return { content, key, label };
  const { passwordName = "password", noun } = kind;
  throw new WalletStoreError(
    WRONG_PASSWORD_CODE,
    `Wrong ${passwordName} (or corrupt ${noun} file)`,
  );
}

/** Reads the label of a file whose kind has labels. Throws when no password can open the file. */
export function readFileLabel(kind: FileKind, file: string): FileLabel {
  return checkEnvelope(kind, readEnvelope(kind, file)).label!;
}

/** Derives a key from a password, for callers that use it more than once. */
export function createFileKey(password: string): FileKey {
  return deriveKey(password);
}

/** Like `openEncryptedFile`, but also accepts other forms of the typed password. */
export function openWithTypedPassword(
  kind: FileKind,
  file: string,
  typed: string,
): ReturnType<typeof openEncryptedFile> {
  let refusal: unknown;
  for (const password of listPasswordForms(typed)) {
    try {
      return openEncryptedFile(kind, file, password);
    } catch (error) {
      refusal ??= error;
      if ((error as Partial<WalletStoreError>).code !== WRONG_PASSWORD_CODE) break;
    }
  }
  throw refusal;
}

/** Whether the key belongs to what was typed, in any form. This takes as long as opening the file. */
export function isKeyOf(key: FileKey, typed: string): boolean {
  return listPasswordForms(typed).some((password) => {
    if (!key.secret) return false;
    const derived = deriveKey(password, key.salt, key.cost);
    try {
      return timingSafeEqual(derived.secret, key.secret);
    } finally {
      forgetKey(derived);
    }
  });
}

export function forgetKey(key: FileKey): void {
  key.secret?.fill(0);
  key.secret = null;
}

function write(kind: FileKind, file: string, content: unknown, key: FileKey, name?: string): void {
  if (!key.secret) throw emptyPassword();
  const label = name === undefined ? undefined : { name, updatedAt: Date.now() };
  const kdf = { name: "scrypt", ...key.cost, salt: key.salt.toString("base64") };
  const encrypted = encryptJson(content, key.secret, labelBytes(kind, label));
  const envelope = { format: kind.format, version: VERSION, meta: label, kdf, ...encrypted };
  writeFileAtomic(file, JSON.stringify(envelope, null, 2), { ownerOnly: true });
}

/** Binds the label to the content: if only one of them is changed, the file doesn't open. */
function labelBytes({ format }: FileKind, label?: FileLabel): string {
  if (!label) return "";
  const { name, updatedAt } = label;
  return [format, `v${VERSION}`, JSON.stringify({ name, updatedAt })].join("\0");
}

function readEnvelope(kind: FileKind, file: string, patienceMs?: number): Envelope | null {
  const text = readIfExists(file, { patienceMs });
  if (text === null) {
    throw new WalletStoreError("not-found", `${capitalize(kind.noun)} file not found`);
  }
  try {
    return JSON.parse(text) as Envelope | null;
  } catch {
    throw badFormat(`${capitalize(kind.noun)} file is not valid JSON`);
  }
}

function checkEnvelope(kind: FileKind, envelope: Envelope | null) {
  if (envelope?.format !== kind.format) {
    throw badFormat(`Not a Zuderud Eviduv ${kind.title} file`);
  }
  const { version, kdf, cipher, data } = envelope;
  if (version !== VERSION) {
    const message = `Unsupported ${kind.noun} file version: ${String(version)}`;
    throw new WalletStoreError("bad-version", message);
  }
  const label = kind.isLabelled ? checkLabel(kind, envelope.meta) : undefined;
  if (kdf?.name !== "scrypt" || cipher?.name !== CIPHER) {
    throw badFormat(`Unsupported ${kind.noun} file cipher or KDF`);
  }
  const cost = { N: Number(kdf.N), r: Number(kdf.r), p: Number(kdf.p) };
  if (!isBearable(cost)) {
    throw badFormat(`${capitalize(kind.noun)} file has invalid KDF parameters`);
  }
  const salt = decodeBase64(kdf.salt);
  const encrypted = decodeEncrypted(cipher.iv, data);
  if (!encrypted || salt.length !== SALT_BYTES) {
    throw badFormat(`${capitalize(kind.noun)} file is corrupt`);
  }
  return { cost, salt, encrypted, label };
}

function checkLabel(kind: FileKind, meta: Envelope["meta"]): FileLabel {
  const name = meta?.name;
  const updatedAt = Number(meta?.updatedAt);
  const isName = typeof name === "string" && name.trim() && name.length <= MAX_CHARACTERS;
  if (isName && Number.isFinite(updatedAt)) return { name, updatedAt };
  throw badFormat(`${capitalize(kind.noun)} file has an invalid meta block`);
}

/** A crafted file must not exhaust the machine's memory or time. */
function isBearable({ N, r, p }: KeyCost): boolean {
  const isWithin = (value: number, min: number, max: number) =>
    Number.isInteger(value) && value >= min && value <= max;
  return isWithin(Math.log2(N), 1, 22) && isWithin(r, 1, 32) && isWithin(p, 1, 16);
}

function deriveKey(
  password: string,
  salt: Buffer = randomBytes(SALT_BYTES),
  cost = NEW_KEY_COST,
): FileKey & { secret: Buffer } {
  if (typeof password !== "string" || !password) throw emptyPassword();
  const options = { ...cost, maxmem: MAX_KEY_MEMORY_BYTES };
  return { salt, cost, secret: scryptSync(password, salt, KEY_BYTES, options) };
}

function emptyPassword(): WalletStoreError {
  return new WalletStoreError("empty-password", "Password must be a non-empty string");
}

function badFormat(message: string): WalletStoreError {
  return new WalletStoreError(DAMAGED_FILE_CODE, message);
}

function capitalize(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}
