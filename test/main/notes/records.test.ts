/*
 * Checks how notes and contacts are encrypted under a wallet's keys and read back. Keys are first
 * stored for a wallet file; then a record comes either from the app's own encrypt functions or
 * from `write`, which can encrypt any payload under the same key, and `decryptRecord` turns it
 * back into a record or null. The key store is shared by the whole module, so each test stores the
 * keys it needs before it uses them.
 */
import assert from "node:assert/strict";
import { createCipheriv } from "node:crypto";
import { test } from "node:test";
import { setConfig } from "../../../app/main/config/config.js";
import { requireKeys, storeKeys, wipeKeys } from "../../../app/main/notes/keys.js";
import { proveNote } from "../../../app/main/notes/note-proof.js";
import {
  decryptRecord,
  encryptContactRecord,
  encryptNoteRecord,
} from "../../../app/main/notes/records.js";

const WALLET = "/w/a.zan";
const note = {
  txHash: "ab".repeat(32),
  author: "Ann",
  deviceId: "cd".repeat(8),
  note: "Rent",
  updatedAt: 5,
  deleted: false,
};

/** A record as any program with the wallet's keys could write it. */
function write(payload: object, size = 1024): Buffer {
  // The layout is a 12-byte nonce, the encrypted text and GCM's 16-byte tag, so the default size
  // gives 12 + 1024 + 16 = 1052 bytes.
  const cipher = createCipheriv("aes-256-gcm", requireKeys(WALLET).encKey, Buffer.alloc(12));
  // Adding `size` zero bytes and cutting at `size` pads a short JSON text to exactly that length.
  const text = Buffer.concat([Buffer.from(JSON.stringify(payload)), Buffer.alloc(size)]);
  const encrypted = cipher.update(text.subarray(0, size));
  return Buffer.concat([Buffer.alloc(12), encrypted, cipher.final(), cipher.getAuthTag()]);
}

test("every version finds the records of the others", () => {
  storeKeys(WALLET, "AB".repeat(32));
  const { bucketId, writeToken } = requireKeys(WALLET);
  const { recordId } = encryptNoteRecord(WALLET, note);
  // These are constants, so a change in how they are derived fails here even if it agrees with
  // itself. Records kept under the old ids would no longer be found.
  assert.deepEqual(
    [bucketId, writeToken, recordId],
    [
      "a10b1f987a6e9e400b824445002e65ec5f75cf03726e039ed0b0243bf382a565",
      "06fc040df86dce1a5cee06db1b6059f19baa68c32166b6de832b1991a829b1be",
      "b5a259df417b991c50f9489ba2230db784460c59204ab938682a8abf9fe2a517",
    ],
  );
  assert.deepEqual(decryptRecord(WALLET, write(note).toString("base64")), {
    ...note,
    isProven: false,
  });
});

test("nobody else can prove a note, or use the proof of another one", () => {
  storeKeys(WALLET, "ab".repeat(32));
  const read = (blob: string) => {
    const record = decryptRecord(WALLET, blob);
    assert.ok(record && !("kind" in record));
    return record.isProven;
  };
  const { blob } = encryptNoteRecord(WALLET, note);
  assert.ok(read(blob));
  const proof = proveNote(WALLET, note);
  const forge = (change: object) => write({ ...note, proof, ...change }).toString("base64");
  // The author isn't covered by the proof, unlike the fields in the list below. `JSON.stringify`
  // leaves out an undefined proof, so that last change makes a record without one.
  assert.ok(read(forge({ author: "Ben" })));
  for (const change of [
    { txHash: "ac".repeat(32) },
    { deviceId: "ce".repeat(8) },
    { note: "Food" },
    { updatedAt: 6 },
    { deleted: true },
    { proof: undefined },
  ]) {
    assert.ok(!read(forge(change)), JSON.stringify(change));
  }
  const other = "/w/b.zan";
  storeKeys(other, "cd".repeat(32));
  assert.notEqual(proveNote(other, note), proof);

  // The blob that was proven above no longer is once this setting is replaced: a proof depends on
  // it as well as on the wallet.
  setConfig({ notesSecret: "" });
  assert.ok(!read(blob));
});

test("drops records that no version writes", () => {
  storeKeys(WALLET, "ab".repeat(32));
  const read = (bytes: Buffer) => decryptRecord(WALLET, bytes.toString("base64"));
  const changed = write(note);
  // Byte 20 lies within the encrypted text, so GCM's tag no longer matches.
  changed[20]! ^= 1;
  const alias = { kind: "contact", key: "ef".repeat(32), name: "", address: "", alias: "al" };
  // Some cases sit just past what is accepted elsewhere: 2021 bytes of text against 2020 below,
  // and 17 digits of a device id against 16.
  for (const [at, bytes] of [
    changed,
    write(note).subarray(0, 28),
    write(note, 2021),
    write({ ...note, deviceId: `${note.deviceId}c` }),
    write({ ...note, author: "x".repeat(25) }),
    write({ ...note, note: "x".repeat(201) }),
    write({ ...note, updatedAt: 0 }),
    write({ ...alias, updatedAt: 5, alias: "a b" }),
    write([]),
  ].entries()) {
    assert.equal(read(bytes), null, `case ${at}`);
  }
  assert.deepEqual(read(write({ ...note, deleted: true }, 2020)), {
    ...note,
    note: "",
    deleted: true,
    isProven: false,
  });
  const deletion = { ...alias, alias: "", updatedAt: 5, deleted: true };
  // A deletion loses its alias, and an unusable `replacedBy` is dropped without rejecting the
  // record.
  assert.deepEqual(read(write({ ...deletion, alias: "al", replacedBy: "../" })), deletion);
  for (const replacedBy of ["", "ab".repeat(32)]) {
    const { blob } = encryptContactRecord(WALLET, { ...deletion, replacedBy });
    assert.deepEqual(decryptRecord(WALLET, blob), { ...deletion, replacedBy });
  }
});

test("forgotten keys are wiped from memory, too", () => {
  // Keeps the key buffers themselves, so that their bytes can be looked at after the wipe.
  const [one, other] = [WALLET, "/w/b.zan"].map((file) => {
    storeKeys(file, "ab".repeat(32));
    return requireKeys(file).encKey;
  });
  assert.equal(wipeKeys(WALLET), true);
  assert.equal(wipeKeys(WALLET), false);
  assert.deepEqual([one!.some(Boolean), other!.some(Boolean)], [false, true]);
  wipeKeys();
  assert.equal(other!.some(Boolean), false);
  assert.throws(() => requireKeys("/w/b.zan"), /not derived/);
});
