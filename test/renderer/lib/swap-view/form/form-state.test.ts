/*
 * Runs the functions that turn one state of the swap form into the next, with no page, wallet or
 * quotes involved. The tests spread a few fields over EMPTY, or take the fully used state, call a
 * single function and compare what it returns. Most expected values are built from EMPTY in the
 * same way, so they follow its defaults. The base pair sends BTC and receives USDT, and the cases
 * about changed pairs and dollars depend on that direction.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  changePair,
  createFormState,
  dropDollars,
  fillForm,
  type FormState,
  toggleDollars,
} from "../../../../../app/renderer/lib/swap-view/form/form-state.js";
import { findCuratedAsset } from "../../../../../app/renderer/lib/swap/asset-catalogue.js";
import {
  BTC_ASSET,
  ETH_ASSET,
  XMR_ASSET,
} from "../../../../../app/renderer/lib/swap/swap-assets.js";

const USDT = findCuratedAsset("USDT", "ETH")!;
const BTC_TO_USDT = { from: BTC_ASSET, to: USDT };
const EMPTY = createFormState(BTC_TO_USDT, "fixed");
/** Everything that a user can have left in the form. */
const USED: FormState = {
  ...createFormState({ from: XMR_ASSET, to: BTC_ASSET }, "fixed"),
  side: "receive",
  text: "600",
  isInDollars: true,
  isMax: true,
  isTyping: true,
  isReduced: true,
  provider: "changenow",
  kept: "exolix",
  payout: { address: "rOld", memo: "77", error: "Enter the memo / tag." },
  refund: { address: "bc1-old", error: "", isOpen: true },
  problem: "Couldn't reach the swap service.",
  progress: { state: "unknown", text: "The swap may have gone through." },
  result: { received: "1 ZANO", provider: "DazodadOrozur", orderId: "f00d", explorerUrl: "" },
};

// Both starting states must give an equal result, so a field of USED that survived, such as isMax,
// problem or progress, would fail the strict comparison. The amount is also normalised: "0.10"
// arrives in the form as "0.1".
test("a swap fills the form in the same way whatever was in it before", () => {
  const swap = { ...BTC_TO_USDT, amount: "0.10", payoutAddress: "0xabc" };
  const payout = { address: "0xabc", memo: "", error: "" };
  const filled = { ...EMPTY, text: "0.1", payout };
  assert.deepEqual(fillForm(EMPTY, swap), filled);
  assert.deepEqual(fillForm(USED, swap), filled);
  // A refund address that comes with the swap also opens its part of the form, while the swap
  // without one leaves nothing of the old "bc1-old".
  const addresses = { payoutAddress: "r123", payoutMemo: "7", refundAddress: "bc1-new" };
  const { payout: outside, refund } = fillForm(USED, { ...swap, ...addresses });
  assert.deepEqual([outside.memo, refund.address, refund.isOpen], ["7", "bc1-new", true]);
  const chosen = { provider: "exolix", rateType: "float" } as const;
  assert.deepEqual(fillForm(USED, { ...swap, chosen }), { ...filled, ...chosen });
});

test("only the same network keeps the user's word that an address needs no memo", () => {
  const to = (coin: string) => findCuratedAsset(coin, coin)!;
  const payout = { address: "rOwn", memo: "", isMemoWaived: true, error: "" };
  const state = { ...EMPTY, pair: { from: BTC_ASSET, to: to("XRP") }, payout };
  const change = { typed: "", priceUsd: null, isInner: false };
  // The waiver holds while XRP remains the asset to receive, even if the asset to send changes.
  // Paying out in TON, or turning the pair round so that BTC is received, drops it. The address
  // itself stays in all three cases.
  const cases: [FormState["pair"], isKept: boolean][] = [
    [{ from: ETH_ASSET, to: to("XRP") }, true],
    [{ from: BTC_ASSET, to: to("TON") }, false],
    [{ from: to("XRP"), to: BTC_ASSET }, false],
  ];
  for (const [pair, isKept] of cases) {
    const { address, isMemoWaived = false } = changePair(state, pair, change).payout;
    assert.deepEqual([address, isMemoWaived], ["rOwn", isKept], pair.to.ticker);
  }
});

test("an amount stays with its asset when the pair changes", () => {
  const toSend = { side: "send", text: "0.1", isInDollars: false } as const;
  const inDollars = { ...toSend, text: "6000", isInDollars: true };
  const toReceive = { side: "receive", text: "100", isInDollars: true } as const;
  const none = { ...toSend, text: "" };
  const turned = { from: USDT, to: BTC_ASSET };
  type Amount = Pick<FormState, "side" | "text" | "isInDollars">;
  // Turning the pair moves the amount to the other side: 0.1 BTC to send becomes 0.1 BTC to
  // receive, and 6000 dollars fall back to the 0.1 coins in `typed`. If just one asset is
  // replaced, side, text and unit stay. If both are replaced, the text is emptied.
  const cases: [before: Amount, typed: string, FormState["pair"], isInner: boolean, Amount][] = [
    [toSend, "0.1", turned, false, { ...toSend, side: "receive" }],
    [inDollars, "0.1", turned, false, { ...toSend, side: "receive" }],
    // USDT isn't worth exactly one dollar.
    [toReceive, "100", turned, false, { ...toSend, text: "100" }],
    [toSend, "0.1", { from: ETH_ASSET, to: USDT }, false, toSend],
    [inDollars, "0.1", { from: ETH_ASSET, to: USDT }, false, inDollars],
    [toReceive, "100", { from: BTC_ASSET, to: ETH_ASSET }, false, toReceive],
    [toSend, "0.1", { from: ETH_ASSET, to: XMR_ASSET }, false, none],
    // Such a swap can only start from the amount to send.
    [toSend, "0.1", turned, true, none],
    [toReceive, "100", { from: BTC_ASSET, to: ETH_ASSET }, true, { ...none, isInDollars: true }],
  ];
  for (const [before, typed, next, isInner, after] of cases) {
    const changed = changePair({ ...EMPTY, ...before }, next, { typed, priceUsd: 0.9995, isInner });
    const { side, text, isInDollars } = changed;
    assert.deepEqual({ side, text, isInDollars }, after, JSON.stringify([before, next]));
  }
});

// The second argument is the amount in coins: 0.1 at a price of 60,000 reads "6000.00". Without a
// price, the very same state object comes back. Switching back with no known coin amount empties
// the text, since keeping it would turn 6000 dollars into 6000 BTC.
test("dollars are never read as coins", () => {
  const typed = { ...EMPTY, text: "0.1" };
  const dollars = toggleDollars(typed, "0.1", 60_000);
  assert.deepEqual([dollars.text, dollars.isInDollars], ["6000.00", true]);
  assert.equal(toggleDollars(typed, "0.1", null), typed);
  const coins = toggleDollars(dollars, "", null);
  assert.deepEqual([coins.text, coins.isInDollars], ["", false]);
  assert.equal(dropDollars(dollars).text, "");
  assert.equal(dropDollars({ ...dollars, side: "receive", text: "100" }).text, "100");
});
