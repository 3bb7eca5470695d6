/*
 * Checks how payments are planned, and what becomes of the plans when they are sent, against a
 * test node whose endpoints can be told to lie, fail or answer late. A typical test opens a funded
 * wallet, bends the endpoints' behaviour where needed, calls prepareSend and compares the plan or
 * the refusal; many then send by planId, mine a block and compare balances on the chain. The
 * wallet's session and the endpoints are shared state, so behaviour must be set before the call it
 * is meant for, and removed before an honest answer is needed.
 */
import {
  DAI,
  endpointPair,
  ETHER,
  ethereum,
  newFile,
  newPayee,
  openFunded,
  openWallet,
  PASSWORD,
  until,
  USDT,
} from "./support.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import {
  close,
  estimatePaymentGas,
  getEthereumState,
  prepareSend,
  refreshBalances,
  send,
  setActiveAccount,
} from "../../../../app/main/ethereum/engine/index.js";
import { requireSession } from "../../../../app/main/ethereum/session.js";

/**
 * Fixed fees of at most 2 gwei per gas make the costs predictable: 21,000 gas comes to 0.000042
 * ether, whatever the node suggests.
 */
const FEES = { maxFeePerGas: String(2n * 10n ** 9n), maxPriorityFeePerGas: "1" };
/** The most that a payment of ether to an existing account costs at these fees. */
const COST = 21_000n * 2n * 10n ** 9n;

/** An address that has received ether before. */
async function oldPayee(): Promise<string> {
  const address = newPayee();
  // A single wei is enough for the account to exist, but it has to be mined before a plan can
  // count on that.
  await ethereum.fund(address, 1n);
  await ethereum.mine();
  return address;
}

test("plans a payment as requested, at the fee of its tier or the user's own", async () => {
  const { address } = await openFunded();
  const toAddress = await oldPayee();
  // Five wei are far less than their fee, which is why this plan must carry the reason checked
  // below.
  const ether = await prepareSend({ toAddress, amountAtomic: "5", tier: "fast" });
  assert.deepEqual(
    [ether.type, ether.to.toLowerCase(), ether.amountAtomic, ether.symbol, ether.nonce],
    ["eth", toAddress, "5", "ETH", 0],
  );
  // The maximum cost is the gas limit times the highest fee; the amount itself isn't part of it.
  assert.equal(BigInt(ether.maxCostWei), 21_000n * BigInt(ether.maxFeePerGas));
  assert.deepEqual(
    ether.feeReasons.map(({ code }) => code),
    ["fee-share-high"],
  );

  // A sweep sends what the highest possible fee leaves: 1 ether less 0.000042, so 0.999958 ether.
  const all = await prepareSend({ toAddress, sweep: true, ...FEES });
  assert.equal(all.amountAtomic, String(ETHER - COST));
  const { hash } = await send({ planId: all.planId });
  await ethereum.mine();
  const spentGas = await ethereum.rpc<{ gasUsed: string }>("eth_getTransactionReceipt", hash);
  assert.equal(BigInt(spentGas.gasUsed), 21_000n);
  // The extra wei is the one that oldPayee sent to bring the account into being.
  assert.equal(await ethereum.balanceOf(toAddress), 1n + ETHER - COST);
  // A sweep may leave something behind, since the fee really paid can be lower than the highest
  // one set aside.
  assert.ok((await ethereum.balanceOf(address)) < COST);
  // Both plans had the same nonce.
  await assert.rejects(send({ planId: ether.planId, feeAcknowledged: true }), /has expired/);
});

