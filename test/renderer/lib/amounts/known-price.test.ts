/*
 * Checks when a fetched price is believed and how long it stays usable. `checkAnswer` compares an
 * answer with the last price, may ask a second source, and returns the price to keep, marked if it
 * is doubted. That result is the last price for the next answer, so doubt and confirmation build
 * up over several calls.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  checkAnswer,
  getRecentUsd,
  getTodaysUsd,
  type KnownPrice,
} from "../../../../app/renderer/lib/amounts/known-price.js";

const MINUTE_MS = 60_000;
const NOON = Date.UTC(2026, 0, 1, 12);

test("a price that changes suddenly counts once a later answer confirms it", async () => {
  // Each answer as minute:price; the price is in parentheses while it is doubted.
  const cases = {
    "a first answer has nothing to be compared with": "0:600",
    "up to a third is a market's move": "0:60000 1:40100",
    "wrong once": "0:60000 5:(600) 6:60100",
    "wrong twice, with the right price between": "0:60000 5:(600) 6:60000 30:(600)",
    "the same cache": "0:60000 5:(600) 6:(600) 19:(600)",
    "a real leap": "0:60000 5:(90000) 10:(95000) 20:91000",
    "two different wrong ones": "0:60000 5:(600) 20:(6) 35:6",
    "the day before is no measure": "0:60000 1439:(90000) 1440:90000",
    "a clock that is set back": "0:60000 500:(90000) 1:(90000) 16:90000",
  };
  // A later answer confirms a doubted price only 15 minutes after the doubt began. In the real
  // leap 20 - 5 = 15 is enough, while in the same cache 19 - 5 = 14 isn't.
  for (const [what, answers] of Object.entries(cases)) {
    let price: KnownPrice | undefined;
    const seen = [];
    // The pattern skips the parentheses, so `5:(600)` is passed on as plain 600 at minute 5. They
    // are written again below only if the result is doubted, and the two texts must then be equal.
    for (const [, minute, dollars] of answers.matchAll(/(\d+):\(?(\d+)/g)) {
      const usd = Number(dollars);
      const answer = { usd, fetchedAt: NOON + Number(minute) * MINUTE_MS };
      // The second source knows nothing here, so only later answers can end a doubt.
      price = await checkAnswer(price, answer, async () => null);
      seen.push(`${minute}:${price.doubted ? `(${usd})` : price.usd}`);
    }
    assert.equal(seen.join(" "), answers, what);
  }
});

test("a second source settles a doubted price at once", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: NOON });
  const known = { usd: 60_000, fetchedAt: NOON - 60 * MINUTE_MS };
  const old = { usd: 60_000, fetchedAt: NOON - 365 * 24 * 60 * MINUTE_MS };
  const cases: [other: () => Promise<number | null>, counts: number | null, afterYear?: number][] =
    [
      [async () => 610, 600],
      [async () => 59_000, 59_000],
      [async () => 6_000, null],
      [async () => null, null, 600],
      [() => Promise.reject(new Error("away")), null, 600],
    ];
  // The answer is 600 against a last price of 60,000. A second price of 610 supports the answer,
  // 59,000 replaces it, and 6,000 fits neither, so no price counts. Without a second price, 600
  // counts only if the last price is a year old, too old to compare with.
  for (const [ask, counts, afterYear = counts] of cases) {
    const askOther = async () => {
      const usd = await ask();
      return usd && { usd, fetchedAt: NOON };
    };
    for (const [last, expected] of [
      [known, counts],
      [old, afterYear],
    ] as const) {
      const price = await checkAnswer(last, { usd: 600, fetchedAt: NOON }, askOther as never);
      assert.equal(getRecentUsd(price), expected);
    }
  }
  // This second price agrees exactly, but at 16 minutes it is too old to settle anything.
  const late = async () => ({ usd: 600, fetchedAt: NOON - 16 * MINUTE_MS });
  const price = await checkAnswer(known, { usd: 600, fetchedAt: NOON }, late);
  assert.equal(getRecentUsd(price), null);
});

test("a price is good for payments for 15 minutes, and for showing values for a day", (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: NOON });
  // Both limits are exclusive: at exactly 15 minutes a price no longer pays. An age of -1 is a
  // price from the future, as after a clock is set back, and it counts for nothing.
  const cases: [ageMinutes: number, pays: boolean, tells: boolean][] = [
    [14, true, true],
    [15, false, true],
    [24 * 60 - 1, false, true],
    [24 * 60, false, false],
    [-1, false, false],
  ];
  for (const [ageMinutes, pays, tells] of cases) {
    const price = { usd: 5, fetchedAt: NOON - ageMinutes * MINUTE_MS };
    assert.deepEqual([getRecentUsd(price) === 5, getTodaysUsd(price) === 5], [pays, tells]);
  }
});
