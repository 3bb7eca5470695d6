/*
 * Checks what the swap status request says about a deposit once its run is over. Each deposit is
 * sent and recorded by hand, then the node's endpoints or the bridge's settlements are changed and
 * the same request is repeated. The order of these changes matters, because endpoints, settlements
 * and chain are shared state.
 */
import { ethereum, server, ZANO_ADDRESS } from "../../../support/bridge-deposits.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import type { SwapOrderReply } from "../../../../app/contract/records/swap.js";
import {
  appendBridgeDeposit,
  findDeposit,
  noteDepositHash,
} from "../../../../app/main/swap/deposit-run/deposit-records.js";
import { provideNetwork } from "../../../../app/main/wallets/engines.js";
import { request } from "../../../support/request.js";

// The request module is loaded with a dynamic import after this call; a static import would be
// evaluated before it.
provideNetwork("ethereum", () => import("../../../../app/main/ethereum/requests/index.js"));
await import("../../../../app/main/swap/requests.js");

const ACCOUNT = `0x${"ac".repeat(20)}`;
const MADE = {
  runId: "run",
  token: "USDC",
  amount: "10",
  zanoAddress: ZANO_ADDRESS,
  ethAccount: ACCOUNT,
};
const RECEIPT = "eth_getTransactionReceipt";

/** Ends the deposit's run once its transaction is sent. */
async function leave(uuid: string, data: string): Promise<void> {
  const { address: to } = ethereum.tokens.USDC;
  // The gas is fixed at 100,000 because the node would otherwise estimate it, and an estimate
  // fails for a call that reverts.
  const transaction = { from: ACCOUNT, to, data, gas: "0x186a0" };
  const hash = await ethereum.rpc<string>("eth_sendTransaction", transaction);
  appendBridgeDeposit({ ...MADE, uuid, createdAt: Date.now() });
  noteDepositHash(uuid, hash);
}

async function readReply(uuid: string): Promise<SwapOrderReply> {
  const answer = await request("swap2:status", { provider: "dazodadorozur", id: `dep:${uuid}` });
  assert.ok(answer.ok, JSON.stringify(answer));
  return answer.data as SwapOrderReply;
}

async function ask(uuid: string): Promise<[status: string, failure?: string]> {
  const { status, failureMessage } = await readReply(uuid);
  return [status, failureMessage];
}

const isReplaced = async (uuid: string) => (await readReply(uuid)).isDepositReplaced;

test("a deposit that fails after its run is reported as failed once two nodes say so", async () => {
  await ethereum.fund(ACCOUNT, 10n ** 18n);
  await ethereum.mine();
  await leave("failed", "0x12345678");
  await leave("mined", "0x18160ddd");
  const [, other] = ethereum.endpoints;
  // With the second endpoint denying the receipt, one node alone reports the failure, so the
  // deposit stays "waiting".
  other!.behaviour.lies = { [RECEIPT]: () => null };
  assert.deepEqual(await ask("failed"), ["waiting", undefined]);
  delete other!.behaviour.lies;
  assert.deepEqual(await ask("mined"), ["waiting", undefined]);
  // The bridge's own word comes first.
  server.orders.settlements.set("failed", { status: 1 });
  assert.deepEqual(await ask("failed"), ["confirming", undefined]);
  server.orders.settlements.delete("failed");

  const [status, failure] = await ask("failed");
  assert.equal(status, "failed");
  assert.match(failure!, /Nothing was deposited/);
  // It stays failed when no node can be reached any more.
  for (const { behaviour } of ethereum.endpoints) behaviour.fails = "resets";
  // No endpoint answers now, so the same status and message can't come from a fresh look at the
  // chain.
  assert.deepEqual(await ask("failed"), [status, failure]);
});

test("says that another transaction took a deposit's place once two nodes have it in a block", async (t) => {
  await ethereum.fund(ACCOUNT, 10n ** 18n);
  // Without automining, a sent transaction stays pending, which leaves time to replace it before a
  // block takes it.
  await ethereum.rpc("evm_setAutomine", false);
  t.after(() => ethereum.rpc("evm_setAutomine", true));
  const [, other] = ethereum.endpoints;
  const hashOf = (uuid: string) => findDeposit(uuid).depositTxHash;
  for (const change of ["cancel", "speed up"] as const) {
    await leave(change, "0x18160ddd");
    // The reply goes from undefined, while the deposit is simply pending, to false once a
    // replacement is pending, and to true once two endpoints show the replacement in a block.
    assert.equal(await isReplaced(change), undefined);
    await ethereum.replace(hashOf(change), change);
    assert.equal(await isReplaced(change), false);
    await ethereum.mine();
    // A transaction count of zero means that this endpoint sees nothing mined from the account, so
    // just one endpoint vouches for the replacement.
    other!.behaviour.lies = { eth_getTransactionCount: () => "0x0" };
    assert.equal(await isReplaced(change), false);
    // Some nodes find no transaction at all, not even those of their newest block.
    other!.behaviour.lies = { eth_getTransactionByHash: () => null };
    assert.equal(await isReplaced(change), undefined);
    delete other!.behaviour.lies;
    assert.equal(await isReplaced(change), true);
  }
  // A settlement by the bridge outranks the replacement found on the chain.
  server.orders.settlements.set("speed up", { status: 1 });
  assert.deepEqual(await ask("speed up"), ["confirming", undefined]);

  // No node has ever shown this one, so its nonce isn't known, and other payments prove nothing.
  appendBridgeDeposit({ ...MADE, uuid: "private", createdAt: Date.now() });
  noteDepositHash("private", `0x${"ab".repeat(32)}`);
  // This payment to itself uses up one of the account's nonces, yet must not count as a
  // replacement.
  await ethereum.send(ACCOUNT, ACCOUNT, 1n);
  await ethereum.mine();
  assert.equal(await isReplaced("private"), undefined);
});
