// The copies of wallets that the wallet program works on. It saves whenever it likes, and over whatever lies there, so it
// never gets a file of the user's. Each copy has a private folder of its own.
import { randomUUID } from "node:crypto";
import {
  constants,
  copyFileSync,
  existsSync,
  linkSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
} from "node:fs";
import { readFile, rm } from "node:fs/promises";
import path from "node:path";
import type { FileFault } from "../../../contract/records/wallet-program.js";
import { moveFile } from "../../../shell/index.js";
import { readNames, writeFileAtomic } from "../../atomic-file.js";
import { getUserDataPaths } from "../../config/folders.js";
import { throwDescribed } from "../../describe-fault.js";
import { isSilent, refuseSilent } from "../../silent-drives.js";
import { isSameWallet } from "../../wallet-path.js";
import { readMark } from "../../wallet-program/file-mark.js";

const COPY = "wallet.zan";
const ORIGIN = "origin.json";
const SPARE = "spare";
const ENDING = ".zan";
/** Encrypted data never has so many zeros in a row. */
const LOST_DATA = Buffer.alloc(512);
const DELETE_AGAIN_MS = 5_000;
/** A wallet that has read any block has a larger file. */
export const NOTHING_READ_BYTES = 1_000;

/** The wallet's own file, which the copy was made from. */
export interface Origin {
  walletFile: string;
  /** The mark of the file as it was last read or written. While it is being written, the new one is there, too. */
  marks: string[];
  /** Tells the file from copies that the user has made of it. It keeps this number when it is renamed. */
  inode: string;
  /** Where the file's folder is. */
  device: string;
  /** The wallet's address, once its program has opened it. */
  address?: string;
  /** The program has forgotten blocks that it had read. */
  hasForgotten?: boolean;
  /** The history in the wallet's file is damaged, so anything that the program reads is worth more. */
  startsOver?: boolean;
}

export interface Copy {
  /** Where the program opens and saves the wallet. */
  file: string;
  origin: Origin;
}

/** Returns a path in a new folder, whose name begins with the id of this process. */
export function createPrivatePath(): string {
  const spare = path.join(copiesFolder(), SPARE);
  const folder = path.join(copiesFolder(), `${process.pid}-${randomUUID()}`);
  try {
    if (!existsSync(spare)) mkdirSync(spare, { recursive: true, mode: 0o700 });
    // A full disk has no room for another folder, but a folder can still be renamed.
    renameSync(spare, folder);
  } catch (error) {
    throwDescribed(error);
  }
  try {
    mkdirSync(spare, { mode: 0o700 });
  } catch {
    // There is none for the next time.
  }
  return path.join(folder, COPY);
}

/** Copies a wallet for a run whose changes are of no use, because nothing brings them back. */
export function copyWallet(walletFile: string): string {
  refuseSilent(walletFile);
  const file = createPrivatePath();
  try {
    copyFile(walletFile, file);
    // Only a view-only wallet has this file, and can't be opened without it.
    const keyImages = keyImagesBeside(walletFile);
    if (existsSync(keyImages)) copyFile(keyImages, keyImagesBeside(file));
    return file;
  } catch (error) {
    void deleteCopy(file);
    throwDescribed(error);
  }
}

/** On some disks a copy needs no space. On others a link serves while the disk is full, since each save makes a new file. */
function copyFile(from: string, to: string): void {
  try {
    copyFileSync(from, to, constants.COPYFILE_FICLONE);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOSPC") throw error;
    rmSync(to, { force: true });
    try {
      linkSync(from, to);
    } catch {
      // The wallet is on another disk.
      throw error;
    }
  }
}

export function createCopy(walletFile: string): Copy {
  const file = copyWallet(walletFile);
  const device = readDevice(path.dirname(walletFile));
  // The wallet's file may have been replaced since it was copied.
  const marks = [readMark(file) ?? ""];
  const copy = { file, origin: { walletFile, marks, inode: readInode(walletFile), device } };
  try {
    noteOrigin(copy);
  } catch (error) {
    // On a full disk a wallet can still be opened, and is saved once there is room.
    console.warn("[sw] a wallet's copy has no record yet:", (error as Error).message);
  }
  return copy;
}

export function noteOrigin({ file, origin }: Copy): void {
  writeFileAtomic(originBeside(file), JSON.stringify(origin), { ownerOnly: true });
}

export function listCopies(): string[] {
  const names = readNames(copiesFolder()).filter((name) => name !== SPARE);
  return names.map((name) => path.join(copiesFolder(), name, COPY));
}

/** Returns null for a copy that was made for a short run. */
export function readOrigin(copy: string): Origin | null {
  try {
    return JSON.parse(readFileSync(originBeside(copy), "utf8")) as Origin;
  } catch {
    return null;
  }
}

