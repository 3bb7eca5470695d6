import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { createTxNotes } from "../../../../app/renderer/lib/notes/tx-notes.js";
import { keptOnDisk, startWithKeptItems } from "../../../support/kept-items.js";

const KEY = "zuderud_eviduv_tx_notes";

beforeEach(() => startWithKeptItems());

const open = () => createTxNotes({ storageKey: KEY });
const stored = () => keptOnDisk.read(KEY);

test("saves a note trimmed and shortened, and deletes an empty one", async () => {
  const notes = open();
  await notes.setTxNote("ab", `  ${"x".repeat(250)}`);
  await notes.setTxNote("cd", " Rent ");
  await notes.setTxNote("", "Of nothing");
  assert.deepEqual(stored(), { ab: "x".repeat(200), cd: "Rent" });
  await notes.setTxNote("ab", " \n ");
  assert.deepEqual(stored(), { cd: "Rent" });
  assert.equal(open().getTxNote("cd"), "Rent");
  assert.equal(createTxNotes({ storageKey: "zuderud_eviduv_tx_recipients" }).getTxNote("cd"), "");
});

test("a note that can't be saved doesn't look saved", async () => {
  const notes = open();
  await notes.setTxNote("ab", "First");
  keptOnDisk.isFull = true;
  await assert.rejects(notes.setTxNote("ab", "Second"));
  await assert.rejects(notes.setTxNote("cd", "Third"));
  assert.deepEqual([notes.getTxNote("ab"), notes.getTxNote("cd")], ["First", ""]);
});

test("ignores invalid notes, and still saves new ones", async () => {
  for (const text of ["", "{", "null", "5", '{"ab":7}', '{"ab":null}', '{"ab":{"note":7}}']) {
    await startWithKeptItems({ [KEY]: text });
    const notes = open();
    assert.equal(notes.getTxNote("ab"), "", text);
    await notes.setTxNote("ab", "Rent");
    assert.equal(open().getTxNote("ab"), "Rent", text);
  }
});
