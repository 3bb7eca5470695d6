// Deposits on a real Ethereum node, which signs them in place of a wallet.
import assert from "node:assert/strict";
import { after, afterEach, before, beforeEach, test } from "node:test";
import type { BridgeDepositStep } from "../../../../app/contract/records/bridge-deposit.js";
import { setConfig } from "../../../../app/main/config/config.js";
import { RpcManager } from "../../../../app/main/ethereum-rpc/manager.js";
import {
  type DepositRun,
  executeDeposit,
} from "../../../../app/main/swap/deposits/execute-deposit.js";
import { prepareDeposit } from "../../../../app/main/swap/deposits/prepare-deposit.js";
import type { BridgeSigner } from "../../../../app/main/swap/deposits/signer.js";
import "../../../../app/main/swap/deposits/requests.js";
import { request } from "../../../support/request.js";
import { addBridge } from "../../../../peers/ethereum/bridge.js";
import type { EndpointBehaviour, Failure } from "../../../../peers/ethereum/behaviour.js";
import { startEndpoint } from "../../../../peers/ethereum/endpoint.js";
import { startEthereum } from "../../../../peers/ethereum/index.js";
import { capApproval } from "../../../../peers/walletconnect-relay/cap-approval.js";
import { until } from "../../../support/until.js";

const ACCOUNT = `0x${"ac".repeat(20)}`;
const ZANO_ADDRESS = "ZxTheUsersAddress";
/**
 * Stands for an endpoint that can't answer now, unlike REVERT, which is an answer about the
 * contract itself.
 */
const RATE_LIMIT = { error: "over rate limit", code: -32005 };
const REVERT = { error: "execution reverted", code: 3 };
/**
 * The start of the call data by which the tests pick reads of the allowance out of all eth_call
 * requests.
 */
const ALLOWANCE = "0xdd62ed3e";
/** The last of the call's eight words. */
const DEADLINE_AT = 10 + 7 * 64;

let ethereum: Awaited<ReturnType<typeof startEthereum>>;
let bridge: Awaited<ReturnType<typeof addBridge>>;
let snapshot: string;
before(async () => {
  ethereum = await startEthereum({ endpoints: 2 });
  bridge = await addBridge(ethereum);
  await ethereum.fund(ACCOUNT, 10n ** 18n);
  // Each token gets 1,000,000,000 units, which is 1,000 tokens at six decimals. The test that
  // deposits 5000 relies on this being too little.
  for (const { address } of [ethereum.tokens.USDT, ethereum.tokens.USDC])
    await ethereum.fund(ACCOUNT, 1_000_000_000n, address);
  await ethereum.mine();
  setConfig({ ethRpcUrl: ethereum.endpoints[0]!.url });
});
// Reverting uses a snapshot up, so every test needs a new one.
beforeEach(async () => {
  snapshot = await ethereum.rpc("evm_snapshot");
});
afterEach(async () => {
  await ethereum.rpc("evm_revert", snapshot);
  // Endpoint behaviour isn't part of the chain, so the revert doesn't undo it. Lies told by the
  // second endpoint aren't cleared here; a test that sets them has to delete them itself.
  const { behaviour } = ethereum.endpoints[0]!;
  delete behaviour.failing;
  delete behaviour.lies;
  delete ethereum.endpoints[1]!.behaviour.failing;
});
after(() => ethereum.stop());

/** The node signs whatever it's asked to, and mines it at once. */
const signer: Pick<BridgeSigner, "sendTransaction" | "isRefusal"> = {
  // The block is mined before the hash is returned, so the receipt is already there when the run
  // first looks for it.
  async sendTransaction(transaction) {
    const hash = await ethereum.rpc("eth_sendTransaction", transaction);
    await ethereum.mine();
    return hash;
  },
  // 4001 is the standard code with which Ethereum wallets report that the user rejected a request.
  isRefusal: (error) => (error as { code?: unknown }).code === 4001,
};

