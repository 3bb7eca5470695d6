import { prepareNotesPage } from "../../../support/notes-page.js";
import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { test } from "node:test";
import type { Bucket } from "../../../../peers/notes-server/index.js";
import { request } from "../../../support/request.js";

const hash = (digit: number) => String(digit).repeat(64);
const note = (digit: number, text: string) => ({
  txHash: hash(digit),
  note: text,
  updatedAt: 1_000 + digit,
  deleted: false,
});

test("the holders of a wallet see each other's notes, and the server sees nothing", async (t) => {
  const page = await prepareNotesPage(t);
  const { wallet, server } = page;
  const { walletFile } = wallet;
  const saved = readFileSync(walletFile);
  const { secret } = await request("wallet:showKeys", { ...wallet, power: "view" });
  const ann = await page.enable(" An\nn ");
  assert.ok(ann.ok && ann.author === "Ann");
  const { deviceId, walletKey } = ann;
  // Where it needs most bytes, a note makes the longer of the two records.
  const notes = [note(1, "Rent for May"), note(2, "x"), note(3, "\x07".repeat(200))];
  assert.deepEqual(await request("notes:push", { walletFile, notes }), { ok: true, cursor: 3 });
  assert.ok(readFileSync(walletFile).equals(saved), "the wallet's file was changed");

  const other = await page.openAsOther();
  const bob = await page.enable("Bob", other);
  assert.ok(bob.ok && bob.deviceId !== deviceId && bob.walletKey !== walletKey);
  const own = { ...note(1, "Paid by Ann"), note: "gone", deleted: true };
  await request("notes:push", { walletFile: other, notes: [own] });
  await request("notes:push", { walletFile: other, notes: [own] });
  assert.deepEqual(await request("notes:pull", { walletFile: other, since: 0 }), {
    ok: true,
    records: [
      ...notes.map((sent, at) => ({ ...sent, author: "Ann", deviceId, seq: at + 1 })),
      { ...own, note: "", author: "Bob", deviceId: bob.deviceId, seq: 5 },
    ],
    cursor: 5,
    contactsChanged: 0,
  });

  const [[bucketId, bucket], ...others] = [...server.buckets] as [[string, Bucket]];
  assert.equal(others.length, 0);
  const records = [...bucket.records.values()];
  const sizes = records.map(({ blob }) => Buffer.from(blob, "base64").length);
  assert.deepEqual(sizes, [1052, 1052, 2044, 1052]);
  const stored = records.map(
    ({ recordId, blob }) => recordId + Buffer.from(blob, "base64").toString("latin1"),
  );
  const known = [bucketId, bucket.writeToken, ...stored, ...server.requests].join();
  for (const word of ["Rent", "Ann", "Bob", hash(1), deviceId, walletKey, secret, "deleted"]) {
    assert.ok(!known.includes(word), word);
  }
});
