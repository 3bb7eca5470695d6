// What the user starts in a packaged copy. It starts the version that the installation names and stays as
// it is through every update.

import { MAC_RESOURCES } from "./mac-application.mjs";

/** @typedef {typeof import("../app/main/updater/installation.ts")} Layout */

/** @param {Layout} layout */
const linuxScript = ({ VERSIONS, CURRENT_FILE, NODE_PROGRAM, MAIN_MODULE }) => `#!/bin/sh
folder=$(dirname "$(readlink -f "$0")")
version="$folder/${VERSIONS}/$(cat "$folder/${CURRENT_FILE}")"
exec "$version/${NODE_PROGRAM}" "$version/${MAIN_MODULE}"
`;

/**
 * Ends at once: macOS takes a program that still runs for the application itself, and would ask it to come to
 * the front where the user starts it again. What was started gets a process group of its own (`set -m`), as
 * macOS may end the launcher's with it.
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
 * A script of this kind opens no console window. Its language is JScript, since Windows is dropping VBScript.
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
  // One that ends in .js would open in an editor on many machines.
  if (platform === "win32") return { name: "zuderud-eviduv.wsf", text: windowsScript(layout) };
  const text = platform === "darwin" ? macScript(layout) : linuxScript(layout);
  return { name: "zuderud-eviduv", text };
}
