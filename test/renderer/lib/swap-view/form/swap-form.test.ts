import assert from "node:assert/strict";
import { afterEach, beforeEach, test, type TestContext } from "node:test";
import { controlWaits } from "../../../../support/long-waits.js";
import { exchanges } from "../../../../support/swap-exchanges.js";
import { until } from "../../../../support/until.js";
import type { SwapFormFigures } from "../../../../../app/renderer/lib/swap-view/form/figures.js";
import type { InnerSwaps } from "../../../../../app/renderer/lib/swap-view/form/inner-swaps.js";
import { SwapRequestError } from "../../../../../app/renderer/lib/swap/providers.js";
import { BTC_ASSET, ETH_ASSET } from "../../../../../app/renderer/lib/swap/swap-assets.js";
import { formatAddress } from "../../../../../peers/zano-address.js";
import {
  asked,
  bridgeTerms,
  doubted,
  EXCHANGES,
  gas,
  hold,
  letGo,
  openForm,
  prices,
  RETRY_MS,
} from "./form-page.js";

const TIMEOUT = { timeout: 30_000 };
const ZANO_ADDRESS = formatAddress(Buffer.alloc(64, 2));

/** The swaps within a page's own network, none of which covers the tested pair. */
const NO_INNER_SWAPS = { covers: () => false, onChange: () => {} } as unknown as InnerSwaps;

const hasQuotes = ({ quotes }: SwapFormFigures) => quotes.rows.length > 0 && !quotes.isLoading;
const amounts = ({ from, to }: SwapFormFigures) => [from.amount, to.amount];
const rows = ({ quotes }: SwapFormFigures) =>
  quotes.rows
    .map(({ provider, amount, isSelected }) => `${isSelected ? "*" : ""}${provider} ${amount}`)
    .join(", ");

/** A form that is ready to start a swap of 0.1 BTC. */
async function openWithQuotes(t: TestContext) {
  let now = 0;
  t.mock.method(performance, "now", () => now);
  const form = openForm();
  form.actions.typePayout({ address: ZANO_ADDRESS });
  form.actions.typeAmount("send", "0.1");
  await form.until(hasQuotes);
  return { form, letQuotesAge: () => void (now += 60_001) };
}

beforeEach(() => {
  asked.length = 0;
  prices.BTC = 60_000;
});
afterEach(() => {
  exchanges.behaviour.answers = {};
  exchanges.behaviour.habits = {};
  doubted.clear();
  for (const term of ["requiresExternalWallet", "gasEstimateEth", "amountTo"] as const) {
    delete bridgeTerms[term];
  }
  delete prices.ETH;
  letGo("bridge");
  letGo(EXCHANGES);
});

test("the first quote can start a swap before a slower service has answered", TIMEOUT, async () => {
  hold(EXCHANGES);
  const form = openForm();
  form.actions.typeAmount("send", "0.1");
  form.actions.typePayout({ address: ZANO_ADDRESS });
  const first = await form.until(({ quotes }) => quotes.rows.length > 0);
  assert.equal(rows(first), "*dazodadorozur 5,000 qUSD");
  assert.deepEqual([first.quotes.isLoading, first.start.isEnabled], [true, true]);
  assert.equal(first.quotes.rows[0]?.badge, "");

  letGo(EXCHANGES);
  const all = await form.until(hasQuotes);
  assert.equal(rows(all), "*exolix 5,970 qUSD, changenow 5,940 qUSD, dazodadorozur 5,000 qUSD");
  assert.deepEqual(amounts(all), ["0.1", "5970"]);
  assert.equal(all.quotes.rows[0]?.badge, "Best rate");
  assert.equal(asked.length, 1);

  form.actions.start();
  assert.equal(form.started[0]?.quote.provider, "exolix");
  const { amount, depositAmount, payoutAddress, refundAddress } = form.started[0];
  assert.deepEqual(
    [amount, depositAmount, payoutAddress, refundAddress],
    ["0.1", "0.1", ZANO_ADDRESS, "bc1-own"],
  );
});

