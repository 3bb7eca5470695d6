/*
 * Checks which coins a payment and a sweep may use, depending on confirmations, block rewards and
 * earlier payments. walletWith builds a bare session and puts the tip height into shared module
 * state, so each test resets that state afterwards. Coins are told apart by the first digit of
 * their txid.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { assertNoObstacle } from "../../../../app/main/bitcoin/engine/obstacles.js";
import {
  type BitcoinSession,
  resetState,
  updateState,
} from "../../../../app/main/bitcoin/engine/session.js";
import {
  coinsForPayment,
  coinsForSweep,
  type SpendableCoins,
} from "../../../../app/main/bitcoin/engine/spendable.js";
import type { CoinEntry, PendingRecord } from "../../../../app/main/bitcoin/model.js";
import { balanceFromUtxos } from "../../../../app/main/bitcoin/sync/balance.js";
import { listedCoin, makeRecord, NOW, script } from "../pending/support.js";

const TIP = 200;

function walletWith(utxos: CoinEntry[], pending: PendingRecord[] = []): BitcoinSession {
  updateState({ tipHeight: TIP });
  const rest = { history: [], txCache: new Map(), stage: "complete", now: () => NOW };
  return { utxos, pending, ...rest } as unknown as BitcoinSession;
}

/**
 * The block at the tip counts as one confirmation, so 1 gives height 200 and 100 gives height 101.
 */
const reward = (digit: string, confirmations: number): CoinEntry => ({
  ...listedCoin(digit, 10_000n, TIP + 1 - confirmations),
  isReward: true,
});
const digits = ({ utxos }: SpendableCoins) => utxos.map(({ txid }) => txid[0]).join("");

test("a block reward needs 100 confirmations, and a sweep spends the whole confirmed balance", (t) => {
  t.after(() => resetState());
  const utxos = [reward("1", 1), reward("2", 99), reward("3", 100), listedCoin("4")];
  const wallet = walletWith([...utxos, listedCoin("5", 10_000n, 0)]);
  // Coin 3 has just reached 100 confirmations and coin 2 is one short. Unconfirmed coin 5 can go
  // into a payment but not into a sweep.
  assert.equal(digits(coinsForPayment(wallet)), "345");
  assert.equal(digits(coinsForSweep(wallet)), "34");
  // Coins 3 and 4 make up the confirmed 20000, the same two that the sweep takes. The total counts
  // all five.
  const { confirmedSat, totalSat } = balanceFromUtxos(wallet.utxos, TIP);
  assert.deepEqual([confirmedSat, totalSat], [20_000n, 50_000n]);
});

test("a sweep includes an unconfirmed coin that has to be spent, and never an immature reward", (t) => {
  t.after(() => resetState());
  const retired = [makeRecord("1", { givenUpAt: NOW }), makeRecord("2", { refusedAt: NOW })];
  const wallet = walletWith(
    [listedCoin("1", 10_000n, 0), reward("2", 5), listedCoin("3"), listedCoin("4", 10_000n, 0)],
    retired,
  );
  // Coins 1 and 4 are both unconfirmed, but only coin 1 has a payment that was given up, so the
  // sweep takes it along. Coin 2 stays out despite its record, because its reward has just 5
  // confirmations.
  assert.equal(digits(coinsForSweep(wallet)), "13");
  const { utxos: inputs } = coinsForSweep(wallet);
  // The payment that nodes refused because of its reward doesn't block payments to others.
  assertNoObstacle(wallet, { payScript: script("b"), inputs });
  // The same inputs are refused for this script, so the obstacle depends on who is paid and not
  // only on the coins.
  assert.throws(
    () => assertNoObstacle(wallet, { payScript: script("a"), inputs }),
    /They are block rewards that are too new to be spent\. This address can be paid again once/,
  );
});
