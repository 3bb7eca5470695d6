/*
 * Drives the asset picker in a real browser page: which assets it lists, how searching and
 * choosing work, which pictures it shows and how it closes. `openPicker` loads a fresh page,
 * bundles the modules into it and opens a picker whose choices end up in the page's global
 * `chosen`. The tests then type and click like a user and compare the list as text through
 * `readList`. Functions passed to `evaluate` run inside the page, so they reach only its globals
 * and the arguments handed over.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { CHAINS } from "../../../../app/contract/networks.js";
import { findAccessibilityFaults, loadModule, openPage } from "../../../support/renderer.js";
import type * as modules from "./asset-picker-modules.js";

/**
 * The bundle's exports as a global of the page. It exists there only after `loadModule`, and not
 * in the test's own process.
 */
declare const assets: typeof modules;
declare global {
  var picker: ReturnType<typeof modules.createAssetPicker>;
  /** The general list's tokens known so far. */
  var tokens: modules.SwapAsset[];
  /** Lets the bridge's tokens arrive. */
  var arrive: () => void;
  /** The chosen assets, and whether the dialog was still open at that moment. */
  var chosen: [ticker: string, isOpen: boolean][];
}

let page: Page;

/**
 * Replaces the shared `page`, so state from an earlier opening, such as `chosen` or loaded icons,
 * doesn't carry over.
 */
async function openPicker(chain = "zano", theme = "dark", answers = {}): Promise<void> {
  page = await openPage(`${chain}/index.html`, { answers, storage: { "qw.theme.pref": theme } });
  await loadModule(page, "../../test/renderer/lib/swap/asset-picker-modules.ts", "assets");
  await page.evaluate(() => {
    Object.assign(globalThis, { chosen: [], tokens: [] });
    // The section without items is there to show that an empty section isn't drawn: no expected
    // list mentions "Nothing".
    globalThis.picker = assets.createAssetPicker({
      title: "You receive",
      pinned: [
        { label: "Nothing", items: [], accent: "bitcoin" },
        { label: "Zano Network", items: assets.NATIVE_ZANO_ASSETS, accent: "zano" },
      ],
      // A function, so tokens that are added after the picker was created are included the next
      // time it asks.
      items: () => [...assets.externalAssets(), ...tokens],
      // Notes whether the dialog is still open at the moment of the choice. The tests expect
      // false: the picker closes first and reports afterwards.
      onSelect: ({ ticker }) => chosen.push([ticker, picker.element.open]),
    });
    picker.open();
  });
}

/** Each section with its assets; disabled ones are in brackets. */
const readList = () =>
  page.$$eval(".pickerList > *", (sections) =>
    sections
      .map((section) => {
        const rows = [...section.querySelectorAll<HTMLButtonElement>("button")].map((row) => {
          const name = `${row.querySelector("b")!.textContent} ${row.lastElementChild!.textContent}`;
          return row.disabled ? `(${name})` : name;
        });
        // `filter(Boolean)` leaves out the empty part, so a message without rows, such as "No
        // assets match.", reads as plain text without a colon.
        return [section.firstChild!.textContent, rows.join(", ")].filter(Boolean).join(": ");
      })
      .join("; "),
  );
const readOpening = () => page.evaluate(() => ({ isOpen: picker.element.open, chosen }));
const clickChip = (label: string) => page.click(`.assetTags ::-p-text(${label})`);

test("hides an asset that can't be swapped for the other one, or says why it is disabled", async () => {
  await openPicker();
  const open = (nativeOnly: boolean, hideWrapped: boolean, disabledReason?: string) =>
    page.evaluate(
      (constraints) =>
        picker.open({
          ...constraints,
          selectedKey: "ZANO:ZANO",
          excludeKeys: new Set(["BTC:BTC", "BCHX:ZANO"]),
          disabledKeys: new Set(["QUSD:ZANO"]),
        }),
      { nativeOnly, hideWrapped, disabledReason },
    );
  // With `nativeOnly` the general list disappears. BCHX is missing because it is excluded, while
  // the disabled qUSD stays visible and gives the reason as its title.
  await open(true, false, "Only on Zano");
  assert.equal(await readList(), "Zano Network: ZANO Zano, (qUSD Zano), BTCX Zano, ETHX Zano");
  const titles = await page.$$eval("button.pickerRow", (rows) => rows.map(({ title }) => title));
  assert.deepEqual(titles, ["", "Only on Zano", "", ""]);

  // With `hideWrapped` BTCX and ETHX are disabled although `disabledKeys` names only qUSD. The
  // general list starts with ETH because BTC is excluded.
  await open(false, true);
  const list = await readList();
  assert.match(list, /^Zano Network: ZANO Zano, \(qUSD Zano\), \(BTCX Zano\), \(ETHX Zano\); /);
  assert.match(list, /; All assets: ETH Ethereum, XMR Monero, USDT ERC20, /);
  const current = await page.$$eval("[aria-current=true] b", (rows) =>
    rows.map(({ textContent }) => textContent),
  );
  assert.deepEqual(current, ["ZANO"]);
});