test(
  "a better quote that arrives late doesn't replace one that is about to be pressed",
  TIMEOUT,
  async () => {
    hold(EXCHANGES);
    const form = openForm();
    form.actions.typeAmount("send", "0.1");
    await form.until(({ start }) => start.isEnabled);
    form.pointer.isOnStart = true;
    letGo(EXCHANGES);
    const all = await form.until(hasQuotes);
    assert.equal(rows(all), "exolix 5,970 qUSD, changenow 5,940 qUSD, *dazodadorozur 5,000 qUSD");
    assert.deepEqual([all.quotes.rows[0]?.badge, all.to.amount], ["Best rate", "5000"]);

    // The user didn't choose that quote, so the next amount gets the best one again.
    form.pointer.isOnStart = false;
    form.actions.typeAmount("send", "0.2");
    assert.match(rows(await form.until(hasQuotes)), /^\*exolix 11,940 qUSD/);
  },
);

test(
  "says how much less a swap pays out than it costs, once the payout is for the amount",
  TIMEOUT,
  async () => {
    const form = openForm();
    form.actions.typeAmount("send", "0.1");
    const fair = await form.until(hasQuotes);
    assert.doesNotMatch(fair.note.text, /less/);
    form.actions.selectQuote("dazodadorozur");
    assert.match(
      form.getFigures().note.text,
      /^This swap pays out 17% less than what you send is worth\.$/,
    );

    form.actions.selectQuote("exolix");
    const notes = new Set<string>();
    const stopWatching = form.watch(({ note }) => notes.add(note.text));
    form.actions.typeAmount("send", "1");
    await form.until(hasQuotes);
    stopWatching();
    assert.doesNotMatch([...notes].join(), /less/);
  },
);

test("waits for the provider that the user has chosen", TIMEOUT, async () => {
  const form = openForm();
  form.actions.typeAmount("send", "0.1");
  await form.until(hasQuotes);
  form.actions.selectQuote("changenow");
  hold(EXCHANGES);
  form.actions.typeAmount("send", "0.2");
  const first = await form.until(({ quotes }) => quotes.rows.length === 1);
  assert.deepEqual([rows(first), first.start.isEnabled], ["dazodadorozur 10,000 qUSD", false]);
  form.actions.selectQuote("dazodadorozur");
  assert.equal(form.getFigures().start.isEnabled, true);
  form.actions.selectQuote("changenow");
  letGo(EXCHANGES);
  assert.match(rows(await form.until(hasQuotes)), /\*changenow 11,880 qUSD/);
});

test("a quote never starts a swap of a different amount", TIMEOUT, async () => {
  const form = openForm();
  form.actions.typePayout({ address: ZANO_ADDRESS });
  form.actions.typeAmount("send", "0.1");
  await form.until(hasQuotes);
  form.actions.selectQuote("changenow");

  hold(EXCHANGES);
  form.actions.typeAmount("send", "0.2");
  for (const touch of [
    () => form.actions.selectQuote("changenow"),
    () => form.actions.typePayout({ address: `${ZANO_ADDRESS}-else` }),
    () => form.actions.leaveAmount("send"),
    form.walletChanged,
  ]) {
    touch();
    form.actions.start();
    assert.equal(form.getFigures().start.isEnabled, false);
  }
  letGo(EXCHANGES);
  const figures = await form.until(hasQuotes);
  assert.match(rows(figures), /\*changenow 11,880 qUSD/);
  assert.deepEqual(form.started, []);

  // Typed dollars become a different amount as soon as the price moves.
  form.actions.toggleDollars();
  assert.equal(form.getFigures().from.amount, "12000.00");
  prices.BTC = 50_000;
  form.actions.start();
  assert.deepEqual(form.started, []);
  await form.until(hasQuotes);
  assert.equal(asked.at(-1)?.amount, "0.24");
});

