import assert from "node:assert/strict";
import { test } from "node:test";
import { validateSeed } from "../../../app/renderer/monero/seed/seed-phrase.js";
import { readRestoreHeight } from "../../../app/renderer/monero/session/restore-height.js";

const repeat = (word: string, count = 25, between = " ") => Array(count).fill(word).join(between);

test("accepts 25 words in every language of the wallet program", () => {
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
  for (const count of [0, 24, 26]) {
    assert.throws(() => validateSeed(repeat("abbey", count)), {
      message: `Monero seed phrase must be 25 words. You entered ${count}.`,
    });
  }
});

test("a restore height is a block number, never a date", () => {
  for (const [typed, height] of [
    ["", 0],
    [" 3200000 ", 3_200_000],
  ] as const) {
    assert.equal(readRestoreHeight(typed), height);
  }
  for (const typed of ["2023-05-01", "20230501", "-5", "1e6", "abc"]) {
    assert.throws(() => readRestoreHeight(typed), /number of a block/, typed);
  }
});
