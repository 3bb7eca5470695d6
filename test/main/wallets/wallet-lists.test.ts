import { dataFolder } from "../../support/data-folder.js";
import assert from "node:assert/strict";
import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { getUserDataPaths } from "../../../app/main/config/folders.js";
import { setConfig } from "../../../app/main/config/config.js";
import { lastWalletChange } from "../../../app/main/config/last-wallet.js";
import { recordKnownWalletAddress } from "../../../app/main/wallets/known-wallets.js";
import { listWallets } from "../../../app/main/wallets/wallet-lists.js";

const { walletsDir, moneroWalletsDir, bitcoinWalletsDir } = getUserDataPaths();

function createFiles(folder: string, ...names: string[]): void {
  mkdirSync(folder, { recursive: true });
  for (const name of names) writeFileSync(path.join(folder, name), "");
}

const namesOf = (wallets: { name: string }[]) => wallets.map(({ name }) => name);

test("lists the wallets of a chain's folder and the one used last", () => {
  createFiles(walletsDir, "b.zan", "A.ZAN", ".hidden.zan", ".zan", "notes.txt");
  mkdirSync(path.join(walletsDir, "folder.zan"));
  createFiles(dataFolder, "old wallet.dat");
  const last = path.join(dataFolder, "old wallet.dat");
  setConfig({ lastWalletPath: ` ${last} ` });
  assert.deepEqual(listWallets("zano"), [
    { name: "A", walletFile: path.join(walletsDir, "A.ZAN") },
    { name: "b", walletFile: path.join(walletsDir, "b.zan") },
    { name: "old wallet.dat", walletFile: last },
  ]);

  setConfig({ lastWalletPath: `${walletsDir}/../wallets/b.zan` });
  assert.deepEqual(namesOf(listWallets("zano")), ["A", "b"]);
  setConfig({ lastWalletPath: null as unknown as string });
  assert.deepEqual(namesOf(listWallets("zano")), ["A", "b"]);
});

test("Bitcoin and Ethereum wallets have their own format, wherever they are", () => {
  createFiles(bitcoinWalletsDir, "a.btcw", "a.btcw.pending");
  createFiles(dataFolder, "z.btcw", "z.json");
  setConfig({ bitcoin: { lastWalletPath: path.join(dataFolder, "z.btcw") } });
  assert.deepEqual(namesOf(listWallets("bitcoin")), ["a", "z"]);
  setConfig({ ethereum: { lastWalletPath: path.join(dataFolder, "z.json") } });
  assert.deepEqual(listWallets("ethereum"), []);
});

test("a wallet from another folder stays listed after the next one is opened, until it is deleted", () => {
  const folder = path.join(dataFolder, "elsewhere");
  createFiles(folder, "first.zan", "second.zan");
  for (const name of ["first", "deleted", "second"]) {
    const walletFile = path.join(folder, `${name}.zan`);
    recordKnownWalletAddress({ chain: "zano", walletFile, address: `Zx${name}` });
    setConfig({ lastWalletPath: walletFile });
  }
  assert.deepEqual(namesOf(listWallets("zano")), ["A", "b", "first", "second"]);
  assert.ok(!namesOf(listWallets("bitcoin")).includes("first"));

  // Two wallets of the same name are told apart by their folders.
  createFiles(folder, "b.zan");
  recordKnownWalletAddress({
    chain: "zano",
    walletFile: path.join(folder, "b.zan"),
    address: "Zx",
  });
  assert.deepEqual(namesOf(listWallets("zano")), ["A", "b", "b (elsewhere)", "first", "second"]);
  setConfig({ knownWalletAddresses: [] });
});

test("the wallet used last stays listed while its drive isn't connected", () => {
  const cases = [
    ["zano", path.join(dataFolder, "stick", "far.zan"), true],
    ["bitcoin", path.join(dataFolder, "stick", "far.btcw"), true],
    ["bitcoin", path.join(dataFolder, "stick", "far.txt"), false],
    ["ethereum", path.join(dataFolder, "stick", "far.ethw"), true],
    // The folder of the wallets is always there, so this one was deleted.
    ["zano", path.join(walletsDir, "far.zan"), false],
    ["zano", "", false],
  ] as const;
  for (const [chain, lastWalletPath, isListed] of cases) {
    setConfig(lastWalletChange(chain, lastWalletPath));
    const listed = listWallets(chain).filter(({ name }) => !["A", "a", "b"].includes(name));
    assert.deepEqual(listed, isListed ? [{ name: "far", walletFile: lastWalletPath }] : []);
  }
});

test("lists the files of a Monero wallet as one wallet", () => {
  assert.deepEqual(listWallets("monero"), []);
  createFiles(moneroWalletsDir, "w", "w.keys", "w.address.txt", "b.KEYS", "Z", ".x.keys");
  assert.deepEqual(namesOf(listWallets("monero")), ["b", "w", "Z"]);
  assert.equal(listWallets("monero")[1]?.walletFile, path.join(moneroWalletsDir, "w"));

  // Interrupted saves leave such files.
  createFiles(moneroWalletsDir, "w.new", "w.keys.new", "first save.keys.new");
  createFiles(moneroWalletsDir, "so named.new", "so named.new.keys");
  assert.deepEqual(namesOf(listWallets("monero")), ["b", "first save", "so named.new", "w", "Z"]);
});

test("sorts numbers in names as numbers", () => {
  createFiles(getUserDataPaths().ethereumWalletsDir, "Trip 10.ethw", "trip 2.ethw", "Trip.ethw");
  createFiles(moneroWalletsDir, "Trip 10.keys", "trip 2.keys", "Trip.keys");
  for (const chain of ["ethereum", "monero"] as const) {
    const trips = namesOf(listWallets(chain)).filter((name) => /trip/i.test(name));
    assert.deepEqual(trips, ["Trip", "trip 2", "Trip 10"], chain);
  }
});
