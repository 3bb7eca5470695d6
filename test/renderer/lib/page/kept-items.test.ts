import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { loadKeptItems, readItem } from "../../../../app/renderer/lib/page/kept-items.js";
import { createKeptRecord } from "../../../../app/renderer/lib/page/kept-record.js";
import { keptOnDisk, startWithKeptItems } from "../../../support/kept-items.js";

const KEY = "zuderud_eviduv_tx_notes";
const browser = new Map<string, string>();

Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => browser.get(key) ?? null,
    removeItem: (key: string) => browser.delete(key),
  },
});

beforeEach(() => browser.clear());

/** Waits until every write has been confirmed to the page. */
const settle = () => new Promise(setImmediate);

test("moves an item out of the browser's storage once", async () => {
  browser.set(KEY, "earlier");
  await startWithKeptItems();
  assert.equal(readItem(KEY), "earlier");
  await settle();
  assert.deepEqual([keptOnDisk.items.get(KEY), browser.size], ["earlier", 0]);

  // The removal from the browser's storage may not have reached the disk.
  browser.set(KEY, "earlier");
  await startWithKeptItems({ [KEY]: "newer" });
  assert.equal(readItem(KEY), "newer");
  await settle();
  assert.deepEqual([keptOnDisk.items.get(KEY), browser.size], ["newer", 0]);
});

test("an item that can't be moved stays in the browser for the next start", async () => {
  await startWithKeptItems();
  await settle();
  keptOnDisk.isTakenOver = false;
  keptOnDisk.isFull = true;
  browser.set(KEY, "earlier");
  await loadKeptItems();
  await settle();
  assert.deepEqual([readItem(KEY), browser.get(KEY)], ["earlier", "earlier"]);
  assert.equal(keptOnDisk.isTakenOver, false);
  keptOnDisk.isFull = false;
  await loadKeptItems();
  await settle();
  assert.deepEqual([keptOnDisk.items.get(KEY), browser.size], ["earlier", 0]);
  assert.equal(keptOnDisk.isTakenOver, true);
});

test("keeps simultaneous changes, except for one that can't be saved", async () => {
  await startWithKeptItems();
  const record = createKeptRecord<number>(KEY);
  await Promise.all(["a", "b", "c"].map((name, at) => record.change((all) => all.set(name, at))));
  keptOnDisk.isFull = true;
  await assert.rejects(record.change((all) => all.clear()));
  keptOnDisk.isFull = false;
  await record.change((all) => all.delete("b"));
  assert.deepEqual(Object.fromEntries(record.read()), { a: 0, c: 2 });
  assert.deepEqual(keptOnDisk.read(KEY), { a: 0, c: 2 });
});

test("never overwrites an unreadable item, and has it again once it can be read", async () => {
  const kept = JSON.stringify({ a: 1 });
  await startWithKeptItems({ [KEY]: kept });
  const record = createKeptRecord<number>(KEY);
  browser.set(KEY, "earlier");
  keptOnDisk.unread.add(KEY);
  assert.deepEqual(await loadKeptItems(), { unreadFile: `/kept/${KEY}.json` });
  await settle();
  await assert.rejects(record.change((all) => all.set("b", 2)));
  assert.deepEqual([keptOnDisk.items.get(KEY), browser.get(KEY)], [kept, "earlier"]);

  keptOnDisk.unread.clear();
  assert.equal(await loadKeptItems(), undefined);
  await record.change((all) => all.set("b", 2));
  assert.deepEqual(keptOnDisk.read(KEY), { a: 1, b: 2 });
});
