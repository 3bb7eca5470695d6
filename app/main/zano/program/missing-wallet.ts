// Finds a wallet whose file is missing, for example because its USB stick has failed while the wallet was open.
import { mayExist } from "../../silent-drives.js";
import { normalizeWalletPath } from "../../wallet-path.js";
import { findOwnFile, finishSave, listCopies, readOrigin } from "./copies.js";
import { findKeptFile } from "./kept-wallets.js";
import { saveCopy } from "./save-copy.js";
import { isInUse } from "./working-copy.js";

/**
 * Saves what the wallet program has worked on under another name, and returns the path of that file. The copy itself
 * stays: if the drive comes back, the next unlock goes on with it.
 */
export async function findMissingWallet(walletFile: string): Promise<string | null> {
  if (mayExist(walletFile)) return null;
  const wanted = normalizeWalletPath(walletFile);
  for (const file of listCopies()) {
    const origin = readOrigin(file);
    if (!origin || normalizeWalletPath(origin.walletFile) !== wanted) continue;
    // The user has only renamed it.
    if (findOwnFile(origin)) continue;
    if (!isInUse(file)) finishSave(file);
    await saveCopy({ file, origin }, { isLast: true, isWanted: true });
  }
  return findKeptFile(walletFile) ?? null;
}
