/*
 * Takes order cards through creation, payment, polling and payout against simulated exchanges, and
 * compares what the card says with what the store and the history keep. A test usually changes the
 * exchange's copy of an order, or sets a fixed reply in `exchanges.behaviour.answers`, and then
 * calls `poll` so that the card learns of it. `open` counts the status requests under way, and
 * `settle` waits for them; skipping it lets an answer slip into a later step. Cards of one test
 * share the kept items, so opening a second card acts like a restart.
 */
import "../../../../support/swap-payments.js";
import assert from "node:assert/strict";
import { beforeEach, mock, test } from "node:test";
import { ETHEREUM_EXPLORER_URL } from "../../../../../app/contract/build-settings.js";
import { setImmediate as nextTurn } from "node:timers/promises";
import { keptOnDisk, startWithKeptItems } from "../../../../support/kept-items.js";
import { request } from "../../../../support/request.js";
import { exchanges } from "../../../../support/swap-exchanges.js";
import { TOO_MANY_COINS_TEXT } from "../../../../../app/contract/error-marks.js";
import "../../../../../app/main/swap/providers/requests.js";
import { clockText } from "../../../../../app/renderer/lib/amounts/time-text.js";
import { isWorkUnattended } from "../../../../../app/renderer/lib/page/unattended-work.js";
import type { FilledSwap } from "../../../../../app/renderer/lib/swap-view/form/form-state.js";
import { followHistory } from "../../../../../app/renderer/lib/swap-view/history/follow-history.js";
import { describeEntry } from "../../../../../app/renderer/lib/swap-view/history/swap-row.js";
import { describeConfirmedPayout } from "../../../../../app/renderer/lib/swap-view/order/describe-payout.js";
import { createOrderCard } from "../../../../../app/renderer/lib/swap-view/order/order-card.js";
import type {
  DepositPayer,
  DepositTrouble,
} from "../../../../../app/renderer/lib/swap-view/page.js";
import { createSwapOrderStore } from "../../../../../app/renderer/lib/swap/order-store.js";
import type { SwapOrder } from "../../../../../app/renderer/lib/swap/order/order.js";
import { BTC_ASSET, ETH_ASSET } from "../../../../../app/renderer/lib/swap/swap-assets.js";
import { resolveSwapRef } from "../../../../../app/renderer/lib/swap/tx-swaps.js";
import { PAYOUT, sampleOrder } from "../../swap/sample-order.js";
import { sampleChoice, samplePage } from "./sample-page.js";

const HASH = "ab".repeat(32);
const DAY_MS = 24 * 60 * 60_000;
const POLL_MS = 15_000;
const STATUS = "/desktop/swap/status";
const CREATE = "/desktop/swap/create";

// The tests run in Node, which has no document; this supplies the chain that the page's root
// element would name.
globalThis.document = {
  documentElement: { dataset: { chain: "bitcoin" } },
} as unknown as Document;
/** The number of pending requests for an order's status. */
let open = 0;
// `open` rises before the request starts and falls when it ends, whether it succeeds or fails.
// Tests can therefore read right after a tick whether the card has asked.
Object.assign(zano, {
  swap2Create: (order) => request("swap2:create", order),
  swap2Status(order) {
    open++;
    return request("swap2:status", order).finally(() => open--);
  },
} satisfies Partial<typeof zano>);

// Resetting the timers first also ends the intervals of cards from earlier tests, which would
// otherwise keep asking. Only `setInterval` is simulated: polls wait for a tick, while the clock
// and `setImmediate` stay real. `habits` and `depositWindowMs` aren't reset here, so a test that
// sets them has to remove them itself.
beforeEach(async () => {
  mock.timers.reset();
  mock.timers.enable({ apis: ["setInterval"] });
  exchanges.behaviour.answers = {};
  exchanges.behaviour.beforeAnswer = undefined;
  exchanges.behaviour.paysShare = 1;
  await startWithKeptItems();
});

/**
 * Opens a card on a sample page whose wallet pays at once with `HASH`, unless `payer` says
 * otherwise. `figures` asks the card anew on each call, so values taken from an earlier call don't
 * follow later changes.
 */
function openCard(payer: Partial<DepositPayer> = {}, onChange = () => {}) {
  const page = samplePage({ send: async () => HASH, ...payer });
  const store = createSwapOrderStore(page.storageKey);
  /** What the card has offered to repeat, each time that the user left it. */
  const left: (FilledSwap | null)[] = [];
  const onLeft = (swap: FilledSwap | null) => void left.push(swap);
  const card = createOrderCard({ page, store, onChange, onLeft });
  return { page, store, card, left, figures: () => card.getFigures()! };
}

/**
 * Lets the event loop turn until the condition holds. It gives up after ten seconds and prints the
 * condition's source, so write conditions that explain themselves.
 */
async function until(isSo: () => boolean): Promise<void> {
  const end = Date.now() + 10_000;
  while (!isSo()) {
    assert(Date.now() < end, `waited in vain: ${String(isSo)}`);
    await nextTurn();
  }
}

/** Waits until the card has processed every answer. */
async function settle(): Promise<void> {
  await until(() => open === 0);
  // `open` falls before the card's own code has received the answer, so one more turn is needed
  // for the card to process it.
  await nextTurn();
}

/**
 * Advances by one polling interval and requires exactly one request. Every call thus also checks
 * that the card is still asking, and not twice.
 */
async function poll(): Promise<void> {
  await settle();
  mock.timers.tick(POLL_MS);
  assert.equal(open, 1);
  await settle();
}

/** The order as the exchange has it. */
const lastOrder = () => [...exchanges.orders.values()].at(-1)!;

