/*
 * Checks the two parsers behind restoring a wallet: one turns a typed seed phrase into its normal
 * form or rejects it, the other turns a typed height, year or month into a block number. Both are
 * plain functions that throw an error with a message for the user.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { seemsToLackWord, validateSeed } from "../../../app/renderer/monero/seed/seed-phrase.js";
import { readRestoreHeight } from "../../../app/renderer/monero/session/restore-height.js";
import { SEED } from "../../support/monero-page.js";

const repeat = (word: string, count = 25, between = " ") => Array(count).fill(word).join(between);

test("accepts 24 or 25 words in every language of the wallet program", () => {
  // The left side is what a user may paste, the right side the word expected in the result. The
  // entries cover capital letters, commas and line breaks, quotation marks, decomposed accents,
  // the wide Japanese space and a curly apostrophe.
  const seeds: [typed: string, word: string][] = [
    [repeat("Ablaufen", 25, ",\n"), "ablaufen"],
    [repeat("„überall“."), "überall"],
    // Copied from a system that decomposes accented letters, as macOS does.
    [repeat("señal".normalize("NFD")), "señal".normalize("NFC")],
    [repeat("ЯБЛОКО"), "яблоко"],
    [repeat("がっこう".normalize("NFD"), 25, "\u3000"), "がっこう"],
    [repeat("的"), "的"],
    [repeat("balcu’e"), "balcu'e"],
  ];
  for (const [typed, word] of seeds) assert.equal(validateSeed(typed), repeat(word));
  // The number is the index of the word left out of the 25. Without the last one the phrase is
  // complete but for its checksum; without the sixth, a real word is missing. validateSeed accepts
  // both, so seemsToLackWord has to tell them apart.
  for (const [missing, isLacking] of [
    [24, false],
    [5, true],
  ] as const) {
    const words = SEED.split(" ").toSpliced(missing, 1).join(" ");
    assert.equal(validateSeed(words), words);
    assert.equal(seemsToLackWord(words), isLacking);
  }
  for (const [count, hint] of [
    [0, ""],
    [12, " 12 words are usually a Bitcoin or Ethereum wallet's."],
    [26, " 26 words are usually a Zano wallet's. The last word may be a passphrase."],
  ] as const) {
    assert.throws(() => validateSeed(repeat("abbey", count)), {
      message: `Monero seed phrase must be 25 words. You entered ${count}.${hint}`,
    });
  }
});

test("a restore height is a block number, a year or a month", (t) => {
  // Months count from 0 here, so today is 2 January 2027. This makes 2027 a year that has just
  // begun and February 2027 a month still to come.
  t.mock.timers.enable({ apis: ["Date"], now: new Date(2027, 0, 2) });
  for (const [typed, height] of [
    ["", 0],
    [" 3200000 ", 3_200_000],
    // There were other intervals between the first blocks.
    ["2015", 0],
  ] as const) {
    assert.equal(readRestoreHeight(typed), height);
  }
  // Block 3,000,000 was mined on 18 October 2023.
  const block = readRestoreHeight("2023-10");
  // 1 October is 17 days before that block, and 17 × 720 blocks a day gives about 2,987,760. The
  // result has to be lower, so that no payment of the month is missed, but not so low that the
  // scan takes much longer.
  assert.ok(block > 2_950_000 && block < 2_987_000, String(block));
  assert.equal(readRestoreHeight("2023"), readRestoreHeight("2023-1"));
  // The third entry consists of digits alone, but it must not pass as a block number, since it is
  // a date without dashes.
  for (const typed of ["2023-05-01", "2023-13", "20230501", "-5", "1e6", "abc"]) {
    assert.throws(() => readRestoreHeight(typed), /number of a block/, typed);
  }
  // A wallet that starts there would never show a payment.
  assert.ok(readRestoreHeight("2027") < 3_830_000);
  // At 720 blocks a day, 1 January 2027 falls near block 3,843,000, so the limit above leaves a
  // margin of about 18 days. Later dates are refused instead of estimated.
  for (const typed of ["2027-02", "2028"]) {
    assert.throws(() => readRestoreHeight(typed), new RegExp(`^Error: ${typed} is still to come`));
  }
});
