/*
 * Runs whole bridge deposits through a simulated outside wallet, which answers the approval and
 * the deposit request as each test dictates. The tests compare the run's answer with the number of
 * requests the wallet got, the stored record and the deposits that the bridge's contracts
 * received. The central rule is that a run may say nothing was deposited only if the wallet can't
 * have sent the deposit; otherwise the answer carries the deposit's uuid. Records, kept keys,
 * steps and the chain are shared by the tests, so many asserts look at the last entry only.
 */
import {
  contracts,
  ethereum,
  page,
  readKeptKeys,
  steps,
  ZANO_ADDRESS,
} from "../../../support/bridge-deposits.js";
import assert from "node:assert/strict";
import { mkdirSync, rmSync } from "node:fs";
import { mock, test } from "node:test";
import { setConfig } from "../../../../app/main/config/config.js";
import {
  bridgeDepositsPath,
  findDeposit,
} from "../../../../app/main/swap/deposit-run/deposit-records.js";
import { runBridgeDeposit } from "../../../../app/main/swap/deposit-run/run-bridge-deposit.js";
import { cancelBridgeRun } from "../../../../app/main/swap/deposit-run/run-slot.js";
import type { OutsideTransaction } from "../../../../app/main/swap/wallet-connect/outside-wallet.js";
import { provideNetwork } from "../../../../app/main/wallets/engines.js";
import { LOST, type Phone, REFUSED, startOutsideWallet } from "../../../support/outside-wallet.js";

mock.method(console, "warn", () => {});
provideNetwork("ethereum", () => import("../../../../app/main/ethereum/requests/index.js"));

/**
 * Returns a function instead of a result, so that a test can ask the same wallet for several
 * deposits in a row.
 */
async function startPhone(phone: Phone) {
  const { account, resolveSigner, countRequests } = await startOutsideWallet(phone);
  const target = { token: "USDT", amount: "10", zanoAddress: ZANO_ADDRESS };
  const request = { ...target, payoutAmount: "9.98" };
  return async function deposit() {
    const answer = await runBridgeDeposit({ request, stepChannel: "wc:step", resolveSigner });
    return { answer, account, requests: countRequests() };
  };
}

type Deposit = Awaited<ReturnType<typeof startPhone>>;

const deposit = async (phone: Phone) => (await startPhone(phone))();

test("an outside wallet approves and deposits, on Ethereum only", async () => {
  const { answer, account } = await deposit({ asksToSwitch: "yes" });
  assert.ok(answer.ok, JSON.stringify(answer));
  const { uuid, depositTxHash } = answer.data;
  assert.equal(answer.data.account, account);
  assert.deepEqual(findDeposit(uuid), { failure: "", depositTxHash });
  const made = (await contracts.deposits()).at(-1)!;
  // USDT has six decimals, so 10 USDT arrive as 10 × 1,000,000 = 10,000,000 units.
  assert.deepEqual([made.payload.uuid, made.amountIn], [uuid, 10_000_000n]);
  assert.equal(steps[0]?.step, "chain");

  const stays = await deposit({ asksToSwitch: "no" });
  const error = "Switch your wallet to the Ethereum network, then try again.";
  assert.deepEqual(stays.answer, { ok: false, error });
  const { answer: unpaired, requests } = await deposit({ isPaired: false });
  assert.ok(!unpaired.ok && unpaired.code === "WC_NO_SESSION");
  // Counts can't be negative, so a sum of zero shows that neither wallet was asked to sign
  // anything.
  assert.equal(stays.requests + requests, 0);
});

