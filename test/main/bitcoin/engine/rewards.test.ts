/*
 * Follows one block reward from its first confirmation to its hundredth, next to an ordinary coin
 * of 300000 sat. Until then the reward counts in the total but not in the confirmed balance, and
 * payments and sweeps leave it out.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  getBalance,
  getReceiveAddress,
  prepareSend,
} from "../../../../app/main/bitcoin/engine/index.js";
import { OTHER_PAYEE, pay, PAYEE, prepareFundedWallet, until } from "./support.js";

test("pays with other coins until a block reward has 100 blocks", async (t) => {
  const { network } = await prepareFundedWallet(t, { coinsSat: [300_000n] });
  network.mineTo(getReceiveAddress().address, 5_000_000n);
  await until(({ balance }) => balance?.totalSat === "5300000");
  assert.equal(getBalance().confirmedSat, "300000");
  await assert.rejects(pay(PAYEE, 400_000), /block reward that is too new/);
  assert.equal(
    (await prepareSend({ toAddress: PAYEE, sweep: true, feeRateSatPerVb: 2 })).totalInputSat,
    "300000",
  );
  assert.equal((await pay(PAYEE, 200_000)).broadcastUnconfirmed, false);
  // The reward's own block and these 98 make 99 confirmations, one too few. The payment is
  // confirmed by now, and its change of less than 100000 can't cover 400000.
  network.mine(98);
  await until(
    ({ tipHeight, pendingSends, balance }) =>
      tipHeight === network.chain.height() &&
      !pendingSends.length &&
      Number(balance?.confirmedSat) < 100_000,
  );
  await assert.rejects(pay(OTHER_PAYEE, 400_000), /block reward that is too new/);
  // The hundredth confirmation makes the reward spendable.
  network.mine();
  await until(({ balance }) => Number(balance?.confirmedSat) > 5_000_000);
  assert.equal((await pay(OTHER_PAYEE, 400_000)).broadcastUnconfirmed, false);
});
