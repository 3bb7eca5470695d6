// The file beside a wallet that remembers its pending payments. Its key comes from the wallet's seed, so that an
// open wallet can write without its password. A file that may hold a payment is never deleted or overwritten,
// and no such file keeps a wallet from opening.
import { hkdfSync } from "node:crypto";
import { existsSync, rmSync } from "node:fs";
import path from "node:path";
import type { BitcoinNetwork } from "../../contract/records/bitcoin.js";
import { moveFile } from "../../shell/index.js";
import { flushFolder, readIfExists, readNames, writeFileAtomic } from "../atomic-file.js";
import { isSilent } from "../silent-drives.js";
import { CIPHER, decodeEncrypted, decryptJson, encryptJson } from "../wallets/encrypted-json.js";
import type { PendingRecord } from "./model.js";

const FORMAT = "btcw-pending";
const FORMAT_VERSION = 1;
/** Follows the wallet file's own extension, so that this file isn't taken for a wallet. */
const FILE_SUFFIX = ".pending";
/** Files written under one label can't be opened under another. */
const KEY_LABEL = "Zuderud Eviduv: key of the records of a Bitcoin wallet, 1";
const KEY_BYTES = 32;
const MIN_SEED_BYTES = 16;

/** Comes before the time in the name of a file that was moved out of the way. */
const ASIDE_MARK = ".unreadable-";
/** Ends the name of such a file if there is nothing to tell the user about it. */
const NOTED_SUFFIX = ".noted";
const MAX_ASIDE_NAMES = 100;

const READ_PATIENCE_MS = 300;

type PendingStoreErrorCode = "bad-seed" | "bad-format" | "bad-version" | "bad-key" | "in-the-way";

/** On reading, these mean that the content is wrong. All other errors mean that it can't be read now. */
class PendingStoreError extends Error {
  override readonly name = "PendingStoreError";
  constructor(
    readonly code: PendingStoreErrorCode,
    message: string,
  ) {
    super(message);
  }
}

/** `problem` may contain system messages and paths, so it is only for the log. */
export type LoadedRecords =
  | { records: unknown[] }
  /** The content was wrong, and the file is now at `keptAs`. */
  | { records: unknown[]; problem: string; keptAs: string }
  /** The content is wrong and the file is still in its place, so writing would destroy it. */
  | { records: []; problem: string; inTheWay: true }
  /** The file couldn't be read, whatever it holds, so writing might destroy it. */
  | { records: []; problem: string; outOfReach: true };

export interface SetAsideFile {
  name: string;
  /** In epoch milliseconds; null if the name doesn't say. */
  at: number | null;
}

export function recordsFileFor(walletFile: string): string {
  return walletFile + FILE_SUFFIX;
}

export function deriveKey(seed: Uint8Array): Uint8Array {
  if (seed.length < MIN_SEED_BYTES) {
    throw new PendingStoreError("bad-seed", "A wallet seed is needed to derive the records key");
  }
  return new Uint8Array(hkdfSync("sha256", seed, "", KEY_LABEL, KEY_BYTES));
}

/** Never throws. The records come back unchecked, and any version may have written them. */
export function loadRecords(file: string, key: Uint8Array, network: BitcoinNetwork): LoadedRecords {
  let loaded: LoadedRecords;
  try {
    loaded = { records: readRecords(file, key, network, READ_PATIENCE_MS) };
  } catch (error) {
    const problem = (error as Error).message;
    if (!(error instanceof PendingStoreError)) return { records: [], problem, outOfReach: true };
    loaded = keepWrongFile(file, problem);
  }
  if (loaded.records.length > 0 || "inTheWay" in loaded) return loaded;
  return { ...loaded, records: bringBack(file, key, network) };
}

/** Deletes the file if there are no records. */
export function saveRecords(
  file: string,
  records: readonly PendingRecord[],
  key: Uint8Array,
  network: BitcoinNetwork,
): void {
  // The wallet still has every record that it ever read, so there is nothing to tell the user.
  makeRoom(file, key, network);
  if (!records.length) {
    rmSync(file, { force: true });
    flushFolder(path.dirname(file));
    return;
  }
  const encrypted = encryptJson({ records }, key, boundTo(network));
  const envelope = { format: FORMAT, version: FORMAT_VERSION, ...encrypted };
  writeFileAtomic(file, JSON.stringify(envelope, null, 2), { ownerOnly: true });
}

/**
 * Moves a file that this wallet can't use out of the way, without telling the user. Call it for a new wallet, too: a
 * deleted one of the same name may have left its records.
 */
export function makeRoom(file: string, key: Uint8Array, network: BitcoinNetwork): void {
  try {
    readRecords(file, key, network);
  } catch (error) {
    if (!(error instanceof PendingStoreError)) throw error;
    setAside(file, NOTED_SUFFIX);
  }
}