test("finds an asset by its name or network, an exact match first, and Enter picks the first one", async () => {
  await openPicker();
  // An exact match moves up, and its section with it: "tron" puts TRX before USDT, and "btc" puts
  // the general list above the Zano section that otherwise comes first. An empty search keeps the
  // catalogue's order, so under the Tron chip USDT precedes TRX. Several words must all match, in
  // either order, and "<b>" is treated as text.
  const cases = [
    ["tron", "All", "All assets: TRX Tron, USDT TRC20"],
    [" TRC20 ", "All", "All assets: USDT TRC20"],
    ["", "Tron", "All assets: USDT TRC20, TRX Tron"],
    ["dollar", "Stablecoins", "Zano Network: qUSD Zano"],
    ["btc", "All", "All assets: BTC Bitcoin; Zano Network: BTCX Zano"],
    ["Ethereum", "Ethereum", "All assets: ETH Ethereum, USDT ERC20, USDC ERC20, DAI ERC20"],
    ["usdt erc20", "All", "All assets: USDT ERC20"],
    ["ethereum  usdt", "All", "All assets: USDT ERC20"],
    ["usdt eth", "All", "All assets: USDT ERC20"],
    ["USDT (TRC20)", "All", "All assets: USDT TRC20"],
    ["usdt monero", "All", "No assets match."],
    ["<b>", "All", "No assets match."],
  ] as const;
  for (const [text, chip, expected] of cases) {
    // Opening again clears the previous text and chip; otherwise each row would be typed onto the
    // one before.
    await page.evaluate(() => picker.open());
    await page.keyboard.type(text);
    await clickChip(chip);
    assert.equal(await readList(), expected);
  }

  await page.evaluate(() => picker.open());
  assert.match(await readList(), /^Zano Network: ZANO .*; All assets: BTC /);
  // Users press Enter without waiting for the list.
  await page.keyboard.type("bitcoin c");
  // Sent right after the typing, so the choice has to follow the text in the field and not a list
  // that is still showing earlier results.
  await page.keyboard.press("Enter");
  assert.deepEqual(await readOpening(), { isOpen: false, chosen: [["BCHX", false]] });
  // With ZANO excluded and no search, the first asset left is qUSD.
  await page.evaluate(() => picker.open({ excludeKeys: new Set(["ZANO:ZANO"]) }));
  await page.keyboard.press("Enter");
  assert.deepEqual((await readOpening()).chosen.at(-1), ["qUSD", false]);
  await page.evaluate(() => picker.open());
  // ETHX is pinned above the general list, but the exact match ETH is what Enter must pick.
  await page.keyboard.type("eth");
  await page.keyboard.press("Enter");
  assert.deepEqual((await readOpening()).chosen.at(-1), ["ETH", false]);
});

test("an open list also gets the bridge's tokens that arrive later", async () => {
  await openPicker();
  const isListed = () => page.$$eval(".pickerRow ::-p-text(LATE)", (rows) => rows.length > 0);
  await page.evaluate(() => {
    const token = { ...assets.ETH_ASSET, coin: "LATE", ticker: "LATE", address: "", decimals: 18 };
    const answer = { ok: true, data: { assets: [{ ...token, icon: "" }] } };
    // The request stays pending until the test calls `arrive`, so the list can be examined both
    // before and after the answer. The bridge has to be replaced before `open`, which is expected
    // to start the request.
    const arrival = new Promise((resolve) => (globalThis.arrive = () => resolve(answer)));
    Object.assign(globalThis, { zano: { swap2BridgeAssets: () => arrival } });
    picker.open();
  });
  assert.equal(await isListed(), false);
  await page.evaluate(() => arrive());
  assert.equal(await isListed(), true);
});

