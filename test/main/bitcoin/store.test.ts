/*
 * Checks the encrypted wallet file from both sides: what `saveWallet` writes and what `loadWallet`
 * accepts or refuses, and then how a wallet's name becomes a file name. A fixed file made by
 * another program guards the format, because a change made to both saving and loading would still
 * pass a round trip. The error cases start from that file and change one thing at a time, so each
 * expected message belongs to a single cause.
 */
import { dataFolder } from "../../support/data-folder.js";
import assert from "node:assert/strict";
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import type { WalletPayload } from "../../../app/main/bitcoin/model.js";
import { loadWallet, saveWallet } from "../../../app/main/bitcoin/store.js";
import { isFileOf, resolveFile, walletFileKind } from "../../../app/main/wallets/encrypted-file.js";

/**
 * Used only for good saves and for resolving names, so its listing shows whether a save left
 * anything extra.
 */
const folder = path.join(dataFolder, "bitcoin");
/**
 * The letter outside ASCII makes the text encoding matter: the other program's file opens only if
 * both turn it into the same bytes.
 */
const password = "pässword";
const payload: WalletPayload = {
  version: 1,
  network: "signet",
  mnemonic: "abandon about",
  passphrase: "",
  createdAt: 5,
};

/** Encrypted by another program. */
const foreign = {
  format: "btcw",
  version: 1,
  kdf: { name: "scrypt", N: "32768", r: 8, p: 1, salt: "AAECAwQFBgcICQoLDA0ODw==" },
  cipher: { name: "aes-256-gcm", iv: "AAECAwQFBgcICQoL" },
  data: "Q9OVbmout5wWxDD2DlRjMgIoXEnX/ODAlhPV2n8GS6fqg5mHRdmw2rcDf8VtNSjSsXQYLdG9Cmsvx/bviV313WjYg/+GWQ==",
};

/**
 * Strings are written as they are, for content that isn't valid JSON. The file is the same one
 * each time, so it must be loaded before the next call.
 */
function writeWallet(content: unknown): string {
  const file = path.join(dataFolder, "written.btcw");
  writeFileSync(file, typeof content === "string" ? content : JSON.stringify(content));
  return file;
}

test("loads a wallet from its file, which reveals nothing and is never the same twice", () => {
  // The capital ending shows that its case doesn't matter.
  const file = path.join(folder, "My wallet.BTCW");
  saveWallet(file, payload, password);
  const first = readFileSync(file, "utf8");
  assert.deepEqual(loadWallet(file, password), payload);
  // Only the owner may read or write it. Windows has no such permission bits to compare.
  if (process.platform !== "win32") assert.equal(statSync(file).mode & 0o777, 0o600);

  saveWallet(file, payload, password);
  const second = readFileSync(file, "utf8");
  const [one, two] = [first, second].map((text) => JSON.parse(text) as typeof foreign);
  // The network, the creation time and the phrase aren't among the readable keys; they are inside
  // `data`.
  assert.deepEqual(Object.keys(one!), ["format", "version", "kdf", "cipher", "data"]);
  // A fresh salt gives a new key for the same password, and AES-GCM must not use a key and iv
  // twice.
  assert.notEqual(one!.kdf.salt, two!.kdf.salt);
  assert.notEqual(one!.cipher.iv, two!.cipher.iv);
  // The second save replaced the first, with no temporary file left beside it.
  assert.deepEqual(readdirSync(folder), ["My wallet.BTCW"]);
});

test("opens a wallet written by another program", () => {
  // The network and passphrase are absent in that file and stay absent; loading fills in no
  // defaults. Its `N` is a string, which is accepted too.
  const content = { version: 1, mnemonic: "abandon about", createdAt: 5 };
  assert.deepEqual(loadWallet(writeWallet(foreign), password), content);
});

