/*
 * Checks how the swap form chooses its pair of assets and tells whether a swap leaves the wallet
 * (out) or pays into it (in). Rules are created for a chain and its own assets; they restore the
 * last pair from localStorage, change it for a picked asset and save it. Here a map takes the
 * place of localStorage. It is emptied before each test but not between the cases of a table, so
 * the cases overwrite its entries.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import type { Chain } from "../../../../../app/contract/networks.js";
import { createCoinPairRules } from "../../../../../app/renderer/lib/swap-view/form/coin-pair-rules.js";
import {
  createFormState,
  fillForm,
} from "../../../../../app/renderer/lib/swap-view/form/form-state.js";
import type {
  AssetPair,
  PairSide,
} from "../../../../../app/renderer/lib/swap-view/form/pair-rules.js";
import { findSwapToRepeat } from "../../../../../app/renderer/lib/swap-view/order/repeat-swap.js";
import { findCuratedAsset } from "../../../../../app/renderer/lib/swap/asset-catalogue.js";
import {
  BTC_ASSET,
  ETH_ASSET,
  PINNED_ZANO_ASSETS,
  type SwapAsset,
} from "../../../../../app/renderer/lib/swap/swap-assets.js";
import { sampleOrder } from "../../swap/sample-order.js";
import { samplePage } from "../order/sample-page.js";

const stored = new Map<string, string>();
Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  },
});
beforeEach(() => stored.clear());

const [USDT, USDC, QUSD] = [
  findCuratedAsset("USDT", "ETH")!,
  findCuratedAsset("USDC", "ETH")!,
  findCuratedAsset("QUSD", "ZANO", PINNED_ZANO_ASSETS)!,
];
const ETHEREUM = [ETH_ASSET, USDT, USDC];

const keyOf = ({ coin, network }: SwapAsset) => `${coin}:${network}`;
const rulesOf = (chain: Chain) =>
  createCoinPairRules(chain, chain === "ethereum" ? ETHEREUM : [BTC_ASSET]);
function describe(rules: ReturnType<typeof rulesOf>, pair: AssetPair): string {
  return `${pair.from.ticker} → ${pair.to.ticker} ${rules.getDirection(pair)}`;
}

test("restores the last pair, or the closest one that the page offers", () => {
  // The items are the direction, the other asset and the own one. Each unusable entry falls back
  // by itself: an unknown direction becomes out, DAI, which isn't in the list, becomes ETH, and a
  // counterpart equal to the own asset becomes qUSD.
  const cases: [chain: "bitcoin" | "ethereum", items: [string, string, string], pair: string][] = [
    ["bitcoin", ["", "", ""], "BTC → qUSD out"],
    ["bitcoin", ["in", "USDT:TRX", ""], "USDT → BTC in"],
    ["bitcoin", ["sideways", "BTC:BTC", ""], "BTC → qUSD out"],
    ["ethereum", ["out", "QUSD:ZANO", "USDC:ETH"], "USDC → qUSD out"],
    ["ethereum", ["out", "USDT:ETH", "USDT:ETH"], "USDT → qUSD out"],
    ["ethereum", ["in", "USDT:ETH", "DAI:ETH"], "USDT → ETH in"],
  ];
  for (const [chain, [direction, counterpart, own], pair] of cases) {
    stored.set(`qw_${chain}_external_swap_direction_v1`, direction);
    stored.set(`qw_${chain}_swap_asset_v1`, counterpart);
    stored.set(`qw_${chain}_swap_own_asset_v1`, own);
    const rules = rulesOf(chain);
    assert.equal(describe(rules, rules.restore()), pair);
  }
});

test("puts a picked asset on the side that it was picked for", () => {
  // Picking the asset of the opposite side turns the pair around: from BTC → qUSD, BTC as the
  // target gives qUSD → BTC. An outside asset picked as the source also makes the swap incoming,
  // as in ETH → BTC, because one side has to stay the wallet's own.
  const cases: [
    chain: Chain,
    pair: [string, string],
    side: PairSide,
    asset: SwapAsset,
    then: string,
  ][] = [
    ["bitcoin", ["out", "QUSD:ZANO"], "to", BTC_ASSET, "qUSD → BTC in"],
    ["bitcoin", ["out", "QUSD:ZANO"], "from", QUSD, "qUSD → BTC in"],
    ["bitcoin", ["out", "QUSD:ZANO"], "from", ETH_ASSET, "ETH → BTC in"],
    ["bitcoin", ["out", "QUSD:ZANO"], "to", ETH_ASSET, "BTC → ETH out"],
    ["ethereum", ["out", "QUSD:ZANO"], "to", USDT, "ETH → USDT out"],
    ["ethereum", ["out", "QUSD:ZANO"], "to", ETH_ASSET, "qUSD → ETH in"],
  ];
  for (const [chain, [direction, counterpart], side, asset, then] of cases) {
    stored.set(`qw_${chain}_external_swap_direction_v1`, direction);
    stored.set(`qw_${chain}_swap_asset_v1`, counterpart);
    const rules = rulesOf(chain);
    const picked = rules.pick(rules.restore(), side, asset);
    assert.equal(describe(rules, picked), then);
    rules.save(picked);
    // A second set of rules reads the pair back, which shows that save() keeps its direction as
    // well.
    assert.equal(describe(rules, rulesOf(chain).restore()), then);
  }
});

test("a token in this wallet differs from the same token elsewhere", () => {
  stored.set("qw_ethereum_swap_own_asset_v1", keyOf(USDC));
  const rules = rulesOf("ethereum");
  // Taken from the restored pair, so this is the wallet's own USDC and not the entry of the
  // general list.
  const ownUsdc = rules.restore().from;
  const toOutside = rules.pick(rules.restore(), "to", USDT);
  assert.equal(describe(rules, toOutside), "USDC → USDT out");
  const turned = { from: toOutside.to, to: toOutside.from };
  assert.equal(describe(rules, turned), "USDT → USDC in");
  // Picking the wallet's own token as the source turns the incoming swap into an outgoing one,
  // though the tickers alone would fit either direction.
  assert.equal(describe(rules, rules.pick(turned, "from", ownUsdc)), "USDC → USDT out");
  // A swap from another page uses the assets of the general list.
  assert.equal(describe(rules, { from: USDT, to: QUSD }), "USDT → qUSD out");
});

test("an order from the history is offered again in its own direction, whatever the form shows", () => {
  const pair = { coinFrom: "USDT", networkFrom: "ETH", coinTo: "ETH", networkTo: "ETH" };
  const { payer } = samplePage({ send: async () => "" });
  const rules = rulesOf("ethereum");
  const last = rules.restore();
  // The wallet offers both assets of this order, so the pair alone can't tell the direction. It
  // has to come from the order, not from the outgoing or incoming pair that the form showed
  // before.
  for (const shown of [last, { from: USDT, to: last.from }]) {
    for (const direction of ["in", "out"]) {
      const order = sampleOrder({ ...pair, direction, deposit: undefined, status: "failed" });
      const state = fillForm(createFormState(shown, "float"), findSwapToRepeat(order, payer)!);
      assert.equal(describe(rules, state.pair), `USDT → ETH ${direction}`);
    }
  }
});
