/*
 * Tests how an open wallet deals with a server that has fallen behind and with a lost connection.
 * Both tests use local Electrum servers and wait with until for the engine's state to change, as
 * the engine notices such things in the background.
 */
import { PAYEE, prepareFundedWallet, prepareWallet, until } from "./support.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  getBitcoinState,
  getReceiveAddress,
  prepareSend,
  send,
} from "../../../../app/main/bitcoin/engine/index.js";
import { getSession } from "../../../../app/main/bitcoin/engine/session.js";
import { startElectrum } from "../../../../peers/electrum/index.js";

test("leaves a server that stands still at an old block, and shows the money that it didn't know", async (t) => {
  const { network, openWallet } = await prepareWallet(t);
  const stopped = await startElectrum({ chain: network.chain });
  t.after(() => stopped.stop());
  stopped.behaviour.stoppedAt = network.chain.height();
  await openWallet({
    serversFor: () => [stopped.server, network.server],
    preferredFor: () => stopped.server,
  });
  network.fund(getReceiveAddress().address, 70_000n);
  // The time in a block's header is in seconds.
  await new Promise((resolve) => setTimeout(resolve, 1_000));
  // Two blocks, as findServerAhead doesn't count a lead of one. The stopped server shows neither
  // of them.
  network.mine(2);
  assert.deepEqual(getBitcoinState().server, stopped.server);
  const { server } = await until(({ balance }) => balance?.confirmedSat === "70000");
  assert.deepEqual(server, network.server);
});

test("a payment connects again at once when the connection was lost", async (t) => {
  // The backoff may grow to 60 seconds, so a payment that merely waited for the next attempt could
  // hang here.
  const { network } = await prepareFundedWallet(t, { timing: { maxBackoffMs: 60_000 } });
  const lose = async () => {
    network.disconnect();
    // Without this wait, the next step could still find the old connection marked as connected and
    // not test the reconnect.
    await until(() => !getSession()!.manager.connected);
  };
  await lose();
  const { planId } = await prepareSend({
    toAddress: PAYEE,
    amountSat: "50000",
    feeRateSatPerVb: 2,
  });
  await lose();
  const { txid } = await send({ planId });
  assert.equal(network.mempool()[0]?.txid, txid);
});
