/*
 * Tests how replies from the bridge are read, kept and replaced: the exchange rates, the raw
 * transport and the list of payout assets. All of them go through one ask function and one clock,
 * which the tests move by hand to reach the exact millisecond at which a kept value expires.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { STABLECOIN_BRIDGE_PAGE_URL } from "../../../../app/contract/build-settings.js";
import { createPayoutRegistry } from "../../../../app/main/swap/bridge/payouts/registry.js";
import { createRates } from "../../../../app/main/swap/bridge/stablecoins/rates.js";
import { createBridgeTransport } from "../../../../app/main/swap/bridge/transport.js";
import type { HttpFailure } from "../../../../peers/http-failure.js";
import type { Refusal } from "../../../../peers/stablecoin-bridge/index.js";
import { openStandIn } from "./support.js";

const bridge = await openStandIn();
const { clock } = bridge;
const { now } = bridge.options;
const ask = createBridgeTransport(bridge.options);

test("requests the rates once a minute, and doesn't keep a failure", async () => {
  // A web page or a zero rate arrives with a good HTTP status, so it's reported as 502. A dropped
  // connection has no status to check.
  const failures: [HttpFailure | Refusal, message: string | RegExp, status?: number][] = [
    [{ status: 503, message: "Closed for repairs" }, /can't do this right now/, 503],
    [{ status: 404 }, "DazodadOrozur HTTP 404 on rates", 404],
    [{ body: "<html>Log in</html>" }, "DazodadOrozur returned no usable rate", 502],
    [{ body: '{"payload":{"buy":0.998,"sell":0}}' }, "DazodadOrozur returned no usable rate", 502],
    ["resets", /ECONNRESET|other side closed/],
  ];
  const getRates = createRates(ask, now);
  for (const [failure, message, status] of failures) {
    bridge.failures["/rates"] = failure;
    await assert.rejects(getRates(), status ? { message, status } : { message });
  }
  delete bridge.failures["/rates"];
  bridge.requests.length = 0;
  // Calls made at the same time share one request and get the very same object.
  const [rates, same] = await Promise.all([getRates(), getRates()]);
  assert.equal(rates.sell, 0.998);
  assert.equal(same, rates);
  // At 59,999 ms the rates are still kept; one millisecond later they are requested again.
  clock.at += 59_999;
  await getRates();
  assert.equal(bridge.requests.length, 1);
  clock.at += 1;
  await getRates();
  assert.equal(bridge.requests.length, 2);
});

test("gives up on a reply that never ends", async () => {
  for (const failure of ["hangs", "stalls"] as const) {
    bridge.failures["/rates"] = failure;
    await assert.rejects(ask("/rates", { timeoutMs: 30 }), { message: "timeout after 30ms" });
  }
});

test("keeps every digit of integers that a number can't hold", async () => {
  // The number is above 2^53 - 1, so plain JSON parsing would round it and the payment id would be
  // wrong. It comes back as a string instead.
  bridge.failures["/rates"] = { body: '{"paymentId":12345678901234567890}' };
  assert.deepEqual((await ask("/rates")).json, { paymentId: "12345678901234567890" });
});

test("without the bridge, offers its last payout assets, or else the built-in ones", async () => {
  const registry = createPayoutRegistry(ask, now);
  const keys = async () => [...(await registry.payoutTargets()).keys()].join(" ");
  bridge.failures["/withdrawal-tokens"] = "resets";
  assert.equal(await keys(), "USDC/ETH USDT/ETH ETH/ETH DAI/ETH USDT/TRX");
  delete bridge.failures["/withdrawal-tokens"];
  clock.at += 59_999;
  // ETH/ETH is in the built-in list but not in the bridge's, so it shows which one was used. The
  // built-in list stays for a full minute, even though the bridge has recovered.
  assert.match(await keys(), /ETH\/ETH/);
  assert.equal(bridge.requests.length, 1);
  clock.at += 1;
  assert.equal(await keys(), "USDC/ETH CBBTC/ETH DAI/ETH USDT/TRX");

  for (const useless of [{ body: "<html>Log in</html>" }, { body: '{"payload":[{}]}' }]) {
    bridge.failures["/withdrawal-tokens"] = useless;
    // Without this the list would still be fresh, and the useless reply would never be requested.
    registry.expire();
    assert.equal(await keys(), "USDC/ETH CBBTC/ETH DAI/ETH USDT/TRX");
  }
});

test("reads a list of payout assets row by row", async () => {
  const address = `0x${"ab".repeat(20)}`;
  bridge.answers["/withdrawal-tokens"] = () => ({
    payload: [
      { symbol: " usdc ", address },
      { symbol: "USDC", address: `0x${"cd".repeat(20)}` },
      { symbol: "SHORT", address: address.slice(0, -1) },
      { symbol: "DAI", address, decimals: "18", name: "Listed", logo: "/img/dai.svg" },
      { symbol: "USDT", address, chain: "TRON", decimals: 6 },
      null,
    ],
  });
  const assets = await createPayoutRegistry(ask, now).payoutAssets();
  const told = assets.map(({ coin, network, ticker, name, decimals, networkLabel, logo }) =>
    [coin, network, ticker, name, decimals, networkLabel, logo].join("|"),
  );
  // The first USDC row wins over the second, and its symbol is trimmed, with capitals just in the
  // coin. Decimals default to 18 and may be given as text. The short address and the null row are
  // skipped without losing the rest. USDT on Tron isn't taken from a row: it's added at the end,
  // and the row that says TRON is listed under Ethereum.
  assert.deepEqual(told, [
    "USDC|ETH|usdc|usdc|18|ERC20|",
    `DAI|ETH|DAI|DAI|18|ERC20|${STABLECOIN_BRIDGE_PAGE_URL}/img/dai.svg`,
    "USDT|ETH|USDT|USDT|6|ERC20|",
    `USDT|TRX|USDT|Tether USD|6|TRC20|${STABLECOIN_BRIDGE_PAGE_URL}/img/tether-usdt-logo.svg`,
  ]);
  assert.equal(assets[0]?.address, address);
});
