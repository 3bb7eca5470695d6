import assert from "node:assert/strict";
import { existsSync } from "node:fs";
import { test } from "node:test";
import { getAssetsFor, KNOWN_ASSETS, ZANO_ASSETS } from "../../app/contract/zano-assets.js";
import { startZanoNetwork } from "../../peers/zano-network.js";

test("every asset has its own id, which the stand-in network uses too", async (t) => {
  const ids = ZANO_ASSETS.map(({ id }) => id);
  assert.equal(new Set(ids).size, 9);
  for (const id of ids) assert.match(id, /^[0-9a-f]{64}$/);

  const network = await startZanoNetwork();
  t.after(() => network.stop());
  for (const { id, ticker, decimals } of network.assets) {
    // An id that the application doesn't know gives undefined twice here, so the comparison below
    // fails with a readable pair instead of a TypeError.
    const { ticker: knownTicker, decimalPoint } = KNOWN_ASSETS[id] ?? {};
    assert.deepEqual([knownTicker, decimalPoint], [ticker, decimals]);
  }
});

test("offers the wallet's own dollar first, and only assets whose decimals it knows", () => {
  const offered = getAssetsFor("wallet");
  assert.deepEqual(
    offered.map(({ ticker }) => ticker),
    ["qUSD", "ZANO", "BTCX", "ETHX", "BCHX"],
  );
  assert.ok(offered.every(({ id }) => id in KNOWN_ASSETS));
});

test("the application includes every logo", () => {
  const missing = ZANO_ASSETS.filter(({ logo }) => !existsSync(`dist/app/renderer/assets/${logo}`));
  assert.deepEqual(missing, []);
});
