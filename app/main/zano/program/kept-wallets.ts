// Wallets that were saved under another name, because their file had been deleted or replaced while they were open.
import { createHash } from "node:crypto";
import { existsSync, mkdirSync } from "node:fs";
import path from "node:path";
import { readIfExists, writeFileAtomic } from "../../atomic-file.js";
import { getUserDataPaths, getWalletsDir } from "../../config/folders.js";
import { isSameWallet, normalizeWalletPath, walletNameOf } from "../../wallet-path.js";
import { readMark } from "../../wallet-program/file-mark.js";

interface KeptWallet {
  /** The file that was deleted or replaced. */
  lost: string;
  /** Where the wallet is now. */
  file: string;
  /** The mark of that file, as it was saved. A file that the user has renamed has none: it is never replaced. */
  mark?: string;
  /** A view-only wallet has the same address as the one with the keys. Earlier versions haven't recorded this. */
  isViewOnly?: boolean;
  /** Recognises the wallet without telling its address. */
  wallet: string;
}

type LostWallet = Pick<KeptWallet, "lost" | "isViewOnly"> & { address?: string };

/**
 * Returns where to save a wallet whose own file is lost. Two computers that share a folder replace each other's files
 * at each turn, so what was saved for the same wallet and the same file is replaced if nothing has changed it.
 */
export function choosePlace({ lost, address = "", isViewOnly }: LostWallet): string {
  const isEarlier = (kept: KeptWallet) =>
    address !== "" &&
    kept.wallet === hash(address) &&
    kept.isViewOnly === isViewOnly &&
    isSamePath(kept.lost, lost) &&
    kept.mark &&
    readMark(kept.file) === kept.mark;
  return readKept().find(isEarlier)?.file ?? findFreeName(lost);
}

export function noteKept({
  address = "",
  ...kept
}: LostWallet & Pick<KeptWallet, "file" | "mark">): void {
  const others = readKept().filter(({ file }) => file !== kept.file && existsSync(file));
  const list = [{ ...kept, wallet: hash(address) }, ...others];
  writeFileAtomic(listFile(), JSON.stringify(list), { ownerOnly: true });
}

/** Whether a copy with this mark was saved before, even if the wallet was opened there since. */
export const isKept = (lost: string, mark: string | null): boolean =>
  readKept().some(
    (kept) => kept.mark === mark && isSamePath(kept.lost, lost) && existsSync(kept.file),
  );

/** Returns the path of the wallet that was last in this file. */
export function findKeptFile(lost: string): string | undefined {
  const file = readKept().find((kept) => isSameWallet(kept.lost, lost))?.file;
  return file && existsSync(file) ? file : undefined;
}

/** Returns where the wallet that was last in this file is now: its name, or its path if it is in no list. */
export function findKeptName(lost: string): string | undefined {
  const file = findKeptFile(lost);
  if (!file) return undefined;
  const isListed = path.dirname(file) === getWalletsDir("zano");
  return isListed ? walletNameOf({ chain: "zano", walletFile: file }) : file;
}

/** Returns the name of the file that this wallet was in, until the wallet is saved again where it is now. */
export function findLostName(walletFile: string): string | null {
  const kept = readKept().find(({ file }) => isSameWallet(file, walletFile));
  return kept?.mark && readMark(kept.file) === kept.mark ? path.basename(kept.lost) : null;
}

/** In the application's own folder, every wallet is listed. */
function findFreeName(walletFile: string): string {
  const { name, ext } = path.parse(walletFile);
  mkdirSync(getWalletsDir("zano"), { recursive: true });
  for (let number = 2; ; number += 1) {
    const file = path.join(getWalletsDir("zano"), `${name} (${number})${ext}`);
    if (!existsSync(file)) return file;
  }
}

function readKept(): KeptWallet[] {
  try {
    return JSON.parse(readIfExists(listFile()) ?? "[]") as KeptWallet[];
  } catch {
    return [];
  }
}

const isSamePath = (one: string, other: string) =>
  normalizeWalletPath(one) === normalizeWalletPath(other);

const listFile = () => path.join(getUserDataPaths().userData, "kept-wallets.json");

const hash = (address: string) => createHash("sha256").update(address).digest("hex").slice(0, 16);
