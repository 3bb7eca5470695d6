import assert from "node:assert/strict";
import { test } from "node:test";
import { addr } from "micro-eth-signer";
import {
  addressesFromMnemonic,
  assertBip39Mnemonic,
  derivationPathAt,
  walletFromMnemonic,
} from "../../../app/main/ethereum/keys.js";
import { WRONG_ORDER } from "../../../app/main/wallets/unlisted-words.js";

const ZERO_PHRASE = `${"abandon ".repeat(11)}about`;
const TEST_PHRASE = `${"test ".repeat(11)}junk`;
const FIRST_ADDRESS = "0x9858EfFD232B4033E47d90003D41EC34EcaEda94";

test("derives the addresses that other wallets find for a phrase", () => {
  const known: [phrase: string, passphrase: string, index: number, address: string][] = [
    [ZERO_PHRASE, "", 0, FIRST_ADDRESS],
    [ZERO_PHRASE, "", 1, "0x6Fac4D18c912343BF86fa7049364Dd4E424Ab9C0"],
    [ZERO_PHRASE, "TREZOR", 0, "0x9c32F71D4DB8Fb9e1A58B0a80dF79935e7256FA6"],
    [TEST_PHRASE, "", 0, "0xf39Fd6e51aad88F6F4ce6aB8827279cffFb92266"],
    [TEST_PHRASE, "", 9, "0xa0Ee7A142d267C1f36714E4a8F75612F20a79720"],
  ];
  for (const [phrase, passphrase, index, address] of known) {
    assert.deepEqual(addressesFromMnemonic(phrase, passphrase, [index]), [address]);
    const wallet = walletFromMnemonic(phrase, passphrase, index);
    assert.equal(wallet.address, address);
    assert.equal(addr.fromPrivateKey(wallet.privateKey), address);
  }
  const { privateKey } = walletFromMnemonic(TEST_PHRASE);
  const expected = "ac0974bec39a17e36ba4a6b4d238ff944bacb478cbed5efcae784d7bf4f2ff80";
  assert.equal(Buffer.from(privateKey).toString("hex"), expected);
});

test("refuses an account index that isn't a plain step of the path", () => {
  assert.equal(derivationPathAt(), "m/44'/60'/0'/0/0");
  for (const index of [-1, 0.5, NaN, 2 ** 31]) {
    const error = { message: "Bad address index" };
    assert.throws(() => derivationPathAt(index), error);
    assert.throws(() => addressesFromMnemonic(ZERO_PHRASE, "", [0, index]), error);
  }
});

test("accepts a phrase as it was typed, or says what is wrong with it", () => {
  const typed = ` Abandon\t${"ABANDON  ".repeat(10)}\r\nabout `;
  assert.equal(assertBip39Mnemonic(typed), ZERO_PHRASE);
  const refused = [
    ["", "Expected 12–24 words, got 0"],
    ["abandon ".repeat(11), "Expected 12–24 words, got 11"],
    ["abandon ".repeat(25), "Expected 12–24 words, got 25"],
    ["abandon ".repeat(13), "A BIP39 phrase has 12, 15, 18, 21 or 24 words, got 13"],
    ["abandon ".repeat(12), WRONG_ORDER],
    [
      ZERO_PHRASE.replace("about", "abuot"),
      "Word 12 (“abuot”) isn't on the English word list. Check its spelling.",
    ],
    [
      ZERO_PHRASE.replace("abandon", "abandn").replace("about", "ab0ut"),
      "Words 1 (“abandn”) and 12 (“ab0ut”) aren't on the English word list. Check their spelling.",
    ],
  ] as const;
  for (const [phrase, message] of refused) {
    assert.throws(() => assertBip39Mnemonic(phrase), { message });
  }
});
