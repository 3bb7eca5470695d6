/*
 * Tests the picker of known addresses in a page whose answer to the request for them is stubbed.
 * `open` loads the component into an emptied page, and `show` renders it and waits until an answer
 * can be on the screen, so a test may look at the page right after it. A second `show` updates the
 * same picker, which is how the tests change the chain under it.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { loadModule, openPage } from "../../../support/renderer.js";
import type * as pageModule from "./shown-picker.js";

declare const picker: typeof pageModule;
declare global {
  /** Ends the oldest pending request for the known addresses. */
  var answerNext: () => void;
  var events: string[];
}

const CHECKSUMMED = "0x52908400098527886E0F7030069857D2E4169EE7";
/**
 * Each entry stands for one rule: the excluded address, a name that must appear as text and not as
 * markup, a wallet on another chain, one without a name, and one without an address. Two of them
 * are left to choose from on ethereum.
 */
const known = [
  { chain: "ethereum", name: "Own", address: `0x${"1".repeat(40)}` },
  { chain: "ethereum", name: "<b>Savings</b>", address: CHECKSUMMED },
  { chain: "bitcoin", name: "Other chain", address: "bc1q" },
  { chain: "ethereum", name: "", address: `0x${"2".repeat(40)}` },
  { chain: "ethereum", name: "Without address", address: "" },
];

async function open(walletsKnownAddresses: unknown): Promise<Page> {
  const page = await openPage("start/get-started.html", { answers: { walletsKnownAddresses } });
  // The page's own fields have to go, because the picker's `getInput` takes the first `input` in
  // the document.
  await page.evaluate(() => document.body.replaceChildren());
  await loadModule(page, "../../test/renderer/lib/addresses/shown-picker.tsx", "picker");
  return page;
}

const show = (page: Page, chain: "ethereum" | "monero" | null) =>
  page.evaluate(async (given) => {
    // The space and the capital X differ from the stored address on purpose: the wallet must be
    // left out all the same.
    picker.show({ chain: given, excludeAddress: ` 0X${"1".repeat(40)}` });
    // The picker requests the addresses after one paint, and shows them after another.
    for (let frame = 0; frame < 4; frame++) {
      await new Promise((resolve) => setTimeout(() => requestAnimationFrame(resolve)));
    }
  }, chain);

const options = (page: Page) =>
  page.$$eval("[role=option]", (rows) =>
    rows.map((row) => [...row.querySelectorAll(".rowText > *")].map((line) => line.textContent)),
  );

test("the user's other wallets on the chain can be chosen with the keyboard", async () => {
  const page = await open(known);
  await show(page, "ethereum");
  await show(page, "ethereum");
  await page.evaluate(() => {
    globalThis.events = [];
    for (const type of ["input", "keydown"]) {
      // An `input` event has no key, so its type is noted instead. The listener is on the
      // document, so it misses an event that is stopped on its way up.
      document.addEventListener(type, (event) => events.push((event as KeyboardEvent).key ?? type));
    }
  });
  await page.focus(".walletAddrPickerTrigger");
  // The first of the two options is chosen only if the arrows wrap: ArrowUp goes from the first to
  // the last, and ArrowDown back to the first. A list that stopped at its ends would choose the
  // second.
  for (const key of ["Enter", "ArrowUp", "ArrowDown", "Enter"] as const) {
    await page.keyboard.press(key);
  }
  const input = () =>
    page.$eval("input", (field) => [field.value, document.activeElement === field]);
  assert.deepEqual(await input(), [CHECKSUMMED, true]);

  // Setting the value from code fires no event, so the picker has to read the field when it opens,
  // and to match the address whatever its case.
  await page.$eval("input", (field) => {
    field.value = field.value.toLowerCase();
  });
  await page.click(".walletAddrPickerTrigger");
  assert.deepEqual(await options(page), [
    ["<b>Savings</b>", "0x529084…169EE7"],
    ["0x222222…222222", "0x222222…222222"],
  ]);
  const selected = await page.$$eval("[role=option]", (rows) =>
    rows.map((row) => row.ariaSelected),
  );
  assert.deepEqual(selected, ["true", "false"]);
  await page.keyboard.press("Escape");
  await page.waitForSelector("[role=listbox][hidden]");
  assert.equal(await page.evaluate(() => document.activeElement!.textContent.trim()), "My wallets");
  // The picker handles Escape itself, so no other listener has seen it.
  const events = await page.evaluate(() => globalThis.events);
  // The `input` after the last Enter comes from the choice itself, so the form hears of the new
  // value as if it had been typed.
  assert.deepEqual(events, ["Enter", "ArrowUp", "ArrowDown", "Enter", "input"]);
});

test("shows no picker without an address to offer", async () => {
  for (const answer of [known, [], null]) {
    const page = await open(answer);
    await show(page, "ethereum");
    // With known wallets the picker is there first and has to go when the chain changes. The other
    // two answers offer nothing from the start.
    await show(page, answer === known ? "monero" : "ethereum");
    assert.equal(await page.$(".extDestAddressPicker"), null);
  }
});

test("only the form's latest state counts, whatever the order of the answers", async () => {
  const page = await open(known);
  await page.evaluate((entries) => {
    // Holds the unanswered requests, oldest first, so that the test decides when each is answered.
    const open: (() => void)[] = [];
    Object.assign(globalThis, {
      zano: {
        walletsKnownAddresses: () => new Promise((resolve) => open.push(() => resolve(entries))),
      },
      answerNext: () => open.shift()!(),
    });
  }, known);
  await show(page, "ethereum");
  await show(page, "monero");
  // This answers the request made for ethereum while the form is already on monero. All the known
  // wallets that could be offered are on ethereum, so a picker here would mean the late answer was
  // used.
  await page.evaluate(() => answerNext());
  await show(page, "monero");
  assert.equal(await page.$(".extDestAddressPicker"), null);
});
