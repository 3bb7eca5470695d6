// Finds the licences of the programs that are shipped with the application.
import { existsSync, readdirSync, realpathSync } from "node:fs";
import path from "node:path";

export const LICENSE_FILE = /^(?:licen[cs]e|copying|copyright|notice)/i;

/** @param {string} folder */
export function hasLicense(folder) {
  return readdirSync(folder).some((file) => LICENSE_FILE.test(file));
}

/** Returns the file with the licence of the Node.js that runs this. Not every installer adds it. */
export function findNodeLicense() {
  const folder = path.dirname(realpathSync(process.execPath));
  const places = process.platform === "win32" ? ["."] : ["..", "../share/doc/nodejs"];
  return places
    .map((place) => path.join(folder, place, "LICENSE"))
    .find((file) => existsSync(file));
}
