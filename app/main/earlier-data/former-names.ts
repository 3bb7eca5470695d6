// Takes over what the application left under its two former names.
import { existsSync, readdirSync, readFileSync } from "node:fs";
import path from "node:path";
import { desktop } from "../../shell/index.js";
import { writeFileAtomic } from "../atomic-file.js";
import { followFiles, forgetConfig, getConfig, setConfig } from "../config/config.js";
import { getUserDataPaths } from "../config/folders.js";
import { normalizeWalletPath } from "../wallet-path.js";

/** Copies the settings and the wallets, each once. When this throws, the next start copies the remaining wallets. */
export function takeOverFormerNames(): void {
  const { userData, configPath, walletsDir, walletPath } = getUserDataPaths();
  const formerFolders = [path.join(desktop.getFolder("appData"), "Zano Harbour")];
  const { APPDATA } = process.env;
  if (APPDATA) formerFolders.push(path.join(APPDATA, "zano-harbour-wallet"));

  // Settings first: this start writes the new file, after which they can't be taken over any more.
  const formerConfig = formerFolders
    .map((folder) => path.join(folder, "config.json"))
    .find((file) => existsSync(file));
  if (formerConfig && !existsSync(configPath)) {
    copyFile(formerConfig, configPath);
    forgetConfig();
  }
  if (getConfig().formerWalletsCopied) return;
  // The default wallet is copied last, so it means that all were.
  if (!existsSync(walletPath)) {
    const folders = [userData, ...formerFolders].map((folder) => path.join(folder, "wallets"));
    copyFirstWalletFolder(folders, walletsDir);
  }
  setConfig({ formerWalletsCopied: true });
}

/** Copies the first of the folders that holds anything; files that are there already stay. */
function copyFirstWalletFolder(folders: string[], walletsDir: string): void {
  const source = folders.find(
    (folder) =>
      path.resolve(folder) !== path.resolve(walletsDir) &&
      existsSync(folder) &&
      readdirSync(folder).length > 0,
  );
  if (!source) return;
  const names = readdirSync(source, { withFileTypes: true })
    .filter((entry) => entry.isFile() && !existsSync(path.join(walletsDir, entry.name)))
    .map((entry) => entry.name);
  names.sort((a, b) => Number(a === "wallet.zan") - Number(b === "wallet.zan"));
  const copies = new Map<string, string>();
  try {
    for (const name of names) {
      const [original, copy] = [source, walletsDir].map((folder) => path.join(folder, name));
      copyFile(original!, copy!);
      copies.set(normalizeWalletPath(original!), copy!);
    }
  } finally {
    if (copies.size) followFiles((file) => copies.get(normalizeWalletPath(file)) ?? file);
  }
}

function copyFile(source: string, target: string): void {
  writeFileAtomic(target, readFileSync(source), { ownerOnly: true });
}
