/*
 * Puts small programs of its own in place of the system's and checks which one the shell code
 * starts, with which arguments, and what it makes of the answer. Before each test, PATH is set to
 * a new, empty folder, so a program is found there only if the test has installed it. The program
 * writes its arguments to a log next to itself, and the function that install returns reads that
 * log. The platforms other than Linux are tested on Linux as well, by calling their code directly
 * or by changing process.platform.
 */
import assert from "node:assert/strict";
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import os from "node:os";
import path from "node:path";
import { afterEach, beforeEach, test } from "node:test";
import { showErrorBox, showOpenDialog, showSaveDialog } from "../../app/shell/dialogs/index.js";
import { macDialogs } from "../../app/shell/dialogs/mac.js";
import { findBrowser, findBrowsers } from "../../app/shell/find-browser.js";
import { openExternal, openFolder } from "../../app/shell/open.js";

const searchPath = process.env.PATH;
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-test-"));
  process.env.PATH = folder;
});
afterEach(() => {
  process.env.PATH = searchPath;
  rmSync(folder, { recursive: true });
});

/** Installs a program that logs its arguments and answers as given. */
function install(name: string, output = "", code = 0): () => string[] {
  const file = path.join(folder, name);
  const log = `${file}.log`;
  // Names Node by its full path, because PATH no longer leads to it. JSON.stringify turns the path
  // and the output into valid script text. Setting exitCode instead of exiting lets the output be
  // written first.
  const script = `#!${process.execPath}
    require("node:fs").writeFileSync(${JSON.stringify(log)}, JSON.stringify(process.argv.slice(2)));
    process.stdout.write(${JSON.stringify(output)});
    process.exitCode = ${code};`;
  writeFileSync(file, script);
  chmodSync(file, 0o755);
  // Reads the log at the time of the call, so it gives the latest run and throws if the program
  // hasn't run.
  return () => JSON.parse(readFileSync(log, "utf8")) as string[];
}

/**
 * False on Linux, which runs the tests; elsewhere the text is the reason for skipping them.
 */
const skip = process.platform !== "linux" && "these programs are Linux's";

test(
  "a file dialog gets each value as an argument of its own, never through a shell",
  { skip },
  async () => {
    const getArguments = install("zenity", "/home/me/a wallet.zan\n/home/me/b.zan\n");
    // A shell would run the part in brackets, and a careless split would turn the end into an
    // option.
    const title = 'Open "$(reboot)" --save';
    const answer = await showOpenDialog({
      title,
      defaultPath: "/home/me/",
      filters: [
        { name: "Zano wallet", extensions: ["zan", "keys"] },
        { name: "All files", extensions: ["*"] },
      ],
      properties: ["openFile", "multiSelections"],
    });
    assert.deepEqual(answer, {
      canceled: false,
      filePaths: ["/home/me/a wallet.zan", "/home/me/b.zan"],
    });
    // The title comes through unchanged. The extensions "zan" and "keys" become "*.zan *.keys",
    // while "*" stays as it is.
    assert.deepEqual(getArguments(), [
      "--file-selection",
      "--separator=\n",
      "--multiple",
      `--title=${title}`,
      "--filename=/home/me/",
      "--file-filter=Zano wallet | *.zan *.keys",
      "--file-filter=All files | *",
    ]);
  },
);

test("on macOS a dialog opens whatever folder and filters it is given", { skip }, async () => {
  const getArguments = install("osascript", "/Users/me/a contact list\n");
  // Returns the last two arguments of the script: the file types, read from JSON, and the folder
  // to start in.
  const choose = async (defaultPath: string, extensions: string[]) => {
    const filters = extensions.map((name) => ({ name, extensions: [name] }));
    await macDialogs.chooseFiles({ kind: "file", defaultPath, filters });
    const [parameters, location] = getArguments().slice(-2);
    return [(JSON.parse(parameters!) as { ofType?: string[] }).ofType, location];
  };
  assert.deepEqual(await choose(folder, ["zan"]), [["zan"], folder]);
  // The folder doesn't exist, so the location becomes empty. The "*" among the extensions lifts
  // the limit on file types, although "json" is there too.
  assert.deepEqual(await choose(`${folder}/wallets`, ["json", "*"]), [undefined, ""]);
});

test("a cancelled dialog returns no files", { skip }, async () => {
  // Exit code 1 without output is how the program reports a cancelled dialog.
  install("kdialog", "", 1);
  assert.deepEqual(await showSaveDialog({}), { canceled: true });
  assert.deepEqual(await showOpenDialog({}), { canceled: true, filePaths: [] });
});

test("a file dialog that fails doesn't count as cancelled", { skip }, async () => {
  const didNotOpen = /^Error: The system's file dialog didn't open/;
  install("zenity", "", 255);
  await assert.rejects(showSaveDialog({}), didNotOpen);
  // This program ends by a signal and so has no exit code at all. Writing over the file keeps it
  // executable.
  writeFileSync(path.join(folder, "zenity"), "#!/bin/sh\nkill -ABRT $$\n");
  await assert.rejects(showOpenDialog({}), didNotOpen);

  // Both results have exit code 1, so only the error text can tell them apart: -128 means
  // cancelled, -1712 a failure.
  const result = { code: 1, output: "" };
  const cancelled = "execution error: Error: User canceled. (-128)\n";
  assert.ok(macDialogs.isCancelled({ ...result, errorOutput: cancelled }));
  const failed = "execution error: Error: An error occurred. (-1712)\n";
  assert.ok(!macDialogs.isCancelled({ ...result, errorOutput: failed }));
});

