/*
 * One wallet history is saved to a real file and read back, then read with another seed's key, for
 * another network, after damage and with a folder in its place. Every failed read must give null
 * and the failed write false, with no exception. The steps share one path and build on each other,
 * so their order matters.
 */
import { dataFolder } from "../../support/data-folder.js";
import assert from "node:assert/strict";
import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import path from "node:path";
import { mock, test } from "node:test";
import {
  historyFileFor,
  loadHistory,
  type SavedHistory,
  saveHistory,
} from "../../../app/main/bitcoin/history-store.js";
import { deriveKey } from "../../../app/main/bitcoin/pending-store.js";

const key = deriveKey(Buffer.alloc(64, 1));
const txid = "ab".repeat(32);
/**
 * The amount is a bigint, which JSON.stringify refuses by itself, and two fields are Maps, so the
 * deepEqual after loading also checks that types survive the file.
 */
const saved: SavedHistory = {
  tipHeight: 800_000,
  allAskedAt: 5,
  histories: new Map([["hash", [{ tx_hash: txid, height: 799_999 }]]]),
  transactions: new Map([
    [
      txid,
      {
        inputs: [{ txid: "cd".repeat(32), vout: 1, shownKey: "02" }],
        outputs: [{ scriptHex: "0014", valueSat: 2_100_000_000_000_000n }],
        isShortened: true,
      },
    ],
  ]),
  confirmedClaims: [`${txid}:799999`],
};

test("keeps the history for its wallet alone, and never throws", () => {
  mock.method(console, "warn", () => {});
  const file = historyFileFor(path.join(dataFolder, "My wallet.btcw"));
  assert.equal(loadHistory(file, key, "mainnet"), null);
  assert.ok(saveHistory(file, saved, key, "mainnet"));
  assert.deepEqual(loadHistory(file, key, "mainnet"), saved);
  // Windows doesn't keep these permission bits; elsewhere nobody but the owner may read or write
  // the file.
  if (process.platform !== "win32") assert.equal(statSync(file).mode & 0o777, 0o600);

  assert.equal(loadHistory(file, deriveKey(Buffer.alloc(64, 2)), "mainnet"), null);
  assert.equal(loadHistory(file, key, "signet"), null);
  const text = readFileSync(file, "utf8");
  // Each variant is made from the intact text read before the loop, so damage doesn't add up. The
  // last one stays valid JSON and changes just the nine characters before the closing quote and
  // brace.
  for (const damaged of [
    "",
    "null",
    "{}",
    text.slice(0, -9),
    text.replace(/.{9}"}$/, 'AAAAAAAAA"}'),
  ]) {
    writeFileSync(file, damaged);
    assert.equal(loadHistory(file, key, "mainnet"), null, damaged.slice(-20));
  }
  // The file has to go first, as mkdirSync fails on an existing path.
  rmSync(file);
  mkdirSync(file);
  assert.equal(loadHistory(file, key, "mainnet"), null);
  assert.equal(saveHistory(file, saved, key, "mainnet"), false);
});
