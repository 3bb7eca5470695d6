/*
 * Checks three things that a deposit relies on: the bridge's verdict on a Zano address, its
 * application data, and the estimated network cost in ETH. What they share is the difference
 * between a clear answer and none: an unclear verdict is null, an unknown cost is 0, and neither
 * failed data nor a failed estimate is kept for the next call.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { setConfig } from "../../../../app/main/config/config.js";
import { createDepositGas } from "../../../../app/main/swap/bridge/stablecoins/deposit-gas.js";
import type { BridgeReply } from "../../../../peers/stablecoin-bridge/route.js";
import { formatAddress } from "../../../../peers/zano-address.js";
import { startScriptedEndpoint } from "../../../support/ethereum-endpoint.js";
import { openStandIn } from "./support.js";

const standIn = await openStandIn();

test("rejects a Zano address only when the bridge clearly says no", async () => {
  const own = formatAddress(Buffer.alloc(64, 1));
  const other = formatAddress(Buffer.alloc(64, 2));
  const named = { payload: { address: other, alias: "ann" } };
  // A null reply stands for a dropped connection, and a null verdict for "unknown". Just the alias
  // takes over the address in the reply; a full address is returned as it was asked.
  const cases: [asked: string, reply: BridgeReply | null, verdict: object | null][] = [
    ["@ann", named, { valid: true, address: other }],
    [own, named, { valid: true, address: own }],
    [own, { status: 400, message: "No such wallet" }, { valid: false }],
    [own, { status: 400 }, { valid: false }],
    [own, { status: 500, message: "Oops" }, null],
    [own, { payload: null }, null],
    [own, null, null],
  ];
  const { verifyZanoAddress } = standIn.connect();
  for (const [asked, reply, verdict] of cases) {
    standIn.answers["/wallet-query-address"] = () => reply ?? {};
    // This failure isn't removed afterwards, so the row with the null reply has to stay last.
    if (!reply) standIn.failures["/wallet-query-address"] = "resets";
    assert.deepEqual(await verifyZanoAddress(asked), verdict);
  }
});

test("requests the data for deposits again after a failure, and then keeps it", async () => {
  const { applicationData } = standIn.connect();
  const unavailable = "The bridge is unavailable right now.";
  standIn.failures["/application-data"] = { body: "<html>Log in</html>" };
  await assert.rejects(applicationData(), { message: unavailable, status: 502 });
  standIn.failures["/application-data"] = { status: 503, message: "Maintenance" };
  await assert.rejects(applicationData(), { message: unavailable, status: 503 });

  delete standIn.failures["/application-data"];
  // Makes the reply about 1.4 MB long, which must still be read. The list itself is left out of
  // the result.
  const transfers = Array.from({ length: 40_000 }, () => "a transfer that is of no use here");
  standIn.answers["/application-data"] = () => ({
    payload: { routerContract: "0x1", pendingTransfers: transfers },
  });
  assert.deepEqual(await applicationData(), { routerContract: "0x1" });
  await applicationData();
  // Two failures and one success make three requests; the last call was answered from memory.
  assert.equal(standIn.countRequests("/application-data"), 3);
});

test("estimates the cost of a deposit only when both its gas and the fee are known", async (t) => {
  const gwei = (count: number) => `0x${(count * 1e9).toString(16)}`;
  const { url, behaviour } = await startScriptedEndpoint(t, {
    eth_getBlockByNumber: { result: { baseFeePerGas: gwei(18) } },
    eth_maxPriorityFeePerGas: { result: gwei(2) },
  });
  setConfig({ ethRpcUrl: url });
  // The gas price is 18 + 2 = 20 gwei, so 150,000 units cost 0.003 ETH. The environment variable
  // wins over the configured number and falls back to it when empty, but "-1" gives 0 without
  // falling back.
  const cases: [units: string, configured: number, eth: number][] = [
    ["150000", 0, 0.003],
    ["", 300_000, 0.006],
    ["-1", 300_000, 0],
    ["", 0, 0],
  ];
  for (const [units, qusdBridgeGasUnits, eth] of cases) {
    process.env.QUSD_BRIDGE_GAS_UNITS = units;
    setConfig({ qusdBridgeGasUnits });
    // A new estimator for each row, so that no row is given the cost kept from the row before.
    assert.equal(Number((await createDepositGas()()).toFixed(9)), eth);
  }
  delete process.env.QUSD_BRIDGE_GAS_UNITS;

  setConfig({ qusdBridgeGasUnits: 150_000 });
  const estimate = createDepositGas();
  behaviour.fails = { status: 503 };
  assert.equal(await estimate(), 0);
  delete behaviour.fails;
  // The same estimator is used throughout: it tries again after a failure, then keeps its success
  // while the endpoint fails once more.
  assert.ok((await estimate()) > 0, "the failure was kept");
  behaviour.fails = { status: 503 };
  assert.ok((await estimate()) > 0);
});
