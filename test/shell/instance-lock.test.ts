/*
 * Starts real Node processes that compete for one user-data folder, and follows them by the lines
 * that they print. Awaiting the next line of a process keeps the steps in order: one holds the
 * folder, a second is turned away, the holder leaves, and an heir takes over and is killed.
 * Finally several processes start at once.
 */
import assert from "node:assert/strict";
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { test, type TestContext } from "node:test";
import { pathToFileURL } from "node:url";

/**
 * With --eval the arguments begin at index 1: the module's address, then the folder. A falsy
 * result means that this process holds the lock, and the timer then keeps it alive.
 */
const program = `
  const { leaveInstanceLock, takeInstanceLock } = await import(process.argv[1]);
  process.once("SIGUSR2", () => {
    leaveInstanceLock();
    console.log("left");
  });
  const other = await takeInstanceLock(process.argv[2], () => console.log("told"));
  const isHolder = !other;
  console.log(isHolder ? "holder" : "second");
  if (isHolder) setInterval(() => {}, 1000);
`;
/**
 * The module is taken from dist below the working directory, so it has to be built first.
 */
const lockModule = pathToFileURL(path.resolve("dist/app/shell/instance-lock.js")).href;

interface Launch {
  child: ChildProcess;
  /** The next line that the process writes. */
  next: () => Promise<string>;
}

function launch(t: TestContext, folder: string): Launch {
  const args = ["--input-type=module", "--eval", program, lockModule, folder];
  const child = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] });
  t.after(() => child.kill("SIGKILL"));
  const lines = child.stdout.setEncoding("utf8").iterator() as AsyncIterator<string>;
  // One chunk of output may hold several lines; the rest wait here for later calls.
  let unread: string[] = [];
  return {
    child,
    async next() {
      if (!unread.length)
        unread = String((await lines.next()).value)
          .trim()
          .split("\n");
      return unread.shift()!;
    },
  };
}

test("only one process holds a user-data folder", async (t) => {
  // Longer than a socket's address may be.
  const parent = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-test-"));
  t.after(() => rmSync(parent, { recursive: true }));
  // The name has 25 characters, so six of them make 150 without the parent's path.
  const folder = path.join(parent, "a folder with a long name".repeat(6));

  const first = launch(t, folder);
  assert.equal(await first.next(), "holder");
  assert.equal(await launch(t, folder).next(), "second");
  assert.equal(await first.next(), "told");

  // The first process keeps running after this because of its timer, so the heir gets the lock by
  // its release and not by the end of the process.
  first.child.kill("SIGUSR2");
  assert.equal(await first.next(), "left");
  const heir = launch(t, folder);
  assert.equal(await heir.next(), "holder");

  // SIGKILL leaves no chance to clean up, so the eight processes race for a lock whose holder is
  // dead, and exactly one may win.
  heir.child.kill("SIGKILL");
  await once(heir.child, "exit");
  const launches = Array.from({ length: 8 }, () => launch(t, folder));
  const answers = await Promise.all(launches.map(({ next }) => next()));
  assert.equal(answers.filter((answer) => answer === "holder").length, 1, answers.join());
});
