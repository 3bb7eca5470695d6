import assert from "node:assert/strict";
import { test } from "node:test";
import {
  validateLoopbackBindIp,
  validateMoneroWalletName,
  validatePasswordForSimplewallet,
  validateRpcPort,
} from "../../../app/main/wallets/validators.js";

const passing = [
  [() => validatePasswordForSimplewallet("p".repeat(1024)), undefined],
  [() => validatePasswordForSimplewallet("a\tb"), undefined],
  [() => validateLoopbackBindIp(" 127.0.0.1 "), "127.0.0.1"],
  [() => validateLoopbackBindIp("::1"), "::1"],
  [() => validateRpcPort(65535), 65535],
  [() => validateMoneroWalletName(` ${"n".repeat(120)} `), "n".repeat(120)],
] as const;

const notLoopback = (address: string) =>
  `The wallet RPC address must be a loopback address (127.0.0.1 or ::1); got "${address}". ` +
  "Binding the wallet RPC to a non-loopback interface would expose it to the network.";

const failing = [
  [() => validatePasswordForSimplewallet("", "wallet password"), "Missing wallet password"],
  [() => validatePasswordForSimplewallet(1234), "Missing password"],
  [
    () => validatePasswordForSimplewallet("p".repeat(1025)),
    "password too long (max 1024 characters)",
  ],
  [
    () => validatePasswordForSimplewallet("a\nexit"),
    "password contains an unsupported control character",
  ],
  [() => validateLoopbackBindIp("localhost"), notLoopback("localhost")],
  [() => validateLoopbackBindIp(undefined), notLoopback("")],
  [() => validateRpcPort("12233"), "The wallet RPC port must be a whole number from 1 to 65535."],
  [() => validateMoneroWalletName("  "), "Missing wallet filename"],
  [() => validateMoneroWalletName("n".repeat(121)), "Wallet filename too long"],
  ...["a:b", "a/b", "a\\b", "a\0b", ".", ".."].map(
    (name) =>
      [
        () => validateMoneroWalletName(name),
        "Wallet filename contains unsupported characters",
      ] as const,
  ),
] as const;

test("accepts values that a wallet program can take", () => {
  for (const [validate, result] of passing) assert.equal(validate(), result);
});

test("refuses values that would mean something else to a wallet program", () => {
  for (const [validate, message] of failing) assert.throws(validate, { message });
});
