// The paths of wallet files on the wallet program's command line. Windows passes that in the system's code page, which
// may lack letters of the user's name, and so of the path of their folder. A path relative to the program's own folder,
// in which it runs, leaves that part out.
import path from "node:path";
import { getUserDataPaths } from "../../config/folders.js";

export function toProgramPath(walletFile: string): string {
  if (process.platform !== "win32") return walletFile;
  return path.relative(getUserDataPaths().simplewalletRuntimeDir, walletFile);
}

export function fromProgramPath(programPath: string): string {
  return path.resolve(getUserDataPaths().simplewalletRuntimeDir, programPath);
}
