// How the wallet program is told of wallet files. Windows gives it its command line in the system's code page, which
// may lack letters of the user's name, and so of the path of their folder. From the program's own folder, in which it
// runs, the path is plain.
import path from "node:path";
import { getUserDataPaths } from "../../config/config.js";

export function toProgramPath(walletFile: string): string {
  if (process.platform !== "win32") return walletFile;
  return path.relative(getUserDataPaths().simplewalletRuntimeDir, walletFile);
}

export function fromProgramPath(programPath: string): string {
  return path.resolve(getUserDataPaths().simplewalletRuntimeDir, programPath);
}
