// The Swap view with made-up offers.
import { BTC_ASSET, NATIVE_ZANO_ASSETS } from "../lib/swap/swap-assets.js";
import type { SwapFormActions, SwapFormFigures } from "../lib/swap-view/form/figures.js";
import { FormCard } from "../lib/swap-view/form/form-card.js";
import { View } from "../lib/ui/view.js";

/**
 * The assertion relies on NATIVE_ZANO_ASSETS listing a qUSD entry; without one, find gives
 * undefined and the form gets no asset to buy.
 */
const QUSD = NATIVE_ZANO_ASSETS.find(({ ticker }) => ticker === "qUSD")!;

/**
 * Each entry is provider, terms and amount, in the order in which the map below unpacks them. The
 * best offer has to come first, because index 0 gets the badge and the selection.
 */
const OFFERS = [
  ["exolix", "0.33% fee · ~12 min", "4,358.07"],
  ["letsexchange", "0.48% fee · ~18 min", "4,351.51"],
  ["stealthex", "0.54% fee · ~10 min", "4,348.89"],
  ["changenow", "0.72% fee · ~25 min", "4,341.02"],
  ["simpleswap", "1.23% fee · ~15 min", "4,318.72"],
] as const;

/**
 * The numbers agree by hand. 0.05 BTC at $4,372.50 means $87,450 for one BTC, so the maximum of 5
 * BTC is $437,250.00. The first offer takes 0.33% off $4,372.50, which leaves 4358.07, and
 * `to.amount` repeats that without the comma. Change one and the others have to follow.
 */
export const SWAP_FIGURES: SwapFormFigures = {
  from: {
    asset: BTC_ASSET,
    assetLabel: "BTC (Bitcoin)",
    amount: "0.05",
    isReadOnly: false,
    worth: "≈ $4,372.50",
    source: "Available: 0.4218 BTC",
    isInDollars: false,
    canUseMax: true,
  },
  to: {
    asset: QUSD,
    assetLabel: "qUSD (Zano)",
    amount: "4358.07",
    isReadOnly: false,
    worth: "≈ $4,358.07",
    source: "External wallet",
  },
  rateType: "fixed",
  note: { text: "Min 0.0005 BTC (≈ $43.73) — Max 5 BTC (≈ $437,250.00)", isError: false },
  payout: {
    kind: "outside",
    address: "ZxDk7uPqM4s9rTbWcY2nVh8eJ5aLxG6fKdQ3mZt1yZ8fQ2a",
    memo: "",
    needsMemo: false,
    error: "",
  },
  quotes: {
    hint: "",
    rows: OFFERS.map(([provider, terms, amount], index) => ({
      provider,
      terms,
      amount: `${amount} qUSD`,
      worth: `≈ $${amount}`,
      badge: index === 0 ? "Best rate" : "",
      isSelected: index === 0,
    })),
    isLoading: false,
    problem: "",
    leftOut: "",
  },
  terms: [],
  disclaimer: "",
  start: { label: "Start Exchange", isEnabled: true },
  isHeld: false,
};

/**
 * Any property read gives a function that does nothing, so the form can call every action without
 * a list of them here.
 */
const ACTIONS = new Proxy({} as SwapFormActions, { get: () => () => {} });

export function SwapSample() {
  return (
    <View name="swap" title="Swap">
      <section class="card swapCard">
        <FormCard figures={SWAP_FIGURES} actions={ACTIONS} />
      </section>
    </View>
  );
}
