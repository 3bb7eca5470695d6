import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import vm from "node:vm";
import * as layout from "../../app/main/updater/installation.js";
import { makeLauncher } from "../../scripts/launcher.mjs";
import { temporaryFolder } from "../support/temporary-folder.js";
import { until } from "../support/until.js";

test("the Windows launcher starts the current version in a hidden console", () => {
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

test(
  "the macOS launcher exits at once, and the version that it started keeps running",
  { skip: process.platform === "win32" },
  async () => {
    const application = path.join(temporaryFolder(), "An application.app/Contents");
    const installation = path.join(application, "Resources/zuderud-eviduv");
    const version = path.join(installation, "versions/1.2.3");
    const { name, text } = makeLauncher(layout, "darwin");
    const launcher = path.join(application, "MacOS", name);
    const files = {
      [launcher]: text,
      [path.join(installation, "current")]: "1.2.3",
      // Writes down its argument, by which time the launcher's process group has been killed.
      [path.join(version, "node")]: `#!/bin/sh\nsleep 0.5\necho "$1" > "$0.log"\n`,
    };
    for (const [file, content] of Object.entries(files)) {
      mkdirSync(path.dirname(file), { recursive: true });
      writeFileSync(file, content, { mode: 0o755 });
    }
    // macOS's shell mode, and a separate process group, as a program gets there.
    const child = spawn("bash", ["--posix", launcher], { detached: true, stdio: "ignore" });
    const [code] = (await once(child, "exit")) as [number];
    assert.equal(code, 0);
    assert.throws(() => process.kill(-child.pid!, "SIGKILL"), { code: "ESRCH" });
    const log = path.join(version, "node.log");
    await until("the version has run", () => existsSync(log) && readFileSync(log, "utf8") !== "");
    const main = path.join(version, "application/app/main/main.js");
    assert.equal(path.resolve(readFileSync(log, "utf8").trim()), main);
  },
);
