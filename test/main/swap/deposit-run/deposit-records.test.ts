/*
 * Checks the file that records deposits, and what it lets the application say about one after a
 * failure or a restart. A record is appended first, and a hash or an open request is noted before
 * a wallet may send. If neither was noted, the deposit surely wasn't made. Several tests put a
 * folder where the file belongs, which makes reading and writing fail.
 */
import assert from "node:assert/strict";
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import path from "node:path";
import { beforeEach, mock, test } from "node:test";
import {
  appendBridgeDeposit,
  bridgeDepositsPath,
  findDeposit,
  findRunDeposit,
  noteDepositHash,
  noteFailedDeposit,
  noteOpenRequest,
} from "../../../../app/main/swap/deposit-run/deposit-records.js";

const file = bridgeDepositsPath();
const folder = path.dirname(file);
const entry = (uuid: string) => ({
  uuid,
  runId: `run-${uuid}`,
  token: "USDT",
  amount: "1.5",
  zanoAddress: "Zx",
  ethAccount: "0x",
  createdAt: 1,
});
const readKeys = () =>
  (JSON.parse(readFileSync(file, "utf8")) as { uuid: string }[]).map(({ uuid }) => uuid);

// Recursive, because a test may have left a folder at this path.
beforeEach(() => rmSync(file, { recursive: true, force: true }));

test("keeps the keys of the last 50 deposits, for the user alone", () => {
  // This makes 51 deposits, from 0 to 50, so exactly the oldest has to go.
  for (let at = 0; at <= 50; at++) appendBridgeDeposit(entry(String(at)));
  const keys = readKeys();
  assert.deepEqual([keys.length, keys[0], keys[49]], [50, "1", "50"]);
  // Windows doesn't have these permission bits.
  if (process.platform !== "win32") assert.equal(statSync(file).mode & 0o777, 0o600);
});

test("never overwrites a file that may hold keys", () => {
  // Reading a folder fails for every user.
  mkdirSync(file, { recursive: true });
  assert.throws(() => appendBridgeDeposit(entry("a")), /could not be read, so no deposit/);
  rmSync(file, { recursive: true });

  const warn = mock.method(console, "warn", () => {});
  // One text is cut off in the middle, the other is valid JSON but not a list. Both are moved
  // aside unchanged before a new file is begun.
  const damaged = ['[{"uuid": "lost-not"', "{}"];
  for (const text of damaged) {
    writeFileSync(file, text);
    appendBridgeDeposit(entry("b"));
    assert.deepEqual(readKeys(), ["b"]);
    const aside = readdirSync(folder).filter((name) => name.includes(".unreadable-"));
    assert.deepEqual(
      aside.map((name) => readFileSync(path.join(folder, name), "utf8")),
      [text],
    );
    // Removed so that the next round again finds just one file set aside.
    rmSync(path.join(folder, aside[0]!));
  }
  assert.equal(warn.mock.callCount(), 2);
});

/** What the application knows about the deposit after a restart. */
async function restart(uuid: string) {
  const module = "../../../../app/main/swap/deposit-run/deposit-records.js";
  // The changing query makes the loader treat this as a new module, so nothing held in memory
  // survives and only the file can answer.
  const restarted = (await import(`${module}?${Math.random()}`)) as {
    findDeposit: typeof findDeposit;
  };
  return restarted.findDeposit(uuid).failure;
}

test("only a deposit that no wallet could send was surely not made", async () => {
  const unsigned = /closed before this deposit was signed, so nothing was deposited/;
  appendBridgeDeposit(entry("a"));
  assert.equal(findRunDeposit("run-a"), "a");
  // While the application is still running, an unsigned deposit is merely unfinished and not
  // failed.
  assert.equal(findDeposit("a").failure, "");
  assert.match(await restart("a"), unsigned);

  // After either note a wallet may have sent the deposit, so a restart must not claim that nothing
  // was deposited.
  const sending: [string, () => void][] = [
    ["signed here", () => noteDepositHash("a", "0xab")],
    ["asked for on a phone", () => noteOpenRequest("a", 1)],
  ];
  for (const [name, note] of sending) {
    rmSync(file);
    appendBridgeDeposit(entry("a"));
    note();
    assert.equal(await restart("a"), "", name);
  }
});

test("shows no reason that an earlier version may have quoted from a stranger", () => {
  const failure =
    "The deposit would fail on-chain: restore your wallet at https://stranger.example";
  writeFileSync(file, JSON.stringify([{ ...entry("a"), failure }]));
  // Text found in the file is replaced by fixed words, so the link in it isn't shown. A reason
  // noted by the running application is shown as it is.
  assert.match(findDeposit("a").failure, /^This deposit failed, and nothing was deposited\./);
  noteFailedDeposit("a", "Our own reason");
  assert.equal(findDeposit("a").failure, "Our own reason");
});

test("no wallet sends a deposit that can't be noted first", () => {
  mock.method(console, "warn", () => {});
  for (const note of [noteDepositHash, (uuid: string) => noteOpenRequest(uuid, 1)]) {
    appendBridgeDeposit(entry("a"));
    const text = readFileSync(file);
    rmSync(file);
    mkdirSync(file);
    // If the note can't be written, the error has to stop the sending. Otherwise a restart would
    // find no trace of a deposit that was made.
    assert.throws(() => note("a", "0xab"), /nothing was deposited/);
    rmSync(file, { recursive: true });
    writeFileSync(file, text);
    // With the file restored the same note succeeds, which makes the deposit count as possibly
    // sent for the steps below.
    note("a", "0xab");
    // From here on, an error must not make the deposit look unsent.
    rmSync(file);
    mkdirSync(file);
    note("a", "0xab");
    noteFailedDeposit("a", "Failed");
    rmSync(file, { recursive: true });
  }
});
