import assert from "node:assert/strict";
import { test } from "node:test";
import { readTypedWords } from "../../../../app/renderer/lib/seed/typed-words.js";

test("reads a numbered list in the order of its numbers", () => {
  const lists = [
    "1. Abandon 2. ability 3. able",
    "1.abandon, 2.ability, 3.able.",
    "1) abandon\n2) ability\n3) able\n",
    "(1) abandon\r\n(2) ability\r\n(3) able",
    "1 abandon\t2 ability\t3 able",
    "1\nabandon\n2\nability\n3\nable",
    "1abandon 2ability 3able",
    // Two columns.
    "1. abandon   3. able\n2. ability",
  ];
  for (const list of lists) {
    assert.deepEqual(readTypedWords(list), ["abandon", "ability", "able"], list);
  }
  // A mistyped word stays whole, so that an error can name its position in the phrase.
  assert.deepEqual(readTypedWords("1. aband0n 2. 4bility"), ["aband0n", "4bility"]);
  assert.deepEqual(readTypedWords("\ufb01nal cafe\u0301"), ["final", "caf\u00e9"]);
  assert.deepEqual(readTypedWords("ABİLİTY abılity I\u0307"), ["ability", "ability", "i"]);
  // Two sheets with a list each.
  assert.deepEqual(readTypedWords("1. zoo 2. able 1. act 2. ability"), [
    "zoo",
    "able",
    "act",
    "ability",
  ]);
});