test("doesn't plan with money that pending payments will take", async () => {
  await openFunded({ usdt: 1_000n });
  const toAddress = await oldPayee();
  // The address goes in as lower case, and the plan must still find the token and give back its
  // address as listed.
  const token = { toAddress, tokenAddress: USDT.address.toLowerCase(), ...FEES };
  const some = await prepareSend({ ...token, amountAtomic: "400" });
  assert.deepEqual([some.to.toLowerCase(), some.token?.address], [toAddress, USDT.address]);
  // Sent but not mined: the chain still shows 1,000 units, and the wallet itself has to hold 400
  // of them back.
  const { maxCostWei } = await send({ planId: some.planId });

  const rest = await prepareSend({ ...token, sweep: true });
  // 1,000 less the pending 400 leaves 600, and the pending payment has nonce 0, so this one gets
  // 1.
  assert.deepEqual([rest.amountAtomic, rest.nonce], ["600", 1]);
  const onItsWay = "is reserved by a pending transaction that has not confirmed yet";
  // One unit more than is left. USDT has six decimals, so the reserved 400 units read as 0.0004 in
  // the message.
  await assert.rejects(prepareSend({ ...token, amountAtomic: "601" }), {
    code: "insufficient-token-funds",
    message: `Not enough USDT to send — 0.0004 USDT ${onItsWay}`,
  });
  await send({ planId: rest.planId });
  // Now 400 and 600 are both on their way, which is the whole balance of 1,000 units.
  await assert.rejects(prepareSend({ ...token, sweep: true }), {
    message: `No USDT available to send — 0.001 USDT ${onItsWay}`,
  });
  const wei = await prepareSend({ toAddress, sweep: true, ...FEES });
  // Token payments take ether too. Until they confirm, the highest cost of each is held back, on
  // top of the cost of the sweep itself.
  const reserved = BigInt(maxCostWei) + BigInt(rest.maxCostWei);
  assert.equal(BigInt(wei.amountAtomic), ETHER - COST - reserved);
  // Seven wei below the most that can be sent, so the plan must report exactly these as the rest.
  const amountAtomic = String(BigInt(wei.amountAtomic) - 7n);
  const most = await prepareSend({ toAddress, amountAtomic, ...FEES });
  assert.deepEqual([wei.restWei, most.restWei], ["0", "7"]);

  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(toAddress, USDT.address), 1_000n);
});

test("the page learns what pending payments leave to spend, and subtracts none twice", async (t) => {
  // Kept before the mock takes its place, as the mock would otherwise call itself without end.
  const realFetch = fetch;
  let slowReceiptMs = 0;
  t.mock.method(globalThis, "fetch", async (...request: Parameters<typeof fetch>) => {
    // Holds up requests for receipts alone, so that the news of a confirmation can arrive later
    // than the balance. The delay is read at each request, and the test changes it on the way.
    if (JSON.stringify(request[1] ?? {}).includes("getTransactionReceipt"))
      await sleep(slowReceiptMs);
    return realFetch(...request);
  });
  const { address, file } = await openFunded({ usdt: 1_000n });
  const refresh = async () => {
    // Lets a refresh that is already going on end first, so that the checks afterwards don't rest
    // on answers from before the test changed something.
    await until(() => !requireSession().refreshBusy);
    await refreshBalances();
  };
  const spendable = () => {
    const { spendableWei, tokens } = getEthereumState().balance!;
    return [spendableWei, tokens[0]!.spendableAtomic];
  };
  // Without pending payments the two figures are absent, rather than equal to the balance.
  const nothingPending = [undefined, undefined];
  await until(({ balance }) => balance);
  assert.deepEqual(spendable(), nothingPending);

  const usdt = { toAddress: newPayee(), tokenAddress: USDT.address, amountAtomic: "400", ...FEES };
  const { planId, maxCostWei } = await prepareSend(usdt);
  await send({ planId });
  const left = [String(ETHER - BigInt(maxCostWei)), "600"];
  // No refresh comes between: sending alone has to update what the page sees.
  assert.deepEqual(spendable(), left);
  // The pending payment must come back from the wallet file, as the new session has seen no reply
  // about it.
  openWallet(file);
  assert.deepEqual(spendable(), left, "after a restart");

  const old = new Map<string, unknown>();
  // Passes the answers to eth_call through the given function on both endpoints, so that they
  // agree and neither contradicts the other. The call's data serves as the key to tell the
  // readings apart.
  const tellBy = (tell: (data: string, result: unknown) => unknown) => {
    const eth_call = (result: unknown, [call]: unknown[]) =>
      tell((call as { data: string }).data, result);
    for (const { behaviour } of endpointPair) behaviour.lies = { eth_call };
  };
  tellBy((data, result) => {
    old.set(data, result);
    return result;
  });
  await refresh();
  assert.deepEqual(spendable(), left, "after a refresh");
  await ethereum.mine();
  // The block is mined, but calls made before are answered as they were then. Calls not seen
  // before get the real answer.
  tellBy((data, result) => old.get(data) ?? result);
  await refresh();
  const wei = String(await ethereum.balanceOf(address));
  // The old reading of 1,000 must still be reduced by the confirmed 400. Dropping the payment as
  // soon as it confirms would show 1,000 again.
  assert.deepEqual(spendable(), [wei, "600"], "with a balance from before the payment's block");
  for (const { behaviour } of endpointPair) delete behaviour.lies;
  await refresh();
  assert.equal(getEthereumState().balance?.wei, wei);
  // The new reading of 600 already includes the payment; subtracting it once more would give 200.
  assert.deepEqual(spendable(), nothingPending);

  await send({ planId: (await prepareSend(usdt)).planId });
  await ethereum.mine();
  slowReceiptMs = 300;
  // Not awaited, so that the state can be looked at after the new balance of 200 has come in and
  // while the receipt is still 300 ms away.
  void refresh();
  await until(({ balance }) => balance?.tokens[0]!.balanceAtomic === "200");
  assert.deepEqual(spendable(), nothingPending, "as soon as the new balance shows");

  slowReceiptMs = 0;
  await send({ planId: (await prepareSend({ ...usdt, amountAtomic: "50" })).planId });
  await ethereum.mine();
  // Longer than before, and this time the refresh is awaited to its end: the late receipt mustn't
  // bring the subtraction back.
  slowReceiptMs = 2_300;
  await refresh();
  assert.deepEqual(spendable(), nothingPending, "although the news came after the balance");
});

