import { call, needsPassword, startApplication } from "./support.js";
import assert from "node:assert/strict";
import { after, before, test } from "node:test";
import { setConfig } from "../../../../app/main/config/config.js";
import { getLiveProgram } from "../../../../app/main/monero/running-program.js";
import { walletRpcCall } from "../../../../app/main/monero/rpc/calls.js";
import { pauseScan } from "../../../../app/main/monero/turns.js";
import { findPendingFullScan } from "../../../../app/main/wallets/pending-full-scans.js";
import { moneroIsMissing } from "../../../../peers/monero/index.js";
import { request } from "../../../support/request.js";

const skip = moneroIsMissing;
const XMR = 10n ** 12n;
let application: Awaited<ReturnType<typeof startApplication>>;

interface History {
  in?: object[];
  out?: object[];
  pending?: object[];
}
const everything = { in: true, out: true, pending: true, failed: true, pool: true };
const readHeight = async () =>
  ((await walletRpcCall({ method: "get_height" })).result as { height: number }).height;

const rescan = (password: string, restoreHeight = 0) =>
  request("monero:rescan", { password, restoreHeight });

/** Ends the program as a power failure would. */
async function killProgram(): Promise<void> {
  getLiveProgram()!.child.kill("SIGKILL");
  while ((await request("monero:state")).status !== "stopped") await new Promise(setImmediate);
  await application.start();
}

before(async () => {
  if (skip) return;
  application = await startApplication();
  await application.start();
});
after(() => application?.stop());

test("payments and secrets need a fresh password", { skip }, async () => {
  const { alice, bob, open, confirm } = application;
  await open(alice);
  const pay = () =>
    call<{ tx_hash: string }>("transfer", {
      destinations: [{ address: bob.address, amount: String(XMR) }],
    });
  assert.equal(await pay(), needsPassword);
  assert.equal(await call("query_key"), "monero:rpc: query_key isn't available to the app");
  setConfig({ spendConfirm: false });
  for (const reveal of ["monero:showSeed", "monero:showKeys"] as const) {
    await assert.rejects(request(reveal), { message: needsPassword });
  }
  setConfig({ spendConfirm: true });
  await confirm(alice);
  await call("refresh");
  assert.equal(typeof (await pay()), "object");

  // Until it is mined, a rescan would forget the payment.
  const refused = await rescan(alice.password);
  assert.ok(!refused.ok && /isn't confirmed yet/.test(refused.error));
  await application.network.mine();
});

test("the history stays while the node can't be reached", { skip }, async () => {
  const { alice, open, network } = application;
  await open(alice);
  await call("refresh");
  const history = await call<History>("get_transfers", everything);
  assert.ok(typeof history === "object" && history.in?.length);
  await network.endpoint.close();
  assert.deepEqual(await call("get_transfers", everything), { ...history, pool: null });
  assert.equal(await call("refresh"), "no connection to daemon");
  await network.endpoint.reopen();
  await network.mine();
  assert.equal(typeof (await call("refresh")), "object");
  assert.equal(await readHeight(), (await network.rpc<{ height: number }>("get_info")).height);

  // Changing the wallet aborts the scan, which isn't reported.
  network.endpoint.behaviour.delaysMs = { "/getblocks.bin": 1000 };
  const { requests } = network.endpoint;
  const asked = requests["/getblocks.bin"];
  const scan = call("refresh");
  while (requests["/getblocks.bin"] === asked) await new Promise(setImmediate);
  await pauseScan(async () => {});
  assert.equal(typeof (await scan), "object");
  network.endpoint.behaviour.delaysMs = {};
  network.endpoint.behaviour.servesOtherChain = true;
  assert.match(String(await call("refresh")), /a different chain/);
  network.endpoint.behaviour.servesOtherChain = false;
});

test("a new account outlives the wallet program", { skip }, async () => {
  const { alice, open } = application;
  await open(alice);
  const created = await call<{ account_index: number }>("create_account", { label: "Rent" });
  assert.ok(typeof created === "object");
  await call("label_account", { account_index: created.account_index, label: "Home" });
  await killProgram();
  await open(alice);
  const accounts = await call<{ subaddress_accounts: { label: string }[] }>("get_accounts");
  assert.ok(typeof accounts === "object");
  assert.equal(accounts.subaddress_accounts[created.account_index]?.label, "Home");
});

test("a rescan survives a crash, and never begins without a node", { skip }, async () => {
  const { alice, open, confirm, network } = application;
  await open(alice);
  await call("refresh");
  const tip = await readHeight();
  const wallet = { chain: "monero", walletFile: alice.file } as const;
  const unconfirmed = await rescan(alice.password);
  assert.ok(!unconfirmed.ok && unconfirmed.error === needsPassword);
  await confirm(alice);
  await network.endpoint.close();
  const refused = await rescan(alice.password);
  assert.ok(!refused.ok && /node doesn't answer/.test(refused.error));
  assert.equal(await readHeight(), tip);
  assert.equal(findPendingFullScan(wallet), null);
  await network.endpoint.reopen();

  assert.deepEqual(await rescan(alice.password), { ok: true, stillRunning: true });
  assert.ok(findPendingFullScan(wallet)?.startedAt);
  await network.endpoint.close();
  await killProgram();
  await open(alice);
  const reopened = await readHeight();
  assert.ok(reopened < tip, `${reopened} of ${tip}`);
  await network.endpoint.reopen();
  await call("refresh");
  assert.equal(await readHeight(), tip);
  const found = await call<{ balance: number }>("get_balance");
  assert.ok(typeof found === "object" && found.balance > 0);
});
