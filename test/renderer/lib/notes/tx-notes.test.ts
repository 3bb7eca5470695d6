import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { createTxNotes } from "../../../../app/renderer/lib/notes/tx-notes.js";

const KEY = "zuderud_eviduv_monero_tx_notes";
const storage = new Map<string, string>();
let isFull: boolean;

Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem(key: string, value: string) {
      if (isFull) throw new Error("QuotaExceededError");
      storage.set(key, value);
    },
  },
});

beforeEach(() => {
  storage.clear();
  isFull = false;
});

const open = () => createTxNotes({ storageKey: KEY });
const stored = () => JSON.parse(storage.get(KEY)!) as unknown;

test("a page that doesn't tell its wallets apart keeps each note as a text", () => {
  const notes = open();
  notes.setTxNote("ab", `  ${"x".repeat(250)}`);
  notes.setTxNote("cd", " Rent ");
  notes.setTxNote("", "Of nothing");
  assert.deepEqual(stored(), { ab: "x".repeat(200), cd: "Rent" });
  notes.setTxNote("ab", " \n ");
  assert.deepEqual(stored(), { cd: "Rent" });
  assert.equal(open().getTxNote("cd"), "Rent");
  assert.equal(createTxNotes({ storageKey: "another" }).getTxNote("cd"), "");
});

test("a note that can't be stored doesn't look stored", () => {
  const notes = open();
  notes.setTxNote("ab", "First");
  isFull = true;
  notes.setTxNote("ab", "Second");
  notes.setTxNote("cd", "Third");
  assert.deepEqual([notes.getTxNote("ab"), notes.getTxNote("cd")], ["First", ""]);
});

test("what is no note reads as none, and holds up no new one", () => {
  for (const text of ["", "{", "null", "5", '{"ab":7}', '{"ab":null}', '{"ab":{"note":7}}']) {
    storage.set(KEY, text);
    const notes = open();
    assert.equal(notes.getTxNote("ab"), "", text);
    notes.setTxNote("ab", "Rent");
    assert.equal(open().getTxNote("ab"), "Rent", text);
  }
});