test("a balance from before the last payment's block isn't spent twice", async () => {
  const { address } = await openFunded({ usdt: 1_000n });
  const pay = async (request: object) => {
    const toAddress = newPayee();
    const { planId } = await prepareSend({ toAddress, ...request, ...FEES });
    await send({ planId });
    return toAddress;
  };
  const usdt = { tokenAddress: USDT.address };
  const readings = new Map<string, unknown>();
  const tellBy = (lie: (data: string, result: unknown) => unknown) => {
    const eth_call = (result: unknown, [call]: unknown[]) =>
      lie((call as { data: string }).data, result);
    for (const { behaviour } of endpointPair) behaviour.lies = { eth_call };
  };
  tellBy((data, result) => {
    readings.set(data, result);
    return result;
  });
  await pay({ amountAtomic: String(ETHER / 2n) });
  await pay({ ...usdt, amountAtomic: "400" });
  // These plans are never sent. They make the wallet read its balances while both payments are
  // pending, and the answers are kept for later.
  for (const asset of [{}, usdt])
    await prepareSend({ toAddress: newPayee(), sweep: true, ...asset });

  await ethereum.mine();
  tellBy((data, result) => readings.get(data) ?? result);
  // The endpoints still report 1,000 USDT although 400 have left, so the sweep has to come to 600;
  // one of 1,000 would fail on the chain.
  const payee = await pay({ ...usdt, sweep: true });
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(payee, USDT.address), 600n);
  // Read from the chain itself, to compare with what the wallet works out from the outdated
  // answers.
  const left = await ethereum.balanceOf(address);
  const { amountAtomic } = await prepareSend({ toAddress: await oldPayee(), sweep: true, ...FEES });
  assert.equal(BigInt(amountAtomic), left - COST);
  // The whole balance leaves nothing for the fee, so it is refused. The pattern demands that the
  // message doesn't speak of reserved money, as the earlier payments have confirmed.
  await assert.rejects(prepareSend({ toAddress: payee, amountAtomic: String(left), ...FEES }), {
    message: /^(?!.*reserved)/,
  });
});

