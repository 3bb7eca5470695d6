/*
 * Tests the source of fee rates and the limits on a plan's fee. openSource feeds createFeeSource a
 * queue of replies and a clock that the test sets, and notes each path requested, so the tests can
 * tell a remembered rate from a fresh request. The limit tests need no source and use amounts that
 * lie exactly on a limit or one satoshi above it.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { FeeWarning } from "../../../app/contract/records/bitcoin.js";
import { assertPlanFeeAllowed, feeWarnings } from "../../../app/main/bitcoin/fee-policy.js";
import { createFeeSource } from "../../../app/main/bitcoin/fees.js";

/** An explorer that gives these replies one after another. */
function openSource(...answers: (object | number)[]) {
  const asked: string[] = [];
  const clock = { at: 1_000_000 };
  const fetchTiers = createFeeSource({
    fetchImpl: async (address) => {
      asked.push(new URL(address as string).pathname);
      // Each request uses up one reply. A number becomes an empty reply with that HTTP status, and
      // anything else is sent as JSON.
      const answer = answers.shift();
      return typeof answer === "number"
        ? new Response("{}", { status: answer })
        : Response.json(answer);
    },
    now: () => clock.at,
  });
  return { asked, clock, fetchTiers };
}

/**
 * The values are uneven on purpose: one is a string, and the fastest rate is below the half-hour
 * rate.
 */
const answer = { fastestFee: 5, halfHourFee: "8", hourFee: 3.5, economyFee: 1 };

test("asks the explorer once a minute for each network that it knows", async () => {
  const { asked, clock, fetchTiers } = openSource(503, answer, answer, answer, answer);
  await assert.rejects(fetchTiers({ network: "mainnet" }), /503/);
  const tiers = await fetchTiers({ network: "mainnet" });
  // The string is read as a number, and fast is raised from 5 to 8 so that it isn't below normal.
  assert.deepEqual(tiers, { slow: 3.5, normal: 8, fast: 8 });
  // Changing the returned object must not change the remembered rates, which still give 8 below.
  tiers.fast = 1;
  clock.at += 59_999;
  assert.equal((await fetchTiers({ network: "mainnet" })).fast, 8);
  await fetchTiers({ network: "signet" });
  // This completes 60000 ms since the mainnet reply, so mainnet is asked again. The signet request
  // in between had its own entry.
  clock.at += 1;
  await fetchTiers({ network: "mainnet" });
  // When the clock goes back an hour, the remembered reply seems to come from the future, and the
  // explorer is asked again.
  clock.at -= 3_600_000;
  await fetchTiers({ network: "mainnet" });
  await assert.rejects(fetchTiers({ network: "testnet4" }));
  const mainnet = "/api/v1/fees/recommended";
  // The failed first request is listed and was followed by another at once, so failures aren't
  // remembered. The unknown network caused no request.
  assert.deepEqual(asked, [mainnet, mainnet, `/signet${mainnet}`, mainnet, mainnet]);
});

test("throws when the explorer's rates are unusable", async () => {
  const unusable = [{ ...answer, hourFee: 0.5 }, { ...answer, halfHourFee: null }, { hourFee: 1 }];
  const { fetchTiers } = openSource(...unusable, [], answer);
  // One round more than the list has entries, for the empty array that is queued after them. The
  // good reply then works at once.
  for (let i = 0; i <= unusable.length; i++) {
    await assert.rejects(fetchTiers({ network: "testnet" }), /no fee rates/);
  }
  assert.equal((await fetchTiers({ network: "testnet" })).slow, 3.5);
});

test("no plan pays more than the highest rate", () => {
  // 282000 / 141 is exactly 2000 and passes. One satoshi more gives about 2000.007, reported as
  // 2000.1 so that the figure is visibly above the limit.
  assertPlanFeeAllowed({ feeSat: 282_000n, vsize: 141 });
  assert.throws(() => assertPlanFeeAllowed({ feeSat: 282_001n, vsize: 141 }), {
    code: "fee-rate-too-high",
    message:
      "This transaction would pay 2000.1 sat/vB in network fees, above the wallet's limit of 2000 sat/vB",
  });
});

test("asks the user about a fee that is high by its rate, its share or its amount", () => {
  const rate = (feeRateSatPerVb: number) =>
    ({ code: "fee-rate-high", feeRateSatPerVb, limitSatPerVb: 300 }) as const;
  const share = (feeSat: string, amountSat: string, feePercent: number) =>
    ({ code: "fee-share-high", feeSat, amountSat, feePercent, limitPercent: 10 }) as const;
  // A fee on the limit gives no warning: 42300 / 141 is exactly 300, 1000 is 10 percent of 10000,
  // and 100000 is the highest amount. The large payments keep the share small, so that each limit
  // is tried by itself. The last case exceeds all three, and the order of the warnings counts too.
  const cases: [fee: bigint, amount: bigint, vsize: number, warnings: FeeWarning[]][] = [
    [42_300n, 10n ** 8n, 141, []],
    [42_301n, 10n ** 8n, 141, [rate(300.1)]],
    [1000n, 10_000n, 141, []],
    [1000n, 9000n, 141, [share("1000", "9000", 11.2)]],
    [100_000n, 10n ** 8n, 1000, []],
    [
      100_001n,
      10n ** 8n,
      1000,
      [{ code: "fee-amount-high", feeSat: "100001", limitSat: "100000" }],
    ],
    [
      150_000n,
      1_000_000n,
      136,
      [
        rate(1102.9),
        share("150000", "1000000", 15),
        { code: "fee-amount-high", feeSat: "150000", limitSat: "100000" },
      ],
    ],
  ];
  for (const [feeSat, amountSat, vsize, warnings] of cases) {
    assert.deepEqual(feeWarnings({ feeSat, amountSat, vsize }), warnings);
  }
});