test("an order leads from the form to its payout", async () => {
  const opened = openCard({ getConfirmations: async () => 2 });
  const { card, store, figures, left } = opened;
  // The amounts belong together: 0.05 BTC for 0.995 ETH gives the rate of 19.9 ETH for 1 BTC.
  await card.create(sampleChoice);
  assert.equal(card.getPhase(), "deposit");
  const { title, amount, network, receives, rate, payNote, pay } = figures();
  assert.deepEqual(
    { title, amount, network, receives, rate, payNote, pay },
    {
      title: "Send the deposit",
      amount: "0.05",
      network: "Bitcoin (BTC)",
      receives: "0.995 ETH",
      rate: "1 BTC = 19.9 ETH",
      payNote: "",
      pay: { label: "Send from this wallet", isEnabled: true },
    },
  );
  // This wallet can pay the order, so the address starts folded away but can be opened for a
  // payment from elsewhere.
  assert.deepEqual([figures().deposit.isOpen, figures().deposit.canOpen], [false, true]);

  card.actions.pay();
  // A payment has succeeded once its button is gone and the card can be left again. Waiting for
  // `leave` alone would also accept a refusal.
  await until(() => !figures().pay && figures().leave.isEnabled);
  assert.deepEqual([figures().title, figures().deposit.isOpen], ["Deposit", false]);
  await poll();
  assert.match(figures().status.message, /^Deposit sent\. Waiting for confirmations \(2\)/);
  // Once the deposit is sent, its hash accompanies the status request.
  assert.deepEqual(exchanges.requests.at(-1)!.query, {
    provider: "exolix",
    id: lastOrder().id,
    depositHash: HASH,
  });

  // Changes the order at the exchange; the card doesn't notice before its next poll.
  Object.assign(lastOrder(), {
    status: "success",
    payoutHash: HASH,
    explorerUrl: "https://a.example/tx",
  });
  await poll();
  assert.equal(card.getPhase(), "complete");
  // The link is built from the payout's hash for the known Ethereum explorer, with "0x" in front.
  // The address that the exchange sent along is not used.
  assert.deepEqual(card.getResult(), {
    received: "0.995 ETH",
    provider: "Exolix",
    orderId: lastOrder().id,
    explorerUrl: `${ETHEREUM_EXPLORER_URL}/tx/0x${HASH}`,
    warning: "",
    note: "If nothing arrives within an hour, contact Exolix (exolix.com) and give them the order id. Nobody there needs your seed phrase.",
  });
  // A completed order is no longer polled, so the tick starts no request.
  mock.timers.tick(POLL_MS);
  assert.equal(open, 0);
  await card.leave();
  // `null` means that there is nothing to repeat, because the swap went through.
  assert.deepEqual([card.getPhase(), left], ["form", [null]]);
  assert.equal(store.history.list()[0]?.status, "success");
});

test("calls no deposit sent that its network may not have, or has rejected", async () => {
  let trouble: DepositTrouble | undefined;
  // The card and the history's row share this function. It reads `trouble` on each call, so a
  // change shows at once without a poll.
  const findTrouble = (txId: string) => (txId === HASH ? trouble : undefined);
  const { card, store, figures } = openCard({ findTrouble });
  const chip = () => describeEntry(store.history.list()[0]!, "", findTrouble).status;
  await card.create(sampleChoice);
  card.actions.pay();
  await until(() => !figures().pay && figures().leave.isEnabled);
  assert.match(figures().status.message, /^Deposit sent/);
  assert.equal(chip(), "Deposit sent");
  for (const [found, state, message, label] of [
    ["unconfirmed", "active", /^The network may not have this deposit/, "Not confirmed"],
    ["failed", "error", /^The deposit failed/, "Deposit failed"],
  ] as const) {
    trouble = found;
    const { status } = figures();
    assert.deepEqual([status.state, status.chip?.id, chip()], [state, HASH, label]);
    assert.match(status.message, message);
  }
  await settle();
  await card.leave();
});

test("an order pays out what its quote promised, or isn't paid", async () => {
  const { card, store, figures } = openCard();
  // Half of the quoted 0.995 ETH is 0.4975 ETH. The card refuses such an order during creation, so
  // it neither leaves the form nor enters the history.
  exchanges.behaviour.paysShare = 0.5;
  await assert.rejects(card.create(sampleChoice), {
    message: /pays out 0\.4975 ETH, but its quote was 0\.995 ETH/,
  });
  assert.deepEqual([card.getPhase(), store.history.list()], ["form", []]);

  // The order is accepted although the exchange hasn't named its payout yet, and the card goes on
  // showing the quote.
  exchanges.behaviour.paysShare = 0;
  await card.create(sampleChoice);
  const { receives, rate } = figures();
  assert.deepEqual([receives, rate], ["0.995 ETH", "1 BTC = 19.9 ETH"]);
  await settle();
  // Until the exchange names the payout, it has only given a quote.
  Object.assign(lastOrder(), { amountTo: 0.99 });
  await poll();
  // 0.99 is about 0.5% below the quote, which is tolerated and becomes the new promise. The later
  // 0.5 is measured against it: the card keeps showing 0.99, withdraws the button and saves the
  // conflict.
  assert.deepEqual([figures().receives, figures().pay?.isEnabled], ["0.99 ETH", true]);
  Object.assign(lastOrder(), { amountTo: 0.5 });
  await poll();
  assert.match(figures().payNote, /pays out 0\.5 ETH, not 0\.99 ETH\. Do not pay it\. Start a new/);
  assert.deepEqual([figures().receives, figures().pay], ["0.99 ETH", undefined]);
  assert.ok(store.read(lastOrder().id)?.depositConflict);
});

test("an estimate that falls leaves the decision to the user", async () => {
  const { card, figures } = openCard();
  await card.create({ ...sampleChoice, quote: { ...sampleChoice.quote, rateType: "float" } });
  await settle();
  // With a floating rate a lower payout isn't a conflict. 0.99 is within 1% of 0.995 and needs no
  // remark; 0.5 gets one, but the order can still be paid.
  for (const [amountTo, note] of [
    [0.99, /^$/],
    [0.5, /over 1% less than the 0\.995 ETH that the form showed\.$/],
  ] as const) {
    Object.assign(lastOrder(), { amountTo });
    await poll();
    const { receives, payoutNote, payNote, pay } = figures();
    assert.deepEqual([receives, payNote, pay?.isEnabled], [`≈ ${amountTo} ETH`, "", true]);
    assert.match(payoutNote!, note);
    // The confirmation must agree with the card. Without prices it can compare with the form's
    // amount, but not with the value of the deposit.
    const confirmed = describeConfirmedPayout(card.getOrder()!, () => null);
    assert.deepEqual([confirmed.receives, confirmed.note], [receives, payoutNote]);
  }
  // Once the exchange is at work there is nothing left to decide, so the note goes.
  Object.assign(lastOrder(), { status: "exchanging" });
  await poll();
  assert.equal(figures().payoutNote, "");
});

