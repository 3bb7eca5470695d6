// Wallets that were saved under another name, because their file had been deleted or replaced while they were open.
import { createHash } from "node:crypto";
import { existsSync, mkdirSync } from "node:fs";
import path from "node:path";
import { readIfExists, writeFileAtomic } from "../../atomic-file.js";
import { getUserDataPaths, getWalletsDir } from "../../config/folders.js";
import { isSameWallet, walletNameOf } from "../../wallet-path.js";
import { readMark } from "../../wallet-program/file-mark.js";

interface KeptWallet {
  /** The file that was deleted or replaced. */
  lost: string;
  /** Where the wallet is now. */
  file: string;
  /** The mark of that file, as it was saved. A file that the user has renamed has none: it is never replaced. */
  mark?: string;
  /** Recognises the wallet without telling its address. */
  wallet: string;
}

/**
 * Returns where to save a wallet whose own file is lost. Two computers that share a folder replace each other's files
 * at each turn, so an earlier file of the same wallet is replaced if nothing has changed it.
 */
export function choosePlace(lost: string, address = ""): string {
  const isEarlier = ({ wallet, file, mark }: KeptWallet) =>
    address !== "" && wallet === hash(address) && mark && readMark(file) === mark;
  return readKept().find(isEarlier)?.file ?? findFreeName(lost);
}

export function noteKept({
  address = "",
  ...kept
}: Omit<KeptWallet, "wallet"> & { address?: string }): void {
  const others = readKept().filter(({ file }) => file !== kept.file && existsSync(file));
  const list = [{ ...kept, wallet: hash(address) }, ...others];
  writeFileAtomic(listFile(), JSON.stringify(list), { ownerOnly: true });
}

/** Returns where the wallet that was last in this file is now: its name, or its path if it is in no list. */
export function findKeptName(lost: string): string | undefined {
  const file = readKept().find((kept) => isSameWallet(kept.lost, lost))?.file;
  if (!file || !existsSync(file)) return undefined;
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

const listFile = () => path.join(getUserDataPaths().userData, "kept-wallets.json");

const hash = (address: string) => createHash("sha256").update(address).digest("hex").slice(0, 16);
