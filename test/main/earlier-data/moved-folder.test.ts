import { dataFolder } from "../../support/data-folder.js";
import assert from "node:assert/strict";
import fs, { mkdirSync, readFileSync, renameSync, rmdirSync, rmSync, writeFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import path from "node:path";
import { afterEach, beforeEach, test } from "node:test";
import "../../../app/main/ipc/kept-items.js";
import type { KeptKey } from "../../../app/contract/kept-items.js";
import { getConfig, setConfig } from "../../../app/main/config/config.js";
import { getWalletsDir } from "../../../app/main/config/folders.js";
import { findFormerKeys } from "../../../app/main/earlier-data/moved-files.js";
import { followMovedFolder } from "../../../app/main/earlier-data/moved-folder.js";
import { contactsPath } from "../../../app/main/contacts/book-file.js";
import { keptItemPath } from "../../../app/main/kept-items.js";
import { notesConfigEntry, saveEntry } from "../../../app/main/notes/sharing-entry.js";
import {
  findPendingFullScan,
  markPendingFullScan,
} from "../../../app/main/wallets/pending-full-scans.js";
import { hashWalletPath, walletKeyHash } from "../../../app/main/wallet-path.js";
import { loadKeptItems } from "../../../app/renderer/lib/page/kept-items.js";
import { isSeedUnsaved, noteUnsavedSeed } from "../../../app/renderer/lib/seed/unsaved-seeds.js";
import { rememberUnknownSend } from "../../../app/renderer/lib/send/send-attempts.js";
import { createKeptSwaps, putEntry } from "../../../app/renderer/lib/swap/kept-swaps.js";
import { getNotedTransactions, setTxNote } from "../../../app/renderer/zano/notes/own-notes.js";
import { getReadRecords, startReading } from "../../../app/renderer/zano/notes/shared-notes.js";
import { desktop } from "../../../app/shell/index.js";
import { request } from "../../support/request.js";
import { warnedAsUnknown } from "../../support/send-warning.js";

globalThis.zano = {
  keptRead: () => request("kept:read"),
  keptWrite: (key: KeptKey, text: string) => request("kept:write", { key, text }),
  notesStatus: async () => ({ ok: false, error: "" }),
} as unknown as typeof zano;

const chain = "zano";
const txId = "ab".repeat(32);
const sharing = { enabled: true, author: "Ann", deviceId: "id", updatedAt: 1 };
const swaps = createKeptSwaps("zuderud_eviduv_swaps");
const walletIn = (folder: string) => path.join(folder, "Zuderud Eviduv", "wallets", "Savings.zan");
const walletFile = walletIn(dataFolder);
let profiles = 0;

beforeEach(() => {
  desktop.setUserDataFolder(path.join(dataFolder, `profile-${++profiles}`));
  mkdirSync(getWalletsDir(chain), { recursive: true });
  writeFileSync(walletFile, "");
});
afterEach(() => rmSync(path.join(dataFolder, "former"), { recursive: true, force: true }));

const payment = (wallet: string) => ({ wallet, recipient: "Zx", assetId: "a", amount: "5 ZANO" });

/** Saves all that the application may know about a wallet. */
async function saveAll(wallet: string): Promise<void> {
  await loadKeptItems();
  await rememberUnknownSend(payment(wallet));
  await noteUnsavedSeed({ chain, walletFile: wallet });
  await setTxNote(txId, "rent", wallet);
  await startReading({ walletKey: walletKeyHash(wallet) } as Parameters<typeof startReading>[0]);
  const swap = { id: "s", walletFile: wallet };
  await swaps.change(({ entries }) => ({
    entries: putEntry(entries, swap),
    onCard: { walletFile: wallet, status: "waiting", envelope: {} },
  }));
  writeFileSync(contactsPath(), JSON.stringify({ sync: { [walletKeyHash(wallet)]: {} } }));
  saveEntry(wallet, sharing);
  markPendingFullScan({ chain, walletFile: wallet, startedAt: 5 });
  const known = { chain, name: "", address: "Zx", walletFile: wallet, updatedAt: 1 } as const;
  setConfig({ lastWalletPath: wallet, knownWalletAddresses: [known] });
}

/** Counts what is known about a wallet. */
async function countKnown(wallet: string): Promise<number> {
  await loadKeptItems();
  const { lastWalletPath, knownWalletAddresses } = getConfig();
  const { entries, onCard } = swaps.read();
  return [
    warnedAsUnknown(payment(wallet)).length === 1,
    isSeedUnsaved({ chain, walletFile: wallet }),
    getNotedTransactions(wallet).includes(txId),
    getReadRecords(walletKeyHash(wallet)),
    entries[0]?.walletFile === wallet,
    typeof onCard === "object" && onCard?.walletFile === wallet,
    readFileSync(contactsPath(), "utf8").includes(walletKeyHash(wallet)),
    notesConfigEntry(wallet).enabled,
    findPendingFullScan({ chain, walletFile: wallet })?.walletFile === wallet,
    lastWalletPath === wallet,
    knownWalletAddresses[0]?.walletFile === wallet,
  ].filter(Boolean).length;
}
const ALL = 11;

const moveFrom = (current: string) => setConfig({ dataFolder: { current, former: [] } });

test("all that is known about a wallet follows it to another folder, once", async () => {
  await saveAll(walletIn("/home/ann/.config"));
  moveFrom("/home/ann/.config");
  followMovedFolder();
  assert.equal(await countKnown(walletFile), ALL);
  assert.equal(await countKnown(walletIn("/home/ann/.config")), 0);

  // The user may still open a wallet there.
  setConfig({ lastWalletPath: walletIn("/home/ann/.config") });
  followMovedFolder();
  assert.equal(getConfig().lastWalletPath, walletIn("/home/ann/.config"));
});

for (const isCopied of [true, false]) {
  const place = isCopied ? "its copy" : "its old place, where it was left";
  test(`a wallet in a folder that was copied is known in ${place}`, async () => {
    const former = path.join(dataFolder, "former");
    mkdirSync(path.dirname(walletIn(former)), { recursive: true });
    writeFileSync(walletIn(former), "");
    if (!isCopied) rmSync(walletFile);
    await saveAll(walletIn(former));
    const elsewhere = "/media/usb/Zuderud Eviduv/wallets/Savings.zan";
    setConfig({ monero: { lastWalletPath: elsewhere } });
    moveFrom(former);
    followMovedFolder();
    assert.equal(await countKnown(isCopied ? walletFile : walletIn(former)), ALL);
    assert.equal(getConfig().monero.lastWalletPath, elsewhere);
  });
}

test("finds the wallets of a computer with Windows, whose keys have lost the case of letters", async () => {
  const folder = "C:\\Users\\Ann\\AppData\\Roaming";
  const wallet = `${folder}\\Zuderud Eviduv\\wallets\\Savings.zan`;
  const key = wallet.toLowerCase();
  const scan = { chain, walletFile: wallet, startedAt: 5 } as const;
  setConfig({ notesSync: { [key]: sharing }, pendingFullScan: { [`zano:${key}`]: scan } });
  const write = (key: KeptKey, entries: object) => zano.keptWrite(key, JSON.stringify(entries));
  const sends = [{ amount: "5 ZANO", notedAt: Date.now() }];
  await write("zuderud_eviduv_unknown_sends", { [JSON.stringify([wallet, "Zx", "a"])]: sends });
  await write("zuderud_eviduv_unsaved_seeds", { [`zano:${key.replaceAll("\\", "/")}`]: true });
  await write("zuderud_eviduv_shared_notes", { [hashWalletPath(key)]: { notes: {} } });
  moveFrom(folder);
  followMovedFolder();

  await loadKeptItems();
  assert.ok(notesConfigEntry(walletFile).enabled);
  assert.ok(findPendingFullScan({ chain, walletFile }));
  assert.deepEqual(warnedAsUnknown(payment(walletFile)), ["5 ZANO"]);
  assert.ok(isSeedUnsaved({ chain, walletFile }));
  assert.ok(getReadRecords(walletKeyHash(walletFile)));
});

test("finds the former keys of a wallet on Windows, where its path has lost the case of letters", () => {
  const former = "/home/ann/.config";
  const saved = path.join(dataFolder, walletFile.slice(dataFolder.length).toLowerCase());
  assert.deepEqual(findFormerKeys(saved, { current: dataFolder, former: [former] }), [
    hashWalletPath(walletIn(former)),
  ]);
});

test("paths are rewritten only once, even if a file is damaged", async () => {
  const former = path.join(dataFolder, "former");
  await zano.keptWrite("zuderud_eviduv_swaps", "{");
  moveFrom(former);
  followMovedFolder();
  // The user still pays from the wallet that was left there.
  await loadKeptItems();
  await rememberUnknownSend(payment(walletIn(former)));
  followMovedFolder();
  await loadKeptItems();
  assert.deepEqual(warnedAsUnknown(payment(walletIn(former))), ["5 ZANO"]);
});

test("rewrites a file that another program holds for a moment", async (t) => {
  await saveAll(walletIn("/home/ann/.config"));
  moveFrom("/home/ann/.config");
  const { readFileSync: read } = fs;
  const held = keptItemPath("zuderud_eviduv_unknown_sends");
  let attempts = 0;
  const reading = t.mock.method(fs, "readFileSync", (...args: Parameters<typeof read>) => {
    if (args[0] !== held || ++attempts > 2) return read(...args);
    throw Object.assign(new Error("busy"), { code: "EBUSY" });
  });
  syncBuiltinESMExports();
  followMovedFolder();
  reading.mock.restore();
  syncBuiltinESMExports();
  assert.equal(await countKnown(walletFile), ALL);
});

test("a file that can't be read is rewritten at a later start, with what was added meanwhile", async () => {
  const former = "/home/ann/.config";
  await saveAll(walletIn(former));
  moveFrom(former);
  const files = [keptItemPath("zuderud_eviduv_unknown_sends"), contactsPath()];
  for (const file of files) {
    renameSync(file, `${file}.held`);
    mkdirSync(file);
  }
  followMovedFolder();
  assert.equal(getConfig().lastWalletPath, walletFile);
  for (const file of files) {
    rmdirSync(file);
    renameSync(`${file}.held`, file);
  }
  await loadKeptItems();
  await rememberUnknownSend({ ...payment(walletFile), amount: "7 ZANO" });

  // Meanwhile the folder has moved again.
  moveFrom("/home/ben/.config");
  setConfig({ dataFolder: { ...getConfig().dataFolder!, former: [former], hasRest: true } });
  followMovedFolder();
  await loadKeptItems();
  assert.deepEqual(warnedAsUnknown(payment(walletFile)), ["5 ZANO", "7 ZANO"]);
  assert.ok(readFileSync(contactsPath(), "utf8").includes(walletKeyHash(walletFile)));
  assert.equal(getConfig().dataFolder!.hasRest, false);
});