/**
 * Prepares and executes one deposit with settings that suit a fast test. `changes` are applied
 * last and can replace any of them, even `prepared`; the returned `prepared` is still the one made
 * here.
 */
async function deposit(
  { tokenSymbol = "USDC", amount = "10", destinationAsset = "" } = {},
  changes: Partial<DepositRun> = {},
) {
  const { applicationData: appData } = bridge;
  const endpoints = ethereum.endpoints.map(({ url }) => url);
  const steps: BridgeDepositStep[] = [];
  const recorded: string[] = [];
  const prepared = prepareDeposit({
    appData,
    tokenSymbol,
    amount,
    ethAccount: ACCOUNT,
    zanoAddress: ZANO_ADDRESS,
    destinationAsset,
  });
  const ended = executeDeposit({
    prepared,
    manager: new RpcManager({ endpoints, expectChainId: 1 }),
    signer,
    persistUuid: async (uuid) => void recorded.push(uuid),
    onStep: (step) => steps.push(step),
    pollMs: 5,
    receiptTimeoutMs: 50,
    ...changes,
  });
  // A thrown error becomes the result, so tests read `code`, `message` and `uuid` from the same
  // object whether the run succeeded or failed.
  const result = (await ended.catch((error: unknown) => error)) as Record<string, unknown>;
  return { prepared, result, steps, recorded, names: steps.map(({ step }) => step).join(" ") };
}

/**
 * Sets the router's allowance directly, without a run. The amount "1" only satisfies the
 * preparation; what gets approved is the argument given to `approveTx`.
 */
const approveBefore = async (amount: bigint, tokenSymbol = "USDT") => {
  const { approveTx } = prepareDeposit({
    appData: bridge.applicationData,
    tokenSymbol,
    amount: "1",
    ethAccount: ACCOUNT,
    zanoAddress: ZANO_ADDRESS,
  });
  await signer.sendTransaction({ ...approveTx(amount), gas: "0x2bf20" });
};

test("a deposit reaches the bridge with the address to which it should pay", async () => {
  // An allowance of 5 USDT is too small for 10.5, and USDT doesn't let a non-zero allowance be
  // changed to another non-zero one. The run therefore has to approve twice, first zero and then
  // the amount, which explains the repeated steps below.
  await approveBefore(5_000_000n);
  const run = await deposit({ tokenSymbol: "usdt", amount: "10.5", destinationAsset: "zano" });
  const { uuid } = run.prepared;
  const [deposited, ...others] = await bridge.deposits();
  assert.deepEqual(others, []);
  assert.equal(deposited!.amountIn, 10_500_000n);
  assert.equal(deposited!.beneficiary.toLowerCase(), ACCOUNT);
  // The timestamp differs on every run, so it is checked apart from the rest of the payload.
  const { ts, ...payload } = deposited!.payload;
  assert.ok(Math.abs(Number(ts) - Date.now()) < 60_000);
  // Comparing JSON text checks the order of the fields as well as their values. The least DAI to
  // accept is 10.5 × 0.995 = 10.4475, written with 18 decimals.
  assert.equal(
    JSON.stringify(payload),
    JSON.stringify({
      v: 1,
      uuid,
      ethAccount: run.prepared.account,
      zanoAddress: ZANO_ADDRESS,
      destinationAsset: "ZANO",
      depositAsset: ethereum.tokens.USDT.address,
      amountUsdt: "10500000",
      minDaiOut: "10447500000000000000",
      gasRefill: 0,
      chainId: 1,
    }),
  );
  assert.deepEqual(run.recorded, [uuid]);
  assert.equal(run.result.uuid, uuid);
  const approval = "approve approveCost approveSent";
  assert.equal(run.names, `preflight ${approval} ${approval} deposit depositCost depositSent`);
  const labels = run.steps.flatMap((step) => (step.step === "approve" ? [step.label] : []));
  assert.deepEqual(labels, [
    "Reset your USDT allowance (required by USDT)",
    "Approve USDT in your wallet",
  ]);
  const cost = run.steps.find((step) => step.step === "depositCost");
  // A gas of 400,000 is what the step shows when no endpoint gave an estimate, so any other value
  // proves that one was obtained.
  assert.ok(cost?.costEth && cost.gas !== 400_000);

  // The 20 USDT already allowed cover the 10 to be deposited, so no approval step appears.
  await approveBefore(20_000_000n);
  const covered = await deposit({ tokenSymbol: "USDT" });
  assert.equal(covered.names, "preflight deposit depositCost depositSent");
});

