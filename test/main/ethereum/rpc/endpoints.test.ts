import assert from "node:assert/strict";
import { test } from "node:test";
import { ETHEREUM_ENDPOINTS } from "../../../../app/contract/build-settings.js";
import { getConfig, setConfig } from "../../../../app/main/config/config.js";
import {
  ethereumRpcEndpointsFor,
  spareEndpointsFor,
} from "../../../../app/main/ethereum/rpc/endpoints.js";
import { createPremiumEndpoints } from "../../../../app/main/ethereum/rpc/premium.js";
import { redactEndpoint } from "../../../../app/main/redact-endpoint.js";
import { startProxy } from "../../../support/ethereum-proxy.js";

const none = { mainnet: [], sepolia: [] };

test("fetches premium endpoints once a minute, and keeps the last list until the proxy has another", async (t) => {
  const many = Array.from({ length: 10 }, (_, at) => `https://node-${at}.example/SECRET`);
  const unusable = ["http://open.example", "https://two words.example", 5, null];
  const full = { mainnet: [...unusable, ...many], sepolia: "none", other: many };
  const { baseUrl, answers, requests } = await startProxy(t);
  setConfig({ zavarPartnerProxyBase: `${baseUrl}/` });
  const answer = (lists: object) =>
    (answers["/eth/rpc-endpoints"] = { body: JSON.stringify(lists) });
  answer(full);
  const clock = { at: 5_000 };
  const premium = createPremiumEndpoints({ now: () => clock.at });

  const accepted = { mainnet: many.slice(0, 8), sepolia: [] };
  const [first, second] = await Promise.all([premium.refresh(), premium.refresh()]);
  assert.deepEqual([first, second], [accepted, accepted]);
  clock.at += 59_999;
  await premium.refresh();
  assert.deepEqual(requests, ["/eth/rpc-endpoints"]);
  assert.deepEqual(getConfig().ethereum.premiumEndpoints, accepted);

  clock.at += 1;
  answers["/eth/rpc-endpoints"] = 503;
  assert.deepEqual(await premium.refresh(), accepted);
  assert.equal(await createPremiumEndpoints().refresh(), null);
  answer({ error: "Out of service" });
  assert.deepEqual(await premium.refresh(), accepted);
  assert.deepEqual(getConfig().ethereum.premiumEndpoints, accepted);
  answer(none);
  assert.deepEqual(await premium.refresh(), none);
  assert.equal(requests.length, 5);
  assert.deepEqual(getConfig().ethereum.premiumEndpoints, none);
});

test("the user's own endpoints come before the premium ones, and these before the built-in ones", () => {
  const own = [" http://127.0.0.1:8545 ", "ftp://node.example", ""];
  const premiumEndpoints = { mainnet: ["https://paid.example"], sepolia: [] };
  setConfig({ ethereum: { network: "mainnet", rpcEndpoints: own, premiumEndpoints } });
  assert.deepEqual(ethereumRpcEndpointsFor("mainnet"), ["http://127.0.0.1:8545"]);
  assert.deepEqual(spareEndpointsFor("mainnet"), []);
  assert.deepEqual(ethereumRpcEndpointsFor("sepolia"), ETHEREUM_ENDPOINTS.sepolia);

  setConfig({ ethereum: { rpcEndpoints: ["node.example"] } });
  assert.deepEqual(ethereumRpcEndpointsFor("mainnet"), ["https://paid.example"]);
  assert.deepEqual(spareEndpointsFor("mainnet"), ETHEREUM_ENDPOINTS.mainnet);
  const unknown = "toString" as "mainnet";
  assert.throws(() => ethereumRpcEndpointsFor(unknown), /Unknown Ethereum network: toString/);
});

test("shows an endpoint by its host", () => {
  assert.equal(
    redactEndpoint("https://me:SECRET@node.example:8443/v2/SECRET?k=1"),
    "node.example:8443",
  );
  assert.equal(redactEndpoint("https://node.example:443/SECRET"), "node.example");
  assert.equal(redactEndpoint("SECRET"), "rpc endpoint");
  assert.equal(redactEndpoint(null), null);
});
