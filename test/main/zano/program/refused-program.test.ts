import { prepareZanoPage } from "../../../support/zano-page.js";
import assert from "node:assert/strict";
import { readFileSync, rmSync } from "node:fs";
import { test, type TestContext } from "node:test";
import { describeMissedUpgrade } from "../../../../app/contract/newest-version.js";
import { setConfig } from "../../../../app/main/config/config.js";
import { isAlive } from "../../../../app/main/wallet-program/child-process.js";
import { markFile } from "../../../../app/main/wallet-program/file-mark.js";
import { listCopies } from "../../../../app/main/zano/program/copies.js";
import { storeWallet, walletLogBeside } from "../../../../app/main/zano/program/index.js";
import { getLiveProgram } from "../../../../app/main/zano/program/program.js";
import { request } from "../../../support/request.js";
import { until } from "../../../support/until.js";

const REASON = describeMissedUpgrade("zano");
const state = () => request("simplewallet:state");
const ask = (method: string, params = {}) => request("wallet:rpc", { method, params });

async function readBalance(): Promise<number> {
  const answer = await ask("getbalance");
  if (!answer.ok) throw new Error(answer.error);
  return (answer.data.result as { balance: number }).balance;
}

/** Opens a wallet with a balance that is saved in its file. */
async function openFunded(t: TestContext) {
  const page = await prepareZanoPage(t);
  const { wallet, network } = page;
  setConfig({ spendConfirm: false });
  network.fund(wallet.address, 5n * 10n ** 12n);
  network.mine(20);
  assert.ok((await request("simplewallet:start", wallet)).ok);
  await until("the first scan is saved", async () => (await state()).isRestartDue === true);
  return { ...page, saved: markFile(wallet.walletFile), child: getLiveProgram()!.child };
}

test("a node that refuses the wallet program empties neither the wallet's file nor what the page shows", async (t) => {
  const { wallet, network, saved, child } = await openFunded(t);
  const { walletHeight } = await state();
  const goodNode = await network.addNode();
  network.troubleNode("refuses-programs");
  // The page may ask at any moment.
  const isRefused = () =>
    readBalance().then(
      (balance) => void assert.equal(balance, 5e12),
      (error: Error) => error.message.startsWith(REASON),
    );
  while (!(await isRefused()));
  // Only balances and histories are unknown.
  assert.ok((await ask("getaddress")).ok);
  const destinations = [{ address: wallet.address, amount: 1 }];
  const payment = await ask("transfer", { destinations, fee: 10_000_000_000, mixin: 15 });
  assert.match(String(!payment.ok && payment.error), new RegExp(REASON));
  await storeWallet();
  await until("the state tells it", async () => (await state()).missesUpgrade === true);
  assert.equal((await state()).walletHeight, walletHeight);
  assert.equal(markFile(wallet.walletFile), saved);

  await request("simplewallet:stop");
  await until("the program has ended", () => !isAlive(child) && listCopies().length === 0);
  assert.equal(markFile(wallet.walletFile), saved);

  assert.ok((await request("simplewallet:start", { ...wallet, daemonAddress: goodNode })).ok);
  assert.equal(await readBalance(), 5e12);
  await until("it is connected", async () => (await state()).walletHeight === walletHeight);
  assert.equal((await state()).missesUpgrade, false);
});

test("a refused program that saves before anything else notices doesn't reach the wallet's file", async (t) => {
  const { wallet, network, saved, child } = await openFunded(t);
  const log = walletLogBeside(getLiveProgram()!.launch.simplewalletExePath);
  const start = readFileSync(log, "utf8").length;
  network.troubleNode("refuses-programs");
  const isRefused = () => readFileSync(log, "utf8").includes("GENESIS_MISMATCH", start);
  await until("the program is refused", isRefused);
  await request("simplewallet:stop");
  await until("the program has ended", () => !isAlive(child) && listCopies().length === 0);
  assert.equal(markFile(wallet.walletFile), saved);
});

test("an unlock replaces a refused program, since its node may accept it by now", async (t) => {
  const { wallet, network } = await openFunded(t);
  network.troubleNode("refuses-programs");
  await until("the state tells it", async () => (await state()).missesUpgrade === true);
  // The program reads the whole chain again, and doesn't notice meanwhile that it was told to end.
  network.misbehave(wallet.address, { ignoreTerminate: true });
  network.troubleNode();
  const startedAt = performance.now();
  assert.ok((await request("simplewallet:start", wallet)).ok);
  const ms = performance.now() - startedAt;
  network.misbehave(wallet.address);
  // A program with work to save would get 40 seconds.
  assert.ok(ms < 30_000, `after ${ms} ms`);
  assert.equal(await readBalance(), 5e12);
});

test("a refused program that doesn't end doesn't make the next wallet look refused", async (t) => {
  const { wallet, network, child } = await openFunded(t);
  const other = network.createWallet(`${wallet.walletFile}-other.zan`, "other one");
  const { file: walletFile, password } = other;
  const daemonAddress = await network.addNode();
  network.misbehave(wallet.address, { ignoreTerminate: true });
  network.troubleNode("refuses-programs");
  await until("the state tells it", async () => (await state()).missesUpgrade === true);
  assert.ok((await request("simplewallet:start", { walletFile, password, daemonAddress })).ok);
  assert.ok(!isAlive(child));
  assert.equal(await readBalance(), 0);
});

test("a wallet whose file is gone is kept even if its program was refused", async (t) => {
  const { wallet, network, child } = await openFunded(t);
  network.troubleNode("refuses-programs");
  await until("the state tells it", async () => (await state()).missesUpgrade === true);
  rmSync(wallet.walletFile);
  await request("simplewallet:stop");
  await until("the program has ended", () => !isAlive(child));
  await until("the wallet has another name", async () => (await state()).keptAs !== undefined);
});

test("a rescan on a node that refuses the program gives the reason, and changes nothing", async (t) => {
  const { wallet, network } = await openFunded(t);
  await request("simplewallet:stop");
  await until("the wallet is saved", () => listCopies().length === 0);
  const saved = markFile(wallet.walletFile);
  network.troubleNode("refuses-programs");
  await assert.rejects(request("wallet:rescan", wallet), { message: REASON });
  assert.equal(markFile(wallet.walletFile), saved);
});