test("ether reaches an account that doesn't exist yet, whatever that takes", async () => {
  // Answers to the estimate and the gas limits they must lead to. 0x31f38 is 204,600 and is used
  // as it is; 0x4e20 is 20,000 and is raised to 21,000; 0x3b9aca00 is a billion and is cut to
  // 210,000, which also stands in for an answer that isn't a number.
  const figures: [answer: unknown, gasLimit: string][] = [
    ["0x31f38", "204600"],
    ["0x5208", "21000"],
    // Some payments may take less in future.
    ["0x4e20", "21000"],
    ["0x3b9aca00", "210000"],
    ["busy", "210000"],
  ];
  await openFunded();
  for (const [answer, gasLimit] of figures) {
    for (const { behaviour } of endpointPair) {
      behaviour.lies = { eth_estimateGas: () => answer };
    }
    const all = await prepareSend({ toAddress: newPayee(), sweep: true, ...FEES });
    // The flag goes with the plausible estimate above 21,000. The limit of 210,000 says nothing
    // about the account, so it stays unset there.
    assert.equal(all.createsAccount, gasLimit === "204600" ? true : undefined);
    // A higher limit makes the sweep smaller: 210,000 gas at 2 gwei sets aside 0.00042 ether.
    const left = ETHER - BigInt(gasLimit) * BigInt(FEES.maxFeePerGas);
    assert.deepEqual([all.gasLimit, all.amountAtomic], [gasLimit, String(left)], String(answer));
  }

  for (const { behaviour } of endpointPair) {
    delete behaviour.lies;
    // Now the estimate fails altogether, and the payment is really sent to show that it still gets
    // through in full.
    behaviour.failing = { eth_estimateGas: { error: "over rate limit", code: -32016 } };
  }
  const toAddress = newPayee();
  const { planId, amountAtomic } = await prepareSend({ toAddress, sweep: true, ...FEES });
  await send({ planId });
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(toAddress), BigInt(amountAtomic));
});

test("tokens arrive although the payee's balance was emptied meanwhile", async () => {
  await openFunded({ usdt: 10n });
  const payee = ethereum.createWallet(newFile(), PASSWORD).address;
  await ethereum.fund(payee, 5n, USDT.address);
  await ethereum.mine();
  const usdt = { toAddress: payee, tokenAddress: USDT.address, amountAtomic: "4" };
  // Planned while the payee holds 5 units. Adding to an existing token balance takes less gas than
  // writing one where there was zero.
  const { planId } = await prepareSend(usdt);
  await ethereum.fund(payee, ETHER);
  await ethereum.mine();
  // The payee's own ERC-20 transfer, built by hand: the selector, then the address and the amount,
  // each padded to 32 bytes. It moves all 5 units away.
  const transfer = `0xa9059cbb${newPayee().slice(2).padStart(64, "0")}${"5".padStart(64, "0")}`;
  await ethereum.rpc("eth_sendTransaction", { from: payee, to: USDT.address, data: transfer });
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(payee, USDT.address), 0n);
  // The plan is from before the payee's balance fell to zero, so its gas limit must have had room
  // for the dearer write.
  await send({ planId });
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(payee, USDT.address), 4n);
});

test("little ether is enough for a token payment, without room for an emptied balance", async () => {
  const { address } = await openFunded({ usdt: 10n });
  const toAddress = newPayee();
  const payment = { toAddress, tokenAddress: USDT.address, amountAtomic: "4", ...FEES };
  // With plenty of ether the limit includes 100,000 gas of spare room for an emptied balance. What
  // remains without it is the least that the payment needs.
  const needed = BigInt((await prepareSend(payment)).gasLimit) - 100_000n;
  const costWei = needed * BigInt(FEES.maxFeePerGas);
  const setWei = (wei: bigint) =>
    ethereum.rpc("anvil_setBalance", address, `0x${wei.toString(16)}`);
  // One wei below the bare need is refused, and exactly the bare need is accepted with the lower
  // limit.
  await setWei(costWei - 1n);
  await assert.rejects(prepareSend(payment), { code: "insufficient-eth-for-gas" });
  await setWei(costWei);
  const { planId, gasLimit } = await prepareSend(payment);
  assert.equal(BigInt(gasLimit), needed);
  await send({ planId });
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(toAddress, USDT.address), 4n);
});

