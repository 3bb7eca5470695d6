import path from "node:path";

/** The folders of Windows' own programs that aren't directly in System32. */
const FOLDERS: Partial<Record<string, string[]>> = {
  "explorer.exe": [],
  "powershell.exe": ["System32", "WindowsPowerShell", "v1.0"],
};

/** Returns the full path of one of Windows' own programs, because some installers damage the PATH. */
export function windowsProgram(name: string): string {
  const folder = FOLDERS[name] ?? ["System32"];
  return path.join(process.env.SystemRoot ?? "C:\\Windows", ...folder, name);
}
