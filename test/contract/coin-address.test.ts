import assert from "node:assert/strict";
import { test } from "node:test";
import { sha256 } from "@noble/hashes/sha2.js";
import { bech32, bech32m, createBase58check } from "@scure/base";
import {
  isMoneroIntegratedAddress,
  isValidBitcoinAddress,
  isValidMoneroAddress,
  moneroPaymentId,
  zcashAddressKind,
} from "../../app/contract/coin-address.js";

/** Replaces the last character with another one that every alphabet here has. */
const damaged = (address: string) => address.slice(0, -1) + (address.endsWith("q") ? "p" : "q");

test("Monero addresses", () => {
  const standard =
    "44AFFq5kSiGBoZ4NMDwYtN18obc8AemS33DBLWs3H7otXft3XjrpDtQGv7SqSsaBYBb98uNbr2VBBEt7f2wfn3RVGQBEP3A";
  const subaddress =
    "888tNkZrPN6JsEgekjMnABU4TBzc2Dt29EPAvkRxbANsAnjyPbb3iQ1YBRk1UXcdRsiKc9dhwMVgN5S9cQUiyoogDavup3H";
  const integrated =
    "4LL9oSLmtpccfufTMvppY6JwXNouMBzSkbLYfpAV5Usx3skxNgYeYTRj5UzqtReoS44qo9mtmXCqY45DJ852K5Jv2bYXZKKQePHES9khPK";
  for (const address of [standard, subaddress, integrated]) {
    assert.equal(isValidMoneroAddress(` ${address}\n`), true, address);
    assert.equal(isValidMoneroAddress(damaged(address)), false, address);
    assert.equal(isMoneroIntegratedAddress(address), address === integrated);
  }
  assert.match(moneroPaymentId(integrated) ?? "", /^[0-9a-f]{16}$/);
  assert.equal(moneroPaymentId(standard), null);
});

test("Bitcoin addresses", () => {
  // From the test vectors of BIP 173 and BIP 350.
  const segwit = "bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4";
  const taproot = "bc1p0xlxvlhemja6c4dqv22uapctqupfhlxm9h8z3k2e72q4k9hcz7vqzk5jj0";
  const keyHash = "1A1zP1eP5QGefi2DMPTfTL5SLmv7DivfNa";
  const scriptHash = "3P14159f73E4gFr7JterCCQh9QjiTjiZrG";
  for (const address of [segwit, taproot, keyHash, scriptHash, segwit.toUpperCase()]) {
    assert.equal(isValidBitcoinAddress(` ${address} `), true, address);
    assert.equal(isValidBitcoinAddress(damaged(address)), false, address);
  }
  const program = (bytes: number) => bech32.toWords(new Uint8Array(bytes));
  for (const [why, address] of Object.entries({
    "mixed case": segwit.toUpperCase().replace("Q", "q"),
    "a later version": bech32m.encode("bc", [2, ...program(32)]),
    "a Taproot address with the older checksum": bech32.encode("bc", [1, ...program(32)]),
    "version 0 with the newer checksum": bech32m.encode("bc", [0, ...program(32)]),
    "a program of 31 bytes": bech32.encode("bc", [0, ...program(31)]),
    "padding that isn't zero": bech32m.encode("bc", [1, ...program(32).with(-1, 1)]),
    "another network": bech32.encode("tb", [0, ...program(20)]),
    "an extra 1 in front": `1${keyHash}`,
    "another network's public key hash": createBase58check(sha256).encode(
      Uint8Array.of(0x6f, ...new Uint8Array(20)),
    ),
    nothing: "",
  })) {
    assert.equal(isValidBitcoinAddress(address), false, why);
  }
  assert.equal(isValidBitcoinAddress(undefined), false);
});

test("Zcash addresses", () => {
  const words = bech32.toWords(new Uint8Array(43).fill(7));
  const kinds = {
    t1Hsc1LR8yKnbbe3twRp88p6vFfC5t7DLbs: "transparent",
    t3Vz22vK5z2LcKEdg16Yv4FFneEL1zg9ojd: "transparent",
    [bech32.encode("zs", words, false)]: "sapling",
    [bech32m.encode("u", words, false)]: "unified",
  };
  for (const [address, kind] of Object.entries(kinds)) {
    assert.equal(zcashAddressKind(` ${address} `), kind, address);
    assert.equal(zcashAddressKind(damaged(address)), null, address);
  }
  for (const address of [
    bech32m.encode("zs", words, false),
    bech32.encode("u", words, false),
    bech32m.encode("utest", words, false),
    "1A1zP1eP5QGefi2DMPTfTL5SLmv7DivfNa",
  ]) {
    assert.equal(zcashAddressKind(address), null, address);
  }
});