test("contracts that would refuse the deposit stop it before anything is signed", async () => {
  const cases: [() => Promise<void>, RegExp][] = [
    [() => bridge.limitPayload(300n), /too large for the bridge \(\d+ > 300 bytes\)/],
    [() => bridge.authorizeRouter(false), /vault does not currently accept/],
    [() => bridge.allowExchange(false), /router does not recognise/],
  ];
  for (const [change, reason] of cases) {
    // The snapshot is restored only after the whole test, so nothing here takes a change back
    // before the next case.
    await change();
    const { result, names, recorded } = await deposit();
    assert.match(String(result.message), reason);
    assert.equal(names, "preflight");
    assert.deepEqual(recorded, []);
  }
});

test("says what is wrong with the endpoints when none can read the bridge's contracts", async () => {
  const endpoints = ethereum.endpoints.map(({ url }) => url);
  const cases: [Failure, RegExp][] = [
    ["hangs", /^Ethereum node timed out\.$/],
    ["resets", /^Ethereum node unreachable: ./],
    [{ status: 502 }, /^Ethereum RPC error \(HTTP 502\)$/],
    [{ status: 429 }, /^The Ethereum endpoints are busy/],
  ];
  for (const [failure, reason] of cases) {
    for (const { behaviour } of ethereum.endpoints) behaviour.failing = { eth_call: failure };
    // The short timeout keeps the case of the hanging endpoints from slowing the test.
    const manager = new RpcManager({ endpoints, timeoutMs: 500 });
    const { result, recorded } = await deposit({}, { manager });
    assert.match(String(result.message), reason);
    assert.deepEqual(recorded, []);
  }
});

test("a deposit is valid for ten minutes of the chain's time, whatever the computer's clock says", async (t) => {
  const minute = 60_000;
  const now = Date.now();
  /** How long the deposit is valid for the chain and for the wallet, in minutes from now. */
  async function validFor(): Promise<[chain: number, wallet: number]> {
    // NaN stays in place if the deposit request never comes, and then no comparison with ten
    // minutes can succeed.
    let told: [number, number] = [NaN, NaN];
    const sendTransaction: BridgeSigner["sendTransaction"] = async (transaction, options) => {
      // The run passes options with the deposit but not with an approval. Several tests below use
      // this to tell the two requests apart.
      if (options) {
        // The data starts with "0x" and eight digits of selector, which makes 10 characters,
        // followed by words of 64. Seven words further, at 10 + 448 = 458, the deadline begins. It
        // is in seconds, hence the factor 1000, and is measured against the real time, while the
        // wallet's limit is measured against the mocked clock.
        const deadline = `0x${transaction.data.slice(DEADLINE_AT, DEADLINE_AT + 64)}`;
        told = [Number(deadline) * 1000 - now, options.validUntil - Date.now()];
      }
      return signer.sendTransaction(transaction);
    };
    const { result } = await deposit({}, { signer: { ...signer, sendTransaction } });
    assert.ok(result.depositTxHash, JSON.stringify(result.message));
    return told.map((ms) => Math.round(ms / minute)) as [number, number];
  }
  // The clock is 11 minutes slow, so a deadline taken from it would already have passed by a
  // minute on the chain. Set 20 minutes fast, as below, it would allow 30 minutes instead of ten.
  t.mock.timers.enable({ apis: ["Date"], now: now - 11 * minute });
  assert.deepEqual(await validFor(), [10, 10]);
  t.mock.timers.setTime(now + 20 * minute);
  assert.deepEqual(await validFor(), [10, 10]);

  t.mock.timers.setTime(now);
  const [node, own] = ethereum.endpoints;
  // The first endpoint now claims a time far in the future, which must not lengthen the deadline.
  node!.behaviour.lies = {
    eth_getBlockByNumber: (block) => ({ ...(block as object), timestamp: "0xffffffff" }),
  };
  assert.deepEqual(await validFor(), [10, 10]);
  // With the honest endpoint failing too, the false time is the only one on offer, and the deposit
  // must still be valid for just ten minutes.
  own!.behaviour.failing = { eth_getBlockByNumber: RATE_LIMIT };
  assert.deepEqual(await validFor(), [10, 10]);
});

