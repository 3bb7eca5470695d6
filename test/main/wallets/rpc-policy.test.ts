import assert from "node:assert/strict";
import { test } from "node:test";
import type { Configuration } from "../../../app/contract/records/configuration.js";
import { DEFAULTS } from "../../../app/main/config/defaults.js";
import {
  broadcastsTransaction,
  configChangeRefusal,
  configForWindow,
  rpcRefusal,
  type WalletRpcChannel,
} from "../../../app/main/wallets/rpc-policy.js";
import { isRpcPort } from "../../../app/main/config/saved-settings.js";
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

test("a port is an integer and never a string", () => {
  for (const port of [1, 65535]) assert.equal(isRpcPort(port), true);
  for (const port of [0, 65536, 12.5, "12233", "1@other.example:80", null, NaN]) {
    assert.equal(isRpcPort(port), false, String(port));
  }
});

test("a page never sees the Companion secret or the addresses of Ethereum endpoints", () => {
  const { companionSecret, ethereum, ...rest } = { ...DEFAULTS, companionSecret: "secret" };
  const { rpcEndpoints, premiumEndpoints, ...shown } = ethereum;
  const config = { ...rest, companionSecret, ethereum };
  assert.deepEqual(configForWindow(config), { ...rest, ethereum: shown });
  assert.equal(config.companionSecret, "secret");
  assert.deepEqual(config.ethereum, { ...shown, rpcEndpoints, premiumEndpoints });
});

const current: Configuration = {
  ...DEFAULTS,
  companionSecret: "secret",
  simplewalletExePath: "/opt/simplewallet",
  monero: { ...DEFAULTS.monero, walletRpcExePath: "/opt/monero" },
  ethereum: { ...DEFAULTS.ethereum, rpcEndpoints: ["https://a.example"] },
};

test("accepts a page's form that repeats what is saved", () => {
  for (const change of [
    undefined,
    {},
    structuredClone(configForWindow(current)),
    { crossChainUnlock: "never", companionEnabled: false, walletRpcBindPort: 65535 },
    { simplewalletExePath: "", monero: { walletRpcExePath: "" } },
    { ethereum: { tokenSpamFilter: false, customTokens: [], rpcEndpoints: ["https://a.example"] } },
    { ethereum: null, lastGroupFile: undefined },
  ]) {
    assert.equal(configChangeRefusal(change, current, { hasGrant: false }), null);
  }
  const relaxed: Configuration = {
    ...current,
    spendConfirm: false,
    crossChainUnlock: "session",
    companionEnabled: true,
    ethereum: { tokenSpamFilter: true } as Configuration["ethereum"],
  };
  const repeated = { spendConfirm: false, crossChainUnlock: "session", companionEnabled: true };
  const change = { ...repeated, ethereum: { hiddenTokens: [] } };
  assert.equal(configChangeRefusal(change, relaxed, { hasGrant: false }), null);
});

test("a page can't change the settings that protect the wallets", () => {
  const fromWindow = (key: string) => `config:set: ${key} can't be changed from the app window`;
  const cases: [unknown, string][] = [
    [["theme"], "config:set: the settings must be an object"],
    [new Map(), "config:set: the settings must be an object"],
    [
      { walletRpcBindPort: "12233" },
      "config:set: walletRpcBindPort must be a whole number from 1 to 65535",
    ],
    [{ companionEnabled: 1 }, "config:set: Zano Companion is turned on from its own setting"],
    [{ companionSecret: "" }, fromWindow("companionSecret")],
    [{ crashUploadUrl: "https://x.example" }, fromWindow("crashUploadUrl")],
    [{ zavarPartnerProxyBase: "https://x.example" }, fromWindow("zavarPartnerProxyBase")],
    [{ ethRpcUrl: "https://x.example" }, fromWindow("ethRpcUrl")],
    [{ walletconnectRelayUrl: "wss://x.example" }, fromWindow("walletconnectRelayUrl")],
    [{ walletconnectProjectId: "x" }, fromWindow("walletconnectProjectId")],
    [{ notesSync: { "/w/a.zan": { author: "Bob" } } }, fromWindow("notesSync")],
    [{ simplewalletExePath: "/tmp/x" }, "config:set: choose the simplewallet path with Browse"],
    [
      { monero: { walletRpcExePath: "/tmp/x" } },
      "config:set: monero.walletRpcExePath can't be set from the app window",
    ],
    [{ ethereum: { rpcEndpoints: [] } }, fromWindow("ethereum.rpcEndpoints")],
    [{ ethereum: { customTokens: [{ decimals: 2 }] } }, fromWindow("ethereum.customTokens")],
    [{ ethereum: { constructor: {} } }, fromWindow("ethereum.constructor")],
    [{ ethereum: "abc" }, fromWindow("ethereum.0")],
  ];
  for (const [change, refusal] of cases) {
    assert.equal(configChangeRefusal(change, current, { hasGrant: true }), refusal);
  }
  for (const change of [{ spendConfirm: false }, { crossChainUnlock: "session" }]) {
    const refusal = (hasGrant: boolean) => configChangeRefusal(change, current, { hasGrant });
    assert.equal(refusal(false), AUTHORIZATION_REQUIRED_ERROR);
    assert.equal(refusal(true), null);
  }
});

test("a change is plain data of a bounded size", () => {
  const nested = (levels: number): unknown => (levels ? { a: nested(levels - 1) } : 1);
  const named = Object.assign([1], { extra: 1 });
  const gapAndName = Object.assign([, 1], { extra: 1 }); // eslint-disable-line no-sparse-arrays
  const looped: Record<string, unknown> = {};
  looped.a = looped;
  const notPlain = (at: string) => `config:set: ${at} is not plain data`;
  const tooMany = "config:set: the settings hold too many values";
  // Each list names the one below it ten times: small as a message, endless to walk through.
  let shared: unknown[] = [];
  for (let level = 0; level < 14; level++) shared = Array<unknown>(10).fill(shared);

  const cases: [unknown, string | null][] = [
    [nested(16), null],
    [nested(17), notPlain(Array(16).fill("a").join("."))],
    [looped, notPlain(Array(16).fill("a").join("."))],
    [{ theme: new String("dark") }, notPlain("theme")],
    [{ monero: { x: [0, { y: NaN }] } }, notPlain("monero.x[1].y")],
    [{ list: [undefined] }, notPlain("list[0]")],
    [{ list: named }, notPlain("list")],
    [{ list: gapAndName }, notPlain("list")],
    [{ ["k".repeat(100)]: 1n }, notPlain("k".repeat(80))],
    [{ list: Array(99_998).fill(0) }, null],
    [{ list: Array(100_001).fill(0) }, tooMany],
    [{ shared }, tooMany],
  ];
  for (const [change, refusal] of cases) {
    assert.equal(configChangeRefusal(change, current, { hasGrant: true }), refusal);
  }
});