test("tells before a payment what it will cost, whatever its amount", async () => {
  await openFunded({ usdt: 20n });
  // Four cases: an existing and a new payee, each paid in ether and in USDT, as each pairing takes
  // a different amount of gas.
  for (const toAddress of [await oldPayee(), newPayee()]) {
    for (const token of [{}, { tokenAddress: USDT.address }]) {
      // Asked without an amount, since the page wants the figure before the user has entered one.
      const { expected } = await estimatePaymentGas({ toAddress, ...token });
      const request = { toAddress, amountAtomic: "4", ...token };
      const { planId, expectedCostWei } = await prepareSend(request);
      const { hash } = await send({ planId, feeAcknowledged: true });
      await ethereum.mine();
      const receipt = await ethereum.rpc<Record<"gasUsed" | "effectiveGasPrice", string>>(
        "eth_getTransactionReceipt",
        hash,
      );
      const gasUsed = Number(receipt.gasUsed);
      const paidWei = gasUsed * Number(receipt.effectiveGasPrice);
      // Both forecasts, of gas and of wei, may be at most 5% too low or 10% too high compared with
      // the receipt.
      for (const ratio of [Number(expected) / gasUsed, Number(expectedCostWei) / paidWei]) {
        assert.ok(ratio > 0.95 && ratio < 1.1, `${ratio}`);
      }
    }
  }
});

test("refuses an impossible payment with the reason", async () => {
  await openFunded();
  const toAddress = await oldPayee();
  const wei = String(ETHER - COST);
  // Exactly the limit passes, which shows that the first refusal below is due to its one extra
  // wei.
  assert.equal((await prepareSend({ toAddress, amountAtomic: wei, ...FEES })).amountAtomic, wei);
  // Requests with the properties their errors must have; others aren't compared. Among the fees,
  // 2,001 gwei is refused as such, and a priority fee of 3 gwei because it exceeds the maximum of
  // 2.
  const refusals: [Parameters<typeof prepareSend>[0], object][] = [
    [
      { toAddress, amountAtomic: String(BigInt(wei) + 1n), ...FEES },
      { code: "insufficient-funds", maxSendableWei: ETHER - COST },
    ],
    [{ toAddress, amountAtomic: "0" }, { code: "bad-amount" }],
    [{ toAddress, amountAtomic: "1.5" }, { message: "Invalid atomic amount" }],
    [
      {
        toAddress,
        amountAtomic: "1",
        maxFeePerGas: String(2001n * 10n ** 9n),
        maxPriorityFeePerGas: "1",
      },
      { code: "fee-refused" },
    ],
    [
      { toAddress, amountAtomic: "1", ...FEES, maxPriorityFeePerGas: String(3n * 10n ** 9n) },
      { code: "bad-fee" },
    ],
    [
      { toAddress: "vitalik.eth", amountAtomic: "1" },
      { message: "Resolve the ENS name to an address before sending" },
    ],
    [{ toAddress: "", amountAtomic: "1" }, { message: "Address is empty" }],
    [
      { toAddress, amountAtomic: "1", tokenAddress: newPayee() },
      { message: "Unknown token — add it to the token list first" },
    ],
    [
      { toAddress, amountAtomic: "1", tokenAddress: USDT.address },
      { code: "insufficient-token-funds", message: "Not enough USDT to send" },
    ],
  ];
  for (const [request, refusal] of refusals) await assert.rejects(prepareSend(request), refusal);
});

test("only two endpoints that report a failed run can call a payment one that would fail", async () => {
  await openFunded({ usdt: 10n });
  const request = { toAddress: newPayee(), amountAtomic: "10", tokenAddress: USDT.address };
  const [first, second] = endpointPair;
  const busy = { error: "over rate limit", code: -32016 };
  const reverted = { error: "execution reverted: paused", code: 3, data: "0x" };
  first.behaviour.failing = { eth_estimateGas: busy };
  second.behaviour.failing = { eth_estimateGas: busy };
  // When neither endpoint can estimate, the payment isn't held up but planned with a fixed limit.
  assert.equal((await prepareSend(request)).gasLimit, "320000");
  // One reports a revert and the other is busy: the plan is refused, but the message leaves open
  // whether the report is right.
  second.behaviour.failing = { eth_estimateGas: reverted };
  await assert.rejects(prepareSend(request), {
    code: "estimate-reverted",
    message: /^Nothing was sent: one Ethereum endpoint reports .* Try again in a minute\.$/,
  });
  first.behaviour.failing = { eth_estimateGas: reverted };
  await assert.rejects(prepareSend(request), {
    code: "estimate-reverted",
    message: /^Nothing was sent: this payment would fail on the network, because/,
  });
  // The first endpoint still reports a revert, but the second one's estimate outweighs it. The
  // limit then comes from that estimate, not from the fixed 320,000.
  second.behaviour.failing = {};
  const { gasLimit } = await prepareSend(request);
  assert.ok(BigInt(gasLimit) > 125_000n && BigInt(gasLimit) < 300_000n, gasLimit);
});

