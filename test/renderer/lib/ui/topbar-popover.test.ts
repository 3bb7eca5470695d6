import assert from "node:assert/strict";
import { test } from "node:test";
import type { KeyInput, Page } from "puppeteer-core";
import type * as pageModule from "../../../../app/renderer/lib/ui/topbar-popover.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const popover: typeof pageModule;
declare global {
  var menu: pageModule.TopbarPopover;
}

/** A menu below a button, on a page long enough to scroll. */
async function open(): Promise<Page> {
  const page = await openPage("showcase/showcase.html");
  await loadModule(page, "lib/ui/topbar-popover.ts", "popover");
  await page.evaluate(() => {
    document.body.innerHTML = `
      <button id="button" style="position: fixed; top: 10px; right: 100px; height: 30px">Wallets</button>
      <input style="position: fixed; top: 500px">
      <dialog>Not modal</dialog>`;
    const button = document.getElementById("button")!;
    globalThis.menu = popover.createTopbarPopover({ button, ariaLabel: "Wallets" });
    menu.menu.innerHTML = `
      <button class="topbarMenuSection">first</button>
      <div hidden><button class="topbarMenuItem">collapsed</button></div>
      <button class="topbarMenuItem" disabled>disabled</button>
      <button class="topbarMenuItem">last</button>`;
    button.addEventListener("click", menu.toggle);
    document.querySelector("dialog")!.show();
  });
  return page;
}

const isOpen = (page: Page) => page.evaluate(() => menu.isOpen());

test("the menu opens below its button, which also closes it", async () => {
  const page = await open();
  await page.click("#button");
  const place = await page.evaluate(() => {
    const { top, right } = menu.menu.getBoundingClientRect();
    const button = document.getElementById("button")!;
    return [top, right - button.getBoundingClientRect().right, button.ariaExpanded];
  });
  assert.deepEqual(place, [48, 0, "true"]);
  await page.click("#button");
  assert.equal(await isOpen(page), false);
  assert.equal(await page.$eval("#button", (button) => button.ariaExpanded), "false");
});

test("a menu without room below its button opens above it", async () => {
  const page = await open();
  await page.$eval("#button", (button) =>
    button.setAttribute("style", "position: fixed; top: 700px"),
  );
  await page.click("#button");
  const bottom = await page.evaluate(() => menu.menu.getBoundingClientRect().bottom);
  assert.equal(Math.round(bottom), 692);
});

test("the arrow keys, Home and End move between the enabled rows", async () => {
  const page = await open();
  const walk = async (...keys: KeyInput[]) => {
    await page.evaluate(() => (document.activeElement as HTMLElement).blur());
    const seen = [];
    for (const key of keys) {
      await page.keyboard.press(key);
      seen.push(await page.evaluate(() => document.activeElement!.textContent));
    }
    return seen;
  };
  await page.click("#button");
  assert.deepEqual(await walk("ArrowDown", "ArrowDown", "ArrowDown"), ["first", "last", "first"]);
  assert.deepEqual(await walk("ArrowUp", "ArrowUp", "ArrowUp"), ["last", "first", "last"]);
  assert.deepEqual(await walk("End", "Home", "End"), ["last", "first", "last"]);
  assert.deepEqual(await walk("l", "a", "Home", "L"), ["last", "last", "first", "last"]);
});

test("Escape closes the menu, but not the dialog behind it", async () => {
  const page = await open();
  await page.evaluate(() => {
    const dialog = document.querySelector("dialog")!;
    dialog.close();
    dialog.showModal();
    menu.show();
  });
  await page.keyboard.press("Escape");
  assert.equal(await isOpen(page), false);
  assert.notEqual(await page.$("dialog[open]"), null);
  await page.keyboard.press("Escape");
  assert.equal(await page.$("dialog[open]"), null);
});

test("a click elsewhere, a resize or another window closes the menu", async () => {
  const page = await open();
  const ends = [
    () => page.mouse.click(300, 500),
    () => page.setViewport({ width: 1000, height: 800 }),
    () => page.evaluate(() => dispatchEvent(new Event("blur"))),
    () => page.focus("input"),
  ];
  for (const end of ends) {
    await page.evaluate(() => menu.show());
    await page.click(".topbarMenuSection");
    assert.equal(await isOpen(page), true);
    await end();
    await page.waitForFunction(() => !menu.isOpen());
  }
});