test("contracts of strangers get nothing, even if they vouch for each other", async () => {
  const request = {
    tokenSymbol: "USDC",
    amount: "10",
    ethAccount: ACCOUNT,
    zanoAddress: ZANO_ADDRESS,
  };
  const { applicationData } = bridge;
  const appData = { ...applicationData, ...(await bridge.addStrangersContracts()) };
  assert.throws(() => prepareDeposit({ ...request, appData }), /a different vault/);
  const { bridgeContract } = applicationData;
  // Putting the real bridge contract back gets the foreign addresses past the preparation, so this
  // time the check on the chain has to stop them. It does so in the preflight, before any
  // approval.
  const prepared = prepareDeposit({ ...request, appData: { ...appData, bridgeContract } });
  const { result, names } = await deposit({}, { prepared });
  assert.match(String(result.message), /vault does not currently accept/);
  assert.equal(names, "preflight");
});

test("after the approvals, only a revert by a node that knows them ends the run", async () => {
  const behaviours = ethereum.endpoints.map(({ behaviour }) => behaviour);
  const [behaviour] = behaviours as [EndpointBehaviour];
  // Sets the same failure on all endpoints, or lifts it with undefined, even in the middle of a
  // run.
  const setFailing = (failing: EndpointBehaviour["failing"]) => {
    for (const each of behaviours) each.failing = failing;
  };
  const gasOf = ({ steps }: Awaited<ReturnType<typeof deposit>>) =>
    steps.find((step) => step.step === "depositCost")?.gas;

  // Only the first endpoint is limited, so the gas estimate has to come from the second.
  behaviour.failing = { eth_estimateGas: RATE_LIMIT, eth_call: { status: 429 } };
  const limited = await deposit();
  assert.ok(limited.result.depositTxHash);
  assert.notEqual(gasOf(limited), 400_000, "the wallet's own endpoints were not asked");

  // One endpoint alone can't stop the deposit.
  behaviour.failing = { eth_estimateGas: REVERT };
  const contradicted = await deposit();
  assert.ok(contradicted.result.depositTxHash);
  assert.notEqual(gasOf(contradicted), 400_000);

  // The machines behind the addresses are one block behind until the third read of the allowance.
  setFailing({ eth_estimateGas: REVERT });
  let reads = 0;
  // The first two reads of the allowance return zero, as if the approval weren't known yet. The
  // third lifts the failures and returns the true value. Until then every estimate reverts, and
  // the run has to read that as a node lagging behind, not as a refusal by the contracts.
  const lag = (result: unknown, [call]: unknown[]) => {
    if (!(call as { data: string }).data.startsWith(ALLOWANCE)) return result;
    if (++reads === 3) setFailing(undefined);
    return reads < 3 ? `0x${"0".repeat(64)}` : result;
  };
  behaviour.lies = { eth_call: lag };
  const behind = await deposit();
  assert.ok(behind.result.depositTxHash);
  assert.equal(reads, 3);

  // One machine knows the allowance, the other is a moment behind.
  setFailing({ eth_estimateGas: REVERT });
  behaviour.lies = {
    eth_call: (result, [call]) => {
      const isAllowance = (call as { data: string }).data.startsWith(ALLOWANCE);
      // Estimates go on reverting for 40 ms after the allowance is first seen. With the 100 ms
      // poll used below, a second attempt comes after that time and succeeds, so the run must not
      // give up at the first revert.
      if (isAllowance && BigInt(result as string) > 0n) setTimeout(() => setFailing(undefined), 40);
      return result;
    },
  };
  assert.ok((await deposit({}, { pollMs: 100 })).result.depositTxHash);
  delete behaviour.lies;

  const before = await bridge.deposits();
  // 5,000 USDC is more than the account ever had. The allowance is in place and both endpoints
  // still revert, so this refusal is genuine: the run ends without a uuid and the bridge gets no
  // deposit.
  const poor = await deposit({ amount: "5000" });
  assert.equal(poor.result.code, "ESTIMATE_REVERTED");
  assert.match(
    String(poor.result.message),
    /^Nothing was deposited: the bridge's contracts would refuse/,
  );
  assert.equal(poor.result.uuid, undefined);
  assert.equal((await bridge.deposits()).length, before.length);
});

