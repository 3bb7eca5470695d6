/*
 * Tests the working copies on which wallets are opened, and what becomes of them when an
 * application dies, a file moves or a drive goes away. prepare leaves a copy behind with newer
 * contents than the wallet's file. From there settleLeftCopies, openCopy or findMissingWallet
 * takes over, and random bytes show which contents ended up where. A copy goes through openCopy,
 * then noteOpened, then save or close, and its contents reach the wallet's file only after
 * noteOpened. The tests share one wallets folder, so each of them empties it first and they can't
 * run side by side.
 */
import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { readFile } from "node:fs/promises";
import path from "node:path";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { getWalletsDir } from "../../../../app/main/config/folders.js";
import { createCopy, listCopies } from "../../../../app/main/zano/program/copies.js";
import { settleLeftCopies } from "../../../../app/main/zano/program/left-copies.js";
import { findMissingWallet } from "../../../../app/main/zano/program/missing-wallet.js";
import { openCopy, type WorkingCopy } from "../../../../app/main/zano/program/working-copy.js";

/**
 * Deletes whatever is in the application's wallets folder, so results from before a call are gone.
 */
function emptyFolder(): string {
  const folder = getWalletsDir("zano");
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { recursive: true });
  return folder;
}

/** Leaves a wallet's copy like an application that was killed after the program had saved. */
function prepare() {
  const folder = emptyFolder();
  const walletFile = path.join(folder, "savings.zan");
  const [old, read] = [randomBytes(2_000), randomBytes(3_000)];
  writeFileSync(walletFile, old);
  const { file } = createCopy(walletFile);
  writeFileSync(file, read);
  // execFileSync returns after the process has ended, so this is the id of a process that no
  // longer runs. In the folder's name it makes the copy look left behind instead of in use by this
  // process.
  const ended = execFileSync(process.execPath, ["-p", "process.pid"], { encoding: "utf8" }).trim();
  const left = path.join(path.dirname(path.dirname(file)), `${ended}-left`);
  renameSync(path.dirname(file), left);
  return { folder, walletFile, old, read, copy: path.join(left, "wallet.zan") };
}

type Left = ReturnType<typeof prepare>;

