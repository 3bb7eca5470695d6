/*
 * Sends config:set and config:get requests as a page would, then compares the answers with what
 * getConfig or the file on disk holds. All tests work on one shared configuration, so known values
 * are put back before each of them. The later tests also use the wallet session and the loaded
 * page, because both decide whether a risky change goes through.
 */
import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { beforeEach, test } from "node:test";
import "../../../app/main/ipc/configuration.js";
import { getConfig, setConfig } from "../../../app/main/config/config.js";
import { getUserDataPaths } from "../../../app/main/config/folders.js";
import { recordKnownWalletAddress } from "../../../app/main/wallets/known-wallets.js";
import { pages } from "../../../app/main/window/pages.js";
import { grant, recordPassword } from "../../../app/main/wallets/wallet-session.js";
import { request } from "../../support/request.js";

beforeEach(() => setConfig({ companionSecret: "5ec3e7", spendConfirm: true, theme: "system" }));

test("a page saves settings and never sees the Companion secret", async () => {
  const saved = await request("config:set", { theme: "dark" });
  // A save answers with the settings just as a read does, so both answers have to leave out the
  // secret. The check after the loop shows that it's only withheld, not lost by the save.
  for (const shown of [saved, await request("config:get")]) {
    assert.equal(shown.theme, "dark");
    assert.ok(!("companionSecret" in shown));
  }
  assert.equal(getConfig().companionSecret, "5ec3e7");
});

test("a refused setting keeps the whole change from being saved", async () => {
  const refused = [
    [
      { walletRpcBindIp: "0.0.0.0" },
      /^The wallet RPC address must be a loopback .*got "0\.0\.0\.0"\./,
    ],
    [{ monero: { walletRpcBindIp: "localhost" } }, /^The wallet RPC address must be a loopback/],
    [
      { walletRpcBindPort: 99999 },
      /^The wallet RPC port must be a whole number from 1 to 65535\.$/,
    ],
    [{ zavarPartnerProxyBase: "https://example.org" }, /zavarPartnerProxyBase can't be changed/],
    [{ spendConfirm: false }, /^authorization_required/],
    [
      { monero: { walletRpcExePath: "/x/monero-wallet-rpc" }, "monero.walletRpcExePath": "" },
      /walletRpcExePath can't be set/,
    ],
  ] as const;
  for (const [change, message] of refused) {
    // Each refused change travels with a valid theme. If the settings were saved one by one, the
    // theme would end up "dark" instead of "system".
    await assert.rejects(request("config:set", { theme: "dark", ...change }), { message });
  }
  assert.equal(getConfig().theme, "system");
  assert.equal(getConfig().monero.walletRpcExePath, "");
});

test("the user's own addresses can be forgotten, also while no more are remembered", async () => {
  const wallet = { chain: "bitcoin", walletFile: "/w/a.btcw", address: "bc1qown" };
  for (const rememberWalletAddresses of [true, false]) {
    // Switched on in both rounds while the address is recorded. The value under test follows
    // afterwards, so the second round shows that switching off keeps the one recorded address
    // until the page sends an empty list.
    setConfig({ rememberWalletAddresses: true });
    recordKnownWalletAddress(wallet);
    await request("config:set", { rememberWalletAddresses });
    assert.equal(getConfig().knownWalletAddresses.length, 1);
    await request("config:set", { knownWalletAddresses: [] });
    assert.deepEqual(getConfig().knownWalletAddresses, []);
  }
});

test("the operator proxy that a page sends back stays out of the file", async (t) => {
  process.env.QW_PROXY_BASE = "http://127.0.0.1:9";
  t.after(() => delete process.env.QW_PROXY_BASE);
  // An empty change returns the settings in effect, where the environment variable appears as the
  // proxy. A page gets this value too and may send it back unchanged, whereas a different one is
  // refused, as tested above.
  const { zavarPartnerProxyBase } = setConfig({});
  assert.equal(zavarPartnerProxyBase, "http://127.0.0.1:9");

  await request("config:set", { theme: "light", zavarPartnerProxyBase });
  const file = readFileSync(getUserDataPaths().configPath, "utf8");
  assert.match(file, /"theme": "light"/);
  assert.ok(!file.includes(zavarPartnerProxyBase));
});

test("a risky setting needs a confirmation for the wallet of the loaded page", async () => {
  const wallet = { chain: "bitcoin", walletFile: "/w/a.btcw" } as const;
  recordPassword({ ...wallet, password: "secret" });
  grant(wallet);
  // The page can change this setting itself, so it must not decide.
  await request("config:set", { selectedChain: "bitcoin" });

  for (const page of ["zano/index.html", "start/select-network.html"]) {
    // The loaded page decides whose confirmation counts. The grant is for Bitcoin, so the Zano
    // page and the network selection are refused although selectedChain says "bitcoin".
    pages.noteLoadedPage(page);
    await assert.rejects(request("config:set", { spendConfirm: false }), /authorization_required/);
  }
  // A path with backslashes, as on Windows, has to lead to the same chain.
  pages.noteLoadedPage("bitcoin\\index.html");
  assert.equal((await request("config:set", { spendConfirm: false })).spendConfirm, false);
});