test("goes on once the router may take the amount, whichever transaction allowed it", async () => {
  const again = "Start again and approve the whole amount.";
  const reset = "Start again and confirm the reset.";
  type Change = "speed up" | "cancel" | "nothing";
  // A row gives the token, the allowance beforehand, the amount typed in the wallet (null keeps
  // the requested one), what becomes of the transaction, and the expected message. An empty
  // message means that the deposit goes through. With 50 allowed instead of 10 it does; with 5.5
  // it doesn't.
  const cases: [tokenSymbol: string, before: bigint, typed: bigint | null, Change, said: string][] =
    [
      ["USDC", 0n, null, "speed up", ""],
      ["USDC", 0n, 50_000_000n, "nothing", ""],
      ["USDC", 0n, null, "cancel", `Your wallet didn't approve the 10 USDC. ${again}`],
      ["USDC", 0n, 5_500_000n, "nothing", `Your wallet approved only 5.5 of 10 USDC. ${again}`],
      ["USDC", 0n, 5_500_000n, "speed up", `Your wallet approved only 5.5 of 10 USDC. ${again}`],
      ["USDT", 5_000_000n, null, "speed up", ""],
      ["USDT", 5_000_000n, null, "cancel", `Your wallet didn't reset its USDT allowance. ${reset}`],
    ];
  for (const [tokenSymbol, before, typed, change, said] of cases) {
    const name = `${tokenSymbol} ${typed} ${change}`;
    // The rows share one chain, so each sets its starting allowance first. The row that approves
    // 50 USDC and spends 10, for example, leaves 40 behind.
    await approveBefore(before, tokenSymbol);
    const sendTransaction: BridgeSigner["sendTransaction"] = async (transaction, options) => {
      if (options) return signer.sendTransaction(transaction);
      const data = typed === null ? transaction.data : capApproval(transaction.data, typed);
      const hash = await ethereum.rpc("eth_sendTransaction", { ...transaction, data });
      // The original hash is returned even if the transaction has been replaced. It will then
      // never have a receipt, so the run can learn of the approval only from the allowance.
      if (change !== "nothing") await ethereum.replace(hash, change);
      setTimeout(() => void ethereum.mine(), 20);
      return hash;
    };
    const { result } = await deposit(
      { tokenSymbol },
      { signer: { ...signer, sendTransaction }, receiptTimeoutMs: 60_000 },
    );
    assert.equal(result.message ?? "", said, name);
    assert.equal(Boolean(result.depositTxHash), said === "", name);
    // The uuid is given only if the deposit was requested, as a failed approval leaves nothing to
    // track.
    assert.equal(result.uuid !== undefined, said === "", name);
  }
});

