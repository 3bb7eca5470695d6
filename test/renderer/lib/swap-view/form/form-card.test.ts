/*
 * Draws the swap form in a browser page and checks what depends on layout, focus and keyboard.
 * open() replaces the page's content with an empty card and loads a module that renders the form
 * from figures and records its calls in form.calls. draw() changes some figures and keeps the
 * rest, while drawAnew() starts from the defaults, so that a table of states can be walked
 * through. In the focus tests the order of the draws matters, because the state drawn before
 * decides where the focus goes.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type { SwapFormFigures } from "../../../../../app/renderer/lib/swap-view/form/figures.js";
import { paste } from "../../../../support/paste.js";
import { findAccessibilityFaults, loadModule, openPage } from "../../../../support/renderer.js";
import type * as pageModule from "./shown-form.js";

declare const form: typeof pageModule;

const WALLET = "ZxHolidaySavings";
const OWN_ETHEREUM = "0x9858EfFD232B4033E47d90003D41EC34EcaEda94";
/**
 * A text without blanks to wrap at, which would push a row wider than the card if the row didn't
 * contain it.
 */
const LONG = "An-endlessly-long-text-without-a-single-blank-".repeat(4);
const SENTENCES = "The wallet did not open this order. Nothing was sent for it. ".repeat(3);

async function open({ theme = "dark", width = 1280 } = {}): Promise<Page> {
  const page = await openPage("showcase/showcase.html?chain=bitcoin", {
    answers: {
      walletsKnownAddresses: [
        { chain: "zano", name: "Holiday", address: WALLET },
        { chain: "ethereum", name: "Ether", address: OWN_ETHEREUM },
      ],
    },
    storage: { "qw.theme.pref": theme },
    width,
    // High enough that only the list of offers scrolls.
    height: 1000,
  });
  await page.$eval("main", (main) => {
    main.innerHTML = `<div class="view"><h1>Swap</h1><section id="form" class="card swapCard"></section></div>`;
  });
  await loadModule(page, "../../test/renderer/lib/swap-view/form/shown-form.tsx", "form");
  await draw(page, {});
  // The tests start once the picker for known addresses is in the form, so it can't turn up in the
  // middle of a measurement.
  await page.waitForSelector(".walletAddrPickerTrigger");
  return page;
}

const draw = (page: Page, change: Partial<SwapFormFigures>) =>
  page.evaluate((figures) => form.draw(figures), change);
/** Draws the form from its defaults, without earlier changes. */
const drawAnew = (page: Page, change: Partial<SwapFormFigures>) =>
  page.evaluate((figures) => form.draw({ ...form.SWAP_FIGURES, ...figures }), change);
const focused = (page: Page) => page.evaluate(() => document.activeElement!.id);

const PAYOUT = { kind: "outside", address: WALLET, memo: "", needsMemo: false, error: "" } as const;
const NO_QUOTES = { hint: "", rows: [], isLoading: false, problem: "", leftOut: "" };
const OFFER = {
  provider: "exolix",
  terms: "Fixed rate",
  amount: "1 BTC",
  worth: "",
  badge: "",
  isSelected: true,
};

/** Parts that appear and disappear while the user prepares a swap. */
const CHANGES: Record<string, Partial<SwapFormFigures>> = {
  "no note": { note: { text: "", isError: false } },
  "a long note": {
    note: {
      text: "Bridge fee: 11.6% of this payout — a flat 2.50 USDT is deducted.",
      isError: true,
    },
  },
  "no amount yet": { quotes: { ...NO_QUOTES, hint: "Enter the BTC amount you want to swap." } },
  "first offers on their way": { quotes: { ...NO_QUOTES, isLoading: true } },
  "no offer": { quotes: { ...NO_QUOTES, problem: SENTENCES } },
  "a refused order": { quotes: { ...NO_QUOTES, rows: [OFFER], problem: SENTENCES } },
  "no offer at this type of rate": {
    quotes: { ...NO_QUOTES, problem: SENTENCES, leftOut: SENTENCES },
  },
  "long offers": {
    quotes: {
      ...NO_QUOTES,
      rows: Array.from({ length: 9 }, (_, index) => ({
        ...OFFER,
        provider: `${index}${LONG}`,
        terms: LONG,
        amount: `Send 123,456,789.12345678 ${LONG}`,
        badge: "Best rate",
      })),
      leftOut: SENTENCES,
    },
  },
  "a wrong address": {
    payout: { ...PAYOUT, error: "That doesn't look like a valid address." },
  },
};

