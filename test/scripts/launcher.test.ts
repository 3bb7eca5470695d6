/*
 * Builds the launcher of each system with makeLauncher and runs it against a made-up installation,
 * in which a file named current holds the version and a folder below versions holds what is to be
 * started. The Windows script runs in a vm context with fake system objects, so its test needs no
 * Windows. The other two launchers are real files started as processes, with a small shell script
 * in the place of Node. In each case the path of main.js that arrives is compared.
 */
import assert from "node:assert/strict";
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { test } from "node:test";
import vm from "node:vm";
import * as layout from "../../app/main/updater/installation.js";
import { makeLauncher } from "../../scripts/launcher.mjs";
import { temporaryFolder } from "../support/temporary-folder.js";
import { until } from "../support/until.js";

test("the Windows launcher starts the current version in a hidden console", () => {
  const folder = "C:\\Program Files\\Zuderud Eviduv";
  // NODE_PROGRAM is overridden so that the expected command line names node.exe on whatever system
  // the test runs.
  const { name, content } = makeLauncher({ ...layout, NODE_PROGRAM: "node.exe" }, "win32");
  const files: Record<string, string> = { [`${folder}\\current`]: "1.2.3" };
  const runs: unknown[][] = [];
  // Only the methods listed here exist, so a launcher that calls another one throws. ReadLine
  // gives undefined for any file but current, and Run records its arguments instead of starting
  // something.
  const objects: Record<string, object> = {
    "Scripting.FileSystemObject": {
      GetParentFolderName: (file: string) => path.win32.dirname(file),
      OpenTextFile: (file: string) => ({ ReadLine: () => files[file] }),
    },
    "WScript.Shell": { Run: (...args: unknown[]) => runs.push(args) },
  };
  // The s flag lets the group span several lines, and the anchors demand that nothing stands
  // around the job. Content of another shape gives null, on which the destructuring throws.
  const [, script] = /^<job>\n<script language="JScript">\n(.*)<\/script>\n<\/job>\n$/s.exec(
    String(content),
  )!;
  vm.runInNewContext(script!, {
    WScript: { ScriptFullName: `${folder}\\${name}` },
    // This can't be an arrow function, because those can't be called with new. The object that it
    // returns takes the place of the new instance.
    ActiveXObject: function (kind: string) {
      return objects[kind];
    },
  });
  const version = `${folder}\\versions\\1.2.3`;
  const program = `"${version}\\node.exe" "${version}\\application/app/main/main.js"`;
  // Both paths are quoted because the folder's name has a space. The 0 is the window style that
  // hides the console, and without a third argument Run doesn't wait for the program to end.
  assert.deepEqual(runs, [[program, 0]]);
});

test(
  "the macOS launcher exits at once, and the version that it started keeps running",
  { skip: process.platform === "win32" },
  async () => {
    const application = path.join(temporaryFolder(), "An application.app/Contents");
    const installation = path.join(application, "Resources/zuderud-eviduv");
    const version = path.join(installation, "versions/1.2.3");
    const { name, content } = makeLauncher(layout, "darwin");
    const launcher = path.join(application, "MacOS", name);
    const files = {
      [launcher]: content,
      [path.join(installation, "current")]: "1.2.3",
      // Writes down its argument, by which time the launcher's process group has been killed.
      [path.join(version, "node")]: `#!/bin/sh\nsleep 0.5\necho "$1" > "$0.log"\n`,
    };
    for (const [file, data] of Object.entries(files)) {
      mkdirSync(path.dirname(file), { recursive: true });
      writeFileSync(file, data, { mode: 0o755 });
    }
    // macOS's shell mode, and a separate process group, as a program gets there.
    const child = spawn("bash", ["--posix", launcher], { detached: true, stdio: "ignore" });
    const [code] = (await once(child, "exit")) as [number];
    assert.equal(code, 0);
    // A negative number addresses a process group, which has the child's pid because the child was
    // spawned detached. ESRCH means that nobody is left in it, so the started version must have
    // moved to another group. If it hadn't, the kill would succeed and nothing would throw.
    assert.throws(() => process.kill(-child.pid!, "SIGKILL"), { code: "ESRCH" });
    const log = path.join(version, "node.log");
    // The shell creates the log before echo writes to it, so the file must have content too, not
    // just exist.
    await until("the version has run", () => existsSync(log) && readFileSync(log, "utf8") !== "");
    const main = path.join(version, "application/app/main/main.js");
    // Resolving removes segments such as .. from the path that the launcher passed.
    assert.equal(path.resolve(readFileSync(log, "utf8").trim()), main);
  },
);

test(
  "the Linux launcher passes on arguments and exit code, in any folder and through a link",
  { skip: process.platform !== "linux" },
  () => {
    const home = temporaryFolder();
    // A launcher that leaves this path unquoted, or evaluates it, breaks on the quotes, the space
    // or the command substitution.
    const installation = path.join(home, `Jürgen's "$(wallet)"`);
    const version = path.join(installation, "versions/1.2.3");
    const { name, content } = makeLauncher(layout, "linux");
    mkdirSync(version, { recursive: true });
    writeFileSync(path.join(installation, name), content, { mode: 0o755 });
    writeFileSync(path.join(installation, "current"), "1.2.3\n");
    // One line per argument keeps an empty argument visible as an empty line, and the unusual exit
    // code shows that the launcher hands it on.
    const node = `#!/bin/sh\nprintf '%s\\n' "$@"\nexit 7\n`;
    writeFileSync(path.join(version, "node"), node, { mode: 0o755 });
    const link = path.join(home, "link");
    symlinkSync(path.join(installation, name), link);
    // Without a PATH, no dialog opens.
    const options = { cwd: "/", encoding: "utf8", env: { PATH: home } } as const;

    const { status, stdout } = spawnSync(link, ["an argument", "", "$HOME"], options);
    const main = path.join(version, "application/app/main/main.js");
    assert.deepEqual([status, stdout], [7, `${main}\nan argument\n\n$HOME\n`]);

    // Copying follows the link, so this is the launcher itself, but without current and versions
    // beside it.
    const copy = path.join(home, name);
    copyFileSync(link, copy);
    const alone = spawnSync(copy, options);
    assert.equal(alone.status, 1);
    assert.match(alone.stderr, /Move or copy the whole folder/);
  },
);