test("a public node with problems doesn't stop a deposit", { timeout: 60_000 }, async (t) => {
  // This endpoint is also the configured node, as the address restored after the test shows.
  const { url, behaviour } = ethereum.endpoints[0]!;
  t.after(() => setConfig({ ethRpcUrl: url }));
  const isMade = async (problem: string) => {
    const { answer } = await deposit({});
    assert.ok(answer.ok, `${problem}: ${JSON.stringify(answer)}`);
  };
  behaviour.fails = { status: 429 };
  await isMade("rate-limited");
  behaviour.fails = "stalls";
  await isMade("silent");
  delete behaviour.fails;
  // The endpoint is held at the current block while the chain moves on with each deposit. This is
  // never undone in the test, so it is still stuck when the configured address changes below.
  behaviour.stuckAt = Number(await ethereum.rpc("eth_blockNumber"));
  await isMade("stuck");
  setConfig({ ethRpcUrl: "http://127.0.0.1:9" });
  await isMade("away, while one of the wallet's own endpoints is stuck");
  setConfig({ ethRpcUrl: "" });
  await isMade("not set");
});

test("refuses a deposit while the bridge's node is on another chain", async () => {
  ethereum.endpoints[0]!.behaviour.chainId = 11_155_111;
  const { answer, requests } = await deposit({});
  assert.ok(!answer.ok);
  assert.match(answer.error, /^The bridge's Ethereum node is not on mainnet/);
  // The chain is checked before the wallet gets its first request.
  assert.equal(requests, 0);
});

test("only a deposit whose reply was lost may still be paid", async () => {
  // Each row holds the wallet's answers in order, first to the approval and then to the deposit. A
  // lost reply to an approval is harmless here, as no deposit was requested yet. The request count
  // equals the row's length, so the run asks nothing more after a bad answer.
  const nothingSent: Phone["answers"][] = [[REFUSED], [LOST], ["approved", REFUSED]];
  for (const answers of nothingSent) {
    const { answer, requests } = await deposit({ answers });
    assert.deepEqual([answer.ok, "uuid" in answer, requests], [false, false, answers!.length]);
  }
  const { answer } = await deposit({ answers: ["approved", LOST] });
  assert.ok(!answer.ok);
  assert.match(answer.error, /sent the deposit\. It may still go through/);
  // The hash would have come with the lost reply, so it is undefined, and the uuid is all that
  // identifies the deposit.
  const { code, uuid, depositTxHash } = answer;
  assert.deepEqual(
    [code, uuid, depositTxHash],
    ["TX_UNCONFIRMED", readKeptKeys().at(-1), undefined],
  );
  // The page has had the key since before the wallet was asked.
  const asked = steps.findLast((event) => event.step === "deposit");
  assert.equal(asked?.uuid, uuid);
});

test("keeps a deposit that the wallet reports as refused after it has sent it", async () => {
  // Sends the real deposit first and then claims a refusal, so the wallet's word contradicts the
  // chain.
  const sendAndRefuse = async (transaction: OutsideTransaction) => {
    await ethereum.send(transaction.from, transaction.to, 0n, transaction.data);
    return REFUSED;
  };
  const again = await startPhone({ answers: ["approved", sendAndRefuse] });
  const { answer } = await again();
  assert.ok(!answer.ok);
  assert.deepEqual([answer.code, answer.uuid], ["TX_UNCONFIRMED", readKeptKeys().at(-1)]);
  assert.doesNotMatch(answer.error, /Nothing was deposited/);
  assert.equal((await contracts.deposits()).at(-1)?.payload.uuid, answer.uuid);
  // An empty failure means that the record isn't marked as failed, which fits the deposit that the
  // bridge did receive.
  assert.equal(findDeposit(answer.uuid!)?.failure, "");
});

test("asks no wallet for a deposit that can't be noted first", async () => {
  // The step "depositCost" comes after the approval and before the deposit request. A directory in
  // place of the records file makes writing fail from then on, so the one request counted below is
  // the approval.
  page.onStep = ({ step }) => {
    if (step !== "depositCost") return;
    rmSync(bridgeDepositsPath());
    mkdirSync(bridgeDepositsPath());
  };
  const { answer, requests } = await deposit({});
  assert.ok(!answer.ok && !("uuid" in answer));
  assert.match(answer.error, /couldn't save a record of this deposit, so nothing was deposited/);
  assert.equal(requests, 1);
});

test("reports a deposit at once that is approved after the user has left it", async () => {
  // The user cancels while the wallet still shows the request, and the wallet approves afterwards.
  // The hash belongs to an unrelated payment, so the run must be passing on the wallet's hash
  // without first looking for a deposit on the chain.
  const approveLate = async () => {
    cancelBridgeRun();
    const hash = await ethereum.send(`0x${"fa".repeat(20)}`, `0x${"ab".repeat(20)}`, 1n);
    return { outcome: "sent", hash } as const;
  };
  const { answer } = await deposit({ answers: ["approved", approveLate] });
  const told = steps.at(-1);
  assert.ok(answer.ok && told?.step === "depositSent");
  assert.equal(told.hash, answer.data.depositTxHash);
});

test("says why a wallet can't pay for a deposit, and can ask it again at once", async () => {
  const again = await startPhone({
    answers: ["approved", { outcome: "refused", lacksEther: true }],
  });
  const { answer } = await again();
  assert.ok(!answer.ok);
  assert.match(answer.error, /^Your wallet refused, .* enough ether .* Nothing was deposited\./);
  // The two listed answers are used up, so the wallet now approves, and the refused deposit
  // doesn't block a new one.
  assert.ok((await again()).answer.ok);
});

test("doesn't ask an account for the first transaction without enough ether for all of them", async () => {
  // A base fee of 10^9 wei gives the balances below a meaning. 10^14 wei buy about 100,000 gas,
  // too little for both transactions, while 10^13 wei buy about 10,000, less than the 21,000 that
  // any plain transaction costs.
  await ethereum.rpc("anvil_setNextBlockBaseFeePerGas", `0x${(10n ** 9n).toString(16)}`);
  await ethereum.mine();
  const { answer, requests } = await deposit({ wei: 10n ** 14n });
  assert.ok(!answer.ok && answer.code === "ETH_INSUFFICIENT_GAS", JSON.stringify(answer));
  assert.match(answer.error, /up to ~0\.00\d\d ETH/);
  assert.equal(requests, 0);
  // With too little for the approval, the wallet either takes the fee in tokens or refuses at no cost.
  for (const wei of [0n, 10n ** 13n]) {
    // One request means that the wallet was asked for the approval in spite of the low balance,
    // and its refusal ended the run.
    assert.equal((await deposit({ wei, answers: [REFUSED] })).requests, 1, String(wei));
  }
});

test("doesn't ask the wallet for another deposit while it may still make an earlier one", async () => {
  const assertBusy = async (again: Deposit, advice: RegExp) => {
    const { answer } = await again();
    assert.ok(!answer.ok && answer.code === "WC_BUSY");
    assert.match(answer.error, advice);
  };
  // The second answer uses `cancelled` itself. That works because it runs only when the wallet is
  // asked for the deposit, after the assignment. Its second attempt must fail, since the first
  // request is still open in the wallet; once that is refused, the next attempt goes through.
  const cancelled: Deposit = await startPhone({
    answers: [
      "approved",
      async () => {
        cancelBridgeRun();
        await assertBusy(cancelled, /Reject it there, or wait 10 min/);
        return REFUSED;
      },
    ],
  });
  const { answer } = await cancelled();
  assert.ok(!answer.ok && answer.code === "CANCELLED");
  assert.ok((await cancelled()).answer.ok);

  const expired = await startPhone({ answers: ["approved", LOST] });
  await expired();
  // No reply can arrive any more, so a rejection would go unnoticed.
  const advice = /Reject it there and wait 10 min/;
  await assertBusy(expired, advice);
  // A newly started wallet is turned away too, so the block doesn't hang on the session that lost
  // the reply.
  const restarted = await startPhone({});
  await assertBusy(restarted, advice);
  // From then on, its contract refuses the deposit.
  mock.timers.enable({ apis: ["Date"], now: Date.now() + 600_000 });
  // Only the date is mocked, moved ahead by 600,000 ms or ten minutes. Real timers keep running,
  // so the run's polling and network waits still work.
  assert.ok((await restarted()).answer.ok);
  mock.timers.reset();
});