for (const width of [1280, 960]) {
  test(`nothing moves when messages appear in a window ${width} px wide`, async () => {
    const page = await open({ width });
    // Takes the tops of three fields, the card's height and its sideways overflow. They can stay
    // equal only if a message fits into space that is there even without it. Positions are rounded
    // to whole pixels.
    const measure = () =>
      page.evaluate(() => {
        const card = document.querySelector("#form")!;
        const tops = ["#extToAmount", "#extDestAddressInput", "#btnExtSwapCreate"].map((field) =>
          Math.round(document.querySelector(field)!.getBoundingClientRect().top),
        );
        return {
          tops,
          height: Math.round(card.clientHeight),
          overflow: card.scrollWidth - card.clientWidth,
        };
      });
    const before = await measure();
    assert.equal(before.overflow, 0);
    for (const [name, change] of Object.entries(CHANGES)) {
      // Drawn from the defaults, since a message left over from the last state could hide a shift.
      await drawAnew(page, change);
      assert.deepEqual(await measure(), before, name);
    }
  });
}

test("arriving offers don't disturb what is being typed", async () => {
  const page = await open();
  await page.focus("#extFromAmount");
  await page.keyboard.down("Control");
  await page.keyboard.press("KeyA");
  await page.keyboard.up("Control");
  await page.keyboard.type("15");
  // Puts the caret between 1 and 5, so the separator lands there and the offers arrive with the
  // caret right behind it. The 2 then makes 1.25; a caret thrown to the end would make 1.52. The
  // expected value also shows that the comma became a point and the x was dropped.
  await page.keyboard.press("ArrowLeft");
  await page.keyboard.type(",x");
  await draw(page, CHANGES["a refused order"]!);
  await page.keyboard.type("2");
  const typed = await page.$eval("#extFromAmount", (field) => (field as HTMLInputElement).value);
  assert.deepEqual([typed, await focused(page)], ["1.25", "extFromAmount"]);
});

test("disables everything while a swap is being created, and then restores the focus", async () => {
  const page = await open();
  await page.focus("#btnExtSwapCreate");
  await draw(page, { isHeld: true });
  const usable = "#form :is(input, button):enabled";
  assert.deepEqual(await page.$$eval(usable, (controls) => controls.map(({ id }) => id)), []);
  // The browser removes the focus in the next frame.
  await page.waitForFunction(() => document.activeElement === document.body);
  // After a refused swap, the button waits for the newest quote.
  const start = { label: "Start Exchange", isEnabled: false, isWaiting: true };
  // Two draws, because the button is still disabled in the first one and can't take the focus
  // until the second. The form has to remember the focus in between.
  await draw(page, { isHeld: false, start });
  await draw(page, { start: { ...start, isEnabled: true, isWaiting: false } });
  assert.equal(await focused(page), "btnExtSwapCreate");
});

test("shows a swap with an unknown outcome within the smallest window", async () => {
  const page = await open();
  await page.setViewport({ width: 960, height: 600 });
  const quotes = { ...NO_QUOTES, problem: "Couldn't reach the swap service." };
  const start = { label: "Start Exchange", isEnabled: false };
  await page.focus("#btnExtSwapCreate");
  await draw(page, { quotes, isHeld: true, progress: { state: "active", text: "Broadcasting…" } });
  await page.waitForFunction(() => document.activeElement === document.body);
  const progress = { state: "unknown", text: "It may have been sent." } as const;
  await draw(page, { quotes, start, isHeld: false, progress });
  const status = (await page.$(".swapStatus"))!;
  // A threshold of 1 demands that the whole status is visible, and the test doesn't scroll to it.
  assert.ok(await status.isIntersectingViewport({ threshold: 1 }));
  // An older error about the quote would read like the outcome of the swap.
  assert.equal(await page.$eval("#extQuoteError", ({ textContent }) => textContent), "");
});

