// The wallets of each chain that the user can choose from. A folder that can't be read is an empty one.
import { existsSync, readdirSync } from "node:fs";
import path from "node:path";
import type { WalletEntry } from "../bridge/records/application.js";
import { getConfig, getUserDataPaths } from "./config.js";
import { normalizeWalletPath } from "./wallet-path.js";

function readFileNames(folder: string): string[] {
  try {
    const entries = readdirSync(folder, { withFileTypes: true });
    return entries.filter((entry) => entry.isFile()).map((entry) => entry.name);
  } catch {
    return [];
  }
}

function hasExtension(file: string, extension: string): boolean {
  return file.toLowerCase().endsWith(extension);
}

/** Whatever the settings file holds in its place, the folder's wallets are still there to choose. */
function toPath(saved: unknown): string {
  return typeof saved === "string" ? saved.trim() : "";
}

/** The folder's wallets and the one used last, wherever that lies. */
function listWallets(folder: string, extension: string, lastWalletPath: string): WalletEntry[] {
  const files = readFileNames(folder)
    .filter((name) => hasExtension(name, extension))
    .map((name) => path.join(folder, name));
  if (existsSync(lastWalletPath)) files.push(path.resolve(lastWalletPath));

  const seen = new Set<string>();
  return files
    .filter((file) => {
      const identity = normalizeWalletPath(file);
      return !seen.has(identity) && seen.add(identity);
    })
    .map((walletFile) => {
      const base = path.basename(walletFile);
      const name = hasExtension(base, extension) ? base.slice(0, -extension.length) : base;
      return { name, walletFile };
    })
    .filter(({ name }) => name && !name.startsWith("."))
    .sort((a, b) => a.name.localeCompare(b.name));
}

/** The wallet used last may have any extension: the wallet program asks for none. */
export function listZanoWallets(): WalletEntry[] {
  return listWallets(getUserDataPaths().walletsDir, ".zan", toPath(getConfig().lastWalletPath));
}

function listOwnFormat(folder: string, extension: string, lastWalletPath: unknown): WalletEntry[] {
  const last = toPath(lastWalletPath);
  return listWallets(folder, extension, hasExtension(last, extension) ? last : "");
}

export function listBitcoinWallets(): WalletEntry[] {
  const { lastWalletPath } = getConfig().bitcoin;
  return listOwnFormat(getUserDataPaths().bitcoinWalletsDir, ".btcw", lastWalletPath);
}

export function listEthereumWallets(): WalletEntry[] {
  const { lastWalletPath } = getConfig().ethereum;
  return listOwnFormat(getUserDataPaths().ethereumWalletsDir, ".ethw", lastWalletPath);
}

/** One wallet has up to three files, and the wallet program opens wallets in its own folder only. */
export function listMoneroWallets(): WalletEntry[] {
  const { moneroWalletsDir } = getUserDataPaths();
  const names = readFileNames(moneroWalletsDir)
    .map((name) => name.replace(/\.keys$/i, "").replace(/\.address\.txt$/i, ""))
    .filter((name) => name && !name.startsWith("."));
  return [...new Set(names)]
    .sort()
    .map((name) => ({ name, walletFile: path.join(moneroWalletsDir, name) }));
}