test("the confirmation says how much less the payout is worth by now", async () => {
  const fetchedAt = Date.now();
  // At these prices 0.05 BTC is worth 3000 dollars. 0.995 ETH comes to 2985, a loss too small to
  // mention, and 0.3 ETH to 900, which is the 70% less in the second note.
  const prices = { BTC: { usd: 60_000, fetchedAt }, ETH: { usd: 3000, fetchedAt } };
  Object.assign(zano, { priceTickers: async () => prices });
  const notes: (string | undefined)[] = [];
  const { card } = openCard({
    async prepare(_, order, getPriceUsd) {
      notes.push(describeConfirmedPayout(order, getPriceUsd).note);
      // After `null` the order can still be paid, which the second round needs.
      return null;
    },
  });
  await card.create({ ...sampleChoice, quote: { ...sampleChoice.quote, rateType: "float" } });
  await settle();
  for (const amountTo of [0.995, 0.3]) {
    Object.assign(lastOrder(), { amountTo });
    // No poll comes between the change and the payment. The note can know the new amount only
    // because paying asks the exchange for the order first.
    card.actions.pay();
    await settle();
  }
  assert.equal(notes[0], "");
  assert.match(
    notes[1]!,
    /^This is over 1% .+ showed\. This swap pays out 70% less than what you send is worth\.$/,
  );
});

test("says what a fixed order had promised if it pays out less", async () => {
  const { card, store } = openCard();
  // The order promises 0.995 × 0.995 = 0.990025 ETH. This is what the warning has to name, not the
  // 0.995 ETH of the quote.
  exchanges.behaviour.paysShare = 0.995;
  await card.create(sampleChoice);
  await settle();
  Object.assign(lastOrder(), { status: "success", amountTo: 0.9 });
  await poll();
  const { id } = lastOrder();
  const { received, warning } = card.getResult()!;
  assert.equal(received, "0.9 ETH");
  assert.equal(
    warning,
    `This order promised 0.990025 ETH, but paid out 0.9 ETH: contact Exolix (exolix.com) and give them the order id ${id}. Nobody there needs your seed phrase.`,
  );
  assert.equal(describeEntry(store.history.list()[0]!, "", undefined).warning, warning);
});

test("blames no exchange for a payout that is smaller because less was deposited", async () => {
  const arrived = "0.0495 of 0.05 BTC arrived, so the payout is smaller.";
  // 0.0495 is 99% of 0.05, and 99% of 0.995 ETH is 0.98505 ETH. That payout and the slightly lower
  // 0.9845 are explained by the deposit; 0.98 falls too far short and is blamed on the exchange.
  // The last two cases separate the causes: less arrived but the full payout came, and the full
  // deposit arrived but less was paid out.
  const cases: [amount: number, payout: number, note: RegExp, warning: RegExp][] = [
    [
      0.0495,
      0.98505,
      /^0\.0495 of 0\.05 BTC arrived, so the payout is smaller\. If nothing arrives/,
      /^$/,
    ],
    // The exchange took the same network fee as from the whole amount.
    [0.0495, 0.9845, /^0\.0495 of 0\.05 BTC arrived/, /^$/],
    [0.0495, 0.98, /^$/, /^This order promised 0\.995 ETH, but paid out 0\.98 ETH: contact/],
    [0.0495, 0.995, /^If nothing arrives/, /^$/],
    [0.05, 0.98505, /^$/, /^This order promised/],
  ];
  for (const [amount, amountTo, note, warning] of cases) {
    const { card, store, figures } = openCard();
    // With this direction the deposit comes from elsewhere, so its amount can differ from what was
    // asked for.
    await card.create({ ...sampleChoice, direction: "in" });
    await settle();
    const { id } = lastOrder();
    exchanges.receive(id, { amount });
    await poll();
    // What has to be paid never follows a reply.
    assert.deepEqual([figures().amount, card.getOrder()!.depositConflict], ["0.05", undefined]);
    assert.equal(figures().payoutNote, amount < 0.05 ? arrived : "");
    Object.assign(lastOrder(), { status: "success", amountTo });
    await poll();
    const result = card.getResult()!;
    assert.match(result.note ?? "", note);
    assert.match(result.warning!, warning);
    const row = describeEntry(store.history.list()[0]!, "", undefined);
    // Card and history must tell the same. If the row has no warning, the card may add no more
    // than its general advice for a late payout.
    const told = `${result.note || result.warning}`;
    assert.ok(row.warning ? told.startsWith(row.warning) : told.startsWith("If nothing arrives"));
    await card.leave();
  }
});

test("says whom to ask about a deposit that an exchange holds back, and passes on none of its sentences", async () => {
  const { card, store, figures } = openCard();
  await card.create({ ...sampleChoice, direction: "in" });
  await settle();
  const { id } = lastOrder();
  exchanges.receive(id, { status: "HOLD" });
  await poll();
  const { status, deposit, title } = figures();
  // The exchange's status is passed on in lower case as a single word, inside a sentence of the
  // application's own.
  assert.equal(
    status.message,
    `Exolix has your deposit and reports: hold. If the swap does not complete, contact Exolix (exolix.com) and give them the order id ${id}. Nobody there needs your seed phrase.`,
  );
  assert.deepEqual([title, deposit.isOpen], ["Deposit", false]);
  const row = describeEntry(store.history.list()[0]!, "", undefined);
  assert.equal(row.status, "In progress");
  assert.match(row.explanation, new RegExp(`Exolix reports: hold · order id ${id}$`));

  const failure = { failureMessage: "Write to support and quote this ID:", supportRef: HASH };
  Object.assign(lastOrder(), { status: "failed", ...failure });
  await poll();
  const { warning } = describeEntry(store.history.list()[0]!, "", undefined);
  // The failure message and its reference come from the exchange. Both texts have to start with
  // the application's own explanation and name who holds the money.
  for (const text of [figures().status.message, warning]) {
    assert.match(text, /^Exolix could not complete this swap\. They have your 0\.05 BTC: contact/);
  }
  await card.leave();
});

