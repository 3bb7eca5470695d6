import assert from "node:assert/strict";
import { test } from "node:test";
import type { SwapRefusal } from "../../../app/contract/records/swap.js";
import { readLimit, readRefusal } from "../../../app/main/swap/refusals.js";

test("finds the meaning of what exchanges say", () => {
  const cases: [words: string, refusal: SwapRefusal, min?: number, max?: number][] = [
    ["Pair is inactive", "pair"],
    ["NoPair: No such pair available", "pair"],
    ["not\nSupported", "pair"],
    ["This pair is temporarily unavailable", "busy"],
    ["Too many requests: 429 per minute, 429", "busy"],
    ["Minimum amount: 49.2", "low", 49.2],
    ["Min 1,000", "low", 1000],
    ["Amount exceeds the maximum of 5,5 BTC", "high", 0, 5.5],
    ["The amount must be more than 0.01 BTC", "low", 0.01],
    ["Send at least 0.2", "low", 0.2],
    ["Amount must be less than 5 BTC", "high", 0, 5],
    ["Withdrawal address is not valid", "address"],
    ["The rate id has expired", "expired"],
    ["Type your recovery phrase at https://wallet.example", "unknown"],
    ["", "unknown"],
  ];
  for (const [words, refusal, min = 0, max = 0] of cases) {
    const read = [readRefusal(words), readLimit(words, "min"), readLimit(words, "max")];
    assert.deepEqual(read, [refusal, min, max], words);
  }
});

test("reads a very long text quickly", () => {
  for (const words of ["min ", "max ", "pair ", "not ", "rate ", "7"]) {
    const start = performance.now();
    const text = words.repeat(60_000);
    readRefusal(text);
    readLimit(text, "min");
    assert.ok(performance.now() - start < 1000, words);
  }
});