test(
  "typed dollars wait while their price is in doubt, and are never taken for coins",
  TIMEOUT,
  async () => {
    const form = openForm();
    form.actions.toggleDollars();
    form.actions.typeAmount("send", "600");
    await form.until(hasQuotes);
    delete prices.BTC;
    doubted.add("BTC");
    form.walletChanged();
    const { from, start } = form.getFigures();
    assert.deepEqual([from.amount, from.isInDollars, start.isEnabled], ["600", true, false]);
    assert.match(from.worth, /price of BTC is being checked/);
    prices.BTC = 59_000;
    doubted.clear();
    form.walletChanged();
    await form.until(hasQuotes);
    assert.equal(asked.at(-1)?.amount, "0.01016949");

    delete prices.BTC;
    doubted.add("BTC");
    form.actions.toggleDollars();
    const coins = form.getFigures().from;
    assert.deepEqual([coins.amount, coins.isInDollars, coins.areDollarsOff], ["", false, true]);

    prices.BTC = 60_000;
    doubted.clear();
    form.actions.typeAmount("receive", "597");
    form.actions.toggleDollars();
    const wanted = await form.until(hasQuotes);
    assert.equal(wanted.from.amount, "600.00");
    delete prices.BTC;
    doubted.add("BTC");
    const estimate = form.getFigures().from;
    assert.deepEqual([estimate.amount, estimate.isInDollars], ["0.01", false]);
  },
);

test(
  "requests an old quote again, and starts no swap if the new one pays less",
  TIMEOUT,
  async (t) => {
    const { form, letQuotesAge } = await openWithQuotes(t);
    const quote = (amountTo: number) => {
      const row = { provider: "exolix", ok: true, amountFrom: 0.1, amountTo, rateType: "fixed" };
      exchanges.behaviour.answers[EXCHANGES] = { status: 200, json: { quotes: [row] } };
    };
    const press = async () => {
      letQuotesAge();
      form.actions.start();
      assert.equal(form.getFigures().isHeld, true);
      return form.until(({ isHeld }) => !isHeld);
    };

    quote(5900);
    const worse = await press();
    assert.match(worse.quotes.problem, /Exolix now pays out 5,900 qUSD, not 5,970 qUSD\. Nothing/);
    assert.deepEqual([amounts(worse), form.started, asked.length], [["0.1", "5900"], [], 2]);

    quote(5980);
    await press();
    const [choice] = form.started;
    assert.deepEqual([choice?.quote.amountTo, choice?.payoutAmount], [5980, "5900"]);

    exchanges.behaviour.answers[EXCHANGES] = { status: 200, json: { quotes: [] } };
    assert.match((await press()).quotes.problem, /^Exolix no longer offers this swap/);
    form.actions.start();
    assert.deepEqual(
      form.started.map(({ quote }) => quote.provider),
      ["exolix", "dazodadorozur"],
    );
  },
);

test("renews an old quote without waiting for an unresponsive service", TIMEOUT, async (t) => {
  const { form, letQuotesAge } = await openWithQuotes(t);
  form.actions.selectQuote("dazodadorozur");

  letQuotesAge();
  hold(EXCHANGES);
  form.actions.start();
  await form.until(({ isHeld }) => !isHeld);
  assert.equal(form.started[0]?.quote.provider, "dazodadorozur");
  letGo(EXCHANGES);
});

test("without a price, the user can still switch back from dollars", TIMEOUT, async () => {
  const form = openForm();
  form.actions.toggleDollars();
  form.actions.typeAmount("send", "600");
  await form.until(hasQuotes);
  delete prices.BTC;
  form.walletChanged();
  const { from } = form.getFigures();
  assert.deepEqual([from.amount, from.isInDollars, from.areDollarsOff], ["600", true, false]);
  assert.match(from.worth, /^Waiting for the dollar price of BTC/);
  form.actions.toggleDollars();
  const coins = form.getFigures().from;
  assert.deepEqual([coins.amount, coins.isInDollars, coins.worth], ["", undefined, ""]);
});

test(
  "requests the gas cost of a deposit that the user signs once it is selected",
  TIMEOUT,
  async () => {
    bridgeTerms.requiresExternalWallet = "ethereum";
    prices.ETH = 3000;
    hold("bridge");
    const form = openForm();
    form.actions.typeAmount("send", "0.1");
    await form.until(({ quotes }) => quotes.rows.length > 0);
    letGo("bridge");
    await form.until(hasQuotes);
    assert.equal(gas.asked, 0);
    form.actions.selectQuote("dazodadorozur");
    await form.until(({ quotes }) => quotes.rows.at(-1)!.terms.endsWith("≈ $15.00 gas"));
  },
);

