import { dataFolder } from "../../../support/data-folder.js";
import assert from "node:assert/strict";
import { copyFileSync, mkdirSync, readFileSync, rmdirSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { after, afterEach, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { getConfig, setConfig } from "../../../../app/main/config/config.js";
import { getUserDataPaths } from "../../../../app/main/config/folders.js";
import "../../../../app/main/ipc/index.js";
import "../../../../app/main/ethereum/requests/index.js";
import { recordKnownWalletAddress } from "../../../../app/main/wallets/known-wallets.js";
import { startEthereum } from "../../../../peers/ethereum/index.js";
import { request } from "../../../support/request.js";
import { letDriveSleep } from "../../../support/sleeping-drive.js";
import { temporaryFolder } from "../../../support/temporary-folder.js";

const password = "correct horse";
const mnemonic = `${"abandon ".repeat(11)}about`;
const needsPassword = {
  message: "authorization_required: this operation needs a fresh password confirmation",
};
const noWallet = { message: "No Ethereum wallet is open" };
const network = await startEthereum();
setConfig({ ...network.settings, spendConfirm: true });
afterEach(() => request("eth:close"));
after(() => network.stop());

test("saves a new wallet in its folder, remembers it, and never overwrites it", async () => {
  const made = await request("eth:generate", { name: "Savings", password, words: 24 });
  const { walletFile, address } = made;
  assert.equal(walletFile, path.join(getUserDataPaths().ethereumWalletsDir, "Savings.ethw"));
  assert.equal(getConfig().ethereum.lastWalletPath, walletFile);
  const content = readFileSync(walletFile);
  const exists = { message: "An Ethereum wallet with that name already exists" };
  await assert.rejects(request("eth:generate", { name: "Savings", password }), exists);
  await assert.rejects(request("eth:restore", { walletFile, password, mnemonic }), exists);
  assert.deepEqual(readFileSync(walletFile), content);
  const elsewhere = path.join(dataFolder, "wallet.json");
  await assert.rejects(request("eth:generate", { walletFile: elsewhere, password }), {
    message: "Ethereum wallet files must end in .ethw",
  });
  const opened = await request("eth:open", { password });
  assert.deepEqual([opened.walletFile, opened.address], [walletFile, address]);
  assert.equal(opened.state.status, "connecting");
});

test("the phrase and payments need a fresh confirmation of the open wallet's password", async () => {
  await assert.rejects(request("eth:send", { planId: "" }), needsPassword);
  const { walletFile } = await request("eth:restore", { name: "Restored", password, mnemonic });
  await request("eth:open", { password });

  await assert.rejects(request("eth:showSeed"), needsPassword);
  await assert.rejects(request("eth:send", { planId: "" }), needsPassword);
  assert.ok((await request("wallet:verifyPassword", { walletFile, password })).ok);
  assert.equal((await request("eth:showSeed")).mnemonic, mnemonic);
  await assert.rejects(request("eth:send", { planId: "" }), /preview has expired/);

  // A wrong password for another wallet neither closes the open one nor ends the confirmation.
  await assert.rejects(request("eth:open", { password: "wrong" }), /Wrong password/);
  assert.equal((await request("eth:showSeed")).wordCount, 12);

  setConfig({ spendConfirm: false });
  await request("wallet:clearAuthorization");
  await assert.rejects(request("eth:send", { planId: "" }), /preview has expired/);
  await assert.rejects(request("eth:showSeed"), needsPassword);
  setConfig({ spendConfirm: true });

  await request("wallet:verifyPassword", { walletFile, password });
  await request("eth:close");
  await assert.rejects(request("eth:showSeed"), needsPassword);
  // Showing the phrase of a wallet that isn't open needs its password.
  assert.equal((await request("eth:showSeed", { walletFile, password })).mnemonic, mnemonic);
  await assert.rejects(
    request("eth:showSeed", { walletFile, password: "wrong" }),
    /Wrong password/,
  );
  await assert.rejects(request("eth:accounts"), noWallet);
  assert.equal((await request("eth:state")).status, "stopped");
});

test("remembers the chosen account's address for the open wallet", async () => {
  const { walletFile } = await request("eth:restore", { name: "Open", password, mnemonic });
  await request("eth:open", { password });
  const { account } = await request("eth:addAccount", { label: " Rent \n money " });
  assert.deepEqual([account.index, account.label], [1, "Rent money"]);
  // This becomes the last wallet without being opened.
  await request("eth:generate", { name: "Another", password });
  assert.deepEqual(await request("eth:selectAccount", { index: 1 }), {
    ok: true,
    address: account.address,
    index: 1,
  });
  const known = getConfig().knownWalletAddresses.find((entry) => entry.walletFile === walletFile);
  assert.equal(known?.address, account.address);
  await assert.rejects(request("eth:selectAccount", { index: 7 }), { message: "No such account" });
  await request("eth:renameAccount", { index: 1, label: " " });
  const { accounts, activeIndex } = await request("eth:accounts");
  assert.deepEqual([accounts[1]!.label, activeIndex], ["Account 2", 1]);
});

test("offers a new wallet's address at once, and never that of a deleted one with its name", async () => {
  const offers = async (address: string) =>
    (await request("wallets:knownAddresses")).some((known) => known.address === address);
  const { walletFile, address } = await request("eth:generate", { name: "Deleted", password });
  assert.ok(await offers(address));
  rmSync(walletFile);
  assert.ok(!(await offers(address)));
  const next = await request("eth:generate", { name: "Deleted", password });
  assert.ok(!(await offers(address)));
  assert.ok(await offers(next.address));
});

test("offers the address of a wallet on a drive that isn't connected", async () => {
  const drive = path.join(dataFolder, "drive");
  const walletFile = path.join(drive, "savings.ethw");
  const address = `0x${"5".repeat(40)}`;
  recordKnownWalletAddress({ chain: "ethereum", walletFile, address });
  const isOffered = async () =>
    (await request("wallets:knownAddresses")).some((known) => known.address === address);
  assert.ok(await isOffered());
  mkdirSync(drive);
  assert.ok(!(await isOffered()));
  writeFileSync(walletFile, "");
  assert.ok(await isOffered());
});

test("adds or renames an account only where the wallet file can be saved", async () => {
  const { walletFile } = await request("eth:generate", { name: "Full disk", password });
  await request("eth:open", { password });
  // Blocks the file that is written first.
  const obstacle = `${walletFile}.${process.pid}.tmp`;
  mkdirSync(obstacle);
  const notSaved = /^Error: The change could not be saved in the wallet file, so nothing was/;
  await assert.rejects(request("eth:addAccount"), notSaved);
  await assert.rejects(request("eth:renameAccount", { index: 0, label: "Rent" }), notSaved);
  const { accounts } = await request("eth:accounts");
  assert.deepEqual(
    accounts.map(({ label }) => label),
    ["Account 1"],
  );
  rmdirSync(obstacle);
  assert.equal((await request("eth:addAccount")).account.index, 1);
});

test(
  "tokens are added, hidden, shown again and removed while a wallet is open",
  { timeout: 30_000 },
  async () => {
    const { USDT } = network.tokens;
    const coin = { address: `0x${"c0".repeat(20)}`, symbol: "COIN", name: "Coin", decimals: 2 };
    const { address } = await network.addToken(coin);
    await assert.rejects(request("eth:addToken", { address }), noWallet);
    await request("eth:restore", { name: "Tokens", password, mnemonic });
    await request("eth:open", { password });
    const shows = async (expected: string) => {
      for (let shown = ""; shown !== expected; await sleep(10)) {
        const { balance } = await request("eth:state");
        const tokens = balance?.tokens.filter(({ hidden }) => !hidden) ?? [];
        shown = tokens.map(({ symbol }) => symbol).join(" ");
      }
    };
    const { address: owner } = await request("eth:receiveAddress");
    await network.fund(owner, 2n ** 64n, address);
    await network.mine();
    // More than one request holds, with an address that has no contract.
    const addresses = [...Array<string>(250).fill(USDT.address), owner, address];
    const { balances } = await request("eth:tokenBalances", { addresses });
    assert.equal(balances.length, 252);
    assert.deepEqual(balances.slice(-3), ["0", null, String(2n ** 64n)]);

    await request("eth:hideToken", { address: USDT.address });
    const { token } = await request("eth:addToken", { address });
    assert.deepEqual([token.symbol, token.decimals, token.custom], ["COIN", 2, true]);
    await shows("USDC DAI COIN");
    await request("eth:addToken", { address: USDT.address.toLowerCase() });
    await request("eth:hideToken", { address });
    await shows("USDT USDC DAI");
    await request("eth:removeToken", { address });
    const { balance } = await request("eth:state");
    assert.equal(balance?.tokens.length, 3);
  },
);

test(
  "a wallet opens once its drive is awake, unless it was closed meanwhile",
  { skip: process.platform === "win32" && "needs a named pipe" },
  async () => {
    const made = await request("eth:restore", { name: "Asleep", password, mnemonic });
    const walletFile = path.join(temporaryFolder(), "savings.ethw");
    copyFileSync(made.walletFile, walletFile);
    letDriveSleep(walletFile);
    const cancelled = assert.rejects(request("eth:open", { walletFile, password }), /was closed/);
    await request("eth:close");
    const opened = request("eth:open", { walletFile, password });
    await cancelled;
    assert.equal((await request("eth:state")).status, "stopped");
    assert.equal((await opened).walletFile, walletFile);
  },
);
