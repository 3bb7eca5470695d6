/*
 * Checks which browser the application opens and what becomes of its stored data, on a made-up
 * computer. Its programs folder is the whole search path, and the browsers in it are shell scripts
 * that may fail or refuse first and then hand over to the real browser. Tests install and remove
 * scripts between starts, while the home folder keeps the profile from one start to the next.
 */
import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { findBrowser } from "../../app/shell/find-browser.js";
import { locateProfile } from "../../app/shell/profile-folder.js";
import { startApplication } from "../support/application.js";
import { copyApplication } from "../support/copy-application.js";
import { temporaryFolder } from "../support/temporary-folder.js";

/**
 * False on Linux, which runs the tests. Elsewhere it is the text given as the reason for skipping.
 */
const skip = process.platform !== "linux" && "the installed browsers are shell scripts";

/** Like Ubuntu's Chromium, it can't write to hidden folders of the home folder. */
const SNAP = `# exec /snap/bin/chromium
case "$*" in
  *--user-data-dir="$HOME"/.*)
    echo "Failed to create a ProcessSingleton for your profile directory." >&2
    exit 21;;
esac`;

/** A computer with the application in the home folder, and only those browsers that the test installs. */
function createComputer() {
  const home = temporaryFolder();
  const programs = path.join(home, "programs");
  mkdirSync(programs);
  const dataFolder = path.join(home, ".config");
  const userData = path.join(dataFolder, "ZuderudEviduvDev");
  // The copy lies in the home folder because a snap can't read pages outside it, as the last test
  // shows.
  const command = [path.join(copyApplication(home), "app/main/main.js")];
  return {
    userData,
    programs,
    install(name: string, script = "") {
      // The application runs with a search path of just the programs folder, so the script
      // restores the full one for the real browser. With exec the browser replaces the shell and
      // its exit code is passed on.
      const start = `PATH="${process.env.PATH}" exec "${findBrowser()}" "$@"`;
      // The given script runs first, so one that exits, such as "exit 0", never reaches the
      // browser.
      writeFileSync(path.join(programs, name), `#!/bin/sh\n${script}\n${start}\n`, { mode: 0o755 });
    },
    remove: (name: string) => rmSync(path.join(programs, name)),
    snapFolder: path.join(home, "snap"),
    /** The options for a start that opens the window of a snap, or of another browser. */
    start: (isSnap: boolean) => {
      const before = process.env.HOME;
      // The profile's place depends on the home folder, so HOME is swapped for this one
      // synchronous call and then put back.
      process.env.HOME = home;
      const profile = locateProfile(userData, { isSnap });
      process.env.HOME = before;
      const env = { HOME: home, PATH: programs, ZUDERUD_EVIDUV_BROWSER: "" };
      return { command, dataFolder, profile, env };
    },
  };
}

test("starts the next browser if one doesn't start", { skip }, async (t) => {
  const computer = createComputer();
  computer.install("chromium", "echo 'error while loading shared libraries' >&2; exit 127");
  computer.install("google-chrome-stable", "exit 0");
  // Written directly, since install would give it a working shell. With an interpreter that
  // doesn't exist, the program can't even be executed, unlike the two before, which run and exit
  // with 127 and 0.
  writeFileSync(path.join(computer.programs, "google-chrome"), "#!/nowhere\n", {
    mode: 0o755,
  });
  computer.install("microsoft-edge");
  const app = await startApplication(t, computer.start(false));
  assert.match(app.page.url(), /get-started\.html$/);
  assert.match(app.output, /programs\/chromium did not start: error while loading/);
  assert.equal(await app.quit(), 0);
});

test("what pages have stored goes along whenever the browser changes", { skip }, async (t) => {
  const computer = createComputer();
  // Returns what the previous visit left and stores the text for the next one, so a chain of
  // visits shows whether the data came along.
  async function visit(isSnap: boolean, next: string): Promise<string | null> {
    const app = await startApplication(t, computer.start(isSnap));
    const stored = await app.page.evaluate((next) => {
      const stored = localStorage.getItem("a contact");
      localStorage.setItem("a contact", next);
      return stored;
    }, next);
    // The browser has to end properly before the next one takes over the profile.
    assert.equal(await app.quit(), 0);
    return stored;
  }
  computer.install("google-chrome");
  assert.equal(await visit(false, "from Chrome"), null);
  // Installing the snap changes nothing while there is another browser.
  computer.install("chromium", SNAP);
  assert.equal(await visit(false, "from Chrome again"), "from Chrome");
  computer.remove("google-chrome");
  // The snap's script refuses a profile in a hidden folder, so this start works only if the data
  // has moved to a place it can write to.
  assert.equal(await visit(true, "from the snap"), "from Chrome again");
  computer.install("microsoft-edge");
  assert.equal(await visit(false, "from Edge"), "from the snap");
  computer.remove("microsoft-edge");
  assert.equal(await visit(true, "from the snap again"), "from Edge");

  // Removing the snap deletes its folder, and with it whatever was stored since.
  rmSync(computer.snapFolder, { recursive: true });
  // The text "from the snap again" is gone with the folder, but the state from before the move was
  // kept outside it, so "from Edge" returns.
  assert.equal(await visit(true, "from a new snap"), "from Edge");
  // Moving back and forth leaves no other folders behind.
  assert.deepEqual(readdirSync(path.join(computer.userData, "Browser")), ["Default"]);
  assert.ok(existsSync(computer.snapFolder));
});

test("says what to do where a snap can't read the pages", { skip }, async () => {
  const computer = createComputer();
  computer.install("chromium", SNAP);
  const message = path.join(computer.programs, "message");
  // Stands in for the dialog program and writes its arguments to a file, where the test can read
  // the message.
  writeFileSync(path.join(computer.programs, "zenity"), `#!/bin/sh\necho "$@" >"${message}"\n`, {
    mode: 0o755,
  });
  const { dataFolder, env } = computer.start(true);
  // Runs the build in the project's folder instead of the copy in the home folder, which puts the
  // pages out of the snap's reach.
  const app = spawn(process.execPath, ["dist/app/main/main.js"], {
    env: { ...process.env, ...env, ZUDERUD_EVIDUV_DATA: dataFolder },
  });
  assert.deepEqual(await once(app, "exit"), [1, null]);
  assert.match(readFileSync(message, "utf8"), /Move that folder into your home folder/);
});
