/*
 * Writes, reads and copies the kept entries through their channels, and looks at the files behind
 * them. Each entry has a JSON file in the "kept" folder of the user data. The tests share that
 * folder and depend on their order: the first expects it to be empty, and a later one expects only
 * the notes in it. Damage is simulated by plain text in a file, and an unreadable file by a folder
 * in its place.
 */
import assert from "node:assert/strict";
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  statSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { KEPT_KEYS, type KeptKey } from "../../app/contract/kept-items.js";
import type { Chain } from "../../app/contract/networks.js";
import { MAX_ITEM_CHARS } from "../../app/main/kept-items.js";
import "../../app/main/ipc/kept-items.js";
import { desktop } from "../../app/shell/index.js";
import { request } from "../support/request.js";

const NOTES = "zuderud_eviduv_tx_notes";
const userData = desktop.getFolder("userData");
const folder = path.join(userData, "kept");

/**
 * Takes any key and text, so that tests can send what the types forbid a page to send.
 */
const write = (text: unknown, key: string = NOTES) =>
  request("kept:write", { key: key as KeptKey, text: text as string });

/** The entries that were ever written. */
async function readSaved() {
  // The answer has every known key, with an empty text for those never written, so these are
  // filtered out to keep comparisons short.
  const items = Object.entries(await request("kept:read"));
  assert.equal(items.length, KEPT_KEYS.length);
  return Object.fromEntries(items.filter(([, text]) => text !== ""));
}

test("keeps each entry in a file of its own, for its owner only", async () => {
  assert.deepEqual(await readSaved(), {});
  await write('{"ab":"Miete für März"}');
  assert.deepEqual(await readSaved(), { [NOTES]: '{"ab":"Miete für März"}' });
  const [file] = readdirSync(folder);
  if (process.platform !== "win32") {
    // The mask drops the file type and keeps the permission bits: 0o600 lets the owner read and
    // write, and nobody else. Windows has no such bits, hence the condition.
    assert.equal(statSync(path.join(folder, file!)).mode & 0o777, 0o600);
  }
});

test("a page reaches no other file, and can't fill the disk", async () => {
  await write("old");
  // "__proto__" is found on every plain object, so a simple lookup of the key would take it for a
  // known entry.
  for (const key of ["../config", "another", "__proto__", ""]) {
    await assert.rejects(write("{}", key), /no such entry/, key);
  }
  // One character too many, an object that would pass a check of its length alone, and no text at
  // all.
  for (const text of ["x".repeat(MAX_ITEM_CHARS + 1), { length: 1 }, undefined]) {
    await assert.rejects(write(text), /can't hold/);
  }
  assert.deepEqual(readdirSync(folder), [`${NOTES}.json`]);
  // This is where "../config" would have led from within the "kept" folder.
  assert.equal(existsSync(path.join(userData, "config.json")), false);
  assert.deepEqual(await readSaved(), { [NOTES]: "old" });
});

test("a copy keeps what the next write replaces", async () => {
  await write("damaged");
  const copy = await request("kept:copy", { key: NOTES });
  await write("{}");
  assert.equal(readFileSync(copy, "utf8"), "damaged");
  await write("damaged");
  // The same content gives the same copy again, so a page that copies on every start doesn't pile
  // up files.
  assert.equal(await request("kept:copy", { key: NOTES }), copy);
  await write("{}");
  assert.deepEqual(await readSaved(), { [NOTES]: "{}" });
  await assert.rejects(request("kept:copy", { key: "../config" as KeptKey }), /no such entry/);
});

test("names each damaged file once, also that of the swap payments", async () => {
  const payments = path.join(userData, "swap-pay-records.json");
  // Written directly, as no kept entry stands for it. The request below has to find this damage
  // without being told of the file.
  writeFileSync(payments, "damaged");
  await write("also damaged");
  const copy = await request("kept:copy", { key: NOTES });
  await request("kept:copy", { key: NOTES });
  const damaged = await request("kept:takeDamaged");
  // Copied twice but listed once.
  assert.equal(damaged.filter(({ file }) => file === copy).length, 1);
  assert.equal(readFileSync(damaged.at(-1)!.file, "utf8"), "damaged");
  // Taking the list empties it, so the user isn't told twice.
  assert.deepEqual(await request("kept:takeDamaged"), []);
});

test("a file that can't be read stays in place, and is read once that's possible", async () => {
  await write("kept");
  const file = path.join(folder, `${NOTES}.json`);
  const hidden = path.join(userData, "hidden");
  renameSync(file, hidden);
  // Reading a folder as a file fails, while the real entry waits under another name.
  mkdirSync(file);
  assert.deepEqual(await readSaved(), { [NOTES]: { unreadFile: file } });
  // Writing has to fail too, or it would replace contents that nobody could read.
  await assert.rejects(write("new"));
  rmdirSync(file);
  renameSync(hidden, file);
  assert.deepEqual(await readSaved(), { [NOTES]: "kept" });
});

test("a page changes no contacts and orders of other networks", async () => {
  const keys = ["zuderud_eviduv_monero_contacts", "zuderud_eviduv_bitcoin_swaps"] as const;
  // The third argument is the chain whose page sends the request.
  const change = (key: KeptKey, chain: Chain) => request("kept:write", { key, text: "{}" }, chain);
  for (const key of keys) await assert.rejects(change(key, "ethereum"), /another network's page/);
  await change(keys[0], "monero");
  // This entry belongs to no particular network, so Monero's page may change it.
  await change("zuderud_eviduv_unknown_sends", "monero");
  const items = await request("kept:read");
  assert.deepEqual([items[keys[0]], items[keys[1]]], ["{}", ""]);
});
