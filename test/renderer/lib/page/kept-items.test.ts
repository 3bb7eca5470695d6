import assert from "node:assert/strict";
import { test } from "node:test";
import { loadKeptItems } from "../../../../app/renderer/lib/page/kept-items.js";
import { createKeptRecord } from "../../../../app/renderer/lib/page/kept-record.js";
import { keptOnDisk, startWithKeptItems } from "../../../support/kept-items.js";

const KEY = "zuderud_eviduv_tx_notes";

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
  keptOnDisk.unread.add(KEY);
  assert.deepEqual(await loadKeptItems(), { unreadFile: `/kept/${KEY}.json` });
  await assert.rejects(record.change((all) => all.set("b", 2)));
  assert.equal(keptOnDisk.items.get(KEY), kept);

  keptOnDisk.unread.clear();
  assert.equal(await loadKeptItems(), undefined);
  await record.change((all) => all.set("b", 2));
  assert.deepEqual(keptOnDisk.read(KEY), { a: 1, b: 2 });
});
