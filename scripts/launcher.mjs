// What the user starts in a packaged copy. It starts the version that the installation names and stays as
// it is through every update.

/** @typedef {typeof import("../app/main/updater/installation.ts")} Layout */

/** @param {Layout} layout */
const linuxScript = ({ VERSIONS, CURRENT_FILE, NODE_PROGRAM, MAIN_MODULE }) => `#!/bin/sh
folder=$(dirname "$(readlink -f "$0")")
version="$folder/${VERSIONS}/$(cat "$folder/${CURRENT_FILE}")"
exec "$version/${NODE_PROGRAM}" "$version/${MAIN_MODULE}"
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
  return platform === "win32"
    ? // A file that ends in .js would open in an editor on many machines.
      { name: "zuderud-eviduv.wsf", text: windowsScript(layout) }
    : { name: "zuderud-eviduv", text: linuxScript(layout) };
}
