import {
  contracts,
  ethereum,
  page,
  readKeptKeys,
  server,
  steps,
  ZANO_ADDRESS,
} from "../../../support/bridge-deposits.js";
import "../../../../app/main/ethereum/requests/index.js";
import assert from "node:assert/strict";
import { randomUUID } from "node:crypto";
import { mkdirSync } from "node:fs";
import path from "node:path";
import { afterEach, mock, test } from "node:test";
import type { OwnBridgeDepositRequest } from "../../../../app/contract/records/bridge-deposit.js";
import { getUserDataPaths } from "../../../../app/main/config/folders.js";
import { setConfig } from "../../../../app/main/config/config.js";
import { bridgeDepositsPath } from "../../../../app/main/swap/deposit-run/deposit-records.js";
import { request } from "../../../support/request.js";

const PASSWORD = "correct horse";
const ETHER = 10n ** 18n;
const { USDT, USDC } = ethereum.tokens;
const target = { token: "usdt", amount: "1.5", zanoAddress: ZANO_ADDRESS };
const payoutAmount = "1.497";
const warn = mock.method(console, "warn", () => {});

setConfig({ spendConfirm: false });
afterEach(() => request("eth:close"));

/** An open wallet with 2 USDT and 2 USDC. */
async function openWallet({ wei = ETHER } = {}) {
  const file = path.join(getUserDataPaths().ethereumWalletsDir, `${randomUUID()}.ethw`);
  const wallet = ethereum.createWallet(file, PASSWORD, { accounts: 2 });
  await ethereum.fund(wallet.address, wei);
  for (const { address } of [USDT, USDC]) await ethereum.fund(wallet.address, 2_000_000n, address);
  await request("eth:open", { walletFile: file, password: PASSWORD });
  await request("eth:balances");
  return wallet;
}

async function prepare(change: Partial<typeof target> = {}): Promise<OwnBridgeDepositRequest> {
  const answer = await request("eth:bridgePrepare", { ...target, ...change });
  assert.ok(answer.ok, JSON.stringify(answer));
  return { ...target, ...change, payoutAmount, feeQuoteId: answer.data.feeQuoteId };
}

/** Returns the outcome, and how many deposits reached the bridge. */
async function deposit(wanted: OwnBridgeDepositRequest) {
  const before = (await contracts.deposits()).length;
  const answer = await request("eth:bridgeDeposit", wanted);
  const made = (await contracts.deposits()).length - before;
  return { ...answer, made };
}

const codeOf = (answer: object) => ("code" in answer ? answer.code : answer);

test("the open wallet approves and deposits, within the fee that was shown", async () => {
  const { address } = await openWallet();
  const { data } = (await request("eth:bridgePrepare", target)) as { data: { transactions: 3 } };
  assert.equal(data.transactions, 3);
  const wanted = await prepare();
  const { made, ...answer } = await deposit({ ...wanted, runId: "run" });
  assert.ok(answer.ok, JSON.stringify(answer));
  const { uuid, depositTxHash, ...rest } = answer.data;
  assert.deepEqual(rest, { account: address.toLowerCase(), runId: "run" });
  assert.equal(made, 1);
  assert.deepEqual(readKeptKeys(), [uuid]);
  const { payload, amountIn } = (await contracts.deposits()).at(-1)!;
  assert.deepEqual([payload.uuid, payload.zanoAddress, amountIn], [uuid, ZANO_ADDRESS, 1_500_000n]);
  assert.deepEqual(
    steps.map(({ step }) => step),
    [
      "prepare",
      "preflight",
      ...["approve", "approveCost", "approveSent"],
      ...["deposit", "depositCost", "depositSent"],
    ],
  );
  assert.ok(steps.every(({ runId }) => runId === "run"));
  const { rows } = await request("eth:history");
  const calls = rows.filter(({ kind }) => kind === "call");
  assert.deepEqual(
    calls.map(({ label, amountAtomic, symbol }) => `${label}: ${amountAtomic} ${symbol}`),
    ["Bridge deposit: 1500000 USDT", "Approve USDT: 0 ETH"],
  );
  assert.equal(rows[0]?.hash, depositTxHash);

  // Each quoted fee is valid for one deposit, and the account can be switched again.
  assert.equal(codeOf(await deposit(wanted)), "ETH_FEE_NOT_REVIEWED");
  await request("eth:selectAccount", { index: 1 });
});