test("the next start looks after wallets whose application was killed", async () => {
  // Each case lists the files expected afterwards. A name with "(2)" means that the copy was saved
  // as a new file, because its wallet was gone or replaced.
  const cases: [what: string, change: (left: Left) => void, files: string[]][] = [
    ["is still there", () => {}, ["savings.zan"]],
    [
      "was renamed",
      ({ walletFile, folder }) => renameSync(walletFile, path.join(folder, "x.zan")),
      ["x.zan"],
    ],
    [
      "was deleted, but a backup is there",
      ({ walletFile, folder }) => {
        // The backup has the same contents as the lost file but isn't taken for it, so the copy is
        // still saved on its own.
        copyFileSync(walletFile, path.join(folder, "backup.zan"));
        rmSync(walletFile);
      },
      ["backup.zan", "savings (2).zan"],
    ],
    [
      "is on a drive that isn't connected",
      ({ folder, copy }) => {
        rmSync(folder, { recursive: true });
        const origin = path.join(path.dirname(copy), "origin.json");
        // Adds a 0 to the recorded device number, 66 becoming 660 for instance, so the file seems
        // to come from another drive. The folder is gone in the next case too; only this number
        // makes the difference between waiting and saving anew.
        writeFileSync(origin, readFileSync(origin, "utf8").replace(/"device":"\d+/, "$&0"));
      },
      [],
    ],
    [
      "was deleted with its folder",
      ({ folder }) => rmSync(folder, { recursive: true }),
      ["savings (2).zan"],
    ],
    ["was deleted", ({ walletFile }) => rmSync(walletFile), ["savings (2).zan"]],
    [
      "was replaced",
      ({ walletFile }) => writeFileSync(walletFile, randomBytes(99)),
      ["savings (2).zan", "savings.zan"],
    ],
  ];
  for (const [what, change, files] of cases) {
    const left = prepare();
    change(left);
    await settleLeftCopies("no-such-program");
    // The folder itself may be missing, which counts as no files.
    const found = existsSync(left.folder) ? readdirSync(left.folder).sort() : [];
    assert.deepEqual(found, files, what);
    const kept = files.find((name) => name.includes("(2)"));
    if (kept) assert.deepEqual(readFileSync(path.join(left.folder, kept)), left.read, what);
    // The next unlock of the others goes on with the copy.
    assert.equal(existsSync(left.copy), !kept, what);
    // Removes the copy that a case has kept, or the next one would find it as well.
    rmSync(path.dirname(left.copy), { recursive: true, force: true });
  }
  const { copy, old } = prepare();
  // A copy that equals the wallet's file has nothing to add and is dropped.
  writeFileSync(copy, old);
  await settleLeftCopies("no-such-program");
  assert.deepEqual(listCopies(), []);
});

test("an unlock goes on with what was left, unless that is damaged", async () => {
  const cases: [what: string, change: (left: Left) => void, isUsed: boolean][] = [
    ["whole", () => {}, true],
    [
      "of a wallet that was renamed",
      (left) => {
        const renamed = path.join(left.folder, "renamed.zan");
        copyFileSync(left.walletFile, path.join(left.folder, "backup.zan"));
        renameSync(left.walletFile, renamed);
        // The rest of the test must open the file under its new name, with the backup of the same
        // contents beside it.
        left.walletFile = renamed;
      },
      true,
    ],
    [
      "in the middle of a save",
      ({ copy, old }) => {
        // Leaves no file under the copy's own name, only an empty temporary one, the full new
        // contents and the old ones. The full new contents must win.
        renameSync(copy, `${copy}.newtmp_2`);
        writeFileSync(`${copy}.newtmp_1`, "");
        writeFileSync(`${copy}.oldtmp_2`, old);
      },
      true,
    ],
    ["empty", ({ copy }) => writeFileSync(copy, ""), false],
    [
      "not all on the disk",
      ({ copy, read }) => writeFileSync(copy, Buffer.concat([read, Buffer.alloc(4_096)])),
      false,
    ],
  ];
  for (const [what, change, isUsed] of cases) {
    const left = prepare();
    change(left);
    const copy = await openCopy(left.walletFile);
    // A damaged copy is passed over, and the working copy then starts from the wallet's file.
    assert.deepEqual(readFileSync(copy.path), isUsed ? left.read : left.old, what);
    await copy.save();
    // Only its program can tell whether the copy is a wallet.
    assert.deepEqual(readFileSync(left.walletFile), left.old, what);
    copy.noteOpened("ZxAlice", 9);
    await copy.close();
    assert.deepEqual(readFileSync(left.walletFile), isUsed ? left.read : left.old, what);
    assert.deepEqual(listCopies(), [], what);
  }
});

test("a file that is replaced in the middle of a save stays", async () => {
  const copies: WorkingCopy[] = [];
  // Each round lets the save run some turns of the event loop further, from 0 to 11, before the
  // file is replaced, so that the change falls between different steps of it.
  for (let step = 0; step < 12; step += 1) {
    const { walletFile } = prepare();
    const copy = await openCopy(walletFile);
    copy.noteOpened("ZxAlice", 9);
    const saving = copy.save();
    for (let turn = 0; turn < step; turn += 1) await new Promise(setImmediate);
    const other = randomBytes(99);
    writeFileSync(walletFile, other);
    await saving;
    // The save must notice the foreign file, whichever step it had reached.
    assert.deepEqual(readFileSync(walletFile), other, `step ${step}`);
    copies.push(copy);
  }
  await Promise.all(copies.map((copy) => copy.close()));
});

test("a damaged copy is tried once, and one that a wrong password didn't open again", async () => {
  // Opening at height 0 or not being readable speaks against the copy. Closing without either says
  // nothing about it, so it is offered again.
  const cases: [what: string, open: (copy: WorkingCopy) => void, isKept: boolean][] = [
    ["without its history", (copy) => void copy.noteOpened("ZxAlice", 0), false],
    ["unreadable", (copy) => copy.noteUnreadable(), false],
    ["never opened", () => {}, true],
  ];
  for (const [what, open, isKept] of cases) {
    const { walletFile, old, read } = prepare();
    const first = await openCopy(walletFile);
    open(first);
    await first.close();
    // In none of the cases does the first round touch the wallet's file.
    assert.deepEqual(readFileSync(walletFile), old, what);
    const second = await openCopy(walletFile);
    assert.deepEqual(readFileSync(second.path), isKept ? read : old, what);
    second.noteOpened("ZxAlice", 9);
    await second.close();
  }
});

test("a wallet's file is never replaced by one that has lost its history", async () => {
  // The old file has 2,000 bytes. A loss of 1,000 blocks is saved only if the file hasn't shrunk,
  // while 10 blocks may go with a few bytes. A file of 900 bytes is refused even at an unchanged
  // height, unless the wallet was opened at 0 and so had no history to lose.
  const cases: [what: string, heights: number[], bytes: number, isSaved: boolean][] = [
    ["read on", [9_000, 9_100], 2_100, true],
    ["forgot everything", [9_000], 900, false],
    ["forgot some blocks", [9_000, 8_000], 1_900, false],
    ["lost nothing with its newest blocks", [9_000, 8_000], 2_000, true],
    ["left a short fork", [9_000, 8_990], 1_990, true],
    ["had a damaged history", [0], 900, true],
  ];
  for (const [what, heights, bytes, isSaved] of cases) {
    const walletFile = path.join(emptyFolder(), "savings.zan");
    const [old, read] = [randomBytes(2_000), randomBytes(bytes)];
    writeFileSync(walletFile, old);
    const copy = await openCopy(walletFile);
    // The first height is what the wallet had on opening, against which the later ones are judged.
    copy.noteOpened("ZxAlice", heights[0]!);
    for (const height of heights) copy.noteHeight(height);
    writeFileSync(copy.path, read);
    await copy.close();
    assert.deepEqual(readFileSync(walletFile), isSaved ? read : old, what);
    // The copy is removed even if its contents weren't saved.
    assert.deepEqual(listCopies(), [], what);
  }
});

test("computers that replace each other's file leave one other file, unless it has changed", async () => {
  const folder = emptyFolder();
  const walletFile = path.join(folder, "savings.zan");
  writeFileSync(walletFile, randomBytes(99));
  const second = path.join(folder, "savings (2).zan");
  // The number of files expected after each round. The first adds "savings (2).zan", and the
  // second replaces it, since nobody has changed it. Before the third closes it is changed, so
  // "savings (3).zan" appears beside it.
  for (const files of [2, 2, 3]) {
    const copy = await openCopy(walletFile);
    copy.noteOpened("ZxAlice", 9);
    const read = randomBytes(99);
    writeFileSync(copy.path, read);
    // Plays the other computer, which replaces the file while the wallet is open here.
    writeFileSync(walletFile, randomBytes(99));
    if (files === 3) writeFileSync(second, randomBytes(99));
    await copy.close();
    assert.equal(readdirSync(folder).length, files);
    assert.deepEqual(
      readFileSync(files === 3 ? path.join(folder, "savings (3).zan") : second),
      read,
    );
  }
});

test("a file that the user has renamed isn't replaced when another file of the same wallet is lost", async () => {
  const folder = emptyFolder();
  const renamed = path.join(folder, "renamed.zan");
  // Both files hold the same wallet address. The first is saved under its new name; the second is
  // deleted and must get a file of its own instead of going into renamed.zan.
  for (const name of ["first.zan", "second.zan"]) {
    const walletFile = path.join(folder, name);
    writeFileSync(walletFile, randomBytes(99));
    const copy = await openCopy(walletFile);
    copy.noteOpened("ZxAlice", 9);
    writeFileSync(copy.path, name);
    if (name === "first.zan") renameSync(walletFile, renamed);
    else rmSync(walletFile);
    await copy.close();
  }
  assert.deepEqual(readdirSync(folder).sort(), ["renamed.zan", "second (2).zan"]);
  assert.equal(readFileSync(renamed, "utf8"), "first.zan");
});

test("a lost wallet replaces only what was saved for the same file, and never the keys by a view-only wallet", async () => {
  const folder = emptyFolder();
  // The rounds build on each other in one folder. The view-only wallet doesn't take the place of
  // "savings (2).zan" but gets number 3, the next full one adds no file, and "other" starts its
  // own numbering.
  for (const [name, isViewOnly, files] of [
    ["savings", false, ["savings (2).zan"]],
    ["savings", true, ["savings (2).zan", "savings (3).outkey2ki", "savings (3).zan"]],
    ["savings", false, ["savings (2).zan", "savings (3).outkey2ki", "savings (3).zan"]],
    [
      "other",
      false,
      ["other (2).zan", "savings (2).zan", "savings (3).outkey2ki", "savings (3).zan"],
    ],
  ] as const) {
    const walletFile = path.join(folder, `${name}.zan`);
    const keyImages = path.join(folder, `${name}.outkey2ki`);
    writeFileSync(walletFile, randomBytes(99));
    // An .outkey2ki file beside the wallet is what makes it view-only here.
    if (isViewOnly) writeFileSync(keyImages, "");
    const copy = await openCopy(walletFile);
    copy.noteOpened("ZxAlice", 9);
    writeFileSync(copy.path, randomBytes(99));
    // Both are deleted before close, so the key file that turns up beside number 3 must come from
    // the working copy.
    for (const file of [walletFile, keyImages]) rmSync(file, { force: true });
    await copy.close();
    assert.deepEqual(readdirSync(folder).sort(), files);
  }
});

test("a wallet whose drive has failed is found in the application's folder, and its copy stays for the drive", async () => {
  const { folder, walletFile, read, copy } = prepare();
  const origin = path.join(path.dirname(copy), "origin.json");
  const stick = path.join(folder, "stick");
  const lost = path.join(stick, "savings.zan");
  const record = JSON.parse(readFileSync(origin, "utf8")) as object;
  // Makes the copy belong to a file on the stick, recorded with a device number of 0.
  writeFileSync(origin, JSON.stringify({ ...record, walletFile: lost, device: "0" }));
  mkdirSync(stick);
  renameSync(walletFile, lost);
  // Nothing is missing as long as the file is in its place.
  assert.equal(await findMissingWallet(lost), null);

  // Renaming the folder stands for pulling out the drive.
  renameSync(stick, `${stick}-away`);
  const found = path.join(folder, "savings (2).zan");
  assert.equal(await findMissingWallet(lost), found);
  assert.deepEqual(readFileSync(found), read);
  // The user has opened it, so it has changed.
  writeFileSync(found, "used");
  // The second search finds the same file and must not write the copy over it again.
  assert.equal(await findMissingWallet(lost), found);
  assert.equal(readFileSync(found, "utf8"), "used");
  assert.equal(await findMissingWallet(path.join(folder, "never-opened.zan")), null);

  renameSync(`${stick}-away`, stick);
  // With the drive back, the copy that was left is used, not the file that was found meanwhile.
  const next = await openCopy(lost);
  next.noteOpened("ZxAlice", 9);
  await next.close();
  assert.deepEqual(readFileSync(lost), read);
  assert.equal(readFileSync(found, "utf8"), "used");
});

test(
  "a drive that dies in the middle of a save holds up only its own wallet",
  { skip: process.platform === "win32" && "needs a named pipe" },
  async () => {
    const folder = emptyFolder();
    const stick = path.join(folder, "stick");
    mkdirSync(stick);
    const [dead, sound] = [path.join(stick, "dead.zan"), path.join(folder, "sound.zan")];
    for (const file of [dead, sound]) writeFileSync(file, randomBytes(99));
    const copy = await openCopy(dead);
    const read = randomBytes(99);
    writeFileSync(copy.path, read);
    // Opening a named pipe for writing takes until someone reads from it.
    const pipe = `${dead}.${process.pid}.tmp`;
    execFileSync("mkfifo", [pipe]);
    const closing = copy.close();

    // Twice, so that both a first and a repeated opening and saving of the other wallet get by
    // while the first save hangs.
    for (const content of ["first", "second"]) {
      const other = await openCopy(sound);
      writeFileSync(other.path, content);
      await other.close();
      assert.equal(readFileSync(sound, "utf8"), content);
    }
    // close gives up waiting although the save is still stuck.
    await closing;
    let isOpen = false;
    // Opening the same wallet has to wait for the stuck save. finally sets isOpen on failure as
    // well, so an early error would also be noticed.
    const opening = openCopy(dead).finally(() => (isOpen = true));
    await sleep(1_000);
    assert.equal(isOpen, false);

    // Reading from the pipe releases the writer, and with it the waiting openCopy. What was read
    // before the hang is still in the copy and reaches the file on close.
    await readFile(pipe);
    const next = await opening;
    assert.deepEqual(readFileSync(next.path), read);
    next.noteOpened("ZxAlice", 9);
    await next.close();
    assert.deepEqual(readFileSync(dead), read);
  },
);