test("prefers the offer that leaves the most after its gas", TIMEOUT, async () => {
  const signed = {
    requiresExternalWallet: "ethereum",
    gasEstimateEth: 0.001,
    amountTo: 60,
  } as const;
  Object.assign(bridgeTerms, signed);
  const form = openForm();
  form.actions.typeAmount("send", "0.001");
  // Without a price for the gas, the offers are compared without it.
  const unpriced = await form.until(hasQuotes);
  assert.equal(rows(unpriced), "*dazodadorozur 60 qUSD, exolix 59.7 qUSD, changenow 59.4 qUSD");

  prices.ETH = 3000;
  form.pointer.isOnStart = true;
  form.walletChanged();
  const sorted = "exolix 59.7 qUSD, changenow 59.4 qUSD";
  assert.equal(rows(form.getFigures()), `${sorted}, *dazodadorozur 60 qUSD`);
  form.pointer.isOnStart = false;
  form.walletChanged();
  const priced = form.getFigures();
  assert.equal(rows(priced), `*${sorted}, dazodadorozur 60 qUSD`);
  assert.deepEqual([priced.quotes.rows[0]?.badge, priced.to.amount], ["Best rate", "59.7"]);
});

test(
  "on a page with swaps in its own network, other pairs show their rate and limit too",
  TIMEOUT,
  async () => {
    const form = openForm({ inner: NO_INNER_SWAPS });
    const tell = () => form.getFigures().terms.map(({ label, value }) => `${label} ${value}`);
    assert.deepEqual(tell(), ["Rate —"]);
    form.actions.typeAmount("send", "0.1");
    await form.until(hasQuotes);
    assert.deepEqual(tell(), ["Rate 1 BTC ≈ 59,700 qUSD"]);
    form.actions.selectQuote("dazodadorozur");
    assert.deepEqual(tell(), ["Rate 1 BTC ≈ 50,000 qUSD", "Max 2.5 BTC"]);
  },
);

test("ignores late answers for another pair", TIMEOUT, async () => {
  hold(EXCHANGES);
  const form = openForm();
  form.actions.typeAmount("send", "0.1");
  await form.until(({ quotes }) => quotes.rows.length > 0);
  form.actions.turnAround();
  assert.deepEqual(amounts(form.getFigures()), ["", "0.1"]);
  letGo(EXCHANGES);
  const figures = await form.until(hasQuotes);
  assert.match(rows(figures), /^\*exolix Send 6,030.15 qUSD, changenow Send 6,060.61 qUSD$/);
  assert.deepEqual(amounts(figures), ["6030.15", "0.1"]);
  assert.deepEqual(figures.payout, { kind: "wallet", address: "bc1-own" });
  assert.equal(figures.start.label, "Get deposit address");

  form.wallet.address = "bc1-next";
  form.actions.start();
  const { side, depositAmount, payoutAddress } = form.started[0]!;
  assert.deepEqual([side, payoutAddress], ["receive", "bc1-next"]);
  assert.match(depositAmount, /^6030\.1507537688/);

  await form.until(({ isHeld }) => !isHeld);
  form.actions.typeAmount("receive", "");
  assert.deepEqual(amounts(form.getFigures()), ["", ""]);
});

test("an amount that can't be paid isn't requested, or says so", TIMEOUT, async () => {
  const form = openForm();
  form.actions.typeAmount("send", "1,000");
  const pasted = form.getFigures();
  assert.match(pasted.note.text, /^A comma can mean thousands/);
  assert.deepEqual([pasted.from.amount, pasted.start.isEnabled], ["1,000", false]);

  form.actions.typeAmount("send", "3.5");
  const figures = await form.until(hasQuotes);
  const note = "Not enough BTC. You can swap up to 3 BTC after the network fee.";
  assert.deepEqual(figures.note, { text: note, isError: true });
  assert.deepEqual(
    asked.map(({ amount }) => amount),
    ["3.5"],
  );
});

