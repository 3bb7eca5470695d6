// The launcher that the user starts in a packaged copy. It starts the installation's current version, and no
// update changes it.
import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { MAC_RESOURCES } from "./mac-application.mjs";

/** @typedef {typeof import("../app/main/updater/installation.ts")} Layout */

/**
 * A program that needs no libraries, so that it runs on other distributions too. File managers recognise it as a
 * program only if it is linked to a fixed address.
 */
const COMPILER_OPTIONS = ["-static", "-no-pie", "-Os", "-s"];

/** @param {Layout} layout */
function compileLinuxProgram({ VERSIONS, CURRENT_FILE, NODE_PROGRAM, MAIN_MODULE }) {
  const names = Object.entries({ VERSIONS, CURRENT_FILE, NODE_PROGRAM, MAIN_MODULE });
  const definitions = names.map(([name, value]) => `-D${name}="${value}"`);
  const source = path.join(import.meta.dirname, "linux-launcher.c");
  const folder = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-launcher-"));
  const program = path.join(folder, "launcher");
  try {
    execFileSync("cc", [...COMPILER_OPTIONS, ...definitions, "-o", program, source]);
    return readFileSync(program);
  } catch (cause) {
    throw new Error(
      "The launcher could not be compiled. Install a C compiler and the static C library (on Debian and Ubuntu, the packages gcc and libc6-dev).",
      { cause },
    );
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/**
 * Exits right away: macOS takes a program that is still running for the application itself, and would only
 * bring it to the front when the user starts it again. The application gets its own process group (`set -m`),
 * because macOS may end the launcher's group together with the launcher.
 * @param {Layout} layout
 */
const macScript = ({
  INSTALLATION,
  VERSIONS,
  CURRENT_FILE,
  NODE_PROGRAM,
  MAIN_MODULE,
}) => `#!/bin/sh
folder="$(dirname "$0")/../../${MAC_RESOURCES}/${INSTALLATION}"
version="$folder/${VERSIONS}/$(cat "$folder/${CURRENT_FILE}")"
set -m
"$version/${NODE_PROGRAM}" "$version/${MAIN_MODULE}" &
`;

/**
 * A script of this type opens no console window. It is written in JScript, because Windows is dropping VBScript.
 * @param {Layout} layout
 */
const windowsScript = ({ VERSIONS, CURRENT_FILE, NODE_PROGRAM, MAIN_MODULE }) => String.raw`<job>
<script language="JScript">
var files = new ActiveXObject("Scripting.FileSystemObject");
var folder = files.GetParentFolderName(WScript.ScriptFullName);
var current = files.OpenTextFile(folder + "\\${CURRENT_FILE}").ReadLine();
var version = folder + "\\${VERSIONS}\\" + current;
var program = '"' + version + '\\${NODE_PROGRAM}" "' + version + '\\${MAIN_MODULE}"';
new ActiveXObject("WScript.Shell").Run(program, 0);
</script>
</job>
`;

/**
 * @param {Layout} layout
 * @param {NodeJS.Platform} platform
 */
export function makeLauncher(layout, platform = process.platform) {
  // A file that ends in .js would open in an editor on many machines.
  if (platform === "win32") return { name: "zuderud-eviduv.wsf", content: windowsScript(layout) };
  const content = platform === "darwin" ? macScript(layout) : compileLinuxProgram(layout);
  return { name: "zuderud-eviduv", content };
}
