import assert from "node:assert/strict";
import { test } from "node:test";
import { addr } from "micro-eth-signer";
import {
  addressesFromMnemonic,
  assertBip39Mnemonic,
  checksumAddress,
  derivationPathAt,
  validateAddress,
  walletFromMnemonic,
} from "../../../app/main/ethereum/keys.js";

const ZERO_PHRASE = `${"abandon ".repeat(11)}about`;
const TEST_PHRASE = `${"test ".repeat(11)}junk`;
const FIRST_ADDRESS = "0x9858EfFD232B4033E47d90003D41EC34EcaEda94";

test("phrases give the addresses that other wallets find", () => {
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

test("an account is one step of the path that may not be another kind of key", () => {
  assert.equal(derivationPathAt(), "m/44'/60'/0'/0/0");
  for (const index of [-1, 0.5, NaN, 2 ** 31]) {
    const error = { message: "Bad address index" };
    assert.throws(() => derivationPathAt(index), error);
    assert.throws(() => addressesFromMnemonic(ZERO_PHRASE, "", [0, index]), error);
  }
});

test("a phrase to restore is taken as typed, or told what is wrong with it", () => {
  const typed = ` Abandon\t${"ABANDON  ".repeat(10)}\r\nabout `;
  assert.equal(assertBip39Mnemonic(typed), ZERO_PHRASE);
  const wrongSum = "Not a valid BIP39 recovery phrase (checksum failed)";
  const refused = [
    ["", "Expected 12–24 words, got 0"],
    ["abandon ".repeat(11), "Expected 12–24 words, got 11"],
    ["abandon ".repeat(25), "Expected 12–24 words, got 25"],
    ["abandon ".repeat(13), "A BIP39 phrase has 12, 15, 18, 21 or 24 words, got 13"],
    ["abandon ".repeat(12), wrongSum],
    [ZERO_PHRASE.replace("about", "abouts"), wrongSum],
  ] as const;
  for (const [phrase, message] of refused) {
    assert.throws(() => assertBip39Mnemonic(phrase), { message });
  }
});

test("an address to pay is written with the checksum of EIP-55", () => {
  const published = [
    "0x52908400098527886E0F7030069857D2E4169EE7",
    "0xde709f2102306220921060314715629080e2fb77",
    "0x5aAeb6053F3E94C9b9A09f33669435E7Ef1BeAed",
    "0xfB6916095ca1df60bB79Ce92cE3Ea74c37c5d359",
    "0xdbF03B407c01E7cD3CBea99509d93f8DDDC8C6FB",
    "0xD1220A0cf47c7B9Be7A2E6BA89F429762e7b9aDb",
  ];
  for (const address of published) {
    const hadChecksum = /[a-f]/.test(address) && /[A-F]/.test(address);
    assert.deepEqual(validateAddress(` ${address}\n`), { ok: true, address, hadChecksum });
    const upperCase = `0x${address.slice(2).toUpperCase()}`;
    for (const text of [address.toLowerCase(), upperCase]) {
      assert.deepEqual(validateAddress(text), { ok: true, address, hadChecksum: false });
    }
  }
});

test("an address that money would be lost at is refused", () => {
  const shape = "Not a valid Ethereum address (expected 0x + 40 hex characters)";
  const checksum =
    "The address fails its EIP-55 checksum — at least one character is wrong. " +
    "Re-copy the address from the source.";
  const refused: [unknown, string][] = [
    ["", "Address is empty"],
    [undefined, "Address is empty"],
    [FIRST_ADDRESS.replace("Ef", "ef"), checksum],
    [FIRST_ADDRESS.replace("0x", "0X"), shape],
    [FIRST_ADDRESS.slice(0, -1), shape],
    [`${FIRST_ADDRESS}0`, shape],
    [FIRST_ADDRESS.slice(2), shape],
    [`0x${"0".repeat(40)}`, "This is the zero address — funds sent to it are burned"],
  ];
  for (const [text, reason] of refused) {
    assert.deepEqual(validateAddress(text), { ok: false, reason });
  }
  const reason = "ENS name, not an address";
  assert.deepEqual(validateAddress(" Alice.ETH "), { ok: false, reason, ens: true });
  assert.throws(() => checksumAddress("alice.eth"), { message: reason });
});