test("one endpoint alone can't end the wait for an approval", async (t) => {
  const third = await startEndpoint(ethereum.rpc);
  t.after(() => third.close());
  const endpoints = [...ethereum.endpoints, third];
  const isAllowance = ([call]: unknown[]) => (call as { data: string }).data.startsWith(ALLOWANCE);
  // Builds a false allowance as a 32-byte hex word and leaves all other calls as they are. 10^12
  // units are a million tokens, far more than the deposit needs.
  const claim = (amount: bigint) => (result: unknown, params: unknown[]) =>
    isAllowance(params) ? `0x${amount.toString(16).padStart(64, "0")}` : result;
  // In turn, the third endpoint denies the allowance, claims it too early, pretends that the
  // approval was replaced by another transaction, and doesn't answer at all.
  const cases: EndpointBehaviour[] = [
    { lies: { eth_call: claim(0n) } },
    { lies: { eth_call: claim(10n ** 12n) } },
    { lies: { eth_getTransactionCount: () => "0xff", eth_getTransactionByHash: () => null } },
    { fails: "hangs" },
  ];
  for (const [at, behaviour] of cases.entries()) {
    let isMined = false;
    const sendTransaction: BridgeSigner["sendTransaction"] = async (transaction, options) => {
      if (options) {
        // The deposit may be requested only once the approval is really in a block, so a false
        // allowance from one endpoint must not bring it forward.
        assert.ok(isMined);
        return signer.sendTransaction(transaction);
      }
      const { requests } = ethereum.endpoints[0]!;
      const polls = requests.eth_call!;
      const hash = await ethereum.rpc("eth_sendTransaction", transaction);
      // The misbehaviour starts after the approval is sent, so the preflight still gets honest
      // answers. The block is held back until the first endpoint has had more than ten further
      // calls, which gives the false answers many polls in which to do damage.
      Object.assign(third.behaviour, behaviour);
      void until("the wallet has asked often", () => requests.eth_call! > polls + 10).then(
        async () => {
          isMined = true;
          await ethereum.mine();
        },
      );
      return hash;
    };
    const manager = new RpcManager({
      endpoints: endpoints.map(({ url }) => url),
      expectChainId: 1,
    });
    const changes = { manager, signer: { ...signer, sendTransaction }, receiptTimeoutMs: 60_000 };
    const { result } = await deposit({}, changes);
    assert.ok(result.depositTxHash, `${at}: ${String(result.message)}`);
    // The keys are removed one by one because the endpoint keeps using this same object; the next
    // case needs it empty.
    for (const key of Object.keys(third.behaviour)) Reflect.deleteProperty(third.behaviour, key);
  }
});

test("stops waiting for a deposit that the wallet has replaced", { timeout: 60_000 }, async () => {
  for (const change of ["speed up", "cancel"] as const) {
    const sendTransaction: BridgeSigner["sendTransaction"] = async (transaction, options) => {
      if (!options) return signer.sendTransaction(transaction);
      const hash = await ethereum.rpc("eth_sendTransaction", transaction);
      await ethereum.replace(hash, change);
      await ethereum.mine();
      return hash;
    };
    // With an endless timeout, only noticing the replacement can end the wait; otherwise the
    // test's own limit of 60 seconds strikes.
    const changes = { signer: { ...signer, sendTransaction }, receiptTimeoutMs: Infinity };
    const { prepared, result } = await deposit({}, changes);
    // Only the bridge can tell whether it was paid.
    assert.equal(result.uuid, prepared.uuid);
    assert.equal(result.code, undefined);
    // One deposit in both rounds: the sped-up transaction is still the deposit and reaches the
    // bridge, while the cancelled one adds nothing. The run's result is the same for both, with a
    // uuid and no error code.
    assert.equal((await bridge.deposits()).length, 1);
  }
});

