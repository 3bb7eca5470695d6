import assert from "node:assert/strict";
import { test } from "node:test";
import { checksumAddress, validateAddress } from "../../app/contract/ethereum-address.js";

const ADDRESS = "0x9858EfFD232B4033E47d90003D41EC34EcaEda94";

test("writes a payee's address with its EIP-55 checksum", () => {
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

test("refuses an address where the money would be lost", () => {
  const shape = "Not a valid Ethereum address (expected 0x + 40 hex characters)";
  const checksum =
    "The address fails its EIP-55 checksum — at least one character is wrong. " +
    "Re-copy the address from the source.";
  const refused: [unknown, string][] = [
    ["", "Address is empty"],
    [undefined, "Address is empty"],
    [ADDRESS.replace("Ef", "ef"), checksum],
    [ADDRESS.replace("0x", "0X"), shape],
    [ADDRESS.slice(0, -1), shape],
    [`${ADDRESS}0`, shape],
    [ADDRESS.slice(2), shape],
    [`0x${"0".repeat(40)}`, "This is the zero address — funds sent to it are burned"],
  ];
  for (const [text, reason] of refused) {
    assert.deepEqual(validateAddress(text), { ok: false, reason });
  }
  const reason = "ENS name, not an address";
  assert.deepEqual(validateAddress(" Alice.ETH "), { ok: false, reason, ens: true });
  assert.throws(() => checksumAddress("alice.eth"), { message: reason });
});