test("refuses a fee of the user's own below the next block's base fee, where that is known", async () => {
  await openFunded();
  const plan = (maxFeePerGas: bigint) =>
    prepareSend({
      toAddress: newPayee(),
      amountAtomic: "5",
      maxFeePerGas: String(maxFeePerGas),
      maxPriorityFeePerGas: "1",
    });
  // 1.2345 gwei, which the message has to round up to 1.24: a user who enters 1.23 would still be
  // below the base fee.
  const baseFeeWei = 1_234_500_000n;
  await ethereum.rpc("anvil_setNextBlockBaseFeePerGas", `0x${baseFeeWei.toString(16)}`);
  assert.equal((await plan(baseFeeWei)).maxFeePerGas, String(baseFeeWei));
  await assert.rejects(plan(baseFeeWei - 1n), {
    code: "fee-below-base",
    message: /^The network's base fee is now 1\.24 gwei\./,
  });
  const missing = { error: "the method does not exist", code: -32601 };
  // Without these two methods the wallet can't know the base fee, so even 1 wei is let through.
  for (const { behaviour } of ethereum.endpoints) {
    behaviour.failing = { eth_feeHistory: missing, eth_maxPriorityFeePerGas: missing };
  }
  assert.equal((await plan(1n)).maxFeePerGas, "1");
});

test("refuses a token payment that would be lost or move nothing", async () => {
  await openFunded({ usdt: 10n });
  const pay = (toAddress: string) =>
    prepareSend({ toAddress, amountAtomic: "10", tokenAddress: USDT.address });
  // DAI's contract is refused too, although the payment is in USDT: tokens sent to either contract
  // would be stuck there.
  for (const { address, symbol } of [USDT, DAI]) {
    await assert.rejects(pay(address), {
      code: "bad-address",
      message: new RegExp(`the contract of ${symbol}`),
    });
  }
  await ethereum.refuseTransfers(USDT.address);
  await assert.rejects(pay(newPayee()), { code: "transfer-refused" });
  await ethereum.refuseTransfers(USDT.address, false);
  assert.equal((await pay(newPayee())).amountAtomic, "10");

  // An endpoint that invents such a refusal is contradicted by the other one.
  let invented = 0;
  // Answers a trial run of the transfer with 32 zero bytes, which means false, and leaves other
  // calls alone.
  const invent = (result: unknown, [call]: unknown[]) => {
    if (!(call as { data: string }).data.startsWith("0xa9059cbb")) return result;
    invented++;
    return `0x${"0".repeat(64)}`;
  };
  for (const { behaviour } of endpointPair) {
    behaviour.lies = { eth_call: invent };
    assert.equal((await pay(newPayee())).amountAtomic, "10");
    delete behaviour.lies;
  }
  // Without this the test would also pass if the wallet never tried the transfer beforehand.
  assert.ok(invented > 0);
});

test("a plan is valid only for the account and the wallet that it was made for", async () => {
  const { file, address } = ethereum.createWallet(newFile(), PASSWORD, { accounts: 2 });
  await ethereum.fund(address, ETHER);
  await ethereum.mine();
  // Same file and same address, but another session, and that alone must make the plan invalid.
  const reopen = () => {
    close();
    openWallet(file);
  };
  for (const change of [() => setActiveAccount(1), reopen]) {
    // The change strikes while one or the other of these answers comes in, so a check at just one
    // point of the preparation wouldn't do.
    for (const method of ["eth_getTransactionCount", "eth_getCode"]) {
      openWallet(file);
      setActiveAccount(0);
      let isChanged = false;
      // Hands the answer on unaltered, so that the change of account or session is the sole reason
      // for the refusal. It happens at the first answer only.
      const meanwhile = (result: unknown) => {
        if (!isChanged) change();
        isChanged = true;
        return result;
      };
      for (const { behaviour } of ethereum.endpoints) behaviour.lies = { [method]: meanwhile };
      await assert.rejects(prepareSend({ toAddress: newPayee(), amountAtomic: "1" }), {
        message:
          "The active account changed while this transaction was being prepared — please review it again",
      });
    }
  }
});
