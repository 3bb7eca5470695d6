import { prepareZanoPage } from "../../../support/zano-page.js";
import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { setConfig } from "../../../../app/main/config/config.js";
import { setSimplewalletState } from "../../../../app/main/zano/program/index.js";
import { request } from "../../../support/request.js";

const ZANO = 10n ** 12n;

test("a payment needs a fresh password, is saved at once, and isn't reported as failed when it may have gone out", async (t) => {
  const { wallet, network, confirm } = await prepareZanoPage(t);
  for (let i = 0; i < 3; i++) network.fund(wallet.address, 5n * ZANO);
  network.mine(11);
  await request("simplewallet:start", wallet);

  const ask = (method: string, params = {}) =>
    request("wallet:rpc", { method, params, timeoutMs: 1000 });
  const balance = async () => {
    const answer = await ask("getbalance");
    assert.ok(answer.ok);
    return (answer.data.result as { unlocked_balance: number }).unlocked_balance;
  };
  const pay = () => {
    const destinations = [{ address: wallet.address, amount: Number(ZANO) }];
    return ask("transfer", { destinations, fee: 10_000_000_000, mixin: 15 });
  };
  while (!(await balance())) await sleep(10);

  const refused = await pay();
  assert.ok(!refused.ok && refused.error.startsWith("authorization_required"));
  await confirm();
  let saved = readFileSync(wallet.walletFile);
  const untilSaved = async () => {
    while (readFileSync(wallet.walletFile).equals(saved)) await sleep(10);
    saved = readFileSync(wallet.walletFile);
  };
  assert.ok((await pay()).ok);
  await untilSaved();

  network.misbehave(wallet.address, { cutTransfer: "paid" });
  const lost = await pay();
  assert.ok(!lost.ok);
  assert.match(lost.error, /^\[SEND_OUTCOME_UNKNOWN\] [^]+\n\nsimplewallet status: running/);
  await untilSaved();
  network.misbehave(wallet.address);

  setConfig({ spendConfirm: false });
  await request("wallet:clearAuthorization");
  assert.ok((await pay()).ok);

  const seed = await ask("get_restore_info");
  assert.ok(!seed.ok && seed.error.includes("isn't available"));
  await request("simplewallet:stop");
  while ((await request("simplewallet:state")).status !== "stopped") await sleep(10);
  const closed = await pay();
  assert.ok(!closed.ok && closed.error.startsWith("No Zano wallet backend is running."));
});

test("a payment that loses its node is reported as failed only if none was sent", async (t) => {
  const { wallet, network, confirm } = await prepareZanoPage(t);
  for (let i = 0; i < 3; i++) network.fund(wallet.address, 5n * ZANO);
  network.mine(11);
  await request("simplewallet:start", wallet);
  const balance = async () => {
    const answer = await request("wallet:rpc", { method: "getbalance" });
    return answer.ok && (answer.data.result as { balance: number }).balance;
  };
  const friend = network.createWallet(`${wallet.walletFile}.friend`, "right one");
  const pay = async () => {
    const destinations = [{ address: friend.address, amount: Number(ZANO) }];
    const params = { destinations, fee: 10_000_000_000, mixin: 15 };
    const answer = await request("wallet:rpc", { method: "transfer", params });
    return answer.ok ? "paid" : answer.error;
  };
  while ((await balance()) !== 15 * Number(ZANO)) await sleep(10);
  await confirm();

  const notSent = /^no_connection_to_daemon: [^\n]+ nothing was sent\n/;
  network.troubleNode("down");
  assert.match(await pay(), notSent);
  await assert.rejects(request("wallet:checkNode"), /^Error: no_connection_to_daemon/);
  const swap = await request("wallet:rpc", { method: "ionic_swap_generate_proposal" });
  assert.match(swap.ok ? "" : swap.error, notSent);
  network.troubleNode();
  setSimplewalletState({ daemonLinkDown: true });
  assert.match(await pay(), notSent);
  setSimplewalletState({ daemonLinkDown: false });

  network.setFrozen(true);
  const frozen = /^tx_freeze_period: /;
  assert.match(await pay(), frozen);
  const signed = await request("wallet:rpc", { method: "ionic_swap_generate_proposal" });
  assert.match(signed.ok ? "" : signed.error, frozen);
  network.setFrozen(false);

  const late = pay();
  await request("wallet:clearAuthorization");
  assert.match(await late, /^authorization_required/);
  await confirm();

  network.troubleNode("loses-replies");
  assert.match(await pay(), /^\[SEND_OUTCOME_UNKNOWN\] [^]+no connection to daemon\n/);
  network.troubleNode();
  while ((await balance()) !== 13.99 * Number(ZANO)) await sleep(10);
});
