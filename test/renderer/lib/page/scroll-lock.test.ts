import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type * as pageModule from "../../../../app/renderer/lib/page/scroll-lock.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const scrollLock: typeof pageModule;

async function open(): Promise<Page> {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "lib/page/scroll-lock.ts", "scrollLock");
  await page.evaluate(() => {
    document.body.innerHTML = `<div style="height: 5000px"></div>
      <dialog id="one"><button>Ok</button></dialog><dialog id="two"></dialog>
      <div id="unlockOverlay" class="overlay hidden"></div>`;
    scrollTo(0, 700);
    scrollLock.initDialogScrollLock();
  });
  return page;
}

/** The page's position at the next paint, and whether scrolling is locked. */
const look = (page: Page) =>
  page.evaluate(
    () =>
      new Promise((resolve) =>
        requestAnimationFrame(() => {
          const top = Math.round(document.body.getBoundingClientRect().top);
          resolve([top, document.body.style.position === "fixed"]);
        }),
      ),
  );

test("the page doesn't scroll behind dialogs and overlays, and keeps its position", async () => {
  const page = await open();
  assert.deepEqual(await look(page), [-700, false]);
  const run = (action: string) => page.evaluate(action).then(() => look(page));
  assert.deepEqual(await run("one.showModal()"), [-700, true]);
  assert.deepEqual(await run("two.showModal()"), [-700, true]);
  assert.deepEqual(await run("two.close()"), [-700, true]);
  await page.keyboard.press("Escape");
  assert.deepEqual(await look(page), [-700, false]);
  assert.deepEqual(await run("unlockOverlay.classList.remove('hidden')"), [-700, true]);
  assert.deepEqual(await run("unlockOverlay.classList.add('hidden')"), [-700, false]);
  assert.deepEqual(await run("one.showModal()"), [-700, true]);
  assert.deepEqual(await run("one.remove()"), [-700, false]);
});

test("locks scrolling before the first frame that shows the dialog", async () => {
  const page = await open();
  const isHeld = await page.evaluate(
    () =>
      new Promise((resolve) => {
        requestAnimationFrame(() => resolve(document.body.style.position === "fixed"));
        document.querySelector("dialog")!.showModal();
      }),
  );
  assert.equal(isHeld, true);
});
