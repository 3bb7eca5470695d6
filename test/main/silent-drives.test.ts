/*
 * Uses named pipes as files on a drive that doesn't answer, because opening one to read blocks
 * until a writer comes. The tests start shell processes as such writers, or leave the pipes
 * without one, and measure how long the app's file functions hold up the thread. They then check
 * that other folders stay usable and that a drive is accepted again once it answers.
 */
import "../support/data-folder.js";
import assert from "node:assert/strict";
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { closeSync, mkdirSync, openSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { readIfExists, writeFileAtomic } from "../../app/main/atomic-file.js";
import { getWalletsDir } from "../../app/main/config/folders.js";
import type { GroupMember } from "../../app/main/groups/group-file.js";
import { findMovedWallets } from "../../app/main/groups/moved-wallets.js";
import { isSilent, isSpared, waitForDrive } from "../../app/main/silent-drives.js";
import { isWalletMissing } from "../../app/main/wallet-path.js";
import { readMark } from "../../app/main/wallet-program/file-mark.js";
import { checkPassword } from "../../app/main/zano/check-password.js";
import { temporaryFolder } from "../support/temporary-folder.js";

const SILENCE_S = 5;
const SLOWNESS_S = 1;

test(
  "a drive that doesn't answer blocks nothing, and is used again as soon as it answers",
  { skip: process.platform === "win32" && "needs a named pipe" },
  async () => {
    // Opening a named pipe takes until someone writes to it.
    const file = path.join(temporaryFolder(), "savings.zan");
    execFileSync("mkfifo", [file]);
    // After five seconds, the shell opens the pipe for writing and closes it at once, which lets
    // go the opens that wait for a writer.
    const server = spawn("sh", ["-c", `sleep ${SILENCE_S}; : > "$1"`, "sh", file]);
    // A file of the same name in the wallets folder must not pass for the moved wallet: while the
    // drive is silent, `findMovedWallets` has to return the member unchanged.
    const namesake = path.join(getWalletsDir("zano"), path.basename(file));
    mkdirSync(path.dirname(namesake), { recursive: true });
    writeFileSync(namesake, "another wallet");
    const start = performance.now();
    assert.equal(readMark(file), null);
    assert.equal(isWalletMissing(file), false);
    const member = { chain: "zano", walletFile: file, password: "any", verified: true, addedAt: 1 };
    assert.deepEqual(findMovedWallets([member as GroupMember]), [member]);
    assert.throws(() => readIfExists(file), /isn't answering/);
    assert.throws(() => writeFileAtomic(file, ""), /isn't answering/);
    const blockedMs = performance.now() - start;
    // The five calls together have to take less than the five seconds of silence, so none of them
    // can have waited for the writer.
    assert.ok(blockedMs < 4_000, `${blockedMs} ms`);

    const check = await checkPassword({ walletFile: file, password: "any" });
    assert.ok(check.status === "error" && check.error.includes("isn't answering"));

    const elsewhere = path.join(temporaryFolder(), "other.zan");
    writeFileSync(elsewhere, "other");
    assert.equal(isSilent(elsewhere), false);

    await once(server, "exit");
    rmSync(file);
    await waitForDrive(file);
    // With the pipe removed and the drive answering, the mark is an empty string. While the drive
    // was silent, it was null.
    assert.equal(readMark(file), "");
  },
);

test(
  "a drive with many folders that doesn't answer takes no other drive with it",
  { skip: process.platform === "win32" && "needs a named pipe" },
  async (t) => {
    // Eight is more than the four threads of Node's default pool. If the blocked opens used up
    // that pool, the wait for the sound drive would never end.
    const silent = Array.from({ length: 8 }, () => path.join(temporaryFolder(), "savings.zan"));
    execFileSync("mkfifo", silent);
    // Lets the threads end that still wait for a writer.
    t.after(() => silent.forEach((file) => closeSync(openSync(file, "r+"))));
    for (const file of silent) assert.equal(isSilent(file), true);
    const sound = path.join(temporaryFolder(), "other.zan");
    writeFileSync(sound, "other");
    await waitForDrive(sound);
  },
);

test(
  "a drive that is always slow can be used, and blocks nothing for long when it dies",
  { skip: process.platform === "win32" && "needs a named pipe" },
  async (t) => {
    const file = path.join(temporaryFolder(), "savings.btcw");
    execFileSync("mkfifo", [file]);
    // Each attempt to open the file lasts until the pipe has a writer for a moment.
    const answer = `while sleep ${SLOWNESS_S}; do : <> "$1"; done`;
    const server = spawn("sh", ["-c", answer, "sh", file]);
    // Opening with "r+" is reading and writing in one, so it returns without waiting and releases
    // the opens that still hang.
    t.after(() => {
      server.kill();
      closeSync(openSync(file, "r+"));
    });
    // Returns just after such a moment, so that the next attempt lasts as long as it can.
    const awaitMoment = () => closeSync(openSync(file, "r"));
    awaitMoment();
    await waitForDrive(file);
    // Each read starts just after a moment with a writer and so has to wait for nearly a second,
    // yet it must return the content instead of throwing. The file still counts as spared 2.5
    // seconds later.
    for (let n = 0; n < 2; n++) {
      awaitMoment();
      assert.equal(readIfExists(file), "");
      await sleep(2_500 * SLOWNESS_S);
      assert.equal(isSpared(file), true);
    }

    server.kill();
    await once(server, "exit");
    const start = performance.now();
    // With the writer gone, the pipe stays blocked, and the verdict has to come within five
    // seconds.
    assert.equal(isSilent(file), true);
    const blockedMs = performance.now() - start;
    assert.ok(blockedMs < 5_000 * SLOWNESS_S, `${blockedMs} ms`);
    assert.throws(() => readIfExists(file), /isn't answering/);
    // The read that follows may add no more than 100 ms: it has to rely on that verdict rather
    // than wait again.
    assert.ok(performance.now() - start < blockedMs + 100);
  },
);

test("a sound drive never counts as silent, however often it is looked at", () => {
  const file = path.join(temporaryFolder(), "savings.btcw");
  for (let n = 0; n < 10_000; n++) assert.equal(isSilent(file), false);
  assert.equal(isSpared(file), false);
});
