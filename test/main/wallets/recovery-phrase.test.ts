import assert from "node:assert/strict";
import { test } from "node:test";
import {
  deriveSeed,
  findLengthFault,
  findWordsFault,
  generateMnemonic,
  normalizeMnemonic,
} from "../../../app/main/wallets/recovery-phrase.js";

const ZERO_PHRASE = `${"abandon ".repeat(11)}about`;

test("derives the seeds of BIP39 from phrases, with their passphrase", () => {
  const seeds = [
    [
      ZERO_PHRASE,
      "c55257c360c07c72029aebc1b53c05ed0362ada38ead3e3e9efa3708e53495531f09a6987599d18264c1e1c92f2cf141630c7a3c4ab7c81b2f001698e7463b04",
    ],
    [
      "legal winner thank year wave sausage worth useful legal winner thank yellow",
      "2e8905819b8723fe2c1d161860e5ee1830318dbf49a83bd451cfb8440c28bd6fa457fe1296106559a3c80937a1c1069be3a3a5bd381ee6260e8d9739fce1f607",
    ],
    [
      " Hamster diagram\tprivate dutch cause delay private meat slide toddler razor book\n" +
        "happy fancy gospel tennis maple dilemma loan word shrug inflict delay  length",
      "64c87cde7e12ecf6704ab95bb1408bef047c22db4cc7491c4271d170a1b213d20b385bc1588d9c7b38f1b39d415665b8a9030c9ec653d75e65f847d8fc1fc440",
    ],
  ] as const;
  for (const [typed, seed] of seeds) {
    const phrase = normalizeMnemonic(typed);
    assert.deepEqual([findLengthFault(phrase), findWordsFault(phrase)], [null, null]);
    assert.equal(Buffer.from(deriveSeed(phrase, "TREZOR")).toString("hex"), seed);
  }
  const composed = deriveSeed(ZERO_PHRASE, "caf\u00e9");
  assert.deepEqual(deriveSeed(ZERO_PHRASE, "cafe\u0301"), composed);
});

test("a new phrase has 12 or 24 words and a valid checksum", () => {
  for (const count of [12, 24]) {
    const phrase = generateMnemonic(count);
    assert.equal(phrase.split(" ").length, count);
    assert.equal(findWordsFault(phrase), null);
  }
  assert.throws(() => generateMnemonic(15), { message: "Word count must be 12 or 24" });
});

test("completes words of which a metal plate has only the first four letters", () => {
  const phrase = "legal winner thank year wave sausage worth useful legal winner thank yellow";
  const engraved = phrase.replace(/\b(\w{4})\w+/g, "$1").toUpperCase();
  assert.equal(engraved, "LEGA WINN THAN YEAR WAVE SAUS WORT USEF LEGA WINN THAN YELL");
  assert.equal(normalizeMnemonic(engraved), phrase);
  assert.equal(normalizeMnemonic("add fit ab aban abandom"), "add fit ab abandon abandom");
});
