/*
 * Exercises the rules that keep a swap form's two assets compatible: restoring a saved pair,
 * picking an asset and listing the choices. openRules puts one PairRules object and two text
 * converters on the page's globalThis, and the tests call them through page.evaluate. Pairs cross
 * between Node and the page as short text, which keeps the expected values readable.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type {
  PairRules,
  PairSide,
} from "../../../../app/renderer/lib/swap-view/form/pair-rules.js";
import { loadModule, openPage } from "../../../support/renderer.js";
import type * as fixture from "../fixture/swap.js";

declare const swaps: typeof fixture;
/**
 * These globals exist in the browser page, not in Node, so they may be used only inside functions
 * given to page.evaluate.
 */
declare global {
  var rules: PairRules;
  var toPair: (text: string) => ReturnType<PairRules["restore"]>;
  var toText: (pair: ReturnType<PairRules["restore"]>) => string;
}

const PAIR_KEY = "qw_unified_swap_pair_v1";

/** In these tests a pair reads like "QUSD:ZANO ZANO:ZANO". */
async function openRules(): Promise<Page> {
  const page = await openPage("showcase/showcase.html");
  await loadModule(page, path.resolve("test/renderer/zano/fixture/swap.ts"), "swaps");
  await page.evaluate(() => {
    globalThis.rules = swaps.createPairRules();
    // Zano's own assets are searched first, then the general catalogue. The final ! hides a failed
    // lookup from the compiler, so a mistyped key shows up only later, as a pair with an empty
    // side.
    const find = (key: string) => {
      const [coin = "", network = ""] = key.split(":");
      const native = swaps.findCuratedAsset(coin, network, swaps.NATIVE_ZANO_ASSETS);
      return native ?? swaps.findCuratedAsset(coin, network)!;
    };
    globalThis.toPair = (text) => {
      const [from = "", to = ""] = text.split(" ");
      return { from: find(from), to: find(to) };
    };
    globalThis.toText = ({ from, to }) =>
      [from, to].map(({ coin, network }) => `${coin}:${network}`).join(" ");
  });
  return page;
}

/** The pair that the rules restore from a saved one. */
const restore = (page: Page, kept: string) =>
  page.evaluate(
    (key, text) => {
      localStorage.setItem(key, text);
      return toText(rules.restore());
    },
    PAIR_KEY,
    kept,
  );

test("restores a saved pair once both of its assets are known", async () => {
  const page = await openRules();
  const keep = (from: string, to: string) => JSON.stringify({ from, to });
  const frax = keep("QUSD:ZANO", "FRAX:ETH");
  // Empty text, a JSON null, a pair that can't be combined, an unreadable key and a not yet known
  // asset all fall back to the default pair.
  for (const kept of ["", "null", keep("BTCX:ZANO", "USDT:ETH"), keep("BTC:BTC", "?"), frax]) {
    assert.equal(await restore(page, kept), "QUSD:ZANO ZANO:ZANO", kept);
  }
  // FRAX joins the catalogue after the rules were created. The same saved text now restores, so
  // assets are looked up at each restore.
  await page.evaluate(() => {
    const names = { coin: "FRAX", network: "ETH", ticker: "FRAX", name: "Frax" };
    const asset = { ...names, networkLabel: "ERC20", icon: "", decimals: 18, address: "" };
    swaps.mergeDynamicExternalAssets([asset]);
  });
  assert.equal(await restore(page, frax), "QUSD:ZANO FRAX:ETH");

  // Saving writes the pair as given, even one that combines an outside coin with a wrapped asset.
  await page.evaluate(() => rules.save(toPair("XMR:XMR ETHX:ZANO")));
  const kept = await page.evaluate((key) => localStorage.getItem(key), PAIR_KEY);
  assert.equal(kept, keep("XMR:XMR", "ETHX:ZANO"));
});

test("picking an asset always leads to a pair that can be swapped", async () => {
  const page = await openRules();
  // Picking the asset already on the other side swaps the two sides. If the other side can't be
  // combined with the pick, ZANO replaces it: BTCX to qUSD with BTC picked becomes ZANO to BTC.
  // The direction is "in" when an outside coin pays for a Zano asset, "through" when both are
  // outside coins, and "out" when a Zano asset is sent, even for another one.
  const cases: [pair: string, side: PairSide, pick: string, expected: string, direction: string][] =
    [
      ["QUSD:ZANO ZANO:ZANO", "from", "ZANO:ZANO", "ZANO:ZANO QUSD:ZANO", "out"],
      ["QUSD:ZANO ZANO:ZANO", "to", "BTC:BTC", "QUSD:ZANO BTC:BTC", "out"],
      ["BTCX:ZANO QUSD:ZANO", "to", "BTC:BTC", "ZANO:ZANO BTC:BTC", "out"],
      ["BTC:BTC QUSD:ZANO", "to", "BTCX:ZANO", "ZANO:ZANO BTCX:ZANO", "out"],
      ["ZANO:ZANO QUSD:ZANO", "from", "XMR:XMR", "XMR:XMR QUSD:ZANO", "in"],
      ["ZANO:ZANO BTC:BTC", "from", "XMR:XMR", "XMR:XMR BTC:BTC", "through"],
    ];
  for (const [pair, side, asset, ...expected] of cases) {
    const picked = await page.evaluate(
      (pair, side, asset) => {
        // toPair expects two keys, so the asset is doubled and one side taken.
        const next = rules.pick(toPair(pair), side, toPair(`${asset} ${asset}`).from);
        return [toText(next), rules.getDirection(next)];
      },
      pair,
      side,
      asset,
    );
    assert.deepEqual(picked, expected, `${pair}, ${asset}`);
  }
});

test("the picker offers what can be swapped for the asset on the other side", async () => {
  const page = await openRules();
  const list = async (pair: string, side: PairSide) => {
    // The callback puts the picked ticker into the page's title, where Node can read it after
    // Enter has chosen the first row.
    await page.evaluate(
      (pair, side) => rules.choose(toPair(pair), side, ({ ticker }) => (document.title = ticker)),
      pair,
      side,
    );
    const rows = await page.$$eval("dialog[open] .pickerRow", (found) =>
      found.map((row) => {
        const { disabled, title } = row as HTMLButtonElement;
        return [row.querySelector("b")!.textContent, disabled ? title : ""];
      }),
    );
    await page.keyboard.press("Enter");
    assert.equal(await page.title(), rows[0]![0]);
    return rows;
  };
  const wrapped = await list("QUSD:ZANO BTCX:ZANO", "from");
  // Sorting leaves the picker's own order out of the check; capitals sort before the q of qUSD.
  // BTCX is absent because it is already on the other side.
  assert.deepEqual(wrapped.map(([ticker]) => ticker).sort(), ["BCHX", "ETHX", "ZANO", "qUSD"]);

  const outside = await list("QUSD:ZANO BTC:BTC", "from");
  const reason = "BTC can't swap against Zano-only wrapped assets";
  // An asset that can't be combined stays listed but disabled, with the reason as its title.
  assert.deepEqual(
    outside.find(([ticker]) => ticker === "BTCX"),
    ["BTCX", reason],
  );
  assert.deepEqual(
    outside.find(([ticker]) => ticker === "XMR"),
    ["XMR", ""],
  );
});