test("a coin without its own picture gets a downloaded one, or its first letter", async () => {
  const dataUrl = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'/>";
  const readMarks = async () => {
    // "ne" leaves two rows, Monero and NEAR. Waiting for that count avoids reading the icons of
    // the unfiltered list.
    await page.keyboard.type("ne");
    await page.waitForFunction(() => document.querySelectorAll(".pickerRow").length === 2);
    return page.$$eval(".pickerRow .coin", (marks) =>
      marks.map((mark) => mark.getAttribute("src")),
    );
  };
  await openPicker("zano", "dark", { zavarCoinIcon: { ok: true, dataUrl } });
  const [monero, near] = await readMarks();
  assert.match(monero!, /xmr.png$/);
  assert.equal(near, dataUrl);
  await openPicker();
  // Without a downloaded picture the mark has no `src`, which is how the letter is recognised
  // here.
  assert.equal((await readMarks())[1], null);
});

test("every coin but NEAR has its own picture", async () => {
  await openPicker();
  // Lazy images load only once they are scrolled into view.
  await page.$$eval("img", (images) => images.forEach((image) => (image.loading = "eager")));
  // `complete` is also true for a picture that failed to load, so the check below relies on
  // `naturalWidth`, which is 0 for a broken one.
  await page.waitForFunction(() => [...document.images].every(({ complete }) => complete));
  const letters = await page.$$eval(".pickerRow", (rows) =>
    rows
      .filter((row) => !row.querySelector("img")?.naturalWidth)
      .map((row) => row.querySelector("b")!.textContent),
  );
  assert.deepEqual(letters, ["NEAR"]);
});

test("the dialog can be closed without a choice", async () => {
  await openPicker();
  // The first way covers Escape with text in the search field, which must close the dialog and not
  // merely clear the text. The second moves the focus out of the field first.
  const ways: Record<string, () => Promise<void>> = {
    "Escape with a search": async () => {
      await page.keyboard.type("btc");
      await page.keyboard.press("Escape");
    },
    "Escape elsewhere": async () => {
      await page.keyboard.press("Tab");
      await page.keyboard.press("Escape");
    },
    "the button": () => page.click("dialog [aria-label=Close]"),
    "a click beside it": () => page.mouse.click(5, 400),
    "the page": () => page.evaluate(() => picker.close()),
  };
  for (const [way, close] of Object.entries(ways)) {
    // The same page serves all five ways, so each one must leave the picker in a state from which
    // it can open again.
    await page.evaluate(() => picker.open());
    await close();
    assert.deepEqual(await readOpening(), { isOpen: false, chosen: [] }, way);
  }
});

test("draws a list of thousands only as far as the user scrolls", async () => {
  await openPicker();
  // The items function reads `tokens` when called, so the list is replaced before `open`. The name
  // contains markup to show that it is handled as text.
  await page.evaluate(() => {
    globalThis.tokens = Array.from({ length: 3000 }, (_, index) => {
      const ticker = `T${index}`;
      return { ...assets.ETH_ASSET, coin: ticker, ticker, name: "<i>Token</i>" };
    });
    picker.open();
  });
  const countRows = () => page.$$eval(".pickerRow", (rows) => rows.length);
  assert.ok((await countRows()) < 100);
  await page.keyboard.type("token");
  // Before the search takes effect the first row is a pinned Zano asset; T0 on top means the
  // filtered list has been drawn.
  await page.waitForFunction(() => document.querySelector(".pickerRow b")!.textContent === "T0");
  // Scrolling the last drawn row into view should make the picker add more. The test then waits
  // until a different row is last.
  const seen = await page.$eval(".pickerRow:last-child", (row) => {
    row.scrollIntoView();
    return row.querySelector("b")!.textContent;
  });
  await page.waitForFunction(
    (last) => document.querySelector(".pickerRow:last-child b")!.textContent !== last,
    {},
    seen,
  );
  // One scroll adds a limited batch, far from all 3000 rows.
  assert.ok((await countRows()) < 200);
});

test("the picker is accessible on every page, in both themes", async () => {
  for (const chain of CHAINS) {
    for (const theme of ["dark", "light"]) {
      await openPicker(chain, theme);
      assert.deepEqual(await findAccessibilityFaults(page), [], `${chain}, ${theme}`);
    }
  }
});
