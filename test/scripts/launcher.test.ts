import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import vm from "node:vm";
import * as layout from "../../app/main/updater/installation.js";
import { makeLauncher } from "../../scripts/launcher.mjs";

test("on Windows the launcher starts the current version in a hidden console", () => {
  const folder = "C:\\Program Files\\Zuderud Eviduv";
  const { name, text } = makeLauncher({ ...layout, NODE_PROGRAM: "node.exe" }, "win32");
  const files: Record<string, string> = { [`${folder}\\current`]: "1.2.3" };
  const runs: unknown[][] = [];
  const objects: Record<string, object> = {
    "Scripting.FileSystemObject": {
      GetParentFolderName: (file: string) => path.win32.dirname(file),
      OpenTextFile: (file: string) => ({ ReadLine: () => files[file] }),
    },
    "WScript.Shell": { Run: (...args: unknown[]) => runs.push(args) },
  };
  const [, script] = /^<job>\n<script language="JScript">\n(.*)<\/script>\n<\/job>\n$/s.exec(text)!;
  vm.runInNewContext(script!, {
    WScript: { ScriptFullName: `${folder}\\${name}` },
    ActiveXObject: function (kind: string) {
      return objects[kind];
    },
  });
  const version = `${folder}\\versions\\1.2.3`;
  const program = `"${version}\\node.exe" "${version}\\application/app/main/main.js"`;
  assert.deepEqual(runs, [[program, 0]]);
});
