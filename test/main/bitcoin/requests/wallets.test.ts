/*
 * Sends wallet requests the way a page does and checks what reaches the disk, the settings and the
 * answers. The bare imports are there for their side effects, and a local Electrum server stands
 * behind the wallet on signet. The tests run one after another and share the settings and the
 * wallets folder, so each puts back what a later one relies on. Only the open wallet is closed
 * between them automatically.
 */
import { dataFolder } from "../../../support/data-folder.js";
import assert from "node:assert/strict";
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { after, afterEach, test } from "node:test";
import type { BitcoinState } from "../../../../app/contract/records/bitcoin.js";
import { getConfig, setConfig } from "../../../../app/main/config/config.js";
import { getUserDataPaths } from "../../../../app/main/config/folders.js";
import "../../../../app/main/ipc/index.js";
import "../../../../app/main/bitcoin/requests/index.js";
import { startElectrum } from "../../../../peers/electrum/index.js";
import { request } from "../../../support/request.js";

const password = "correct horse";
/**
 * The same refusal is expected for the phrase and for payments, whether the confirmation is
 * missing, cleared or ended by closing the wallet.
 */
const needsPassword = {
  message: "authorization_required: this operation needs a fresh password confirmation",
};
/**
 * It must be running before the settings are made, as they need its address.
 */
const network = await startElectrum();
setConfig({
  bitcoin: { network: "signet", electrumServers: [network.server] },
  spendConfirm: true,
});
// Also runs after a failed test, so the next one doesn't start with that wallet open.
afterEach(() => request("btc:close"));
after(() => network.stop());

test("saves a new wallet in its folder, remembers it, and never overwrites it", async () => {
  const { walletFile } = await request("btc:generate", { name: "Savings", password, words: 24 });
  assert.equal(walletFile, path.join(getUserDataPaths().bitcoinWalletsDir, "Savings.btcw"));
  assert.equal(getConfig().bitcoin.lastWalletPath, walletFile);
  // Read before the refused attempts, to show afterwards that neither of them touched the file.
  const content = readFileSync(walletFile);
  const exists = { message: "A Bitcoin wallet with that name already exists" };
  await assert.rejects(request("btc:generate", { name: "Savings", password }), exists);
  // The phrase is a valid one of twelve words, so the existing file is the only reason to refuse
  // it.
  await assert.rejects(
    request("btc:restore", { walletFile, password, mnemonic: "abandon ".repeat(11) + "about" }),
    exists,
  );
  assert.deepEqual(readFileSync(walletFile), content);
  const elsewhere = path.join(dataFolder, "wallet.json");
  await assert.rejects(request("btc:generate", { walletFile: elsewhere, password }), {
    message: "Bitcoin wallet files must end in .btcw",
  });
  assert.deepEqual(
    (await request("btc:listWallets")).map(({ name }) => name),
    ["Savings"],
  );
});

test("offers a new wallet's address before it is opened", async () => {
  const { walletFile } = await request("btc:generate", { name: "Fresh", password });
  // Asked before opening, as opening could itself make the address known.
  const known = await request("wallets:knownAddresses");
  await request("btc:open", { walletFile, password });
  const { address } = await request("btc:getReceiveAddress");
  assert.equal(known.find((wallet) => wallet.walletFile === walletFile)?.address, address);
  // The next test expects this list to be empty, and the new wallets have filled it.
  setConfig({ knownWalletAddresses: [] });
});

test("the phrase and payments need a fresh confirmation of the open wallet's password", async () => {
  const mnemonic = "abandon ".repeat(11) + "about";
  const { walletFile } = await request("btc:restore", { name: "Restored", password, mnemonic });
  // No file is named: the wallet that was restored last is the one that opens.
  const opened = await request("btc:open", { password });
  assert.deepEqual([opened.walletFile, opened.network], [walletFile, "signet"]);
  const { address } = await request("btc:getReceiveAddress");
  // The published example of BIP84 with the test networks' coin type.
  assert.equal(address, "tb1q6rz28mcfaxtmd6v789l9rrlrusdprr9pqcpvkl");
  // Nothing has been read yet, and others may know a restored wallet's addresses.
  assert.deepEqual(getConfig().knownWalletAddresses, []);

  await assert.rejects(request("btc:showSeed"), needsPassword);
  // No payment has been planned, yet the missing password is reported first. Once it is confirmed,
  // the same request fails for want of a plan.
  await assert.rejects(request("btc:send", { planId: "" }), needsPassword);
  assert.ok((await request("wallet:verifyPassword", { walletFile, password })).ok);
  // One confirmation serves several requests; the phrase is shown again below without another.
  assert.equal((await request("btc:showSeed")).mnemonic, mnemonic);
  await assert.rejects(request("btc:send", { planId: "" }), /preview has expired/);

  // A wrong password for another wallet neither closes the open one nor ends the confirmation.
  await assert.rejects(request("btc:open", { password: "wrong" }), /Wrong password/);
  assert.equal((await request("btc:showSeed")).wordCount, 12);

  // This setting frees payments from the confirmation, but not the phrase.
  setConfig({ spendConfirm: false });
  // Without this, the earlier confirmation would still count and hide what the setting does.
  await request("wallet:clearAuthorization");
  await assert.rejects(request("btc:send", { planId: "" }), /preview has expired/);
  await assert.rejects(request("btc:showSeed"), needsPassword);
  setConfig({ spendConfirm: true });

  await request("wallet:verifyPassword", { walletFile, password });
  // Closing comes right after a confirmation, to show that it ends with the wallet.
  await request("btc:close");
  await assert.rejects(request("btc:showSeed"), needsPassword);
  // Showing the phrase of a wallet that isn't open needs its password.
  assert.equal((await request("btc:showSeed", { walletFile, password })).mnemonic, mnemonic);
  await assert.rejects(
    request("btc:showSeed", { walletFile, password: "wrong" }),
    /Wrong password/,
  );
  await assert.rejects(request("btc:balance"), { message: "No Bitcoin wallet is open" });
  // `satisfies` checks the type when compiling and does nothing at run time.
  assert.equal(((await request("btc:state")) satisfies BitcoinState).status, "stopped");
});

test("creates a wallet even if the settings can't remember it", async () => {
  const { configPath } = getUserDataPaths();
  // Kept in memory, since the file itself makes way for a folder.
  const saved = readFileSync(configPath);
  rmSync(configPath);
  // No user can write a file there, not even root.
  mkdirSync(path.join(configPath, "in the way"), { recursive: true });
  try {
    const { walletFile } = await request("btc:generate", { name: "Unremembered", password });
    assert.ok(existsSync(walletFile));
    // The file is named here because the settings couldn't remember it.
    assert.equal((await request("btc:open", { walletFile, password })).walletFile, walletFile);
    assert.equal((await request("btc:getReceiveAddress")).mayBeUsed, undefined);
  } finally {
    // By now the path is a folder with another one inside, which only a recursive removal deletes.
    // It has to go before the file can be written back.
    rmSync(configPath, { recursive: true });
    writeFileSync(configPath, saved);
  }
});
