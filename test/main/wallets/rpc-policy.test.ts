import assert from "node:assert/strict";
import { test } from "node:test";
import {
  broadcastsTransaction,
  rpcRefusal,
  type WalletRpcChannel,
} from "../../../app/main/wallets/rpc-policy.js";
import { AUTHORIZATION_REQUIRED_ERROR } from "../../../app/contract/error-marks.js";

test("a page may call the listed methods, and spend with a grant", () => {
  const free = { spendConfirmRequired: false, hasGrant: false };
  const gated = { spendConfirmRequired: true, hasGrant: false };
  const granted = { spendConfirmRequired: true, hasGrant: true };
  const cases: [WalletRpcChannel, unknown, typeof free, string | null][] = [
    ["wallet:rpc", "getbalance", gated, null],
    [
      "wallet:rpc",
      "get_restore_info",
      granted,
      "wallet:rpc: get_restore_info isn't available to the app",
    ],
    ["wallet:rpc", "", granted, "wallet:rpc: method must be a non-empty string"],
    ["wallet:rpc", ["transfer"], granted, "wallet:rpc: method must be a non-empty string"],
    ["wallet:rpc", "ionic_swap_generate_proposal", gated, AUTHORIZATION_REQUIRED_ERROR],
    ["monero:rpc", "query_key", granted, "monero:rpc: query_key isn't available to the app"],
    ["monero:rpc", "transfer", gated, AUTHORIZATION_REQUIRED_ERROR],
    ["monero:rpc", "transfer", granted, null],
    ["monero:rpc", "transfer", free, null],
    ["monero:rpc", "refresh", gated, null],
  ];
  for (const [channel, method, state, refusal] of cases) {
    assert.equal(rpcRefusal(channel, method, state), refusal, `${channel} ${String(method)}`);
  }
  assert.equal(broadcastsTransaction("wallet:rpc", "register_alias"), true);
  assert.equal(broadcastsTransaction("wallet:rpc", "ionic_swap_generate_proposal"), false);
  assert.throws(() => broadcastsTransaction("btc:rpc" as WalletRpcChannel, "transfer"), {
    message: "unknown wallet RPC channel: btc:rpc",
  });
});