test("never reports a deposit as failed that the wallet may have sent", async () => {
  /** Signs the approval, and fails the deposit with `fail`. */
  const signerThat = (fail: () => unknown): BridgeSigner => ({
    ...signer,
    account: ACCOUNT,
    sendTransaction: async (transaction, options) => {
      if (!options) return signer.sendTransaction(transaction);
      return fail() as string;
    },
  });
  const refusal = Object.assign(new Error("User rejected"), { code: 4001 });
  // Only a clear refusal proves that nothing was sent. An expired request or a missing hash leaves
  // that open, so the answer keeps the uuid.
  const cases: [() => unknown, string | number, boolean][] = [
    [() => Promise.reject(refusal), 4001, false],
    [() => Promise.reject(new Error("Request expired. Please try again.")), "TX_UNCONFIRMED", true],
    [() => null, "TX_UNCONFIRMED", true],
  ];
  for (const [fail, code, mayBeSent] of cases) {
    const { prepared, result } = await deposit({}, { signer: signerThat(fail) });
    assert.equal(result.code, code);
    assert.equal(result.uuid, mayBeSent ? prepared.uuid : undefined);
  }

  const hash = `0x${"77".repeat(32)}`;
  // No node knows this hash, so the wait runs out after 50 ms. That isn't an error: the run
  // returns the uuid and the hash, and the outcome stays open.
  const slow = await deposit({}, { signer: signerThat(() => hash) });
  assert.deepEqual(slow.result, { uuid: slow.prepared.uuid, depositTxHash: hash });
  // Once the signer itself says that this hash was never sent, the same situation becomes the
  // error TX_NOT_SENT, still with uuid and hash.
  const givenUp = (sent: string) => (sent === hash ? ({ status: "unsent" } as const) : null);
  const dropped = await deposit({}, { signer: { ...signerThat(() => hash), givenUp } });
  const { code, uuid, depositTxHash } = dropped.result;
  const told = { code: "TX_NOT_SENT", uuid: dropped.prepared.uuid, depositTxHash: hash };
  assert.deepEqual({ code, uuid, depositTxHash }, told);
});

test("doesn't believe a refusal unless the network confirms it", async () => {
  const behaviours = ethereum.endpoints.map(({ behaviour }) => behaviour);
  const countFails = { eth_getTransactionCount: { status: 503 } };
  /** The endpoints show a new transaction only when they are asked for the third time. */
  function lag(): void {
    for (const endpoint of behaviours) {
      let asked = 0;
      // For the first two questions the count is one too low, which hides the latest transaction.
      // A single look after the refusal would therefore miss the deposit.
      const lie = (count: unknown) =>
        ++asked < 3 ? `0x${(Number(count) - 1).toString(16)}` : count;
      endpoint.lies = { eth_getTransactionCount: lie };
    }
  }
  function fail(): void {
    for (const endpoint of behaviours) endpoint.failing = countFails;
  }
  const stays = /^User rejected$/;
  const seen = /has a new transaction, which may be the deposit\. Check that wallet's history/;
  const approved = /may be the approval\. Nothing was deposited\. Wait until/;
  const unknown = /no Ethereum endpoint could confirm/;
  // If no count can be read, a refused approval is still believed, since it can't have moved a
  // deposit. A refused deposit is not, and the answer then keeps its uuid. One readable endpoint
  // is enough to notice a sent transaction, as the last row shows.
  const cases: [at: "approval" | "deposit", isSent: boolean, meanwhile: () => void, RegExp][] = [
    ["approval", false, () => {}, stays],
    ["approval", false, fail, stays],
    ["approval", true, () => {}, approved],
    ["deposit", false, () => {}, stays],
    ["deposit", true, () => {}, seen],
    ["deposit", true, lag, seen],
    ["deposit", false, fail, unknown],
    ["deposit", true, () => (behaviours[0]!.failing = countFails), seen],
  ];
  for (const [row, [at, isSent, meanwhile, said]] of cases.entries()) {
    await approveBefore(0n, "USDC");
    const sendTransaction: BridgeSigner["sendTransaction"] = async (transaction, options) => {
      // Options come only with the deposit, so this is true exactly for the request that the row
      // wants refused.
      const isRefused = Boolean(options) === (at === "deposit");
      if (!isRefused || isSent) await signer.sendTransaction(transaction);
      // The approval has really been mined, but under another hash than this one, so the run has
      // to go by the allowance.
      if (!isRefused) return `0x${"77".repeat(32)}`;
      // The endpoints change only now, after the request, so whatever count the run took
      // beforehand was correct.
      meanwhile();
      throw Object.assign(new Error("User rejected"), { code: 4001 });
    };
    const { isRefusal } = signer;
    // `isUnproven` accepts the same errors as `isRefusal`, so every refusal from this wallet has
    // to be checked against the chain.
    const phone = { sendTransaction, isRefusal, isUnproven: isRefusal };
    const { prepared, result } = await deposit({}, { signer: phone });
    assert.match(String(result.message), said, `${row}`);
    const mayBeSent = said === seen || said === unknown;
    assert.equal(result.uuid, mayBeSent ? prepared.uuid : undefined, `${row}`);
    for (const endpoint of behaviours) {
      delete endpoint.failing;
      delete endpoint.lies;
    }
  }
});

