/*
 * Checks the address decoders from two sides: with addresses from the wallet program, and with
 * ones that `encode` builds from known keys to try each tag, flag and payment id.
 * `decodeZanoAddress` answers null to whatever it refuses, even a blank in front, while
 * `decodeCnAddress` puts up with blanks around the address and throws an error that gives the
 * reason.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { keccak_256 } from "@noble/hashes/sha3.js";
import { base58xmr } from "@scure/base";
import { decodeCnAddress, decodeZanoAddress } from "../../../app/main/addresses/cn-address.js";

// Replies of the real wallet program: an address, and the same one with a payment id.
const standard =
  "ZxCGg3nSKL8EaWEfUVMBFH134am8USq6E3N3yyAgo2i4StQvMa2zJVWiJgJwofq658R6EDCGZHS4YNUJSdkoSW4a11zM3FFem";
const integrated =
  "iZ1koLszPPSEaWEfUVMBFH134am8USq6E3N3yyAgo2i4StQvMa2zJVWiJgJwofq658R6EDCGZHS4YNUJSdkoSW4a1LHYb5K5LEK133AHLP17";

/**
 * The two keys differ, so a decoder that mixed them up would be noticed.
 */
const spendKey = Buffer.alloc(32, 0xab);
const viewKey = Buffer.alloc(32, 0xcd);
const keys = { publicSpendKey: "ab".repeat(32), publicViewKey: "cd".repeat(32) };

/**
 * Puts the tag, both keys and the rest in a row and adds the first 4 bytes of their Keccak-256
 * hash as the checksum. That checksum fits any contents, so when such an address is refused, the
 * contents are the cause.
 */
function encode(tag: string, ...rest: Uint8Array[]): string {
  const body = Buffer.concat([Buffer.from(tag, "hex"), spendKey, viewKey, ...rest]);
  return base58xmr.encode(Buffer.concat([body, keccak_256(body).subarray(0, 4)]));
}

test("reads the same keys from the wallet program's standard and integrated address", () => {
  const plain = decodeZanoAddress(standard);
  const withId = decodeZanoAddress(integrated);
  assert.equal(plain?.kind, "standard");
  assert.equal(plain.paymentId, null);
  assert.equal(withId?.kind, "integrated");
  // 16 hex digits, so an id of 8 bytes.
  assert.match(withId.paymentId ?? "", /^[0-9a-f]{16}$/);
  const { publicSpendKey, publicViewKey } = plain;
  assert.deepEqual([withId.publicSpendKey, withId.publicViewKey], [publicSpendKey, publicViewKey]);
  assert.deepEqual(decodeCnAddress(` ${standard} `), { publicSpendKey, publicViewKey });
});

test("reads the flags and the payment id of each kind of address", () => {
  const flags = Buffer.of(1);
  // Each row has the tag, the bytes after the keys, the start of the text, the kind and the
  // payment id. After f86c there are no flags, so 01 02 is all payment id; after f86d the first
  // byte holds the flags and must not end up in the id.
  const cases = [
    ["c501", [], "Zx", "standard", null],
    ["f86c", [Buffer.of(1, 2)], "iZ", "integrated", "0102"],
    ["f86d", [flags, Buffer.alloc(128, 7)], "iZ", "integrated", "07".repeat(128)],
    ["c8b102", [flags], "aZx", "auditable", null],
    ["c99402", [flags, Buffer.of(9)], "aiZ", "auditable-integrated", "09"],
  ] as const;
  for (const [tag, rest, start, kind, paymentId] of cases) {
    const address = encode(tag, ...rest);
    assert.ok(address.startsWith(start));
    assert.deepEqual(decodeZanoAddress(address), { kind, ...keys, paymentId });
  }
});

test("refuses anything that isn't a complete Zano address", () => {
  // The needless byte: as a varint, c5 01 is 69 + 128 = 197, and c5 81 00 is 197 again with a last
  // byte that adds nothing. Only the short form may count.
  for (const [why, address] of Object.entries({
    "a changed character": standard.replace("EaWE", "EaWF"),
    "a blank in front": ` ${standard}`,
    "a tag with a needless byte": encode("c58100"),
    "an unknown tag": encode("12"),
    "a payment id that is missing": encode("f86c"),
    "a payment id of 129 bytes": encode("f86c", Buffer.alloc(129)),
    "a payment id where none belongs": encode("c501", Buffer.alloc(8)),
    "no text": undefined as unknown as string,
    nothing: "",
  })) {
    assert.equal(decodeZanoAddress(address), null, why);
  }
});

test("says why an address can't be decoded", () => {
  // Base58 works here in blocks of 11 characters for 8 bytes. The 97 characters of `standard` are
  // 8 blocks and a rest of 9; a rest of 8 fits no number of bytes. Eleven z exceed 64 bits. 88
  // characters give just 64 bytes, too few for tag, keys and checksum.
  for (const [address, message] of [
    [`${standard.slice(0, -1)}0`, "Invalid base58 character"],
    [standard.slice(0, -1), "Invalid base58 block length"],
    ["zzzzzzzzzzz", "Base58 block overflow"],
    [standard.slice(0, 88), "Address payload too short"],
    ["", "Address payload too short"],
  ] as const) {
    assert.throws(() => decodeCnAddress(address), { message });
  }
});
