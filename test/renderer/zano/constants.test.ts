import assert from "node:assert/strict";
import { existsSync } from "node:fs";
import { test } from "node:test";
import { RETIRED_ZANO_NODES } from "../../../app/main/build-settings.js";
import { DEFAULTS } from "../../../app/main/config.js";
import * as constants from "../../../app/renderer/zano/constants.js";
import { startZanoNetwork } from "../../../peers/zano-network.js";

const named = (ending: string) =>
  Object.entries(constants)
    .filter(([name]) => name.endsWith(ending))
    .map(([, value]) => value as string);

test("every asset has an id of its own, which the stand-in network uses too", async (t) => {
  const ids = named("_ASSET_ID");
  assert.equal(ids.length, 9);
  assert.equal(new Set(ids).size, 9);
  for (const id of ids) assert.match(id, /^[0-9a-f]{64}$/);

  const network = await startZanoNetwork();
  t.after(() => network.stop());
  for (const { id, ticker, decimals } of network.assets) {
    const { ticker: knownTicker, decimalPoint } = constants.KNOWN_ASSETS[id] ?? {};
    assert.deepEqual([knownTicker, decimalPoint], [ticker, decimals]);
  }
});

test("the page's defaults are those of a fresh configuration", () => {
  const { daemonAddress, walletRpcBindIp, walletRpcBindPort } = DEFAULTS;
  assert.equal(constants.DEFAULT_DAEMON_ADDRESS, daemonAddress);
  assert.equal(constants.DEFAULT_RPC_BIND_IP, walletRpcBindIp);
  assert.equal(constants.DEFAULT_RPC_BIND_PORT, walletRpcBindPort);

  const addresses = constants.KNOWN_NODES.map(({ address }) => address);
  assert.equal(new Set(addresses).size, 6);
  assert.deepEqual(
    addresses.filter((address) => RETIRED_ZANO_NODES.includes(address)),
    [],
  );
});

test("the logos are packaged", () => {
  const urls = [...named("_LOGO_URL"), constants.ZANO_GLYPH_URL];
  assert.equal(urls.length, 10);
  const missing = urls.filter((url) => !existsSync(`dist/app/renderer/${url}`));
  assert.deepEqual(missing, []);
});