test("goes through where new storage costs more", async () => {
  for (const { behaviour } of ethereum.endpoints) {
    // An approval and a deposit with the prices of EIP-8037.
    const lie = (_gas: unknown, [call]: unknown[]) =>
      (call as { to: string }).to === USDT.address ? "0x21400" : "0x94000";
    behaviour.lies = { eth_estimateGas: lie };
  }
  await openWallet();
  const { ok, made } = await deposit(await prepare());
  assert.deepEqual([ok, made], [true, 1]);
});

test("says why a wallet can't finish a deposit before it signs anything", async () => {
  const refusal = async (change: Partial<typeof target> = {}) =>
    codeOf(await request("eth:bridgePrepare", { ...target, ...change }));
  assert.equal(await refusal(), "ETH_NO_WALLET");
  assert.equal(codeOf(await deposit({ ...target, payoutAmount, feeQuoteId: "" })), "ETH_NO_WALLET");

  const { address } = await openWallet();
  const cases: [Partial<typeof target>, string][] = [
    [{ zanoAddress: `${ZANO_ADDRESS}x` }, "BAD_ZANO_ADDRESS"],
    [{ amount: "1.1234567" }, "BAD_AMOUNT"],
    [{ amount: "2.000001" }, "ETH_INSUFFICIENT_TOKEN"],
  ];
  for (const [change, code] of cases) assert.equal(await refusal(change), code);
  const [endpoint, other] = ethereum.endpoints;
  endpoint!.behaviour.failing = other!.behaviour.failing = { eth_call: "resets" };
  assert.equal(await refusal(), "ETH_BALANCE_UNREADABLE");
  endpoint!.behaviour.failing = other!.behaviour.failing = {};

  const wanted = await prepare();
  assert.equal(codeOf(await deposit({ ...wanted, token: "USDC" })), "ETH_FEE_NOT_REVIEWED");
  setConfig({ spendConfirm: true });
  assert.equal(codeOf(await deposit(wanted)), "AUTHORIZATION_REQUIRED");
  setConfig({ spendConfirm: false });
  await request("eth:selectAccount", { index: 1 });
  assert.equal(codeOf(await deposit(wanted)), "ETH_FEE_NOT_REVIEWED");
  assert.equal(await ethereum.rpc("eth_getTransactionCount", address, "latest"), "0x0");

  await openWallet({ wei: ETHER / 100_000n });
  assert.equal(await refusal(), "ETH_INSUFFICIENT_GAS");
  await openWallet();
  const amountAtomic = String(ETHER - ETHER / 10_000n);
  const plan = await request("eth:prepareSend", { toAddress: address, amountAtomic });
  assert.ok(plan.ok, JSON.stringify(plan));
  await request("eth:send", { planId: plan.planId });
  assert.equal(await refusal(), "ETH_INSUFFICIENT_GAS", "a pending payment takes the ether");
  assert.deepEqual(steps, []);
});

test("an unusual fee needs a confirmation of its own", async () => {
  await openWallet();
  const gwei = 10n ** 9n;
  for (const { behaviour } of ethereum.endpoints) {
    const baseFeePerGas = [`0x${(200n * gwei).toString(16)}`];
    behaviour.lies = { eth_feeHistory: () => ({ baseFeePerGas, reward: [["0x1", "0x1", "0x1"]] }) };
  }
  const wanted = await prepare({ token: "USDC" });
  assert.equal(codeOf(await deposit(wanted)), "ETH_FEE_NOT_CONFIRMED");
  const { ok, made } = await deposit({ ...wanted, feeAcknowledged: true });
  assert.deepEqual([ok, made], [true, 1]);
});

