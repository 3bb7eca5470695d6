/*
 * Takes one deposit all the way through WalletConnect: a local relay, a simulated phone that pairs
 * by the connection's URI, and the app's own request handlers. The phone passes each transaction
 * to the test node, which signs it, and the test then looks for the same uuid in the answer, in
 * the contract's deposits and among the kept keys.
 */
import {
  contracts,
  ethereum,
  readKeptKeys,
  steps,
  ZANO_ADDRESS,
} from "../../../support/bridge-deposits.js";
import assert from "node:assert/strict";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { after, mock, test } from "node:test";
import { setConfig } from "../../../../app/main/config/config.js";
import { outsideWallet } from "../../../../app/main/swap/wallet-connect/session.js";
import { provideNetwork } from "../../../../app/main/wallets/engines.js";
import { startWalletConnectRelay } from "../../../../peers/walletconnect-relay/index.js";
import { startPhone } from "../../../../peers/walletconnect-relay/phone.js";
import { request } from "../../../support/request.js";

// Closed clients keep their timers running for another minute.
after(() => void setTimeout(() => process.exit(), 100));
mock.method(console, "warn", () => {});
provideNetwork("ethereum", () => import("../../../../app/main/ethereum/requests/index.js"));

await import("../../../../app/main/swap/requests.js");

test("a wallet on a phone makes the deposit that the Zano page requests", async () => {
  const account = `0x${randomBytes(20).toString("hex")}`;
  await ethereum.fund(account, 10n ** 18n);
  // Exactly the 10 USDC to be deposited, at six decimals; the ether above pays for gas.
  await ethereum.fund(account, 10_000_000n, ethereum.tokens.USDC.address);
  const relay = await startWalletConnectRelay();
  setConfig({ walletconnectRelayUrl: relay.url });
  const phone = await startPhone(relay.url, account);
  phone.behaviour.answer = async (_method, [transaction]) => ({
    result: await ethereum.rpc("eth_sendTransaction", transaction),
  });
  const pairing = await request("wc:connect");
  assert.ok(pairing.ok);
  // The listener is attached before the phone scans, because `once` would miss a session event
  // that came earlier and the test would hang.
  const paired = once(outsideWallet.events, "session");
  await phone.scan(pairing.data.uri);
  await paired;

  const target = { token: "USDC", amount: "10", zanoAddress: ZANO_ADDRESS };
  const promise = { payoutAmount: "9.98", runId: "run" };
  const answer = await request("wc:bridgeDeposit", { ...target, ...promise });
  assert.ok(answer.ok, JSON.stringify(answer));
  const [made] = await contracts.deposits();
  assert.equal(made?.payload.uuid, answer.data.uuid);
  assert.deepEqual(readKeptKeys(), [answer.data.uuid]);
  assert.equal(answer.data.account, account);
  assert.equal(steps.at(-1)?.step, "depositSent");

  // The app's client is closed first, while the phone and the relay it talks to are still running.
  await outsideWallet.disconnect();
  await outsideWallet.shutdown();
  await phone.stop();
  await relay.stop();
});
