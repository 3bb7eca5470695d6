// What the wallet does when the network's fee rises above what a payment offers.
import { endpointPair, ETHER, ethereum, newPayee, openFunded } from "./support.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  close,
  prepareSend,
  runSigner,
  send,
  setActiveAccount,
} from "../../../../app/main/ethereum/engine/index.js";

const GWEI = 10n ** 9n;
const AMOUNT = ETHER / 100n;

/**
 * Takes whole gwei, while the node wants wei as prefixed hexadecimal: 3n becomes 3,000,000,000 and
 * goes out as 0xb2d05e00. It applies to the next block, so a test sets it just before the step
 * that has to meet it.
 */
const setBaseFee = (gwei: bigint) =>
  ethereum.rpc("anvil_setNextBlockBaseFeePerGas", `0x${(gwei * GWEI).toString(16)}`);
const prepare = (toAddress = newPayee()) =>
  prepareSend({ toAddress, amountAtomic: String(AMOUNT) });
/**
 * Sums over both endpoints, so comparing it before and after a refusal shows that neither of them
 * was handed a transaction.
 */
const countSent = () => endpointPair.flatMap(({ received }) => received).length;

test("names the earlier payment whose low fee holds up a new one", async () => {
  await openFunded();
  // The cap of 2 gwei covers the base fee at first, so nothing is waited for. At 3 gwei it no
  // longer does, and the payment, which has the earlier nonce, blocks whatever comes after it.
  const low = await prepareSend({
    toAddress: newPayee(),
    amountAtomic: String(AMOUNT),
    maxFeePerGas: String(2n * GWEI),
    maxPriorityFeePerGas: "1",
  });
  await send({ planId: low.planId });
  assert.equal((await prepare()).waitsFor, null);
  await setBaseFee(3n);
  assert.equal((await prepare()).waitsFor, "payment of 0.01 ETH");

  const signer = runSigner("a bridge deposit");
  const sent = countSent();
  await assert.rejects(signer.signAndSendCall({ to: newPayee(), data: "0x", gasLimit: 21_000n }), {
    code: "earlier-transaction-stuck",
  });
  signer.end();
  assert.equal(countSent(), sent);
  // At 1 gwei the payment capped at 2 can be mined. The node is shared by the tests of the file,
  // so it would otherwise stay pending there.
  await setBaseFee(1n);
  await ethereum.mine();
});

test("doesn't sign a payment that no longer covers the base fee, unless no endpoint says so", async () => {
  await openFunded();
  const payee = newPayee();
  const { planId } = await prepare(payee);
  await setBaseFee(20n);
  const sent = countSent();
  await assert.rejects(send({ planId }), { code: "fee-below-base" });
  assert.equal(countSent(), sent);
  const renewed = await prepare(payee);
  assert.ok(BigInt(renewed.maxFeePerGas) > 20n * GWEI);

  // With these three methods failing at both endpoints, the wallet can't learn that the fee is too
  // low, and a missing answer must not stop the payment.
  for (const { behaviour } of endpointPair) {
    const failure = { status: 502 };
    behaviour.failing = {
      eth_feeHistory: failure,
      eth_maxPriorityFeePerGas: failure,
      eth_gasPrice: failure,
    };
  }
  await setBaseFee(1n);
  await send({ planId: renewed.planId });
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(payee), AMOUNT);
});

test("signs once for two clicks, and not at all after the wallet or the account has changed", async () => {
  const payee = newPayee();
  await openFunded({ accounts: 2 });
  const { planId } = await prepare(payee);
  // Both sends start before either settles. Sorting the outcomes leaves open which click wins, and
  // the balance shows that the payee was paid once.
  const clicks = await Promise.allSettled([send({ planId }), send({ planId })]);
  assert.deepEqual(clicks.map(({ status }) => status).toSorted(), ["fulfilled", "rejected"]);
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(payee), AMOUNT);

  // The change is made right after send has returned its promise, so it lands in the middle of
  // sending. Closing comes last because each round prepares a payment in the open wallet.
  for (const change of [() => setActiveAccount(1), close]) {
    setActiveAccount(0);
    const next = await prepare(payee);
    const sent = countSent();
    const paid = send({ planId: next.planId });
    change();
    await assert.rejects(paid, /account changed/);
    assert.equal(countSent(), sent);
  }
});
