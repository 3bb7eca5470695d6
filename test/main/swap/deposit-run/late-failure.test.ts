import { ethereum, server, ZANO_ADDRESS } from "../../../support/bridge-deposits.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import type { SwapOrderReply } from "../../../../app/contract/records/swap.js";
import {
  appendBridgeDeposit,
  noteDepositHash,
} from "../../../../app/main/swap/deposit-run/deposit-records.js";
import { provideNetwork } from "../../../../app/main/wallets/engines.js";
import { request } from "../../../support/request.js";

provideNetwork("ethereum", () => import("../../../../app/main/ethereum/requests/index.js"));
await import("../../../../app/main/swap/requests.js");

const ACCOUNT = `0x${"ac".repeat(20)}`;
const RECEIPT = "eth_getTransactionReceipt";

/** Ends the deposit's run with its transaction in a block. */
async function leave(uuid: string, data: string): Promise<void> {
  const { address: to } = ethereum.tokens.USDC;
  const transaction = { from: ACCOUNT, to, data, gas: "0x186a0" };
  const hash = await ethereum.rpc<string>("eth_sendTransaction", transaction);
  const made = { token: "USDC", amount: "10", zanoAddress: ZANO_ADDRESS, ethAccount: ACCOUNT };
  appendBridgeDeposit({ uuid, ...made, createdAt: Date.now() });
  noteDepositHash(uuid, hash);
}

async function ask(uuid: string): Promise<[status: string, failure?: string]> {
  const answer = await request("swap2:status", { provider: "dazodadorozur", id: `dep:${uuid}` });
  assert.ok(answer.ok, JSON.stringify(answer));
  const { status, failureMessage } = answer.data as SwapOrderReply;
  return [status, failureMessage];
}

test("a deposit that fails after its run is reported as failed once two nodes say so", async () => {
  await ethereum.fund(ACCOUNT, 10n ** 18n);
  await ethereum.mine();
  await leave("failed", "0x12345678");
  await leave("mined", "0x18160ddd");
  const [, other] = ethereum.endpoints;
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
  assert.deepEqual(await ask("failed"), [status, failure]);
});
