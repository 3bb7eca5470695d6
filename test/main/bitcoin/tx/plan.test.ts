import assert from "node:assert/strict";
import { test } from "node:test";
import type { CoinEntry } from "../../../../app/main/bitcoin/model.js";
import { estimateSweep, planTransaction } from "../../../../app/main/bitcoin/tx/plan.js";
import { makeCoins, networkName, ownAddress, type CoinChoice } from "./support.js";

const payee = ownAddress(84, 90).address;
const changeAddress = ownAddress(84, 0, 1).address;

type Request = Partial<Parameters<typeof planTransaction>[0]>;

function plan(utxos: CoinEntry[], request: Request = {}) {
  return planTransaction({
    utxos,
    targetAddress: payee,
    amountSat: 60_000n,
    feeRateSatPerVb: 1,
    changeAddress,
    networkName,
    ...request,
  });
}

const worth = (valueSat: bigint, height = 100): CoinChoice => ({ valueSat, height });
const coinsWorth = (...choices: CoinChoice[]) => makeCoins(choices);

test("payments of 60,000 satoshis at 1 sat/vB", () => {
  const cases: {
    coins: CoinChoice[];
    spent: number[];
    fee: bigint;
    change: bigint;
    vsize: number;
  }[] = [
    // The largest confirmed coin is enough on its own.
    {
      coins: [worth(50_000n), worth(30_000n, 0), worth(80_000n)],
      spent: [2],
      fee: 141n,
      change: 19_859n,
      vsize: 141,
    },
    // Change of 159 satoshis would be dust, so it goes into the fee.
    { coins: [worth(60_300n)], spent: [0], fee: 300n, change: 0n, vsize: 110 },
    // Small confirmed coins come before a large one that is not.
    {
      coins: [worth(90_000n, 0), worth(30_000n), worth(31_000n), worth(90_000n, -1)],
      spent: [2, 1],
      fee: 209n,
      change: 791n,
      vsize: 209,
    },
    // Equal coins are taken as they are listed.
    {
      coins: [worth(70_000n), worth(70_000n)],
      spent: [0],
      fee: 141n,
      change: 9_859n,
      vsize: 141,
    },
  ];
  for (const { coins: choices, spent, fee, change, vsize } of cases) {
    const coins = coinsWorth(...choices);
    const planned = plan(coins);
    assert.deepEqual(
      planned.inputs,
      spent.map((i) => coins[i]),
    );
    assert.deepEqual([planned.feeSat, planned.changeSat, planned.vsize], [fee, change, vsize]);
    assert.equal(planned.totalInputSat, planned.amountSat + planned.changeSat + planned.feeSat);
    const changeOutput = { address: changeAddress, valueSat: change, isChange: true };
    assert.deepEqual(planned.outputs, [
      { address: payee, valueSat: 60_000n, isChange: false },
      ...(change ? [changeOutput] : []),
    ]);
  }
});

test("spends required coins whatever the amount", () => {
  const coins = coinsWorth(worth(90_000n), worth(1_000n, 0), worth(500n), worth(80_000n));
  const [, unconfirmed, tiny] = coins as [CoinEntry, CoinEntry, CoinEntry];
  const inputsWith = (mustInclude: CoinEntry[], amountSat: bigint) =>
    plan(coins, { mustInclude, amountSat }).inputs.map((coin) => coins.indexOf(coin));
  assert.deepEqual(inputsWith([tiny, unconfirmed], 60_000n), [1, 2, 0]);
  assert.deepEqual(inputsWith([unconfirmed], 400n), [1]);
  assert.deepEqual(inputsWith([unconfirmed, tiny], 400n), [1, 2]);
  const elsewhere = { ...unconfirmed };
  assert.throws(() => inputsWith([elsewhere], 400n), {
    code: "bad-input",
    message: "A coin that has to be spent is not among the wallet's coins",
  });
});

test("a sweep spends everything, and its fee comes out of the amount", () => {
  const coins = coinsWorth(worth(1_000n, 0), worth(500n));
  const swept = plan(coins, { sweep: true, feeRateSatPerVb: 2, changeAddress: undefined });
  assert.deepEqual(swept, {
    inputs: coins,
    outputs: [{ address: payee, valueSat: 1_144n, isChange: false }],
    feeSat: 356n,
    changeSat: 0n,
    vsize: 178,
    totalInputSat: 1_500n,
    amountSat: 1_144n,
    sweep: true,
  });
  assert.deepEqual(estimateSweep(coins, 1.5), { totalSat: 1_500n, feeSat: 285n });
  assert.deepEqual(estimateSweep([], 1), { totalSat: 0n, feeSat: 53n });
});

