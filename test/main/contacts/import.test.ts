import { ALICE, BOB, describe, listContacts, newFolder, openBook } from "./book.js";
import assert from "node:assert/strict";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { desktop, type Desktop } from "../../../app/shell/index.js";
import { contactKey } from "../../../app/main/contacts/contact-fields.js";
import { applyRemoteContacts } from "../../../app/main/contacts/store.js";
import { formatAddress } from "../../../peers/zano-address.js";
import { request } from "../../support/request.js";

const file = path.join(newFolder(), "contacts.json");

function choose(filePath?: string): void {
  const canceled = !filePath;
  Object.assign(desktop, {
    showSaveDialog: async () => ({ canceled, filePath }),
    showOpenDialog: async () => ({ canceled, filePaths: filePath ? [filePath] : [] }),
  } satisfies Partial<Desktop>);
}

const preview = () => request("contacts:importPreview");
const commit = (replaceConflicts: boolean, withDeleted = false) =>
  request("contacts:importCommit", { filePath: file, replaceConflicts, withDeleted });

test("imports an exported book completely", async () => {
  openBook();
  await request("contacts:add", { name: "Alice", address: ALICE });
  await request("contacts:add", { name: "Bob", alias: "bob" });
  const book = await listContacts();
  choose();
  assert.deepEqual(await request("contacts:export"), { ok: false, canceled: true });
  assert.deepEqual(await preview(), { ok: false, canceled: true });
  choose(file);
  assert.deepEqual(await request("contacts:export"), { ok: true, filePath: file, count: 2 });
  assert.doesNotMatch(readFileSync(file, "utf8"), /updatedAt|id"/);

  openBook();
  assert.deepEqual(await commit(false), { ok: true, added: 2, replaced: 0, skipped: 0 });
  assert.deepEqual(await listContacts(), book);
});

test("an import leaves out what was given up, unless the user wants it or the book is empty", async () => {
  openBook();
  choose(file);
  const [CAROL, DAVE] = [3, 4].map((byte) => formatAddress(Buffer.alloc(64, byte)));
  const add = (name: string, address?: string) => request("contacts:add", { name, address });
  const [alice, bob] = [await add("Alice", ALICE), await add("Bob", BOB)];
  await add("Carol", CAROL);
  await request("contacts:export");
  await request("contacts:remove", alice.id);
  await request("contacts:update", { id: bob.id, patch: { address: DAVE } });
  const gone = (address = "") => {
    const key = contactKey({ address, alias: "" });
    const updatedAt = Date.now() + 1e6;
    return { key, name: "", address: "", alias: "", updatedAt, deleted: true };
  };
  // The user hasn't given up this one.
  applyRemoteContacts([gone(CAROL)], "w");
  const counts = { news: 1, exacts: 0, conflicts: 0, deleted: 2, invalid: 0, total: 3 };
  assert.deepEqual(await preview(), { ok: true, filePath: file, ...counts });
  assert.deepEqual(await commit(false), { ok: true, added: 1, replaced: 0, skipped: 2 });
  assert.deepEqual(await listContacts(), [describe("Bob", "", DAVE), describe("Carol", "", CAROL)]);
  assert.deepEqual(await commit(false, true), { ok: true, added: 2, replaced: 0, skipped: 1 });
  assert.equal((await listContacts()).length, 4);

  // Another computer of the user's has replaced Alice's address.
  const moved = { ...gone(), name: "Alice", alias: "alice", deleted: false };
  moved.key = contactKey(moved);
  applyRemoteContacts([moved, { ...gone(ALICE), replacedBy: moved.key }], "w");
  assert.deepEqual(await commit(false), { ok: true, added: 0, replaced: 0, skipped: 3 });

  for (const { id } of (await request("contacts:list")).contacts) {
    await request("contacts:remove", id);
  }
  assert.deepEqual(await commit(false), { ok: true, added: 3, replaced: 0, skipped: 0 });
});

test("a contact that the user imports is their own, even if another holder has written it first", async () => {
  openBook();
  const entry = { name: "Alice", address: ALICE, alias: "" };
  applyRemoteContacts([{ ...entry, key: contactKey(entry), updatedAt: 5, deleted: false }], "w");
  const isForeign = async () => (await request("contacts:list")).contacts[0]!.isForeign;
  assert.equal(await isForeign(), true);
  writeFileSync(file, JSON.stringify([{ ...entry, name: "Alicia" }]));
  assert.deepEqual(await commit(false), { ok: true, added: 0, replaced: 0, skipped: 1 });
  assert.equal(await isForeign(), false);
});

test("imports a book of thousands completely, too", async () => {
  openBook();
  const contacts = Array.from({ length: 6000 }, (_, at) => {
    return { name: "é".repeat(80), alias: `friend.${at}` };
  });
  writeFileSync(file, JSON.stringify(contacts));
  choose(file);
  await commit(false);
  const book = await listContacts();
  assert.equal(book.length, 6000);
  await request("contacts:export");
  openBook();
  assert.deepEqual(await commit(false), { ok: true, added: 6000, replaced: 0, skipped: 0 });
  assert.deepEqual(await listContacts(), book);
});

test("an import changes what its preview announced, and replaces contacts only on request", async () => {
  openBook();
  choose(file);
  await request("contacts:add", { name: "Al", alias: "al" });
  await request("contacts:add", { name: "Alice", address: ALICE, alias: "al" });
  await request("contacts:add", { name: "Bob", address: BOB });
  writeFileSync(
    file,
    JSON.stringify([
      { name: "Alicia", address: ALICE },
      { name: "Another", address: ALICE },
      { name: "Bob", address: BOB },
      { name: "Albert", alias: "@AL" },
      { name: "Carol", alias: "carol" },
      { name: "Nobody" },
      null,
    ]),
  );
  const counts = { news: 1, exacts: 1, conflicts: 2, deleted: 0, invalid: 3, total: 7 };
  assert.deepEqual(await preview(), { ok: true, filePath: file, ...counts });
  assert.equal((await listContacts()).length, 3);

  assert.deepEqual(await commit(false), { ok: true, added: 1, replaced: 0, skipped: 6 });
  assert.equal((await listContacts())[1], describe("Alice", "al", ALICE));
  assert.deepEqual(await commit(true), { ok: true, added: 0, replaced: 2, skipped: 5 });
  assert.deepEqual(await listContacts(), [
    describe("Albert", "al"),
    describe("Alicia", "", ALICE),
    describe("Bob", "", BOB),
    describe("Carol", "carol"),
  ]);
});

test("refuses a file without contacts", async () => {
  openBook();
  const cases = [
    [" ".repeat(64 * 1024 * 1024 + 1), "That file is too large to be a contacts export."],
    ["{", "Couldn't read that file — it isn't valid JSON."],
    ["null", "Not a contacts file — expected { contacts: [ … ] }."],
  ] as const;
  choose(file);
  for (const [content, error] of cases) {
    writeFileSync(file, content);
    for (const answer of [await preview(), await commit(true)]) {
      assert.equal("error" in answer ? answer.error : undefined, error);
    }
  }
  const folder = path.join(path.dirname(file), "folder");
  mkdirSync(folder);
  choose(folder);
  assert.match(JSON.stringify(await preview()), /too large/);
  assert.deepEqual(await listContacts(), []);
});
