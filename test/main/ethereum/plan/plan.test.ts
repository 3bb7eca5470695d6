/*
 * Checks the figures of a transaction before it is signed: the limits a plan must keep, the gas
 * margin, the choice of nonce and the signature. Most cases sit right at a limit, one unit inside
 * or outside it, so a changed comparison shows up at once.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { planContractCall } from "../../../../app/main/ethereum/plan/contract-call.js";
import { planEthSend } from "../../../../app/main/ethereum/plan/eth-send.js";
import { padGasLimit } from "../../../../app/main/ethereum/plan/gas.js";
import { nextNonce } from "../../../../app/main/ethereum/plan/nonce.js";
import { signTransactionPlan } from "../../../../app/main/ethereum/plan/sign.js";
import { planTokenSend } from "../../../../app/main/ethereum/plan/token-send.js";

const GWEI = 10n ** 9n;
/**
 * A valid call whose fee is at most 50,000 gas × 2 gwei = 100,000 gwei. The tests override single
 * fields, so an error can be traced to the field that was changed.
 */
const CALL = {
  chainId: 1,
  nonce: 7,
  to: "0xdAC17F958D2ee523a2206206994597C13D831ec7",
  data: "0xa9059cbb",
  gasLimit: 50_000n,
  maxFeePerGas: 2n * GWEI,
  maxPriorityFeePerGas: GWEI,
  ethBalanceWei: 10n ** 18n,
};

test("refuses figures that no node accepts or that must be a mistake", () => {
  // The address with one letter in the other case fails its checksum. In the last row, value and
  // highest fee together exceed the balance by exactly 1 wei.
  const faults: [Partial<typeof CALL> & { valueWei?: bigint }, string][] = [
    [{ chainId: 0 }, "bad-chain"],
    [{ nonce: -1 }, "bad-nonce"],
    [{ nonce: 1.5 }, "bad-nonce"],
    [{ gasLimit: 20_999n }, "bad-gas"],
    [{ gasLimit: 16_777_217n }, "bad-gas"],
    [{ maxFeePerGas: 0n, maxPriorityFeePerGas: 0n }, "bad-fee"],
    [{ maxFeePerGas: 50_000n * GWEI + 1n }, "bad-fee"],
    [{ maxPriorityFeePerGas: 2n * GWEI + 1n }, "bad-fee"],
    [{ to: `0x${"0".repeat(40)}` }, "bad-address"],
    [{ to: CALL.to.replace("D", "d") }, "bad-address"],
    [{ data: "0xabc" }, "bad-data"],
    [{ data: "abcd" }, "bad-data"],
    [{ valueWei: -1n }, "bad-amount"],
    [{ valueWei: 10n ** 18n - 100_000n * GWEI + 1n }, "insufficient-funds"],
  ];
  for (const [fault, code] of faults) {
    assert.throws(
      () => planContractCall({ ...CALL, ...fault }),
      { code },
      JSON.stringify(Object.keys(fault)),
    );
  }
  // The highest gas limit and fee that are allowed must still pass. They cost about 839 ether,
  // hence the large balance.
  const limits = { gasLimit: 16_777_216n, maxFeePerGas: 50_000n * GWEI, ethBalanceWei: 10n ** 24n };
  assert.equal(planContractCall({ ...CALL, ...limits }).maxCostWei, 16_777_216n * 50_000n * GWEI);
});

test("says how much ether to add for a token payment, even if the fee rises meanwhile", () => {
  const token = { address: CALL.to, symbol: "USDT", decimals: 6 };
  const plan = (ethBalanceWei: bigint) =>
    planTokenSend({ ...CALL, token, amountAtomic: 1n, ethBalanceWei });
  const feeWei = 100_000n * GWEI;
  assert.equal(plan(feeWei).maxCostWei, feeWei);
  // The shortage is 12,345 gwei, or 0.000012345 ETH. The advice is far higher, so that the payment
  // doesn't fall short again when the fee rises.
  assert.throws(() => plan(feeWei - 12_345n * GWEI), /: add about 0\.00012 ETH$/);
});

test("adds a margin to an estimate, but not beyond what nodes accept", () => {
  // A quarter is added and the fraction dropped: 46,001 × 1.25 = 57,501.25. For 16,000,000 that
  // would be 20,000,000, so the limit of 16,777,216 applies.
  assert.equal(padGasLimit(46_001n), 57_501n);
  assert.equal(padGasLimit(16_000_000n), 16_777_216n);
  assert.throws(() => padGasLimit(0n), { code: "bad-gas" });
});

test("a nonce follows those of the chain and those of the wallet", () => {
  assert.equal(nextNonce(5, []), 5);
  // 5 and 6 are taken, which leaves 7; 2 lies behind the chain and NaN is ignored.
  assert.equal(nextNonce(5, [2, 6, 5, NaN]), 7);
  // The transaction with nonce 6 waits for this one.
  assert.equal(nextNonce(5, [6]), 5);
  assert.equal(nextNonce(9, [2, 6]), 9);
  assert.throws(() => nextNonce(NaN), { code: "bad-nonce" });
});

test("signing a plan again gives the same bytes, so that it can't pay twice", () => {
  const to = "0x9858EfFD232B4033E47d90003D41EC34EcaEda94";
  const plan = planEthSend({ ...CALL, to, balanceWei: 10n ** 18n, amountWei: 12_345n });
  const key = Uint8Array.from({ length: 32 }, (_, at) => at + 1);
  // Equal bytes mean an equal hash, so the network treats a repeat as the same transaction.
  assert.deepEqual(signTransactionPlan(plan, key), signTransactionPlan(plan, key));
});