test("believes a refusal although most endpoints had not counted the account's last transaction yet", async (t) => {
  const slow = await startEndpoint(ethereum.rpc);
  t.after(() => slow.close());
  slow.behaviour.answerAfterMs = 100;
  // The allowance already covers the deposit, so the deposit is the only thing this wallet is
  // asked for.
  await approveBefore(10_000_000n, "USDC");
  const lie = (count: unknown) => `0x${(Number(count) - 1).toString(16)}`;
  // Two quick endpoints miss the account's last transaction, while the slow one counts it but
  // answers 100 ms later.
  for (const { behaviour } of ethereum.endpoints) behaviour.lies = { eth_getTransactionCount: lie };
  const { isRefusal } = signer;
  const { result } = await deposit(
    {},
    {
      manager: new RpcManager({
        endpoints: [...ethereum.endpoints, slow].map(({ url }) => url),
        expectChainId: 1,
      }),
      signer: {
        async sendTransaction() {
          // Both quick endpoints catch up during the request, so their count rises by one although
          // nothing was sent. Taking that rise for a new transaction would wrongly cast doubt on
          // the refusal.
          for (const { behaviour } of ethereum.endpoints) delete behaviour.lies;
          throw Object.assign(new Error("User rejected"), { code: 4001 });
        },
        isRefusal,
        isUnproven: isRefusal,
      },
    },
  );
  assert.equal(result.message, "User rejected");
});

test("cancelling stops the run before the deposit, but not after it", async () => {
  const cancelAt = async (wanted: string) => {
    let isCancelled = false;
    const onStep = ({ step }: BridgeDepositStep) => {
      // Once set, the flag stays set, so later steps can't take the cancellation back.
      isCancelled ||= step === wanted;
    };
    return (await deposit({}, { onStep, shouldAbort: () => isCancelled })).result;
  };
  for (const step of ["preflight", "approveCost", "approveSent", "depositCost"])
    assert.equal((await cancelAt(step)).code, "CANCELLED", step);
  // The approval made in the "approveSent" run remains on the chain, but none of the four
  // cancelled runs got as far as a deposit.
  assert.deepEqual(await bridge.deposits(), []);
  // By this step the wallet has sent the deposit, so cancelling is ignored and the hash is still
  // returned.
  assert.ok((await cancelAt("depositSent")).depositTxHash);
});

test("estimates the usual cost of a deposit's gas while the fee can be read", async () => {
  const { behaviour } = ethereum.endpoints[0]!;
  const tip = BigInt(await ethereum.rpc("eth_maxPriorityFeePerGas"));
  const block = await ethereum.rpc<{ baseFeePerGas: string }>(
    "eth_getBlockByNumber",
    "latest",
    false,
  );
  // The fee per gas is the base fee plus the tip, times 350,000 gas. At 2 gwei together, for
  // example, that makes 700,000 gwei or 0.0007 ETH.
  const costWei = String((BigInt(block.baseFeePerGas) + tip) * 350_000n);
  assert.deepEqual(await request("bridge:gasEstimate"), { ok: true, costWei, gasLimit: "350000" });
  behaviour.failing = { eth_getBlockByNumber: { status: 503 } };
  // Without a block there is no base fee, and the cost falls back to "0" instead of a guess from
  // the tip alone.
  assert.equal((await request("bridge:gasEstimate")).costWei, "0");
});