test("signs nothing unless the key is on disk and the bridge is sure to pay", async () => {
  const { address } = await openWallet();
  const wanted = await prepare();
  mkdirSync(bridgeDepositsPath(), { recursive: true });
  const unrecorded = await request("eth:bridgeDeposit", wanted);
  assert.match(JSON.stringify(unrecorded), /record of earlier deposits could not be read/);
  assert.equal(steps.at(-1)?.step, "error");

  const inZano = { ...(await prepare()), payoutAmount: "0.09", destinationAsset: "zano" };
  server.market.maxZanoPayoutQusd = 1;
  const tooMuch = await request("eth:bridgeDeposit", inZano);
  assert.match(JSON.stringify(tooMuch), /ZANO payouts take at most 0\.97\d* USDT right now/);
  server.failures["/fee-estimate"] = "resets";
  const unpriced = await request("eth:bridgeDeposit", { ...inZano, ...(await prepare()) });
  assert.match(JSON.stringify(unpriced), /Couldn't price the ZANO payout/);
  assert.equal(await ethereum.rpc("eth_getTransactionCount", address, "latest"), "0x0");
});

test("doesn't sign a deposit that would bring less than was promised", async () => {
  const { address } = await openWallet();
  const wanted = await prepare();
  server.market.sell = 0.9;
  const inQusd = await request("eth:bridgeDeposit", wanted);
  assert.match(
    JSON.stringify(inQusd),
    /now pays out 1\.35 qUSD, not 1\.497 qUSD\. Nothing was dep/,
  );
  const inZano = { ...(await prepare()), payoutAmount: "0.148", destinationAsset: "ZANO" };
  const answer = await request("eth:bridgeDeposit", inZano);
  assert.match(JSON.stringify(answer), /now pays out 0\.13365 ZANO, not 0\.148 ZANO/);
  server.failures["/rates"] = "resets";
  const unpriced = await request("eth:bridgeDeposit", await prepare());
  assert.match(JSON.stringify(unpriced), /Couldn't price the qUSD payout/);
  assert.equal(await ethereum.rpc("eth_getTransactionCount", address, "latest"), "0x0");
});

test("asks again what the bridge pays in ZANO once the approvals are paid", async () => {
  await openWallet();
  const wanted = await prepare();
  page.onStep = ({ step }) => {
    if (step === "approveSent") server.market.maxZanoPayoutQusd = 1;
  };
  const inZano = { ...wanted, payoutAmount: "0.148", destinationAsset: "ZANO" };
  const { made, ...answer } = await deposit(inZano);
  assert.match(JSON.stringify(answer), /ZANO payouts take at most/);
  assert.deepEqual([made, "uuid" in answer], [0, false]);
});

test("doesn't sign a deposit that is cancelled before", async () => {
  await openWallet();
  const wanted = await prepare();
  const cancel = (balance: unknown) => {
    void request("eth:bridgeCancel");
    return balance;
  };
  page.onStep = ({ step }) => {
    if (step !== "depositCost") return;
    for (const { behaviour } of ethereum.endpoints) behaviour.lies = { eth_call: cancel };
  };
  const answer = await deposit(wanted);
  assert.deepEqual([codeOf(answer), answer.made], ["CANCELLED", 0]);
});

test("a cancelled deposit makes room for another at once, and reports nothing more", async () => {
  await openWallet();
  const first = await prepare();
  const second = await prepare();
  let next: ReturnType<typeof deposit> | undefined;
  page.onStep = ({ step }) => {
    if (step !== "approve" || next) return;
    next = (async () => {
      assert.equal(codeOf(await deposit(second)), "WC_BUSY");
      await request("eth:bridgeCancel", { runId: "other" });
      assert.equal(codeOf(await deposit(second)), "WC_BUSY");
      await request("eth:bridgeCancel", { runId: "first" });
      return deposit({ ...second, runId: "second" });
    })();
  };
  const cancelled = await request("eth:bridgeDeposit", { ...first, runId: "first" });
  assert.deepEqual(cancelled, {
    ok: false,
    error: "The deposit was cancelled.",
    code: "CANCELLED",
  });
  const { ok, made } = await next!;
  assert.deepEqual([ok, made], [true, 1]);
  const since = steps.findIndex(({ runId }) => runId === "second");
  assert.ok(steps.slice(since).every(({ runId }) => runId === "second"));
});

test("a cancelled run still reports what happened to a deposit that was sent", async () => {
  await openWallet();
  const wanted = await prepare();
  page.onStep = ({ step }) => {
    if (step !== "depositSent") return;
    void request("eth:bridgeCancel");
    const fail = (receipt: unknown) => ({ ...Object(receipt), status: "0x0" }) as unknown;
    for (const { behaviour } of ethereum.endpoints)
      behaviour.lies = { eth_getTransactionReceipt: fail };
  };
  const answer = await request("eth:bridgeDeposit", wanted);
  const sent = steps.at(-1);
  assert.ok(!answer.ok && sent?.step === "depositSent");
  const { code, uuid, depositTxHash } = answer;
  assert.deepEqual([code, uuid, depositTxHash], ["TX_REVERTED", sent.uuid, sent.hash]);
  assert.ok(warn.mock.callCount() > 0);
});

test("locking the wallet after a deposit was sent doesn't make it a failure", async () => {
  await openWallet();
  const wanted = await prepare();
  page.onStep = ({ step }) => {
    if (step === "depositSent") void request("eth:close");
  };
  const { ok, made } = await deposit(wanted);
  assert.deepEqual([ok, made], [true, 1]);
});
