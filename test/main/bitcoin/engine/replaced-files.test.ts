/*
 * Moves real wallet files around under the engine and checks that payment records belong to the
 * wallet and not to its file name. Each test starts from a wallet on its own test network, renames
 * or replaces the file, and opens a path again. openWallet uses the original path unless it is
 * given another, so the same call can open a different wallet after a swap.
 */
import { pay, PASSWORD, PAYEE, prepareFundedWallet, prepareWallet, until } from "./support.js";
import assert from "node:assert/strict";
import { existsSync, readdirSync, renameSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import {
  close,
  createWalletFile,
  getBitcoinState,
  getReceiveAddress,
  getSeedForDisplay,
  restoreWalletFile,
} from "../../../../app/main/bitcoin/engine/index.js";

const newWallet = (walletFile: string) =>
  ({ walletFile, password: PASSWORD, network: "signet" }) as const;
const listPending = () => getBitcoinState().pendingSends.map(({ txid }) => txid);
/**
 * Finds the wallet file itself and anything named after it, such as a file ending in
 * .btcw.pending. A copy ending in -away.btcw doesn't start with the full name and isn't counted.
 */
const findBeside = (walletFile: string) =>
  readdirSync(path.dirname(walletFile)).filter((name) =>
    name.startsWith(path.basename(walletFile)),
  );

test("pending payments follow a renamed or restored wallet, and not its name", async (t) => {
  const { network, openWallet, walletFile } = await prepareFundedWallet(t);
  // The seed can be read only while the wallet is open, and the restore at the end needs it.
  const { mnemonic } = getSeedForDisplay();
  const { txid } = await pay(PAYEE, 50_000);
  close();
  // Only the wallet's own records can name the payment now.
  network.behaviour.connections = "refused";
  const renamed = walletFile.replace(".btcw", " old.btcw");
  renameSync(walletFile, renamed);
  // Without a mnemonic this makes a different wallet under the old name. It must neither list the
  // payment nor report a problem with its records.
  createWalletFile(newWallet(walletFile));
  await openWallet();
  assert.deepEqual([listPending(), getBitcoinState().recordsNotice], [[], null]);
  await openWallet({ walletFile: renamed });
  assert.deepEqual(listPending(), [txid]);

  renameSync(walletFile, `${walletFile}.deleted`);
  // The same seed in a new file is the same wallet, so the payment is listed again.
  restoreWalletFile({ ...newWallet(walletFile), mnemonic });
  await openWallet();
  assert.deepEqual([listPending(), getBitcoinState().recordsNotice], [[txid], null]);
});

test("an open wallet leaves nothing beside another wallet that has taken its name", async (t) => {
  const { openWallet, walletFile } = await prepareFundedWallet(t);
  const away = walletFile.replace(".btcw", "-away.btcw");
  // The wallet stays open while its file moves away. Payments are refused from then on, first with
  // no file at the old path and later with another wallet's file there.
  renameSync(walletFile, away);
  await assert.rejects(pay(PAYEE, 50_000), /payment was not sent\. The wallet's file.* was moved/);
  createWalletFile(newWallet(walletFile));
  const before = findBeside(walletFile);
  assert.deepEqual(before, [path.basename(walletFile)]);
  await assert.rejects(pay(PAYEE, 50_000), /payment was not sent\. The wallet's file.* was moved/);
  close();
  assert.deepEqual(findBeside(walletFile), before);

  await openWallet({ walletFile: away });
  // openWallet returns as soon as a server is known, which can be before the coins are, and a
  // payment needs coins.
  await until(({ balance }) => balance);
  await pay(PAYEE, 50_000);
  assert.ok(existsSync(`${away}.pending`));
});

test("an older wallet in the place of a new one isn't taken for new", async (t) => {
  const { network, openWallet, walletFile } = await prepareWallet(t);
  const older = `${walletFile}.older.btcw`;
  network.createWallet(older, PASSWORD, { transactions: 3 });
  // Overwrites the file that prepareWallet has just created. If the engine remembered only that
  // this path held a new wallet, it would call the address unused.
  renameSync(older, walletFile);
  network.behaviour.greetsOnly = "silence";
  await openWallet();
  assert.equal(getReceiveAddress().mayBeUsed, true);
});
