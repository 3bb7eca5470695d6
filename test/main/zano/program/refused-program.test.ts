/*
 * Follows a wallet whose node starts to refuse the wallet program, working through the page's
 * requests. Height and balance must survive the refusal, saves and a restart, a payment must fail
 * with the upgrade notice, and a start with a good node must clear the condition.
 */
import { prepareZanoPage } from "../../../support/zano-page.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { describeMissedUpgrade } from "../../../../app/contract/newest-version.js";
import { setConfig } from "../../../../app/main/config/config.js";
import { storeWallet } from "../../../../app/main/zano/program/index.js";
import { request } from "../../../support/request.js";
import { until } from "../../../support/until.js";

const state = () => request("simplewallet:state");
const ask = (method: string, params = {}) => request("wallet:rpc", { method, params });

/**
 * `request` reports failure in its answer, so this turns it into an exception that fails the test.
 */
async function readBalance(): Promise<number> {
  const answer = await ask("getbalance");
  if (!answer.ok) throw new Error(answer.error);
  return (answer.data.result as { balance: number }).balance;
}

test("a node that refuses the wallet program takes nothing from the wallet", async (t) => {
  const { wallet, network } = await prepareZanoPage(t);
  setConfig({ spendConfirm: false });
  network.fund(wallet.address, 5n * 10n ** 12n);
  network.mine(20);
  assert.ok((await request("simplewallet:start", wallet)).ok);
  await until("the first scan is saved", async () => (await state()).isRestartDue === true);
  // No blocks are mined after this, so the same height is expected to the end.
  const { walletHeight } = await state();
  const goodNode = await network.addNode();

  // The first round meets the refusal in a running program, the second in one that starts under
  // it.
  for (const isRestarted of [false, true]) {
    network.troubleNode("refuses-programs");
    if (isRestarted) {
      await request("simplewallet:stop");
      assert.ok((await request("simplewallet:start", wallet)).ok);
    }
    await until("the state tells it", async () => (await state()).missesUpgrade === true);
    assert.equal((await state()).walletHeight, walletHeight);
    assert.equal(await readBalance(), 5e12);
    // Writes the wallet while it is refused, so the next start reads a file saved in that
    // condition.
    await storeWallet();
  }
  const destinations = [{ address: wallet.address, amount: 1 }];
  const payment = await ask("transfer", { destinations, fee: 10_000_000_000, mixin: 15 });
  // If the payment succeeded, the text would be "false", which doesn't match the notice.
  assert.match(String(!payment.ok && payment.error), new RegExp(describeMissedUpgrade("zano")));

  assert.ok((await request("simplewallet:start", { ...wallet, daemonAddress: goodNode })).ok);
  assert.equal(await readBalance(), 5e12);
  assert.equal((await state()).walletHeight, walletHeight);
  await until("it is connected", async () => (await state()).isScanning === false);
  assert.equal((await state()).missesUpgrade, false);
});
