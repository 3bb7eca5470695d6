import assert from "node:assert/strict";
import { test } from "node:test";
import { AUTHORIZATION_REQUIRED_ERROR } from "../../../app/contract/error-marks.js";
import type { Configuration } from "../../../app/contract/records/configuration.js";
import { DEFAULTS } from "../../../app/main/config/defaults.js";
import { configChangeRefusal, configForWindow } from "../../../app/main/config/setting-access.js";

test("a page never sees the secrets or the addresses of Ethereum endpoints", () => {
  const secrets = { companionSecret: "secret", notesSecret: "secret" };
  const { companionSecret, notesSecret, ethereum, ...rest } = { ...DEFAULTS, ...secrets };
  const { rpcEndpoints, premiumEndpoints, ...shown } = ethereum;
  const config = { ...rest, companionSecret, notesSecret, ethereum };
  assert.deepEqual(configForWindow(config), { ...rest, ethereum: shown });
  assert.equal(config.companionSecret, "secret");
  assert.deepEqual(config.ethereum, { ...shown, rpcEndpoints, premiumEndpoints });
});

const known = { chain: "bitcoin", name: "Savings", walletFile: "/w/a.btcw", updatedAt: 1 } as const;
const current: Configuration = {
  ...DEFAULTS,
  knownWalletAddresses: [{ ...known, address: "bc1qown" }],
  enabledPlugins: ["ledger", "notary"],
  companionSecret: "secret",
  simplewalletExePath: "/opt/simplewallet",
  monero: { ...DEFAULTS.monero, walletRpcExePath: "/opt/monero" },
  ethereum: { ...DEFAULTS.ethereum, rpcEndpoints: ["https://a.example"] },
};

const from = (hasGrant: boolean) => ({ hasGrant, page: "bitcoin" }) as const;

test("accepts a page's form that repeats what is saved", () => {
  for (const change of [
    undefined,
    {},
    structuredClone(configForWindow(current)),
    { crossChainUnlock: "never", companionEnabled: false, walletRpcBindPort: 65535 },
    { simplewalletExePath: "", monero: { walletRpcExePath: "" } },
    { knownWalletAddresses: [], enabledPlugins: [] },
    { ethereum: { tokenSpamFilter: false, customTokens: [], rpcEndpoints: ["https://a.example"] } },
    { ethereum: null, lastGroupFile: undefined },
  ]) {
    assert.equal(configChangeRefusal(change, current, from(false)), null);
  }
  const repeated = {
    spendConfirm: false,
    crossChainUnlock: "session",
    companionEnabled: true,
  } as const;
  const relaxed = { ...current, ...repeated };
  assert.equal(configChangeRefusal(repeated, relaxed, from(false)), null);
  const strict = { spendConfirm: true, crossChainUnlock: "never", companionEnabled: false };
  assert.equal(configChangeRefusal(strict, relaxed, from(false)), null);
});

test("a page can't change the settings that protect the wallets", () => {
  const fromWindow = (key: string) => `config:set: ${key} can't be changed from the app window`;
  const cases: [unknown, string][] = [
    [["theme"], "config:set: the settings must be an object"],
    ["theme", "config:set: the settings must be an object"],
    [{ theme: Array(100_000).fill(0) }, "config:set: the settings hold too many values"],
    [{ companionEnabled: 1 }, "config:set: Zano Companion is turned on from its own setting"],
    [
      { enabledPlugins: ["ledger", "notary", "x"] },
      "config:set: plug-ins are turned on in Settings",
    ],
    [{ companionSecret: "" }, fromWindow("companionSecret")],
    [{ crashUploadUrl: "https://x.example" }, fromWindow("crashUploadUrl")],
    [{ zavarPartnerProxyBase: "https://x.example" }, fromWindow("zavarPartnerProxyBase")],
    [
      { knownWalletAddresses: [{ ...known, address: "bc1qstranger" }] },
      fromWindow("knownWalletAddresses"),
    ],
    [{ zavarDirectDeposit: { accounts: { Zx: {} } } }, fromWindow("zavarDirectDeposit")],
    [{ daemonAddress: "node.example:11211" }, fromWindow("daemonAddress")],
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
    [{ constructor: 1 }, fromWindow("constructor")],
    [JSON.parse('{"__proto__": {}}'), fromWindow("__proto__")],
    [{ zano: {} }, fromWindow("zano")],
    // A name with a dot is no setting, and says nothing about the setting in the section.
    [
      { monero: { walletRpcExePath: "/tmp/x" }, "monero.walletRpcExePath": "" },
      "config:set: monero.walletRpcExePath can't be set from the app window",
    ],
    [
      { "ethereum.rpcEndpoints": ["https://a.example"], ethereum: { rpcEndpoints: [] } },
      fromWindow("ethereum.rpcEndpoints"),
    ],
    [{ "ethereum.tokenSpamFilter": true }, fromWindow("ethereum.tokenSpamFilter")],
    // Saved by a later version.
    [{ later: 1 }, fromWindow("later")],
  ];
  const withLater = { ...current, later: 1 };
  for (const [change, refusal] of cases) {
    assert.equal(configChangeRefusal(change, withLater, from(true)), refusal);
  }
  for (const change of [{ spendConfirm: false }, { crossChainUnlock: "session" }]) {
    const refusal = (hasGrant: boolean) => configChangeRefusal(change, current, from(hasGrant));
    assert.equal(refusal(false), AUTHORIZATION_REQUIRED_ERROR);
    assert.equal(refusal(true), null);
  }
});

test("the Zano page chooses the node that resolves its aliases", () => {
  const change = { daemonAddress: "node.example:11211" };
  assert.equal(configChangeRefusal(change, current, { hasGrant: false, page: "zano" }), null);
});