test("the reason why a swap stopped takes the focus, unless the user has left the card", async () => {
  const page = await open();
  const readFocus = () => page.evaluate(() => document.activeElement!.textContent);
  // Brings the form to a running swap that was started with the button, which leaves the focus on
  // the body.
  const stop = async () => {
    await page.focus("#btnExtSwapCreate");
    await draw(page, { isHeld: true, progress: { state: "active", text: "Waiting…" } });
    await page.waitForFunction(() => document.activeElement === document.body);
  };
  const progress = { state: "error", text: "The offer expired." } as const;
  await stop();
  // The error arrives while the form is still held, and the release comes in a draw of its own, so
  // the focus must be right after both.
  await draw(page, { isHeld: true, progress });
  await draw(page, { isHeld: false, progress });
  assert.equal(await readFocus(), progress.text);

  await stop();
  await page.evaluate(() => {
    const field = document.body.appendChild(document.createElement("textarea"));
    // readFocus() reads textContent, which setting the value of a textarea doesn't change, so both
    // are set.
    field.value = field.textContent = "elsewhere";
    field.focus();
  });
  await draw(page, { isHeld: true, progress });
  await draw(page, { isHeld: false, progress });
  assert.equal(await readFocus(), "elsewhere");
});

test("the focus moves to a field that needs an entry", async () => {
  const page = await open();
  await draw(page, CHANGES["a wrong address"]!);
  assert.equal(await focused(page), "extDestAddressInput");
  // The first draw shows the memo field without an error, so that the error is what moves the
  // focus in the second.
  await draw(page, { payout: { ...PAYOUT, needsMemo: true } });
  await draw(page, { payout: { ...PAYOUT, needsMemo: true, error: "A memo is needed." } });
  assert.equal(await focused(page), "extDestExtraIdInput");

  await draw(page, { refund: { address: "", error: "", isOpen: false, isRequired: false } });
  await page.click("#extRefundToggle");
  assert.equal(await focused(page), "extRefundAddressInput");
  await page.click("#extRefundCollapse");
  assert.equal(await focused(page), "extRefundToggle");
  // A field that an offer requires doesn't take the focus.
  await page.focus("#extFromAmount");
  await draw(page, { refund: { address: "", error: "", isOpen: true, isRequired: true } });
  assert.equal(await focused(page), "extFromAmount");
});

test("says that money sent to the user's own address on another network doesn't show", async () => {
  const page = await open();
  const note = (network: string, address: string) =>
    page.evaluate(
      async (network, address, payout) => {
        const asset = { ...form.SWAP_FIGURES.to.asset, coin: "USDT", network };
        form.draw({
          to: { ...form.SWAP_FIGURES.to, asset },
          payout: { ...payout, address },
        });
        // Gives a note that appears some time after the draw a chance to show; without the pause,
        // an empty result would prove little.
        await new Promise((resolve) => setTimeout(resolve, 200));
        return document.querySelector("#extDestError")!.textContent;
      },
      network,
      address,
      PAYOUT,
    );
  const text = "Your own address: money sent over BNB Smart Chain doesn't show here.";
  // Letter case doesn't matter for the match. One changed digit makes it someone else's address,
  // and over Ethereum itself the money does show, so neither of those two gets a note.
  assert.equal(await note("BSC", OWN_ETHEREUM.toLowerCase()), text);
  assert.equal(await note("BSC", OWN_ETHEREUM.replace("9858", "9859")), "");
  assert.equal(await note("ETH", OWN_ETHEREUM), "");
});

