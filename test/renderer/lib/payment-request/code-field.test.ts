import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type * as fieldModule from "../../../../app/renderer/lib/payment-request/code-field.js";
import { paste } from "../../../support/paste.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const codes: typeof fieldModule;
declare global {
  /** The events that reached the field's listeners. */
  var seen: string[];
}

const ADDRESS = "bc1qar0srrr7xfkvy5l643lydnw9re59gtzzwf5mdq";
const CODE = `bitcoin:${ADDRESS}?amount=0.5`;
const FOREIGN = "litecoin:LAb";
const REFUSAL = "This code is for Litecoin, but this field needs a Bitcoin address.";

/** A page with a field for Bitcoin addresses and a plain one. */
async function open(): Promise<Page> {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "lib/payment-request/code-field.ts", "codes");
  await page.evaluate(() => {
    document.body.innerHTML = `<input id="address"><p id="refusal"></p><input id="next">`;
    const field = document.querySelector<HTMLInputElement>("#address")!;
    globalThis.seen = [];
    field.addEventListener("input", () => seen.push(field.value));
    codes.takeCodes(field, () => ({
      network: "BTC",
      kind: "send",
      refuse: (reason) => (document.querySelector("#refusal")!.textContent = reason),
    }));
  });
  return page;
}

const read = (page: Page) =>
  page.evaluate(() => [
    document.querySelector<HTMLInputElement>("#address")!.value,
    document.querySelector("#refusal")!.textContent,
  ]);

/** Drags text from the page into the field. */
async function drop(page: Page, text: string): Promise<void> {
  await page.evaluate((dragged) => {
    document.body.insertAdjacentHTML("beforeend", `<p id="dragged"></p>`);
    const source = document.querySelector("#dragged")!;
    source.textContent = dragged;
    getSelection()!.selectAllChildren(source);
  }, text);
  const [from, to] = await page.evaluate(() =>
    ["#dragged", "#address"].map((selector) => {
      const { left, top, height } = document.querySelector(selector)!.getBoundingClientRect();
      return { x: left + 10, y: top + height / 2 };
    }),
  );
  await page.mouse.move(from!.x, from!.y);
  await page.mouse.down();
  await page.mouse.move(to!.x, to!.y, { steps: 10 });
  await page.mouse.up();
}

test("a code fills the field however it is entered, and never shows half-read", async () => {
  const ways: Record<string, (page: Page, text: string) => Promise<void>> = {
    pasted: (page, text) => paste(page, "address", text),
    dropped: drop,
    async typed(page, text) {
      await page.type("#address", text);
      assert.deepEqual(await read(page), [text, ""], "was read before it was whole");
      await page.focus("#next");
    },
    async entered(page, text) {
      await page.type("#address", text);
      await page.keyboard.press("Enter");
    },
  };
  for (const [way, bring] of Object.entries(ways)) {
    const page = await open();
    await bring(page, CODE);
    assert.deepEqual(await read(page), [ADDRESS, ""], way);
    if (way === "pasted" || way === "dropped") {
      assert.deepEqual(await page.evaluate(() => seen), [ADDRESS], way);
    }
    await page.$eval("#address", (field) => ((field as HTMLInputElement).value = ""));
    await bring(page, FOREIGN);
    assert.deepEqual(await read(page), [FOREIGN, REFUSAL], way);
  }
});

test("a code replaces the field's text, and other texts stay as they are", async () => {
  const page = await open();
  await paste(page, "address", "@alice");
  await page.focus("#next");
  assert.deepEqual(await read(page), ["@alice", ""]);
  // The cursor is behind the alias, and the code still replaces it instead of being appended.
  await paste(page, "next", CODE);
  await page.$eval("#next", (field) => (field as HTMLInputElement).select());
  await page.keyboard.press("KeyC", { commands: ["Copy"] });
  await page.focus("#address");
  await page.keyboard.press("End");
  await page.keyboard.press("KeyV", { commands: ["Paste"] });
  assert.deepEqual(await read(page), [ADDRESS, ""]);
});

test("an address that was copied with blanks in it shows without them, to the field's listeners too", async () => {
  const page = await open();
  const split = `${ADDRESS.slice(0, 20)}\n${ADDRESS.slice(20)}`;
  await paste(page, "address", split);
  assert.deepEqual(await read(page), [ADDRESS, ""]);
  await paste(page, "address", `bitcoin:${split}?amount=0.5&label=Two words`);
  assert.deepEqual(await read(page), [ADDRESS, ""]);
  assert.deepEqual(await page.evaluate(() => seen), [ADDRESS, ADDRESS]);
  for (const other of [`${split.replace("\n", " ")} ${ADDRESS}`, "name .eth", " @alice"]) {
    await paste(page, "address", other);
    assert.deepEqual(await read(page), [other, ""]);
  }
});