test("names a missing program", { skip }, async () => {
  await assert.rejects(showSaveDialog({}), /^Error: Install zenity or kdialog/);
  await assert.rejects(openFolder("/tmp"), /^Error: Install xdg-utils/);
});

test("shows an error with whatever the desktop has for it", { skip }, async (t) => {
  const { DISPLAY } = process.env;
  t.after(() => (process.env.DISPLAY = DISPLAY));
  process.env.DISPLAY = ":0";
  t.mock.method(console, "error", () => {});
  // The message is 108 characters long, 8 + 10 × 10, so it has to be wrapped to keep within the 70
  // checked below.
  const show = () => showErrorBox("Could not start", `Install ${"a browser ".repeat(10)}`);
  // With no program installed at all, the call still has to finish without an error.
  await show();

  const getOpened = install("xdg-open");
  // Fails if the desktop shows no notifications.
  install("notify-send", "", 1);
  // The notification fails, so the text goes into a file that xdg-open is asked to show.
  await show();
  const [file] = getOpened();
  const lines = readFileSync(file!, "utf8").split("\n");
  assert.deepEqual(lines.slice(0, 2), ["Could not start", ""]);
  assert.ok(
    lines.every((line) => line.length <= 70),
    lines.join("\n"),
  );
  rmSync(path.dirname(file!), { recursive: true });

  // Without its old log, getOpened throws unless the program runs again, which the end of the test
  // relies on.
  rmSync(`${folder}/xdg-open.log`);
  const getNotification = install("notify-send");
  await show();
  assert.ok(getNotification().includes("Could not start"));
  const getMessage = install("xmessage");
  rmSync(`${folder}/notify-send.log`);
  // All three programs are installed now, and only xmessage may run: the logs of the other two are
  // gone and must not come back.
  await show();
  assert.match(getMessage().at(-1)!, /^Could not start\n\nInstall/);
  assert.throws(getOpened);
  assert.throws(getNotification);
});

test(
  "never passes a link or folder as an option to the program that opens it",
  { skip },
  async () => {
    const getArguments = install("xdg-open");
    // The address stays one argument. Only the space is encoded, and the brackets are passed on as
    // plain text.
    await openExternal("https://example.org/?a=$(reboot)&b= c");
    assert.deepEqual(getArguments(), ["https://example.org/?a=$(reboot)&b=%20c"]);
    // The full path begins with a slash, so it can't be taken for an option.
    await openFolder("--help");
    assert.deepEqual(getArguments(), [path.resolve("--help")]);
    // This isn't an address, so it has to be refused.
    await assert.rejects(openExternal("--help"));
    install("xdg-open", "", 4);
    await assert.rejects(openExternal("https://example.org/"), /failed with code 4/);
  },
);

test(
  "on Windows, hands a folder to Explorer, which exits with 1 on success",
  { skip },
  async (t) => {
    const platform = Object.getOwnPropertyDescriptor(process, "platform")!;
    t.after(() => {
      Object.defineProperty(process, "platform", platform);
      delete process.env.SystemRoot;
    });
    Object.defineProperty(process, "platform", { ...platform, value: "win32" });
    const getArguments = install("explorer.exe", "", 1);
    // An installer may have damaged the search path.
    Object.assign(process.env, { PATH: "/nowhere", SystemRoot: folder });
    await openFolder("/home/Michał/Zano wallets");
    assert.deepEqual(getArguments(), ["/home/Michał/Zano wallets"]);
  },
);

test("uses the browser that the user names, or else the first one installed", { skip }, () => {
  // The first folder doesn't exist, so the search has to go on to the second.
  const env = { PATH: `/nowhere${path.delimiter}${folder}` };
  assert.equal(findBrowser("linux", env), undefined);
  // Edge is installed first, but Chrome is returned: the order of preference counts, not that of
  // installation.
  install("microsoft-edge");
  install("google-chrome");
  assert.equal(findBrowser("linux", env), path.join(folder, "google-chrome"));
  const named = { ...env, ZUDERUD_EVIDUV_BROWSER: "/opt/browser" };
  // A named browser goes before the installed ones and is returned as given.
  assert.equal(findBrowser("linux", named), "/opt/browser");

  // Ubuntu has a snap's command in one folder, and a script that starts the snap in another.
  writeFileSync(path.join(folder, "snap"), "", { mode: 0o755 });
  symlinkSync(path.join(folder, "snap"), path.join(folder, "chromium"));
  const script = '#!/bin/sh\nexec /snap/bin/chromium "$@"\n';
  writeFileSync(path.join(folder, "chromium-browser"), script, { mode: 0o755 });
  // The link counts as a snap because it leads to a file called snap, the script because of the
  // command in it.
  assert.deepEqual(
    findBrowsers("linux", env).map(({ program, isSnap }) => [path.basename(program), isSnap]),
    [
      ["google-chrome", false],
      ["microsoft-edge", false],
      ["chromium", true],
      ["chromium-browser", true],
    ],
  );
});

test("on macOS, uses Chrome only if neither Edge nor Chromium is installed", { skip }, () => {
  const applications = path.join(folder, "Applications");
  // Creates an empty executable where a Mac application keeps its program, under the home folder
  // that is passed in below.
  const install = (name: string) => {
    const program = path.join(applications, `${name}.app/Contents/MacOS`, name);
    mkdirSync(path.dirname(program), { recursive: true });
    writeFileSync(program, "", { mode: 0o755 });
    return program;
  };
  // Goes from the least preferred to the most, and earlier ones stay installed, so each new one
  // has to win over those before it.
  for (const name of ["Google Chrome", "Microsoft Edge", "Chromium"]) {
    const program = install(name);
    assert.equal(findBrowser("darwin", { HOME: folder }), program);
  }
});