test("picking one of the user's own wallets works like typing its address", async () => {
  const page = await open();
  await page.focus(".walletAddrPickerTrigger");
  // Enter opens the list, the arrow moves to an entry and the second Enter picks it. The last
  // recorded call must then be typePayout, as for typed text.
  for (const key of ["Enter", "ArrowDown", "Enter"] as const) await page.keyboard.press(key);
  const [call, value] = await page.evaluate(() => [
    form.calls.at(-1),
    document.querySelector<HTMLInputElement>("#extDestAddressInput")!.value,
  ]);
  assert.deepEqual([call, value], [["typePayout", { address: WALLET }], WALLET]);

  const label = async (address: string) => {
    await draw(page, { payout: { ...PAYOUT, address } });
    return page.$eval('[for="extDestAddressInput"]', ({ textContent }) => textContent.trim());
  };
  // The label names the wallet only for its exact address: with one more letter it is plain again.
  assert.deepEqual([await label(WALLET), await label(`${WALLET}x`)], ["To Holiday", "To"]);
});

test("a pasted payment code yields its address, or the reason why it can't", async () => {
  const page = await open();
  // Opens the refund field, so that it can be pasted into like the payout field.
  await draw(page, { refund: { address: "", error: "", isOpen: true, isRequired: false } });
  // Each entry holds the id of the input, the name that refuseCode reports and the side whose
  // asset decides. A payout address belongs to the network of the asset received, a refund address
  // to that of the asset sent, so Litecoin is put on a different side for each field.
  const fields = [
    ["extDestAddressInput", "payout", "to"],
    ["extRefundAddressInput", "refund", "from"],
  ] as const;
  for (const [id, field, side] of fields) {
    const asset = { id: "LTC", ticker: "LTC", name: "Litecoin", network: "LTC", networkLabel: "" };
    await page.evaluate(
      (name, change) =>
        form.draw({ [name]: { ...form.SWAP_FIGURES[name], asset: change as never } }),
      side,
      asset,
    );
    // The scheme and the amount are dropped, and just the address LAb stays in the field.
    await paste(page, id, "litecoin:LAb?amount=1");
    assert.equal(await page.$eval(`#${id}`, (input) => (input as HTMLInputElement).value), "LAb");
    // A code for another network ends in a refuseCode call with the name of the field and the
    // reason.
    await paste(page, id, "bitcoin:1Ab");
    const [name, refused, reason] = (await page.evaluate(() => form.calls.at(-1)))!;
    assert.deepEqual([name, refused], ["refuseCode", field]);
    assert.match(String(reason), /^This code is for Bitcoin, but this field needs a Litecoin/);
  }
});

for (const theme of ["dark", "light"]) {
  test(`the swap form has no accessibility faults in the ${theme} theme`, async () => {
    const page = await open({ theme });
    // These states bring up different controls and messages. The first joins two changes that
    // concern separate figures, so neither replaces the other.
    const states: Record<string, Partial<SwapFormFigures>> = {
      "something is wrong": {
        ...CHANGES["a refused order"],
        ...CHANGES["a wrong address"],
        note: { text: "Not enough BTC.", isError: true },
      },
      "no amount yet": CHANGES["no amount yet"]!,
      "a payout without a memo": { payout: { ...PAYOUT, needsMemo: true, isMemoWaived: true } },
      "a payout to this wallet": {
        payout: { kind: "wallet", address: WALLET },
        refund: { address: "", error: "", isOpen: true, isRequired: true },
      },
      "a swap within the wallet": {
        rateType: undefined,
        payout: undefined,
        terms: [{ label: "Rate", value: "1 qUSD ≈ 0.1234 ZANO" }],
        disclaimer: "Swaps execute atomically on-chain.",
        progress: { state: "unknown", text: "It may have gone through." },
        isHeld: true,
      },
    };
    for (const [name, change] of Object.entries(states)) {
      await drawAnew(page, change);
      // The check returns a list of faults, and the name of the state tells in which one they were
      // found.
      assert.deepEqual(await findAccessibilityFaults(page), [], name);
    }
  });
}