test("MAX in dollars stays within the balance when the price falls", TIMEOUT, async () => {
  prices.BTC = 60_000.5;
  const form = openForm();
  form.wallet.maxAtomic = 123_456_789n;
  form.actions.toggleDollars();
  form.actions.useMax();
  assert.equal(form.getFigures().from.amount, "74074.69");
  await form.until(hasQuotes);
  prices.BTC = 50_000;
  form.walletChanged();
  assert.equal(form.getFigures().from.amount, "61728.39");
  const figures = await form.until(hasQuotes);
  assert.deepEqual([figures.note.isError, asked.at(-1)?.amount], [false, "1.2345678"]);
});

test("a low limit applies only to its own provider", TIMEOUT, async () => {
  exchanges.behaviour.habits = { exolix: { maxUsd: 600 } };
  const form = openForm();
  form.actions.typeAmount("send", "0.01");
  assert.match(rows(await form.until(hasQuotes)), /^\*exolix/);
  form.actions.useMax();
  const all = await form.until(hasQuotes);
  assert.deepEqual([all.from.amount, all.start.isEnabled], ["3", true]);
  assert.deepEqual(
    all.quotes.rows.map(({ provider, terms, badge }) => [provider, terms, badge]),
    [
      ["changenow", "1% fee · ~10 min", ""],
      ["dazodadorozur", "Max 2.5 BTC", ""],
      ["exolix", "Max 0.01 BTC", ""],
    ],
  );
  form.actions.selectQuote("exolix");
  const { from, note, start } = form.getFigures();
  assert.deepEqual([from.amount, start.isEnabled], ["3", false]);
  assert.match(note.text, /Max 0.01 BTC/);

  exchanges.behaviour.habits.changenow = { maxUsd: 60_000 };
  form.actions.useMax();
  form.actions.setRateType("float");
  await form.until(({ from }) => from.amount !== "3");
  const reduced = await form.until(hasQuotes);
  assert.deepEqual([reduced.from.amount, reduced.start.isEnabled], ["2.5", true]);
  assert.match(rows(reduced), /\*dazodadorozur/);
});

test(
  "reduces an amount that exceeds every provider's limit once the user leaves the field",
  TIMEOUT,
  async () => {
    exchanges.behaviour.answers[EXCHANGES] = { status: 200, json: { quotes: [] } };
    const form = openForm();
    form.actions.typeAmount("send", "2.7");
    const typed = await form.until(hasQuotes);
    assert.deepEqual([typed.from.amount, typed.start.isEnabled], ["2.7", false]);
    assert.equal(typed.note.text, "Max 2.5 BTC (≈ $150,000.00)");
    form.actions.leaveAmount("send");
    assert.equal(form.getFigures().from.amount, "2.5");
    const reduced = await form.until(hasQuotes);
    assert.equal(reduced.start.isEnabled, true);
    const loss = "This swap pays out 17% less than what you send is worth.";
    assert.deepEqual(reduced.note, {
      text: `${loss} The amount was reduced: no provider takes more at once.`,
      isError: false,
      isWarning: true,
    });
    form.actions.typeAmount("send", "2");
    assert.doesNotMatch((await form.until(hasQuotes)).note.text, /reduced/);
  },
);

