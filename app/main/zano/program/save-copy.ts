// Puts what the wallet program has saved in the place of the wallet's own file. Only the file that was read or written
// last is replaced, so a backup or another wallet that the user puts there stays as it is.
import { existsSync } from "node:fs";
import { copyFile, readFile } from "node:fs/promises";
import path from "node:path";
import { replaceFile } from "../../atomic-file.js";
import { endDespite } from "../../silent-drives.js";
import { withTimeLimit } from "../../time-limit.js";
import { MARK_BYTES, readMark } from "../../wallet-program/file-mark.js";
import {
  type Copy,
  findFault,
  findOwnFile,
  hasLostHistory,
  keyImagesBeside,
  noteOrigin,
  readInode,
} from "./copies.js";
import { choosePlace, isKept, noteKept } from "./kept-wallets.js";

/** A drive that dies in the middle of a save may block it for minutes. Wallets on other drives don't wait for that. */
const SAVE_LIMIT_MS = 10_000;

let turn: Promise<boolean> = Promise.resolve(true);
/** The folders whose wallets are being saved, even if nothing waits for the save any more. */
const busyFolders = new Set<string>();
endDespite(() => busyFolders.size > 0);

export const isFolderBusy = (walletFile: string): boolean =>
  busyFolders.has(path.dirname(walletFile));

interface SaveOptions {
  isLast: boolean;
  /** The user looks for the wallet, so it doesn't wait for a drive. */
  isWanted?: boolean;
}

/**
 * Returns false if that has to wait, for example for a drive. Only the last time, a wallet whose file was deleted or
 * replaced gets a file with another name.
 */
export function saveCopy(copy: Copy, options: SaveOptions): Promise<boolean> {
  // One at a time, so that two wallets can't get the same free name.
  turn = turn.then(async () => {
    const { walletFile } = copy.origin;
    if (isFolderBusy(walletFile)) return false;
    const folder = path.dirname(walletFile);
    busyFolders.add(folder);
    const saving = save(copy, options).finally(() => busyFolders.delete(folder));
    try {
      return await withTimeLimit(saving, SAVE_LIMIT_MS);
    } catch (error) {
      console.warn("[sw] the wallet's file can't be written yet:", (error as Error).message);
      return false;
    }
  });
  return turn;
}

async function save(copy: Copy, { isLast, isWanted }: SaveOptions): Promise<boolean> {
  const { file, origin } = copy;
  const mark = readMark(file);
  const own = findOwnFile(origin);
  if (!mark || (own && (readMark(own) === mark || hasLostHistory(copy, own)))) return true;
  if (!own && isKept(origin.walletFile, mark)) return true;
  const isLost = isWanted || (isLast && findFault(origin) !== null);
  const keyImages = keyImagesBeside(file);
  const { walletFile: lost, address } = origin;
  const wallet = { lost, address, isViewOnly: existsSync(keyImages) };
  const place = own ?? (isLost && choosePlace(wallet));
  if (!place) return false;
  // The user may replace the file from now on.
  await replaceWallet(copy, place, readMark(place) ?? "");
  if (place === origin.walletFile) return true;
  if (wallet.isViewOnly) await copyFile(keyImages, keyImagesBeside(place));
  noteKept({ ...wallet, file: place, mark: own ? undefined : mark });
  return true;
}

/** Throws if the file has another mark than `before` by then. */
async function replaceWallet(copy: Copy, place: string, before: string): Promise<void> {
  const { file, origin } = copy;
  const content = await readFile(file);
  const mark = content.toString("hex", 0, MARK_BYTES);
  const isOwn = origin.marks.includes(before);
  // The application may be killed before the file is replaced, or right after.
  if (isOwn) noteOrigin({ ...copy, origin: { ...origin, marks: [before, mark] } });
  await replaceFile(place, content, () => readMark(place) === before);
  if (isOwn) {
    origin.marks = [mark];
    origin.inode = readInode(place);
    noteOrigin(copy);
  }
}
