import { existsSync, readFileSync } from "node:fs";
import path from "node:path";
import type { Desktop } from "./desktop.js";
import { createFolders } from "./folders.js";
import { createRequestRegistry } from "./request-registry.js";

export type * from "./desktop.js";

/** The nearest folder upwards that has a `package.json`: beside `dist` or, when packaged, beside `app`. */
function findApplicationFolder(): string {
  let folder = import.meta.dirname;
  while (!existsSync(path.join(folder, "package.json"))) folder = path.dirname(folder);
  return folder;
}

const application = findApplicationFolder();
const about = JSON.parse(readFileSync(path.join(application, "package.json"), "utf8")) as {
  productName: string;
  version: string;
  packaged?: boolean;
};
const isPackaged = about.packaged === true;

export const desktop = {
  appName: about.productName,
  appVersion: about.version,
  isPackaged,
  ...createFolders({ appName: about.productName, isPackaged, application }),
  requests: createRequestRegistry(),
} as unknown as Desktop;