test("leaves out a coin that costs more than it is worth, unless it has to be spent", () => {
  // At 10 sat/vB a native SegWit input costs 680 satoshis and a legacy one 1,480.
  const coins = coinsWorth(
    worth(60_000n),
    { ...worth(1_400n), purpose: 44 },
    worth(680n),
    worth(9_000n, 0),
    worth(700n),
  );
  const indexes = (spent: readonly CoinEntry[]) => spent.map((coin) => coins.indexOf(coin));
  const [, legacy] = coins as [CoinEntry, CoinEntry];
  const atTen = { feeRateSatPerVb: 10 };
  assert.deepEqual(indexes(plan(coins, atTen).inputs), [0, 4, 3]);
  assert.deepEqual(indexes(plan(coins, { ...atTen, mustInclude: [legacy] }).inputs), [1, 0, 4, 3]);

  for (const [mustInclude, spent, totalSat] of [
    [[], [0, 3, 4], 69_700n],
    [[legacy], [0, 1, 3, 4], 71_100n],
  ] as [CoinEntry[], number[], bigint][]) {
    const swept = plan(coins, { ...atTen, sweep: true, mustInclude });
    assert.deepEqual(indexes(swept.inputs), spent);
    assert.equal(swept.totalInputSat, totalSat);
    assert.equal(estimateSweep(coins, 10, mustInclude).totalSat, totalSat);
  }
});

test("plans a payment from a wallet of 20,000 coins without delay", () => {
  const [coin] = coinsWorth(worth(1_000n)) as [CoinEntry];
  const coins = Array.from({ length: 20_000 }, (_, vout) => ({ ...coin, vout }));
  const startedAt = performance.now();
  assert.throws(() => plan(coins, { amountSat: 18_000_000n }), { code: "too-large" });
  assert.throws(() => plan(coins, { amountSat: 20_000_000n }), { code: "insufficient-funds" });
  const elapsedMs = performance.now() - startedAt;
  assert.ok(elapsedMs < 3_000, `${elapsedMs} ms`);
});

test("spends no more coins than nodes relay in one transaction", () => {
  const [coin] = coinsWorth(worth(1_000n)) as [CoinEntry];
  const coins = Array.from({ length: 1_471 }, (_, vout) => ({ ...coin, vout }));
  const error = {
    code: "too-large",
    message: /^This payment would spend 147\d coins, more than fit/,
  };
  assert.equal(plan(coins, { sweep: true }).vsize, 99_936);
  assert.throws(() => plan(coins, { amountSat: 1_370_000n }), error);
  const { totalSat, feeSat } = estimateSweep(coins, 1);
  assert.equal(totalSat, 1_469n * coin.valueSat);
  assert.ok(plan(coins, { amountSat: totalSat - 2n * feeSat }));
});

test("refuses an impossible payment with the reason", () => {
  const refusals: [coins: CoinChoice[], request: Request, error: Record<string, unknown>][] = [
    [[], {}, { code: "insufficient-funds", message: "No spendable coins", availableSat: 0n }],
    [
      [worth(60_100n)],
      {},
      {
        code: "insufficient-funds",
        message: "Not enough funds to cover the amount plus network fee",
        availableSat: 60_100n,
        neededSat: 60_000n,
      },
    ],
    [
      [worth(400n)],
      { sweep: true },
      {
        code: "insufficient-funds",
        message: "Balance is too small to sweep after fees",
        availableSat: 400n,
        feeSat: 110n,
      },
    ],
    [
      [worth(9_000n)],
      { amountSat: 293n },
      { code: "dust-output", message: "Amount is below the dust threshold (294 sat)" },
    ],
    [[worth(9_000n)], { amountSat: 0n }, { code: "bad-amount" }],
    [
      [worth(9_000n)],
      { changeAddress: undefined },
      { code: "bad-change", message: "A change address is required" },
    ],
    [
      [worth(9_000n)],
      { targetAddress: "bc1qnothing" },
      { code: "bad-address", message: "Not a valid Bitcoin address" },
    ],
  ];
  for (const [choices, request, error] of refusals) {
    assert.throws(() => plan(coinsWorth(...choices), request), { name: "TxPlanError", ...error });
  }
});
