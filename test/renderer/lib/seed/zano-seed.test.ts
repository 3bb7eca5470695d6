import assert from "node:assert/strict";
import { test } from "node:test";
import { extractSeedWords } from "../../../../app/renderer/lib/seed/zano-seed.js";

const words = (count: number, first = "a") =>
  Array.from({ length: count }, (_, index) => first + "bcdefghij"[index % 9]).join(" ");

test("finds a seed only if there is no doubt about it", () => {
  const seed = words(25);
  const cases: [name: string, output: string, found: string][] = [
    ["among status lines", `Opened wallet: ZxA1\r\n${seed}\r\nBalance: 0.0\n`, seed],
    ["beside other words", `${words(12)}\n\nHeight: 5\n${seed}`, seed],
    ["in capitals", seed.toUpperCase(), seed],
    ["over two lines", `${words(12)}\n${words(12, "b")}`, `${words(12)} ${words(12, "b")}`],
    ["with two words below", `${words(12)}\n${words(12, "b")}\nplease wait`, ""],
    ["beside another seed", `${seed}\n\n${words(25, "c")}`, ""],
    ["with a digit in it", seed.replace("ab", "a1"), ""],
    ["too short", words(23), ""],
    ["in silence", "", ""],
  ];
  for (const [name, output, found] of cases) {
    assert.equal(extractSeedWords(output).join(" "), found, name);
  }
});