/** Finds the copy that was made from a wallet's file, which may have been renamed since. */
export function findCopy(walletFile: string): Copy | null {
  const mark = readMark(walletFile);
  if (!mark) return null;
  const copies = listCopies().flatMap((file) => {
    const origin = readOrigin(file);
    return origin?.marks.includes(mark) ? [{ file, origin }] : [];
  });
  const isOwn = ({ origin }: Copy) => isSameWallet(origin.walletFile, walletFile);
  // The user may have copied the file of another wallet that is open.
  const isMoved = ({ origin }: Copy) => !origin.marks.includes(readMark(origin.walletFile) ?? "");
  return copies.find(isOwn) ?? copies.find(isMoved) ?? null;
}

/** What has become of the wallet's file. Returns null also while its drive isn't connected, or doesn't answer. */
export function findFault({ walletFile, marks, device }: Origin): FileFault | null {
  if (isSilent(walletFile)) return null;
  const found = readMark(walletFile);
  if (found) return marks.includes(found) ? null : "replaced";
  const folder = path.dirname(walletFile);
  const isUnreadable = found === null && existsSync(folder);
  // An empty folder may be the place of a drive.
  const isAway = readNames(folder).length === 0 && readDevice(folder) !== device;
  return isUnreadable || isAway ? null : "gone";
}

/** The device that a folder is on, or was on if it was deleted. */
function readDevice(folder: string): string {
  const found = statSync(folder, { bigint: true, throwIfNoEntry: false });
  const parent = path.dirname(folder);
  return found || parent === folder ? String(found?.dev) : readDevice(parent);
}

/** Finds the wallet's file, even if it was renamed in its folder. */
export function findOwnFile({ walletFile, marks, inode }: Origin): string | undefined {
  if (isSilent(walletFile)) return undefined;
  const isOwn = (file: string) => marks.includes(readMark(file) || "none");
  if (isOwn(walletFile)) return walletFile;
  const { dir } = path.parse(walletFile);
  const names = readNames(dir).filter((name) => name.toLowerCase().endsWith(ENDING));
  const files = names.map((name) => path.join(dir, name));
  return files.find((file) => isOwn(file) && readInode(file) === inode);
}

export function readInode(file: string): string {
  return String(statSync(file, { bigint: true, throwIfNoEntry: false })?.ino);
}

/** Whether the copy holds what the wallet's file lacks, for example a scan that went on without the application. */
export async function isNewer({ file, origin }: Copy, walletFile: string): Promise<boolean> {
  if (readMark(file) === readMark(walletFile)) return false;
  if (hasLostHistory({ file, origin }, walletFile)) return false;
  // The program never flushes what it saves, so a file may be incomplete after a power failure.
  const content = await readFile(file).catch(() => LOST_DATA);
  return content.length > 0 && !content.includes(LOST_DATA);
}

/**
 * The last guard of the wallet's file: whether the copy holds less of the wallet's history. The file of a wallet that
 * reads on only grows.
 */
export function hasLostHistory({ file, origin }: Copy, walletFile: string): boolean {
  const [size, sizeBefore] = [sizeOf(file), sizeOf(walletFile)];
  if (origin.startsOver || sizeBefore < NOTHING_READ_BYTES) return false;
  return size < sizeBefore / 2 || (origin.hasForgotten === true && size < sizeBefore);
}

export const sizeOf = (file: string): number =>
  statSync(file, { throwIfNoEntry: false })?.size ?? 0;

/**
 * The program renames its last copy, gives the new one its name, and then deletes the last one. It may end in between,
 * or a virus scanner may hold the new copy.
 */
export function finishSave(file: string): void {
  if (existsSync(file)) return;
  const { dir, base } = path.parse(file);
  const names = readNames(dir).sort().reverse();
  const last = names.find((name) => name.startsWith(`${base}.oldtmp_`));
  const saved = last?.replace(".oldtmp_", ".newtmp_");
  const found = names.find((name) => name === saved) ?? last;
  if (found) moveFile(path.join(dir, found), file);
}

/** On Windows a virus scanner may hold a file. It is then deleted later, at the latest by the application's next start. */
export async function deleteCopy(file: string): Promise<void> {
  try {
    await rm(path.dirname(file), { recursive: true, force: true, maxRetries: 4 });
  } catch (error) {
    console.warn("[sw] the copy of a wallet can't be deleted yet:", (error as Error).message);
    setTimeout(() => void deleteCopy(file), DELETE_AGAIN_MS).unref();
  }
}

export function keyImagesBeside(walletFile: string): string {
  const { dir, name } = path.parse(walletFile);
  return path.join(dir, `${name}.outkey2ki`);
}

const originBeside = (file: string) => path.join(path.dirname(file), ORIGIN);

const copiesFolder = () => path.join(getUserDataPaths().userData, "open-wallets");