test("says what is wrong with a file that isn't the wallet, or is damaged", () => {
  const { kdf, cipher, data } = foreign;
  type Expected = [code: string, message: string];
  const notOurs: Expected = ["bad-format", "Not a Zuderud Eviduv Bitcoin wallet file"];
  const unsupported: Expected = ["bad-format", "Unsupported wallet file cipher or KDF"];
  const badCost: Expected = ["bad-format", "Wallet file has invalid KDF parameters"];
  const corrupt: Expected = ["bad-format", "Wallet file is corrupt"];
  const wrong: Expected = ["bad-password", "Wrong password (or corrupt wallet file)"];
  // Replaces the first base64 character by another, as in "AAEC" to "BAEC". The length stays, so
  // the damage is found by decrypting and not by a check of the form.
  const change = (text: string) => (text.startsWith("A") ? "B" : "A") + text.slice(1);
  const bytes = (length: number) => Buffer.alloc(length).toString("base64");
  // The checks go from outside to inside: JSON, format, version, algorithms, costs, lengths, and
  // decryption last. `N` must be a power of two above 1, so 3 is refused. The tag of GCM takes 16
  // bytes, so data of 16 holds nothing else and is corrupt, while 17 gets as far as decryption.
  // There a wrong password and damage look alike, hence the shared message.
  const cases: [unknown, Expected][] = [
    ["", ["bad-format", "Wallet file is not valid JSON"]],
    ["null", notOurs],
    ["[1]", notOurs],
    [{ ...foreign, format: "ethw" }, notOurs],
    [{ ...foreign, version: "1" }, ["bad-version", "Unsupported wallet file version: 1"]],
    [{ ...foreign, kdf: null }, unsupported],
    [{ ...foreign, cipher: { ...cipher, name: "aes-256-cbc" } }, unsupported],
    [{ ...foreign, kdf: { ...kdf, N: 1 } }, badCost],
    [{ ...foreign, kdf: { ...kdf, N: 3 } }, badCost],
    [{ ...foreign, kdf: { ...kdf, N: 2 ** 23 } }, badCost],
    [{ ...foreign, kdf: { ...kdf, r: 33 } }, badCost],
    [{ ...foreign, kdf: { ...kdf, p: 17 } }, badCost],
    [{ ...foreign, kdf: { ...kdf, salt: bytes(15) } }, corrupt],
    [{ ...foreign, cipher: { ...cipher, iv: bytes(13) } }, corrupt],
    [{ ...foreign, data: bytes(16) }, corrupt],
    [{ ...foreign, data: bytes(17) }, wrong],
    [{ ...foreign, kdf: { ...kdf, salt: change(kdf.salt) } }, wrong],
    [{ ...foreign, cipher: { ...cipher, iv: change(cipher.iv) } }, wrong],
    [{ ...foreign, data: change(data) }, wrong],
  ];
  for (const [content, [code, message]] of cases) {
    const file = writeWallet(content);
    assert.throws(() => loadWallet(file, password), { name: "WalletStoreError", code, message });
  }

  const file = writeWallet(foreign);
  assert.throws(() => loadWallet(file, "password"), { code: "bad-password", message: wrong[1] });
  // An empty password has its own code, although the file is a good one.
  assert.throws(() => loadWallet(file, ""), { code: "empty-password" });
  assert.throws(() => loadWallet(`${file}.none`, password), { code: "not-found" });
  // Parameters that are allowed, but need more memory than a wallet may take.
  const greedy = writeWallet({ ...foreign, kdf: { ...kdf, N: 2 ** 22 } });
  // scrypt needs 128 × N × r bytes: with N at 2^22 and r at 8 that is 4 GiB, against 32 MiB for
  // the unchanged file.
  assert.throws(() => loadWallet(greedy, password), /memory limit/);
});

test("a wallet that can't be saved leaves nothing behind", () => {
  const target = path.join(dataFolder, "failed", "taken.btcw");
  // A file can't be renamed onto a folder that isn't empty, so this save fails at its last step,
  // when there is something to tidy up.
  mkdirSync(path.join(target, "full"), { recursive: true });
  assert.throws(() => saveWallet(target, payload, password), { syscall: "rename" });
  assert.throws(() => saveWallet(`${target}.json`, payload, password), {
    code: "bad-name",
    message: "Wallet file must end in .btcw",
  });
  // This name is free and has the right ending, so only the password stands in the way.
  assert.throws(() => saveWallet(`${target}.btcw`, payload, ""), { code: "empty-password" });
  assert.deepEqual(readdirSync(path.dirname(target)), ["taken.btcw"]);
});

test("names a wallet's file after the wallet, if every system accepts the name", () => {
  const kind = walletFileKind("bitcoin");
  // Names at the edge of what is allowed. The 100 Cyrillic letters take 200 bytes in UTF-8, and
  // "com0", "con1" and "console" only resemble reserved names.
  const names = [
    "  My wallet  ",
    "a".repeat(100),
    "я".repeat(100),
    "com0",
    "con1",
    "console",
    "a.b",
  ];
  for (const name of names) {
    assert.equal(resolveFile(kind, folder, name), path.join(folder, `${name.trim()}.btcw`));
  }

  // The 67 Chinese characters take 201 bytes, one more than the Cyrillic name above, though they
  // are far below 100 characters. Reserved names count in any case, and also before a dot, as in
  // "con.old".
  const refused = {
    "is empty": ["", "  \n"],
    "is too long (max 100 characters)": ["a".repeat(101)],
    "is too long for a file name": ["漢".repeat(67)],
    "contains control characters": ["a\tb", "a\x7fb"],
    "contains characters not allowed in filenames": ["a/b", "..\\b", "x:y", 'a"', "a|b", "a?"],
    "must not start with a dot": [".hidden", ".", ".."],
    "must not end with a dot or space": ["name."],
    "is reserved by the operating system": ["COM1", "nul", "Lpt9", "con.old"],
  };
  for (const [reason, wrongNames] of Object.entries(refused)) {
    for (const name of wrongNames) {
      const error = { code: "bad-name", message: `Wallet name ${reason}` };
      assert.throws(() => resolveFile(kind, folder, name), error, name);
    }
  }
  // The ending must come last, so such a file isn't taken for a wallet.
  assert.equal(isFileOf(kind, "a.btcw.pending"), false);
});
