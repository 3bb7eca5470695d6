// Whether and as whom a wallet shares its notes, as the configuration keeps it by the wallet's file.
import { existsSync } from "node:fs";
import type { NotesSyncEntry } from "../../contract/records/configuration.js";
import { getConfig, setConfig } from "../config/config.js";
import { normalizeWalletPath } from "../wallets/wallet-path.js";
import { wipeKeys } from "./keys.js";

const NO_ENTRY: NotesSyncEntry = { enabled: false, author: "", deviceId: "", updatedAt: 0 };

/** A wallet that never shared its notes has an empty one. */
export function notesConfigEntry(walletFile: string): NotesSyncEntry {
  return { ...NO_ENTRY, ...getConfig().notesSync[normalizeWalletPath(walletFile)] };
}

export function saveEntry(walletFile: string, change: Partial<NotesSyncEntry>): void {
  const entry = { ...notesConfigEntry(walletFile), ...change, updatedAt: Date.now() };
  setConfig({ notesSync: { [normalizeWalletPath(walletFile)]: entry } });
}

/**
 * For a wallet that is about to be made. Its file may have the name of one that was deleted, whose other holders
 * must not get the new wallet's notes.
 */
export function beginUnshared(walletFile: string): void {
  const wallet = normalizeWalletPath(walletFile);
  // The program refuses to replace a wallet, which then goes on as it was.
  if (existsSync(walletFile) || !getConfig().notesSync[wallet]) return;
  setConfig({ notesSync: { [wallet]: NO_ENTRY } });
  wipeKeys(walletFile);
}
