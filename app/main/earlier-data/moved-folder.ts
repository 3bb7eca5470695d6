// Much of what is saved names a wallet by its path. After the user has moved the application's data to another folder
// or computer, these paths are rewritten, once.
import path from "node:path";
import type { KeptKey } from "../../contract/kept-items.js";
import type { DataFolderRecord } from "../../contract/records/configuration.js";
import { desktop } from "../../shell/index.js";
import { readIfExists, writeFileAtomic } from "../atomic-file.js";
import { followFiles, getConfig, setConfig } from "../config/config.js";
import { contactsPath } from "../contacts/book-file.js";
import { keptItemPath } from "../kept-items.js";
import { walletKeyHash } from "../wallet-path.js";
import { byKeyHash, KEPT_PATHS } from "./kept-paths.js";
import { createFollow, findFormerKeys } from "./moved-files.js";

const READ_PATIENCE_MS = 300;

/** Call it at the start, before anything else reads a path. */
export function followMovedFolder(): void {
  const current = path.resolve(desktop.getFolder("appData"));
  const known = getConfig().dataFolder;
  if (known?.current !== current) {
    const folders = known ? [known.current, ...known.former] : [];
    const former = [...new Set(folders)].filter((folder) => folder !== current);
    const dataFolder = { current, former, hasRest: former.length > 0 };
    followFiles(createFollow(dataFolder));
    setConfig({ dataFolder });
  }
  const dataFolder = getConfig().dataFolder!;
  if (dataFolder.hasRest && rewriteFiles(dataFolder)) {
    setConfig({ dataFolder: { ...dataFolder, hasRest: false } });
  }
}

/** Follows a path from a group's file, which can't be rewritten before the user unlocks the group. */
export function findMovedFile(file: string): string {
  const { dataFolder } = getConfig();
  return dataFolder ? createFollow(dataFolder)(file) : file;
}

/** Returns whether nothing is left for a later start. */
function rewriteFiles(dataFolder: DataFolderRecord): boolean {
  const keys = new Map<string, string>();
  for (const wallet of Object.keys(getConfig().notesSync)) {
    for (const key of findFormerKeys(wallet, dataFolder)) keys.set(key, walletKeyHash(wallet));
  }
  const moved = { follow: createFollow(dataFolder), keys };
  const kept = Object.entries(KEPT_PATHS).map(
    ([key, rewrite]) => [keptItemPath(key as KeptKey), rewrite] as const,
  );
  const results = [[contactsPath(), byKeyHash] as const, ...kept].map(([file, rewrite]) => {
    try {
      const text = readIfExists(file, { patienceMs: READ_PATIENCE_MS });
      const next = text && rewrite(text, moved);
      if (next && next !== text) writeFileAtomic(file, next, { ownerOnly: true });
      return true;
    } catch (error) {
      console.warn(`[config] the paths in ${file} are out of date:`, (error as Error).message);
      // Unlike a file that is in use, a damaged one will be the same at the next start.
      return !(error as NodeJS.ErrnoException).code;
    }
  });
  return !results.includes(false);
}
