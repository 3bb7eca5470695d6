/*
 * Checks that a saved wallet can be written again with the key from opening it, and when that key
 * is refused. All tests use the same path, and each begins with a save by password that replaces
 * whatever is there, so none depends on what the one before left. After a save that must fail, the
 * file is read to show that its content stayed.
 */
import { dataFolder } from "../../support/data-folder.js";
import assert from "node:assert/strict";
import { existsSync, readFileSync, renameSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import type { EthereumWalletPayload } from "../../../app/main/ethereum/model.js";
import { loadWallet, openWalletFile, saveWallet } from "../../../app/main/ethereum/store.js";
import { forgetKey } from "../../../app/main/wallets/encrypted-file.js";

const file = path.join(dataFolder, "savings.ethw");
const payload: EthereumWalletPayload = {
  version: 1,
  network: "sepolia",
  mnemonic: "abandon about",
  passphrase: "",
  address: "0x9858EfFD232B4033E47d90003D41EC34EcaEda94",
  accounts: [],
  activeAccountIndex: 0,
  pendingTxs: [],
  createdAt: 5,
};

interface Envelope {
  format: string;
  kdf: object;
  cipher: { iv: string };
}
const readEnvelope = () => JSON.parse(readFileSync(file, "utf8")) as Envelope;

test("saves an open wallet again without its password, complete and never the same twice", () => {
  // `from` isn't a field of the payload type, hence the cast. It has to survive both later saves
  // by key.
  saveWallet(file, { ...payload, from: "a later version" } as EthereumWalletPayload, "password");
  const opened = openWalletFile(file, "password");
  const envelopes = [readEnvelope()];
  for (const activeAccountIndex of [1, 2]) {
    saveWallet(file, { ...opened.payload, activeAccountIndex }, opened.key);
    envelopes.push(readEnvelope());
  }
  const expected = { ...payload, from: "a later version", activeAccountIndex: 2 };
  assert.deepEqual(loadWallet(file, "password"), expected);
  // One save by password and two by key give three different IVs. The key derivation settings stay
  // those of the first save, because the key came from them and the password must still lead to
  // it.
  assert.equal(new Set(envelopes.map(({ cipher }) => cipher.iv)).size, 3);
  const { format, kdf } = envelopes[2]!;
  assert.deepEqual([format, kdf], ["ethw", envelopes[0]!.kdf]);
});

test("saves nothing for a wallet that was closed", () => {
  saveWallet(file, payload, "password");
  const { key } = openWalletFile(file, "password");
  forgetKey(key);
  const changed = { ...payload, activeAccountIndex: 1 };
  assert.throws(() => saveWallet(file, changed, key), { code: "empty-password" });
  assert.deepEqual(loadWallet(file, "password"), payload);
});

test("saves an open wallet only over its own file, or a backup of that", () => {
  const other = path.join(dataFolder, "other.ethw");
  const before: [whatHappened: string, change: () => void][] = [
    ["another wallet's file was moved there", () => renameSync(other, file)],
    ["the wallet was restored under the same name", () => saveWallet(file, payload, "password")],
    ["it was damaged", () => truncateSync(file, 100)],
    ["it was deleted", () => rmSync(file)],
  ];
  for (const [whatHappened, change] of before) {
    saveWallet(other, payload, "password");
    saveWallet(file, payload, "password");
    // The bytes that the key was opened from. The save by key below replaces them, so this backup
    // is one state behind when it is put back, and the same key must still be accepted.
    const backup = readFileSync(file);
    const { key } = openWalletFile(file, "password");
    saveWallet(file, { ...payload, activeAccountIndex: 1 }, key);
    change();
    // False if the file is gone, so the comparison below also shows that a refused save doesn't
    // create it.
    const found = existsSync(file) && readFileSync(file);
    const save = () => saveWallet(file, { ...payload, activeAccountIndex: 2 }, key);
    assert.throws(save, { code: "replaced", message: /savings\.ethw, was moved.* Put it back/ });
    assert.deepEqual(existsSync(file) && readFileSync(file), found, whatHappened);

    writeFileSync(file, backup);
    save();
    assert.equal(loadWallet(file, "password").activeAccountIndex, 2);
  }
});
