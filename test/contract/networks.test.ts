import assert from "node:assert/strict";
import { existsSync } from "node:fs";
import { test } from "node:test";
import { chainForNetwork, CHAINS, NETWORKS, toChain } from "../../app/contract/networks.js";

test("a name from outside means a network only when it is one", () => {
  const networks = ["eth", "XMR", "TRX", "BSC"].map(chainForNetwork);
  assert.deepEqual(networks, ["ethereum", "monero", null, null]);
  assert.deepEqual(["monero", "constructor", null].map(toChain), ["monero", "zano", "zano"]);
});

test("the marks of every network are packaged", () => {
  const marks = CHAINS.flatMap((chain) => {
    const { logo, coinMark, coinGlyph } = NETWORKS[chain];
    return [logo, coinMark, coinGlyph];
  });
  const missing = marks.filter((file) => !existsSync(`dist/app/renderer/assets/${file}`));
  assert.deepEqual(missing, []);
});
