import os from "node:os";
import path from "node:path";
import type { FolderName } from "./desktop.js";

export interface FolderSources {
  appName: string;
  isPackaged: boolean;
  /** The folder that holds `app`. */
  application: string;
  platform?: NodeJS.Platform;
  env?: NodeJS.ProcessEnv;
  home?: string;
}

/**
 * The application's folders. `ZUDERUD_EVIDUV_DATA` can give a development run one folder for all its data,
 * wallets included, so that it never touches the data of other runs or the user's own wallets.
 */
export function createFolders(sources: FolderSources) {
  const { appName, isPackaged, application } = sources;
  const platform = sources.platform ?? process.platform;
  const env = sources.env ?? process.env;
  const own = isPackaged ? undefined : env.ZUDERUD_EVIDUV_DATA;
  const appData = own || appDataFolder(platform, env, sources.home ?? os.homedir());
  const temp = own ? path.join(own, "temp") : os.tmpdir();
  const localAppData =
    !own && platform === "win32" ? env.LOCALAPPDATA || env.TEMP || temp : appData;
  const folders: Record<FolderName, string> = {
    appData,
    localAppData,
    userData: path.join(appData, appName),
    temp,
    application,
    resources: isPackaged ? path.dirname(application) : application,
  };
  return {
    getFolder: (name: FolderName) =>
      platform === "win32" ? capitalizeDrive(folders[name]) : folders[name],
    setUserDataFolder(folder: string) {
      folders.userData = folder;
    },
  };
}

/** Browsers write file URLs this way, and plug-ins are recognised by these URLs. */
function capitalizeDrive(folder: string): string {
  return folder.replace(/^[a-z]:/, (drive) => drive.toUpperCase());
}

function appDataFolder(platform: NodeJS.Platform, env: NodeJS.ProcessEnv, home: string): string {
  if (platform === "win32") return env.APPDATA || path.join(home, "AppData", "Roaming");
  if (platform === "darwin") return path.join(home, "Library", "Application Support");
  return env.XDG_CONFIG_HOME || path.join(home, ".config");
}