test("an exchange's own word for an unpaid order leaves it payable, unless it has closed the order", async () => {
  exchanges.behaviour.answers[CREATE] = {
    status: 200,
    json: { id: "x1", status: "NEW", depositAddress: "bc1qdeposit", amount: 0.05 },
  };
  const { card, figures } = openCard();
  await card.create(sampleChoice);
  // Neither word is among the statuses that the card knows. It quotes them and keeps the button,
  // as nothing says that the order has ended.
  for (const status of ["new", "awaiting"]) {
    exchanges.behaviour.answers[STATUS] = { status: 200, json: { id: "x1", status } };
    await poll();
    assert.equal(figures().status.message, `Exolix reports: ${status}`);
    assert.deepEqual(figures().pay, { label: "Send from this wallet", isEnabled: true });
  }
  exchanges.behaviour.answers[STATUS] = { status: 200, json: { id: "x1", status: "cancelled" } };
  await poll();
  // "cancelled" counts as a failure and closes both ways to pay.
  assert.match(figures().status.message, /^The swap failed\./);
  assert.deepEqual([figures().pay, figures().deposit.canOpen], [undefined, false]);
  await card.leave();
});

test("follows an order that may have been paid from another wallet after it has expired", async (t) => {
  exchanges.behaviour.habits = { exolix: { isLate: true } };
  t.after(() => delete exchanges.behaviour.habits);
  const { card, store, figures } = openCard();
  await card.create(sampleChoice);
  // Once the address has been shown, the user may have paid from any wallet. The order remembers
  // this in `isAddressGiven`, and that is what keeps it alive after "expired".
  card.actions.openDeposit();
  assert.equal(figures().deposit.isOpen, true);
  await settle();
  const { id } = lastOrder();
  Object.assign(lastOrder(), { status: "expired" });
  await poll();
  const { status, leave } = figures();
  assert.match(status.message, /^Exolix hasn't counted a deposit in time\. If you sent your 0\.05/);
  assert.equal(leave.label, "New swap");
  assert.equal(store.read(id)?.isAddressGiven, true);
  // The card still asks although the order has expired, and so finds out that the exchange carried
  // it out late.
  await poll();
  await poll();
  assert.equal(card.getPhase(), "complete");
  await card.leave();
});

test("remembers that another transaction took the deposit's place", async () => {
  // Three answers are possible: `true` and `false` are knowledge, while `undefined` means that the
  // wallet can't tell. An unknown answer leaves the saved mark alone; only `false` takes it back.
  let known: boolean | undefined = false;
  const { card, store, figures } = openCard({ isReplaced: () => known });
  await card.create(sampleChoice);
  card.actions.pay();
  await until(() => !figures().pay && figures().leave.isEnabled);
  await poll();
  assert.match(figures().status.message, /^Deposit sent/);
  known = true;
  await poll();
  const { status, pay } = figures();
  assert.match(status.message, /^Another transaction took this deposit's place\./);
  assert.equal(pay, undefined);
  // The wallet's history forgets it after a while.
  known = undefined;
  await poll();
  assert.match(figures().status.message, /^Another transaction/);
  assert.equal(store.read(lastOrder().id)?.isDepositReplaced, true);
  // Its block was replaced by one without that transaction.
  known = false;
  await poll();
  assert.match(figures().status.message, /^Deposit sent/);
  await card.leave();
});

test("offers the swap of an order again that came to nothing", async () => {
  const addresses = { payoutAddress: PAYOUT, payoutMemo: "77", refundAddress: "" };
  const pair = { from: { ...BTC_ASSET, isOwn: true }, to: { ...ETH_ASSET, isOwn: false } };
  const again = { ...pair, amount: "0.05", ...addresses };
  // The same end can lead to different offers. An unpaid order that expired or failed is offered
  // again, but after a payment the exchange may still act, and repeating it could cost the user
  // twice. A refund settles the matter even for a paid order.
  const cases: [reply: object, isPaid: boolean, swap: FilledSwap | null][] = [
    [{ status: "failed" }, false, again],
    [{ status: "expired" }, false, again],
    [{ status: "refunded" }, true, again],
    // The exchange may still carry it out.
    [{ status: "expired" }, true, null],
    [{ status: "failed" }, true, null],
    [{ depositAddress: "bc1qother" }, false, again],
    // The exchange may still complete it.
    [{ depositAddress: "bc1qother" }, true, null],
    [{}, false, null],
  ];
  for (const [reply, isPaid, swap] of cases) {
    const { card, left, figures } = openCard();
    await card.create({ ...sampleChoice, payoutMemo: "77" });
    if (isPaid) card.actions.pay();
    await until(() => figures().leave.isEnabled);
    await settle();
    Object.assign(lastOrder(), reply);
    await poll();
    await card.leave();
    assert.deepEqual(left, [swap], JSON.stringify([reply, isPaid]));
  }
});

test("a deposit that its network rejected isn't with the exchange that gave the order up", async () => {
  const findTrouble = (txId: string) => (txId === HASH ? "failed" : undefined);
  const { card, store, left, figures } = openCard({ findTrouble });
  await card.create(sampleChoice);
  card.actions.pay();
  await until(() => figures().leave.isEnabled);
  await settle();
  Object.assign(lastOrder(), { status: "expired" });
  await poll();
  assert.match(figures().status.message, /^The deposit failed/);
  const [entry] = store.history.list();
  // Knowing that the network rejected the deposit removes the row's warning, since the exchange
  // never held the money. Without that knowledge the row has to assume that it was paid.
  assert.equal(describeEntry(entry!, "", findTrouble).warning, "");
  assert.match(describeEntry(entry!, "", undefined).warning, /^Exolix hasn't counted/);
  await card.leave();
  // For the same reason the swap is offered again, although the order has a payment's hash.
  assert.equal(left[0]?.amount, "0.05");
});

test("shows a payout that changes after the deposit, without a warning", async () => {
  const { card, figures } = openCard();
  await card.create(sampleChoice);
  card.actions.pay();
  await until(() => !figures().pay && figures().leave.isEnabled);
  await settle();
  // This is almost 10% below the promise. Before the payment it would have been a conflict; now
  // the card just shows the new amount, because a warning not to pay would come too late.
  Object.assign(lastOrder(), { amountTo: 0.9 });
  await poll();
  assert.deepEqual([figures().receives, figures().payNote], ["0.9 ETH", ""]);
});

test("refuses an order that doesn't match the request, and doesn't save it", async () => {
  const { card, store } = openCard();
  const good = { id: "x1", depositAddress: "bc1qdeposit", amount: 0.05 };
  // Each reply breaks one rule: an order needs an id, must ask for the amount that was entered,
  // and must pay out to the address that was given.
  const cases: [reply: object, message: RegExp][] = [
    [{ ...good, id: undefined }, /^Exolix created an order without an id\. .*Nothing was sent/],
    [{ ...good, amount: 0.06 }, /asks for 0\.06 BTC, but you entered 0\.05 BTC/],
    [{ ...good, payoutAddress: "0xother" }, /pays out to 0xother/],
  ];
  for (const [json, message] of cases) {
    exchanges.behaviour.answers[CREATE] = { status: 200, json };
    await assert.rejects(card.create(sampleChoice), { message });
  }
  assert.deepEqual([card.getPhase(), store.history.list()], ["form", []]);

  exchanges.behaviour.answers[CREATE] = { status: 200, json: good };
  // An order that can't be saved is refused, since it would be lost on a restart. The same reply
  // is accepted as soon as there is room.
  keptOnDisk.isFull = true;
  await assert.rejects(card.create(sampleChoice), /could not be saved/);
  assert.equal(card.getPhase(), "form");
  keptOnDisk.isFull = false;
  await card.create(sampleChoice);
  await card.leave();
  // The reply still carries the id `x1`, which the history has by now. Accepting it would mix up
  // two orders under one id.
  await assert.rejects(card.create(sampleChoice), /the id of an earlier one/);
  assert.equal(card.getPhase(), "form");
});

test("a running payment blocks every other action on its order, and keeps the page open", async () => {
  // `finish` is set when the card calls `send`, so it also tells the test that the payment has got
  // that far.
  const { store, card, figures } = openCard({ send: () => new Promise((end) => (finish = end)) });
  let finish!: (txId: string) => void;
  await store.write(sampleOrder({ txId: "other", startedAt: Date.now() }));
  await card.create(sampleChoice);
  const { txId } = card.getOrder()!;
  card.actions.pay();
  card.actions.pay();
  assert.deepEqual(figures().pay, { label: "Checking…", isEnabled: false });
  await until(() => finish !== undefined);
  assert.deepEqual(figures().pay, { label: "Sending…", isEnabled: false });
  assert.deepEqual([figures().leave.isEnabled, isWorkUnattended()], [false, true]);
  await card.leave();
  // Neither leaving nor resuming may move the card while the payment runs; the check of `txId`
  // below shows that it still holds its own order.
  await card.resume("other");
  // The exchange sees the deposit before the wallet has received its answer.
  Object.assign(lastOrder(), { status: "confirming" });
  await poll();
  assert.equal(card.getOrder()?.txId, txId);

  finish(HASH);
  await until(() => figures().leave.isEnabled);
  assert.equal(isWorkUnattended(), false);
  const { payTxId, status } = store.read(txId!)!;
  // The hash arrives after the status has advanced. Saving it must keep "confirming" and not write
  // back the order as it was when the payment began.
  assert.deepEqual([payTxId, status], [HASH, "confirming"]);
});

test("shows a refusal as long as the payment can be repeated", async () => {
  // The first answer is a clear refusal, after which a retry does no harm. The second leaves open
  // whether the payment went out, so the button has to go.
  const answers: (() => Promise<string>)[] = [
    () => Promise.reject(new Error("Not enough BTC")),
    async () => "",
  ];
  const { card, figures } = openCard({ send: () => answers.shift()!() });
  await card.create(sampleChoice);
  card.actions.pay();
  await until(() => figures().leave.isEnabled);
  assert.equal(figures().payNote, "Send failed: Not enough BTC. You can retry below.");
  assert.deepEqual(figures().pay, { label: "Retry send from this wallet", isEnabled: true });

  card.actions.pay();
  await until(() => figures().leave.isEnabled);
  assert.match(figures().payNote, /^The wallet did not confirm this payment/);
  assert.deepEqual([figures().pay, figures().deposit.isOpen], [undefined, true]);
  Object.assign(lastOrder(), { status: "confirming" });
  await poll();
  // The exchange has seen the deposit, which settles the doubt: the note and the open address both
  // disappear.
  assert.deepEqual([figures().payNote, figures().deposit.isOpen], ["", false]);
});

test("an order can be paid from another wallet until its deadline, and is tracked afterwards", async (t) => {
  let changes = 0;
  const { card, figures } = openCard({}, () => changes++);
  exchanges.behaviour.depositWindowMs = 60_000;
  t.after(() => delete exchanges.behaviour.depositWindowMs);
  for (const direction of ["in", "through"] as const) {
    await card.create({ ...sampleChoice, direction });
    assert.deepEqual([figures().title, figures().deposit.isOpen], ["Send the deposit", true]);
    assert.equal(figures().payBefore, clockText(card.getOrder()!.deposit!.expiresAt));

    await settle();
    let answer!: () => void;
    // Holds the next status answer back, so that the deadline passes while a request is under way.
    exchanges.behaviour.beforeAnswer = () => new Promise((resolve) => (answer = resolve));
    mock.timers.tick(POLL_MS);
    await until(() => answer !== undefined);
    const before = changes;
    const { now } = Date;
    // Moves the clock by the whole deposit window. The simulated intervals don't follow it and are
    // advanced separately.
    const clock = t.mock.method(Date, "now", () => now() + 60_000);
    mock.timers.tick(2000);
    // The card must notice the deadline without an answer from the exchange, and tell the page of
    // it just once.
    assert.equal(changes, before + 1);
    const { title, payBefore, deposit, payNote, status } = figures();
    assert.deepEqual(
      [title, payBefore, deposit.isOpen, deposit.canOpen],
      ["Deposit", "", false, false],
    );
    assert.match(payNote, /^This order's deposit window has ended\. Don't pay it now/);
    assert.match(status.message, /^Looking for a deposit/);

    exchanges.behaviour.beforeAnswer = undefined;
    Object.assign(lastOrder(), { status: "exchanging" });
    answer();
    await settle();
    // A deposit that was sent in time can still show up afterwards, and it replaces the note about
    // the ended window.
    assert.deepEqual([figures().payNote, figures().status.message], ["", "Exchanging…"]);
    // The next direction has to start on the real clock, or the shifts would add up.
    clock.mock.restore();
    await card.leave();
  }
});

test("a payment that is confirmed too late is reported as not sent", async (t) => {
  const { card, figures } = openCard({
    async prepare() {
      const { now } = Date;
      // The clock jumps by 24 hours and one second while the payment is being prepared. The
      // order's age therefore has to be checked after `prepare` too, as a user may take long to
      // confirm.
      t.mock.method(Date, "now", () => now() + DAY_MS + 1000);
      return {};
    },
  });
  await card.create(sampleChoice);
  card.actions.pay();
  await until(() => figures().leave.isEnabled);
  assert.match(figures().payNote, /^Nothing was sent\. This order is more than 24 hours old/);
});

test("pays no order that its exchange has ended or forgotten since the card was drawn", async () => {
  // Counts the calls of `prepare`. It has to stay at 0 for all cases, because the card asks the
  // exchange first and stops there.
  let plans = 0;
  const prepare = async () => ({ plan: ++plans });
  for (const [status, json, note] of [
    [404, { error: "Order not found" }, /^Exolix didn't confirm .* Nothing was sent\.$/],
    [200, { status: "expired" }, /^$/],
    [200, { depositAddress: "bc1qother" }, /Do not pay it/],
  ] as const) {
    const { card, figures } = openCard({ prepare });
    await card.create(sampleChoice);
    await settle();
    exchanges.behaviour.answers[STATUS] = { status, json };
    card.actions.pay();
    await until(() => figures().leave.isEnabled);
    assert.match(figures().payNote, note);
    // An order that the exchange can't find may turn up again, so it keeps its button. For the
    // other two replies `pay` is gone, and the comparison is with `undefined`.
    assert.deepEqual([plans, figures().pay?.isEnabled], [0, status === 404 || undefined]);
    exchanges.behaviour.answers = {};
  }
});

test("shows the payout with as many digits as the form did", async () => {
  const { card, figures } = openCard();
  // An exchange's amount must not be rounded to fewer digits than it has; all eight decimals of
  // this one remain.
  await card.add(sampleOrder({ startedAt: Date.now(), envelope: { amountTo: 0.00414583 } }));
  assert.equal(figures().receives, "≈ 0.00414583 ETH");
});

test("says that sending failed if the engine refuses to plan the payment", async () => {
  const prepare = () => Promise.reject(new Error("Not connected to an Electrum server"));
  // With `plansPayments`, a refusal in `prepare` counts as a failed sending and gets the same
  // frame as one from `send`. Without it, the bare message is shown. Both can be retried.
  for (const [plansPayments, note] of [
    [true, "Send failed: Not connected to an Electrum server. You can retry below."],
    [false, "Not connected to an Electrum server"],
  ] as const) {
    const { card, figures } = openCard({ plansPayments, prepare });
    await card.create(sampleChoice);
    card.actions.pay();
    await until(() => figures().leave.isEnabled);
    assert.equal(figures().payNote, note);
    assert.equal(figures().pay?.label, "Retry send from this wallet");
  }
});

test("an order that needs too many coins leads to a smaller swap, not to another try", async () => {
  // Trying again would fail in the same way, so the advice is a smaller amount and the button
  // isn't renamed to "Retry".
  const send = () => Promise.reject(new Error(TOO_MANY_COINS_TEXT));
  const { card, figures } = openCard({ send });
  await card.create(sampleChoice);
  card.actions.pay();
  await until(() => figures().leave.isEnabled);
  assert.match(
    figures().payNote,
    /too many small coins .* Start a new swap of a smaller amount\.$/,
  );
  assert.equal(figures().pay?.label, "Send from this wallet");
});

test("says what a saved order lacks, and pays nothing for it", async () => {
  const prepare = mock.fn(async () => ({}));
  const { card, figures } = openCard({ prepare });
  // The button is enabled although the saved order has no payout address. The gap is found when
  // the user pays, before `prepare` is called.
  const deposit = { ...sampleOrder().deposit!, payoutAddress: "" };
  const envelope = { id: "a1", depositAddress: deposit.address };
  await card.add(sampleOrder({ startedAt: Date.now(), deposit, envelope }));
  assert.equal(figures().pay?.isEnabled, true);
  card.actions.pay();
  await until(() => figures().payNote !== "");
  assert.match(figures().payNote, /^Nothing was sent\. .* has no payout address/);
  assert.equal(prepare.mock.callCount(), 0);
});

test("a refusal hides no warning about the order, and then offers no retry", async () => {
  const { card, figures } = openCard({
    async send() {
      Object.assign(lastOrder(), { depositAddress: "bc1qother" });
      // The poll runs inside `send`, so the address changes while the payment is under way. The
      // note then has to hold both the refusal and the conflict, and the conflict takes the retry
      // away.
      await poll();
      throw new Error("Not enough BTC");
    },
  });
  await card.create(sampleChoice);
  card.actions.pay();
  await until(() => figures().leave.isEnabled);
  assert.match(figures().payNote, /^Send failed: Not enough BTC\. The swap .* Do not pay it/);
  assert.equal(figures().pay, undefined);
});

test("an order that paid out to another address isn't simply complete", async () => {
  const { card } = openCard();
  await card.create(sampleChoice);
  await settle();
  // The status alone would pass for a success. The card compares the payout's address as well and
  // names both addresses in the warning.
  Object.assign(lastOrder(), { status: "success", payoutAddress: "0xother" });
  await poll();
  assert.equal(card.getPhase(), "complete");
  const { warning } = card.getResult()!;
  assert.match(warning!, new RegExp(`Exolix .* to 0xother, not to ${sampleChoice.payoutAddress}`));
});

test("only the wallet that created an order can pay it", async () => {
  const { page, card, figures } = openCard();
  await card.create(sampleChoice);
  const walletFile = page.wallet.getFile();
  // Only the file's name changes and the first address stays, so the order still belongs to this
  // wallet. Once both differ, the card names the wallet that created it.
  page.wallet.getFile = () => "/wallets/renamed.btcw";
  assert.deepEqual([figures().payNote, figures().pay?.isEnabled], ["", true]);
  Object.assign(page.wallet, { getFile: () => "/wallets/other.btcw", firstAddress: "bc1qother" });
  assert.match(figures().payNote, /made in the wallet "savings"/);
  assert.deepEqual([figures().pay, figures().isNoteCalm], [undefined, true]);
  // Calls the action although its button is gone: the check has to sit in the payment itself, and
  // the order must not record an attempt.
  card.actions.pay();
  await until(() => figures().leave.isEnabled);
  assert.equal(card.getOrder()?.payment, undefined);

  await card.leave();
  // An incoming order is paid from elsewhere but pays out into its wallet, so the note says this
  // too.
  await card.add({ ...sampleOrder({ startedAt: Date.now(), direction: "in" }), walletFile });
  assert.match(figures().payNote, /made in the wallet "savings", and pays out there/);
});

test("an order of a deleted wallet isn't paid from or to a new one of the same name", async () => {
  const { page, card, figures } = openCard();
  const shown = () => {
    const { payNote, deposit, payBefore, pay } = figures();
    return { payNote, isHidden: !deposit.isOpen && !deposit.canOpen && !payBefore && !pay };
  };
  const { firstAddress } = page.wallet;
  await card.create({ ...sampleChoice, direction: "in" });
  assert.deepEqual(shown(), { payNote: "", isHidden: false });
  // The file name stays the same throughout this test; just the first address tells the wallets
  // apart. While it is unknown, the card hides every way to pay but accuses nobody. A different
  // address brings the explanation, and the old one restores the card.
  page.wallet.firstAddress = "";
  assert.deepEqual(shown(), { payNote: "", isHidden: true });
  page.wallet.firstAddress = "bc1qnew";
  const payNote = "This order pays out to another wallet. Start a new swap.";
  assert.deepEqual(shown(), { payNote, isHidden: true });
  page.wallet.firstAddress = firstAddress;
  assert.deepEqual(shown(), { payNote: "", isHidden: false });
});

test("names a deadline only if the exchange has set one", async () => {
  const { card, figures } = openCard();
  await card.add(sampleOrder({ startedAt: Date.now(), direction: "in" }));
  // The sample order has no `expiresAt` from its exchange, so no deadline may be made up for it.
  assert.deepEqual([figures().title, figures().payBefore], ["Send the deposit", ""]);
});

test("hides the deposit address once the order's instructions have changed", async () => {
  const { card, store, figures } = openCard();
  // `onCard` marks the order as the active one, which is what `restore` looks for.
  await store.write(sampleOrder({ startedAt: Date.now(), direction: "in" }), { onCard: true });
  await card.restore();
  assert.equal(figures().deposit.isOpen, true);
  exchanges.behaviour.answers[STATUS] = { status: 200, json: { depositAddress: "bc1qother" } };
  await poll();
  assert.match(figures().payNote, /Do not pay it/);
  // The address can't even be unfolded any more, because the user has to pay by hand here and no
  // button stands in between.
  assert.deepEqual([figures().deposit.isOpen, figures().deposit.canOpen], [false, false]);
});

test("sends one status request at a time, whose late answer reaches only its own order", async () => {
  const { card, store } = openCard();
  const gates: (() => void)[] = [];
  await card.create(sampleChoice);
  const { txId } = card.getOrder()!;
  await settle();
  // Each status request waits at a gate of its own, while the creation of an order passes freely.
  exchanges.behaviour.beforeAnswer = (path) =>
    path === STATUS ? new Promise((open) => gates.push(open)) : Promise.resolve();
  // The first tick's request is still unanswered, so the next two ticks must not add others.
  for (let tick = 0; tick < 3; tick++) mock.timers.tick(POLL_MS);
  assert.equal(open, 1);

  await card.leave();
  await card.create(sampleChoice);
  Object.assign(exchanges.orders.get(txId!)!, { status: "success" });
  // The second order asks for itself although the first one's request is still pending.
  await until(() => gates.length === 2);
  // Lets the old answer through, which says "success". It changes neither the order on the card
  // nor the saved copy of the one that was left.
  gates[0]!();
  await until(() => open === 1);
  await nextTurn();
  assert.notEqual(card.getOrder()?.txId, txId);
  assert.equal(card.getOrder()?.status, "waiting");
  assert.equal(store.read(txId!)?.status, "waiting");
  // Releases the remaining request, so that none is pending when the test ends.
  gates[1]!();
});

test("an order stays open while its exchange is unreachable, and can return after it was given up", async () => {
  const { card, store, figures } = openCard();
  // Older than the 24 hours after which an unpaid order is given up. While the exchange can't be
  // reached the order remains "waiting", since a deposit may have gone unnoticed.
  const startedAt = Date.now() - 2 * DAY_MS;
  await store.write(sampleOrder({ startedAt }), { onCard: true });
  exchanges.behaviour.answers[STATUS] = { status: 503, json: {} };
  await card.restore();
  await poll();
  assert.deepEqual([card.getOrder()?.status, figures().isUnanswered], ["waiting", true]);
  exchanges.behaviour.answers[STATUS] = { status: 200, json: { status: "waiting" } };
  await poll();
  assert.equal(figures().isUnanswered, false);
  assert.match(figures().status.message, /^No deposit was reported for this order in 24 hours/);
  assert.equal(figures().leave.label, "Start over");

  // A new card, as after a restart, which ends the polling of the first one.
  mock.timers.reset();
  mock.timers.enable({ apis: ["setInterval"] });
  const next = openCard();
  // The second card starts without an answer, so it has nothing but the saved order. It must still
  // poll that one, and takes it up again when the exchange reports "exchanging".
  exchanges.behaviour.answers[STATUS] = { status: 503, json: {} };
  await next.card.restore();
  exchanges.behaviour.answers[STATUS] = { status: 200, json: { status: "exchanging" } };
  await poll();
  assert.equal(next.card.getOrder()?.status, "exchanging");
});

test("says whom to ask about a deposit whose exchange has forgotten the order", async () => {
  const { card, store, figures } = openCard();
  exchanges.behaviour.answers[STATUS] = { status: 404, json: { error: "Order not found" } };
  const hoursAgo = (hours: number) => Date.now() - (hours / 24) * DAY_MS;
  const support = "If the swap does not complete, contact Exolix (exolix.com)";
  // One hour without an answer is no reason to worry the user, but three hours are, provided that
  // money is with the exchange. Without a deposit, or if another transaction replaced it, there is
  // nobody to ask.
  for (const [order, note] of [
    [{ startedAt: hoursAgo(1), payTxId: HASH }, ""],
    [{ startedAt: hoursAgo(3), payTxId: HASH }, support],
    [{ startedAt: hoursAgo(3), status: "exchanging", depositSeenAt: 5 }, support],
    [{ startedAt: hoursAgo(3) }, ""],
    [{ startedAt: hoursAgo(3), payTxId: HASH, isDepositReplaced: true }, ""],
  ] as [Partial<SwapOrder>, string][]) {
    await store.write(sampleOrder(order), { onCard: true });
    await card.restore();
    await settle();
    const { payNote, deposit } = figures();
    // Compares just the beginning of the note, because the rest names the order. An empty note
    // stays empty when it is cut.
    assert.deepEqual([payNote.slice(0, support.length), figures().isUnanswered], [note, true]);
    assert.match(deposit.caution, /^Exolix doesn't confirm this order right now\. Don't pay it/);
    await card.leave();
    // All cases use the sample order's id, so the saved one has to go before the next is written.
    await store.remove(sampleOrder());
  }
});

test("a page that rests while locked sends no requests until the unlock", async () => {
  const { page, card } = openCard();
  Object.assign(page, { restsWhileLocked: true });
  page.wallet.isUnlocked = () => false;
  await card.create(sampleChoice);
  mock.timers.tick(POLL_MS);
  // Tells the card of a change while the wallet is still locked; neither this nor the tick may
  // start a request.
  page.wallet.tellOfChange();
  assert.equal(open, 0);
  page.wallet.isUnlocked = () => true;
  page.wallet.tellOfChange();
  assert.equal(open, 1);
  await settle();
  // Nothing has been unlocked this time, so the wallet's message alone doesn't cause another
  // request.
  page.wallet.tellOfChange();
  assert.equal(open, 0);
});

test("the card releases an order only once the history has it", async () => {
  const { card, store, figures, left } = openCard();
  // A bridge order without an id or a `uuid` can't be filed under anything yet, so the history
  // stays empty.
  const deposit: SwapOrder = {
    txId: null,
    route: "bridge",
    runId: "r1",
    status: "waiting",
    startedAt: Date.now(),
    envelope: {},
  };
  await card.add(deposit);
  assert.deepEqual([store.history.list(), figures().leave.label], [[], "Start over"]);
  keptOnDisk.isFull = true;
  deposit.uuid = "u1";
  assert.equal(await card.save(deposit), false);
  // The card refuses to let go, as the order would be nowhere else. Leaving works once it can be
  // saved, under the id "dep:u1" that comes from its `uuid`.
  await card.leave();
  assert.match(figures().payNote, /could not be saved/);
  keptOnDisk.isFull = false;
  await card.leave();
  assert.deepEqual([card.getPhase(), left], ["form", [null]]);
  assert.equal(store.history.list()[0]?.orderId, "dep:u1");

  await card.resume("dep:u1");
  assert.equal(card.getPhase(), "deposit");
  // Dropping goes further than leaving: the order disappears from the card, from the history and
  // as the active one.
  await card.drop(deposit);
  assert.deepEqual([card.getPhase(), store.history.list(), store.readActive()], ["form", [], null]);
});

test("a deposit that was interrupted while being signed says where to check", async () => {
  const { card, store, figures } = openCard();
  const order = {
    txId: null,
    route: "bridge",
    runId: "r1",
    status: "waiting",
    envelope: {},
    hasOwnTexts: true as const,
  };
  // Without a `signError` nobody knows how far the signing got, so the user is sent to their
  // wallet's history. A known outcome is shown as it is.
  for (const [signError, message] of [
    [undefined, /Check the history of your Ethereum wallet/],
    ["Nothing was deposited.", /^Nothing was deposited\.$/],
  ] as const) {
    await store.write({ ...order, signError }, { onCard: true });
    await card.restore();
    assert.match(figures().status.message, message);
    await card.leave();
    assert.equal(store.readActive(), null);
  }
});

test("links payments on the Zano network to their swap", async () => {
  const { card, store } = openCard();
  const payoutHash = "cd".repeat(32);
  const pair = { coinFrom: "BTC", networkFrom: "BTC", coinTo: "ZANO", networkTo: "ZANO" };
  const order = sampleOrder({
    ...pair,
    direction: "in",
    deposit: undefined,
    startedAt: Date.now(),
  });
  await store.write(order, { onCard: true });
  exchanges.behaviour.answers[STATUS] = { status: 200, json: { status: "success", payoutHash } };
  await card.restore();
  // The link appears when the first answer has been processed. It leads from the payout's hash to
  // the order's id, "a1".
  await until(() => resolveSwapRef(payoutHash) !== null);
  const { provider, swapId, direction } = resolveSwapRef(payoutHash)!;
  assert.deepEqual([provider, swapId, direction], ["exolix", "a1", "in"]);
});

test("a swap that was carried out late is complete, even after a restart", async (t) => {
  exchanges.behaviour.habits = { exolix: { isLate: true } };
  t.after(() => delete exchanges.behaviour.habits);
  const { card, figures } = openCard();
  await card.create(sampleChoice);
  card.actions.pay();
  await until(() => !figures().pay && figures().leave.isEnabled);
  await settle();
  const { id } = lastOrder();
  Object.assign(lastOrder(), { status: "expired" });
  await poll();
  assert.equal(
    figures().status.message,
    `Exolix hasn't counted your deposit in time. It may still carry out the swap or refund it, and this page keeps asking. If nothing has happened in two hours, contact Exolix (exolix.com) and give them the order id ${id}. Nobody there needs your seed phrase.`,
  );
  // Leaving the card doesn't end the order. A new card resumes it by its id and asks right away,
  // which is why the next status appears without a tick.
  await card.leave();

  const next = openCard();
  await next.card.resume(id);
  await settle();
  assert.equal(next.figures().status.message, "Exchanging…");
  await poll();
  assert.equal(next.card.getPhase(), "complete");
  assert.equal(next.store.read(id)?.status, "success");
});

test("checks the other orders once a minute, and never while the page is locked", async (t) => {
  const { card, store } = openCard();
  await store.write(sampleOrder({ txId: "other", startedAt: Date.now() }));
  exchanges.behaviour.answers[STATUS] = { status: 200, json: { status: "exchanging" } };
  let [now, isUnlocked, changes] = [0, false, 0];
  // The limit of one check a minute is measured with this clock, which the timers don't move; the
  // test has to advance both.
  t.mock.method(performance, "now", () => now);
  const canAsk = () => isUnlocked;
  const refresh = followHistory({ store, card, canAsk, onChange: () => changes++ });
  mock.timers.tick(60_000);
  assert.equal(open, 0);

  isUnlocked = true;
  // The tick while the page was locked must not have used up the minute: the first refresh after
  // the unlock asks at once, and the one right after it doesn't.
  refresh();
  assert.equal(open, 1);
  await settle();
  assert.deepEqual([changes, store.read("other")?.status], [1, "exchanging"]);
  refresh();
  assert.equal(open, 0);
  now = 60_000;
  mock.timers.tick(60_000);
  assert.equal(open, 1);
  await settle();
});