/** The files that the user must hear about, oldest first, since the wallet may not know of a payment in them. */
export function listSetAside(file: string): SetAsideFile[] {
  if (isSilent(file)) return [];
  const start = path.basename(file) + ASIDE_MARK;
  return readNames(path.dirname(file))
    .filter((name) => name.startsWith(start) && !name.endsWith(NOTED_SUFFIX))
    .sort()
    .map((name) => ({ name, at: asideTime(name.slice(start.length)) }));
}

/** Called once the user has been told about them. */
export function markSetAsideNoted(file: string): void {
  const folder = path.dirname(file);
  for (const { name } of listSetAside(file)) {
    const kept = path.join(folder, name);
    moveFile(kept, kept + NOTED_SUFFIX);
  }
  flushFolder(folder);
}

/** The content of a file before any check. */
interface Envelope {
  format?: unknown;
  version?: unknown;
  cipher?: { name?: unknown; iv?: unknown };
  data?: unknown;
}

function readRecords(
  file: string,
  key: Uint8Array,
  network: BitcoinNetwork,
  patienceMs?: number,
): unknown[] {
  const text = readIfExists(file, { patienceMs });
  if (text === null) return [];
  let envelope: Envelope | null;
  try {
    envelope = JSON.parse(text) as Envelope | null;
  } catch {
    throw badFormat("Records file is not valid JSON");
  }
  return decryptRecords(envelope, key, network);
}

function decryptRecords(
  envelope: Envelope | null,
  key: Uint8Array,
  network: BitcoinNetwork,
): unknown[] {
  if (envelope?.format !== FORMAT) throw badFormat("Not a Zuderud Eviduv Bitcoin records file");
  const { version, cipher, data } = envelope;
  if (version !== FORMAT_VERSION) {
    const message = `Unsupported records file version: ${String(version)}`;
    throw new PendingStoreError("bad-version", message);
  }
  if (cipher?.name !== CIPHER) throw badFormat("Unsupported records file cipher");
  const encrypted = decodeEncrypted(cipher.iv, data);
  if (!encrypted) throw badFormat("Records file is corrupt");
  const content = decryptJson(encrypted, key, boundTo(network));
  if (content === undefined) {
    const message =
      "Records file was not written by this wallet on this network, or has been changed";
    throw new PendingStoreError("bad-key", message);
  }
  const { records } = (content ?? {}) as { records?: unknown };
  if (!Array.isArray(records)) throw badFormat("Records file is corrupt");
  return records;
}

function badFormat(message: string): PendingStoreError {
  return new PendingStoreError("bad-format", message);
}

/** Binds a file to its network, so that it can't be opened for another. */
function boundTo(network: BitcoinNetwork): string {
  return `${FORMAT}:${FORMAT_VERSION}:${network}`;
}

/**
 * Looks for this wallet's records under other names. When the user renames a wallet's file, its records keep the old
 * name, and are set aside once another wallet has that name.
 */
function bringBack(file: string, key: Uint8Array, network: BitcoinNetwork): unknown[] {
  const folder = path.dirname(file);
  for (const name of readNames(folder)) {
    if (!/\.btcw\.pending/i.test(name)) continue;
    const found = path.join(folder, name);
    try {
      const records = readRecords(found, key, network);
      if (records.length === 0) continue;
      moveFile(found, file);
      flushFolder(folder);
      return records;
    } catch {
      // Almost always, it is another wallet's file.
    }
  }
  return [];
}

function keepWrongFile(file: string, problem: string): LoadedRecords {
  try {
    return { records: [], problem, keptAs: setAside(file) };
  } catch (error) {
    const both = `${problem}; and it could not be moved aside: ${(error as Error).message}`;
    return { records: [], problem: both, inTheWay: true };
  }
}

/** Returns the file's new path. */
function setAside(file: string, suffix = ""): string {
  const time = new Date().toISOString().replace(/[:.]/g, "-");
  for (let n = 0; n < MAX_ASIDE_NAMES; n++) {
    const kept = file + ASIDE_MARK + time + (n ? `-${n}` : "");
    // The name must still be free when the suffix is added, after the user has been told.
    if (existsSync(kept) || existsSync(kept + NOTED_SUFFIX)) continue;
    moveFile(file, kept + suffix);
    flushFolder(path.dirname(file));
    return kept + suffix;
  }
  const message = "Could not find a free name to keep the unreadable records file under";
  throw new PendingStoreError("in-the-way", message);
}

function asideTime(text: string): number | null {
  const [, day, hours, minutes, seconds, milliseconds] =
    /^(\d{4}-\d\d-\d\d)T(\d\d)-(\d\d)-(\d\d)-(\d{3})Z/.exec(text) ?? [];
  const time = Date.parse(`${day}T${hours}:${minutes}:${seconds}.${milliseconds}Z`);
  return Number.isNaN(time) ? null : time;
}
