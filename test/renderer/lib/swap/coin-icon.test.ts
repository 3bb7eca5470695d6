/*
 * Checks how `getCoinIcon` maps symbols to a shared key and remembers answers, by counting the
 * requests that reach a replaced bridge.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { getCoinIcon } from "../../../../app/renderer/lib/swap/coin-icon.js";

test("requests an icon once per coin, and again only after a failed request", async (t) => {
  t.mock.method(console, "warn", () => {});
  const asked: string[] = [];
  let isCut = true;
  const zavarCoinIcon = async ({ key }: { key: string }) => {
    asked.push(key);
    if (isCut) throw new Error("The line is cut");
    return key === "none" ? { ok: false, error: "" } : { ok: true, dataUrl: `data:${key}` };
  };
  Object.assign(globalThis, { zano: { zavarCoinIcon } });

  assert.equal(await getCoinIcon("pol"), null);
  isCut = false;
  // Requests run one after another. "pol" is asked for again as "matic" because the first try
  // threw, then "matic" is served from memory. The refusal for "none" is remembered too, and "_"
  // causes no request.
  const symbols = ["pol", "matic", "cbBTC", "USDC_ETH", "usdc", "none", "none", "_"];
  const icons: (string | null)[] = [];
  for (const symbol of symbols) icons.push(await getCoinIcon(symbol));
  const [matic, btc, usdc] = ["data:matic", "data:btc", "data:usdc"];
  assert.deepEqual(icons, [matic, matic, btc, usdc, usdc, null, null, null]);
  assert.deepEqual(asked, ["matic", "matic", "btc", "usdc", "none"]);
});
