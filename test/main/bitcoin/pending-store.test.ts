/*
 * Records of pending payments are saved encrypted, loaded again, and met with damaged, foreign,
 * locked and unmovable files. Each test gets a new folder and checks its listing, because the main
 * rule is that a file which can't be used is kept: it is moved aside under another name or left
 * where it is, and not overwritten. Loading reports such trouble in its result, while saving
 * throws. The user is told of a file set aside until it is marked as noted.
 */
import { dataFolder } from "../../support/data-folder.js";
import assert from "node:assert/strict";
import fs, { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import path from "node:path";
import { beforeEach, mock, test } from "node:test";
import type { PendingRecord } from "../../../app/main/bitcoin/model.js";
import {
  deriveKey,
  listSetAside,
  loadRecords,
  markSetAsideNoted,
  recordsFileFor,
  saveRecords,
} from "../../../app/main/bitcoin/pending-store.js";

const key = deriveKey(Buffer.alloc(64, 1));
const otherKey = deriveKey(Buffer.alloc(64, 2));
/**
 * Two fields and a cast are enough, since the tests compare just what comes back. The repeated
 * "ab" also gives a pattern to look for in the file, where it must not be readable.
 */
const records = [{ txid: "ab".repeat(32), amountSat: "5" }] as PendingRecord[];

let folder: string;
let file: string;
let count = 0;

// With a folder of its own for each test, readdirSync can be compared with a complete list of
// names.
beforeEach(() => {
  folder = path.join(dataFolder, `records-${count++}`);
  mkdirSync(folder);
  file = recordsFileFor(path.join(folder, "My wallet.btcw"));
});

/** Makes a file system function fail for the records file, and returns how often it was called. */
function whileFailing(name: "readFileSync" | "renameSync", times: number, run: () => void): number {
  const original = fs[name] as (...args: unknown[]) => unknown;
  // The current call isn't counted yet when the mock runs. With times = 3, the calls that see 0, 1
  // and 2 throw and the fourth reaches the real function. Other paths pass through, but they count
  // too.
  const { mock: calls } = mock.method(fs, name, (...args: unknown[]) => {
    if (args[0] !== file || calls.callCount() >= times) return original(...args);
    throw Object.assign(new Error("the system's words"), { code: "EBUSY" });
  });
  // Named imports of a built-in module don't follow a change to its default export until they are
  // synced. This is needed after mocking and again after restoring, or later tests would still get
  // the failing function.
  syncBuiltinESMExports();
  try {
    run();
    // The count is taken before the finally block runs, and that block restores the function even
    // if an assertion in run fails.
    return calls.callCount();
  } finally {
    calls.restore();
    syncBuiltinESMExports();
  }
}

test("reads records back from a file that exists only while there are any", () => {
  // A missing file is the normal state without pending payments, so the result carries no problem.
  assert.deepEqual(loadRecords(file, key, "mainnet"), { records: [] });
  saveRecords(file, [], key, "mainnet");
  saveRecords(file, records, key, "mainnet");
  // The complete listing also shows that saving leaves no temporary file behind.
  assert.deepEqual(readdirSync(folder), ["My wallet.btcw.pending"]);
  assert.doesNotMatch(readFileSync(file, "utf8"), /abab/);
  assert.deepEqual(loadRecords(file, key, "mainnet"), { records });
  saveRecords(file, [], key, "mainnet");
  assert.deepEqual(readdirSync(folder), []);
});

test("keeps a file with wrong content, and tells the user once", () => {
  // The first two files hold no envelope at all, the next two are intact but belong to another
  // network or key, and the last three are valid files with one field of the envelope edited.
  const wrong: [problem: RegExp, write: () => void][] = [
    [/not valid JSON/, () => writeFileSync(file, "")],
    [/Not a Zuderud Eviduv Bitcoin records file/, () => writeFileSync(file, "null")],
    [/not written by this wallet on this network/, () => saveRecords(file, records, key, "signet")],
    [/not written by this wallet/, () => saveRecords(file, records, otherKey, "mainnet")],
    [/Unsupported records file version: 2/, () => change((envelope) => (envelope.version = 2))],
    [/is corrupt/, () => change((envelope) => (envelope.data = "AAAA"))],
    [/has been changed/, () => change((envelope) => (envelope.data = `AAAA${envelope.data}`))],
  ];
  const startedAt = Date.now();
  const kept = wrong.map(([problem, write]) => {
    write();
    const content = readFileSync(file, "utf8");
    const loaded = loadRecords(file, key, "mainnet");
    assert.ok("keptAs" in loaded);
    assert.deepEqual(loaded.records, []);
    assert.match(loaded.problem, problem);
    assert.equal(readFileSync(loaded.keptAs, "utf8"), content);
    return path.basename(loaded.keptAs);
  });
  // Another wallet's file lies in the same folder. It must not appear in this wallet's list, and
  // it is the extra one in the count of 7 + 1 at the end.
  writeFileSync(path.join(folder, "Other.btcw.pending.unreadable-2026"), "");

  const told = listSetAside(file);
  assert.deepEqual(
    told.map(({ name }) => name),
    kept.sort(),
  );
  for (const { at } of told) assert.ok(at! >= startedAt && at! <= Date.now());
  // Noting the files empties the list but deletes nothing, as the count below shows.
  markSetAsideNoted(file);
  assert.deepEqual(listSetAside(file), []);
  assert.equal(readdirSync(folder).length, wrong.length + 1);
});

/**
 * Starts from a file that would load and rewrites its JSON after a single edit, so that the edited
 * field alone causes the problem.
 */
function change(edit: (envelope: { version: number; data: string }) => unknown): void {
  saveRecords(file, records, key, "mainnet");
  const envelope = JSON.parse(readFileSync(file, "utf8")) as { version: number; data: string };
  edit(envelope);
  writeFileSync(file, JSON.stringify(envelope));
}

test("files set aside at the same moment don't replace each other", () => {
  // Months count from 0 here, so 10 is November. With the clock stopped, all three files would get
  // the same name. The first is renamed to end in .noted, yet the next two must still avoid its
  // name and get -1 and -2.
  mock.timers.enable({ apis: ["Date"], now: Date.UTC(2026, 10, 11, 9, 28, 29, 548) });
  try {
    for (const content of ["a", "b", "c"]) {
      writeFileSync(file, content);
      loadRecords(file, key, "mainnet");
      if (content === "a") markSetAsideNoted(file);
    }
  } finally {
    mock.timers.reset();
  }
  const start = "My wallet.btcw.pending.unreadable-2026-11-11T09-28-29-548Z";
  assert.deepEqual(readdirSync(folder).sort(), [`${start}-1`, `${start}-2`, `${start}.noted`]);
});

test("retries a file that can't be read for a moment", () => {
  saveRecords(file, records, key, "mainnet");
  const reads = whileFailing("readFileSync", 3, () => {
    assert.deepEqual(loadRecords(file, key, "mainnet"), { records });
  });
  assert.equal(reads, 4);
});

test("a file that can't be read or moved stays as it is", () => {
  saveRecords(file, records, key, "mainnet");
  const content = readFileSync(file, "utf8");
  // A file that stays unreadable is reported as out of reach and isn't set aside, because its
  // content may be perfectly good.
  const reads = whileFailing("readFileSync", Infinity, () => {
    const problem = "the system's words";
    assert.deepEqual(loadRecords(file, key, "mainnet"), { records: [], problem, outOfReach: true });
  });
  assert.ok(reads > 1);
  whileFailing("readFileSync", Infinity, () => {
    // Saving an empty list would normally remove the file. As its content can't be checked, saving
    // throws and the records stay.
    assert.throws(() => saveRecords(file, [], key, "mainnet"), { code: "EBUSY" });
  });
  whileFailing("renameSync", Infinity, () => {
    // To the other key this is a foreign file that should be moved aside. When the move fails,
    // loading says that it is in the way, and saving must throw, since writing would destroy the
    // first wallet's records.
    const loaded = loadRecords(file, otherKey, "mainnet");
    assert.ok("inTheWay" in loaded);
    assert.match(loaded.problem, /could not be moved aside: the system's words$/);
    assert.throws(() => saveRecords(file, records, otherKey, "mainnet"), { code: "EBUSY" });
  });
  assert.deepEqual(readdirSync(folder), [path.basename(file)]);
  assert.equal(readFileSync(file, "utf8"), content);
});

test("keeps another wallet's file that turned up meanwhile, without telling the user", () => {
  saveRecords(file, records, otherKey, "mainnet");
  // Saving finds a file that this key can't open and moves it aside already marked as noted, so
  // the new records take its place and listSetAside stays empty.
  saveRecords(file, records, key, "mainnet");
  assert.deepEqual(loadRecords(file, key, "mainnet"), { records });
  assert.deepEqual(listSetAside(file), []);
  const kept = readdirSync(folder).find((name) => name.endsWith(".noted"));
  assert.ok(kept && existsSync(path.join(folder, kept)));
});

test("derives a key only from a complete seed", () => {
  assert.throws(() => deriveKey(Buffer.alloc(15)), { code: "bad-seed" });
  // A different key would lose the records of every existing wallet.
  const expected = "92d1c8452145c0bfc70d2f4dfd1c19f844f97e8d704d13d425e7cde6cd6cd6a5";
  assert.equal(Buffer.from(key).toString("hex"), expected);
});
