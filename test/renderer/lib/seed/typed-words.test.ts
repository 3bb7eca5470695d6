import assert from "node:assert/strict";
import { test } from "node:test";
import { readTypedWords } from "../../../../app/renderer/lib/seed/typed-words.js";

test("ignores the numbers of a numbered list", () => {
  const lists = [
    "1. Abandon 2. ability 3. able",
    "1.abandon, 2.ability, 3.able.",
    "1) abandon\n2) ability\n3) able\n",
    "(1) abandon\r\n(2) ability\r\n(3) able",
    "1 abandon\t2 ability\t3 able",
    "1\nabandon\n2\nability\n3\nable",
  ];
  for (const list of lists) {
    assert.deepEqual(readTypedWords(list), ["abandon", "ability", "able"], list);
  }
  // A mistyped word stays whole, so that an error can name its position in the phrase.
  assert.deepEqual(readTypedWords("1. aband0n 2. 4bility"), ["aband0n", "4bility"]);
});
