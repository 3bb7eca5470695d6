import { existsSync } from "node:fs";
import { readdir, readFile } from "node:fs/promises";
import path from "node:path";

/** The contents of a plug-in's `plugin.json`. */
export interface PluginManifest {
  /** The same as the plug-in's folder. */
  name: string;
  version: string;
  /** Prefix of the plug-in's request channels. */
  ipcNamespace: string;
  /** The module for the main process, inside the plug-in's folder. */
  main: string;
  displayName?: string;
  description?: string;
  /** The oldest version of the application that the plug-in works with. */
  minWalletVersion?: string;
  /** Entries of the page's sidebar. */
  nav?: { id: string; label: string }[];
  /** The page's module, inside the plug-in's folder. */
  renderer?: string;
}

const REQUIRED_FIELDS = ["name", "version", "ipcNamespace", "main"] as const;
const PATH_FIELDS = ["main", "renderer"] as const;

/** The valid manifests in the plug-in folder, in the order of its sub-folders. */
export async function discoverPlugins(pluginsFolder: string): Promise<PluginManifest[]> {
  const found: PluginManifest[] = [];
  if (!existsSync(pluginsFolder)) return found;
  for (const entry of await readdir(pluginsFolder)) {
    const file = path.join(pluginsFolder, entry, "plugin.json");
    if (!existsSync(file)) continue;
    try {
      const manifest = JSON.parse(await readFile(file, "utf8")) as Partial<PluginManifest>;
      found.push(checkManifest(entry, manifest));
    } catch (error) {
      console.error(`[plugin:loader] failed to load "${entry}":`, error);
    }
  }
  return found;
}

function checkManifest(folderName: string, manifest: Partial<PluginManifest>): PluginManifest {
  for (const field of REQUIRED_FIELDS) {
    if (typeof manifest[field] !== "string" || !manifest[field]) {
      throw new Error(`plugin "${folderName}": manifest missing required field: ${field}`);
    }
  }
  if (manifest.name !== folderName) {
    const name = manifest.name;
    throw new Error(`plugin folder "${folderName}" does not match manifest.name "${name}"`);
  }
  for (const field of PATH_FIELDS) {
    if (manifest[field] && !staysInside(manifest[field])) {
      const rule = `manifest.${field} must be a relative path inside the plugin folder`;
      throw new Error(`plugin "${folderName}": ${rule}`);
    }
  }
  return manifest as PluginManifest;
}

function staysInside(file: unknown): boolean {
  return typeof file === "string" && !file.startsWith("/") && !file.includes("..");
}