test("reports a failure, and can repeat the request", TIMEOUT, async () => {
  const form = openForm();
  form.actions.turnAround();
  exchanges.behaviour.answers[EXCHANGES] = { status: 200, json: { quotes: [] } };
  form.actions.typeAmount("receive", "0.1");
  const empty = await form.until(({ quotes }) => quotes.problem !== "");
  assert.equal(empty.quotes.problem, "No provider supports this pair right now.");

  exchanges.behaviour.answers = {};
  form.actions.setRateType("float");
  await form.until(hasQuotes);
  const lost = new SwapRequestError({ ok: false, error: "fetch failed", status: 0 }, "");
  form.order.make = () => Promise.reject(lost);
  asked.length = 0;
  form.actions.start();
  await form.until(({ quotes }) => quotes.problem !== "");
  const failed = await form.until(hasQuotes);
  assert.match(failed.quotes.problem, /^Couldn't reach the swap service/);
  assert.deepEqual([failed.isHeld, failed.start.isEnabled, asked.length], [false, true, 1]);
});

test(
  "after a refused order, the same provider's newest quote can be started",
  TIMEOUT,
  async (t) => {
    const { form } = await openWithQuotes(t);
    form.order.make = () =>
      Promise.reject(new Error("Exolix created an order that pays out less."));
    const quotes = [{ provider: "exolix", ok: true, amountFrom: 0.1, amountTo: 5800 }];
    exchanges.behaviour.answers[EXCHANGES] = { status: 200, json: { quotes } };
    hold(EXCHANGES);
    form.actions.start();
    const first = await form.until(({ quotes }) => quotes.rows.length === 1);
    assert.deepEqual([rows(first), first.start.isEnabled], ["dazodadorozur 5,000 qUSD", false]);
    letGo(EXCHANGES);
    const newest = await form.until(hasQuotes);
    assert.deepEqual([amounts(newest), newest.start.isEnabled], [["0.1", "5800"], true]);
    assert.match(newest.quotes.problem, /^Exolix created an order/);

    form.order.make = async () => {};
    form.actions.start();
    assert.equal(form.started.at(-1)?.payoutAmount, "5800");
  },
);

test("requests quotes again on its own once an unavailable service is back", TIMEOUT, async (t) => {
  const form = openForm();
  form.view.isWatched = true;
  t.after(() => (form.view.isWatched = false));
  const { setTimeout } = globalThis;
  t.mock.method(globalThis, "setTimeout", (run: () => void, ms = 0) =>
    setTimeout(run, ms === 15_000 ? 50 : ms),
  );
  const away = async () => ({ ok: false as const, error: "fetch failed", status: 0 });
  t.mock.method(zano, "swap2Quotes").mock.mockImplementationOnce(away);
  form.actions.typeAmount("send", "0.1");
  const failed = await form.until(({ quotes }) => quotes.problem !== "");
  assert.match(failed.quotes.problem, /^Couldn't reach the swap service/);
  const { quotes, start } = await form.until(hasQuotes);
  assert.deepEqual([quotes.problem, start.isEnabled], ["", true]);
});

test(
  "says that the exchanges don't answer, and adds their offers once they do",
  TIMEOUT,
  async (t) => {
    const endWait = controlWaits(t);
    const retry = () => until("the form waits to ask again", () => endWait(RETRY_MS));
    const silent = "The exchanges aren't answering right now.";
    exchanges.behaviour.answers[EXCHANGES] = "resets";
    const form = openForm();
    form.actions.typePayout({ address: ZANO_ADDRESS });
    form.actions.typeAmount("send", "2.7");
    form.actions.leaveAmount("send");
    const tooMuch = await form.until(hasQuotes);
    assert.deepEqual([tooMuch.from.amount, tooMuch.start.isEnabled], ["2.7", false]);

    form.actions.typeAmount("send", "0.1");
    const alone = await form.until(hasQuotes);
    assert.equal(rows(alone), "*dazodadorozur 5,000 qUSD");
    assert.deepEqual([alone.quotes.problem, alone.quotes.rows[0]?.badge], [silent, ""]);
    assert.equal(alone.start.isEnabled, true);
    // The first wait is that of the earlier amount.
    await retry();
    await retry();
    assert.equal(asked.length, 2, "asked while nobody was watching");

    // Neither a failed repeat nor the first part of its answer changes what the user sees.
    form.view.isWatched = true;
    const seen = new Set<string>();
    const stopWatching = form.watch(({ quotes }) => seen.add(JSON.stringify(quotes)));
    const away = async () => ({ ok: false as const, error: "fetch failed", status: 0 });
    t.mock.method(zano, "swap2Quotes").mock.mockImplementationOnce(away);
    await retry();
    await retry();
    await until("the exchanges are silent once more", () => seen.size > 0);
    stopWatching();
    assert.deepEqual([...seen], [JSON.stringify(alone.quotes)]);
    assert.equal(asked.length, 3);

    form.actions.selectQuote("dazodadorozur");
    exchanges.behaviour.answers = {};
    await retry();
    const all = await form.until(({ quotes }) => quotes.rows.length === 3);
    assert.equal(rows(all), "exolix 5,970 qUSD, changenow 5,940 qUSD, *dazodadorozur 5,000 qUSD");
    assert.deepEqual([all.quotes.problem, all.quotes.rows[0]?.badge], ["", "Best rate"]);
    assert.equal(endWait(RETRY_MS), false);
  },
);

test(
  "the only offer isn't called the best, and busy exchanges may have others",
  TIMEOUT,
  async () => {
    const busy = "The exchanges can't make an offer right now.";
    const cases: [exolix: string, changenow: string, problem: string][] = [
      ["BTC is paused", "Busy", busy],
      ["Pair not supported", "HTTP 503", busy],
      ["Pair not supported", "Amount is below the minimum", ""],
      ["Invalid coin", "This direction is closed", ""],
    ];
    for (const [exolix, changenow, problem] of cases) {
      exchanges.behaviour.habits = {
        exolix: { refusal: exolix },
        changenow: { refusal: changenow },
      };
      const form = openForm();
      form.actions.typeAmount("send", "0.1");
      const { quotes } = await form.until(hasQuotes);
      assert.deepEqual([quotes.rows[0]?.badge, quotes.problem], ["", problem], changenow);
    }
  },
);

test(
  "a swap doesn't start with another provider because the chosen one is silent",
  TIMEOUT,
  async (t) => {
    const { form, letQuotesAge } = await openWithQuotes(t);
    letQuotesAge();
    exchanges.behaviour.answers[EXCHANGES] = "resets";
    form.actions.start();
    const { quotes } = await form.until(({ isHeld }) => !isHeld);
    assert.match(quotes.problem, /^Exolix didn't answer\. Nothing was started\./);
    assert.deepEqual(form.started, []);
  },
);

test("says that qUSD can't be sent on without ZANO", () => {
  const form = openForm();
  const note = "To send qUSD later, the receiving wallet also needs a little ZANO.";
  assert.equal(form.getFigures().payoutNote, note);
  form.fill({ from: BTC_ASSET, to: ETH_ASSET, amount: "", payoutAddress: "" });
  assert.equal(form.getFigures().payoutNote, "");
});

test("a fixed rate excludes the bridge, and the form says so", TIMEOUT, async () => {
  const form = openForm();
  form.actions.typeAmount("receive", "5000");
  const fixed = await form.until(hasQuotes);
  assert.doesNotMatch(rows(fixed), /dazodadorozur/);
  assert.equal(fixed.quotes.leftOut, "Switch to Float to see DazodadOrozur's offer.");
  form.actions.setRateType("float");
  assert.equal((await form.until(hasQuotes)).quotes.leftOut, "");
  form.actions.setRateType("fixed");
  form.actions.typeAmount("receive", "");
  assert.equal(form.getFigures().quotes.leftOut, "");
});

test("nothing in the form changes while an order is being created", TIMEOUT, async () => {
  const form = openForm();
  form.actions.typeAmount("send", "0.1");
  await form.until(hasQuotes);
  form.actions.start();
  assert.deepEqual(form.started, []);
  const { payout } = form.getFigures();
  assert.ok(
    payout?.kind === "outside" && payout.error === "Enter your external destination address.",
  );

  form.actions.typePayout({ address: "0x7777777777777777777777777777777777777777" });
  form.actions.start();
  const foreign = form.getFigures().payout;
  assert.ok(foreign?.kind === "outside");
  assert.match(foreign.error, /^This address is for Ethereum .*, but this field needs a Zano/);

  let finish = () => {};
  form.order.make = () => new Promise((resolve) => (finish = resolve));
  form.actions.typePayout({ address: ZANO_ADDRESS });
  form.actions.start();
  const before = form.getFigures();
  assert.deepEqual([before.isHeld, before.start.label], [true, "Creating swap…"]);
  form.actions.typeAmount("send", "0.2");
  form.actions.turnAround();
  form.actions.start();
  form.walletChanged();
  assert.deepEqual(form.getFigures(), before);
  finish();
  assert.deepEqual(amounts(await form.until(({ isHeld }) => !isHeld)), ["0.1", "5970"]);
  assert.equal(form.started.length, 1);
});

test(
  "a swap that is filled in while another is being made appears after it",
  TIMEOUT,
  async (t) => {
    const { form } = await openWithQuotes(t);
    let fail = (_error: Error) => {};
    form.order.make = () => new Promise((_resolve, reject) => (fail = reject));
    form.actions.start();
    form.fill({ from: BTC_ASSET, to: ETH_ASSET, amount: "0.2", payoutAddress: "0x1234567890" });
    assert.deepEqual(amounts(form.getFigures()), ["0.1", "5970"]);
    fail(new Error("Exolix is closed."));
    const { from, to, payout, quotes } = await form.until(({ isHeld }) => !isHeld);
    assert.deepEqual([from.amount, to.asset.ticker, quotes.problem], ["0.2", "ETH", ""]);
    assert.equal(payout?.address, "0x1234567890");
    assert.equal(form.started.length, 1);
  },
);

test("neither a refused payment code nor a mistyped address starts a swap", TIMEOUT, async () => {
  const form = openForm();
  const refusal = "This code is for Litecoin, but this field needs a Zano address.";
  form.actions.typeAmount("send", "0.1");
  form.actions.typePayout({ address: "litecoin:LAb" });
  await form.until(hasQuotes);
  form.actions.start();
  const { payout } = form.getFigures();
  assert.equal(payout?.kind === "outside" && payout.error, refusal);

  form.actions.turnAround();
  form.actions.typeRefund("litecoin:LAb");
  form.actions.typeAmount("send", "2");
  await form.until(hasQuotes);
  form.actions.start();
  assert.equal(form.getFigures().refund?.error, refusal);
  form.actions.typeRefund(`${ZANO_ADDRESS.slice(0, -1)}z`);
  form.actions.start();
  assert.match(form.getFigures().refund!.error, /^This isn't a valid Zano address/);
  assert.deepEqual(form.started, []);
  form.actions.typeRefund(ZANO_ADDRESS);
  form.actions.start();
  assert.equal(form.started.length, 1);
});

test("clears a memo and a refund address when their network changes", TIMEOUT, () => {
  const form = openForm();
  form.fill({ from: BTC_ASSET, to: ETH_ASSET, amount: "0.1", payoutAddress: "0x1234567890" });
  form.actions.typePayout({ memo: "77" });
  form.actions.turnAround();
  form.actions.typeRefund("0x-refund");
  form.actions.turnAround();
  const { payout, from } = form.getFigures();
  assert.ok(payout?.kind === "outside");
  assert.deepEqual([payout.address, payout.memo, from.amount], ["0x1234567890", "", "0.1"]);
  form.actions.turnAround();
  assert.equal(form.getFigures().refund?.address, "");
});

test("clears what was typed for one wallet before the next one opens", TIMEOUT, () => {
  const form = openForm();
  const typed = () => {
    const { from, payout } = form.getFigures();
    return [from.amount, payout?.address];
  };
  form.actions.typeAmount("send", "0.1");
  form.actions.typePayout({ address: ZANO_ADDRESS });
  form.walletChanged();
  assert.deepEqual(typed(), ["0.1", ZANO_ADDRESS]);
  form.wallet.file = "b";
  form.actions.start();
  assert.deepEqual(typed(), ["", ""]);

  // Another page may pass on a swap before the wallet is open.
  form.wallet.file = "";
  form.walletChanged();
  form.fill({ from: BTC_ASSET, to: ETH_ASSET, amount: "0.2", payoutAddress: "0x1234567890" });
  form.wallet.file = "a";
  form.walletChanged();
  assert.deepEqual(typed(), ["0.2", "0x1234567890"]);
});
