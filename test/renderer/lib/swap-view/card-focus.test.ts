/*
 * Checks in a browser page that redrawing the order card doesn't lose the keyboard focus.
 * openCard() hands the card to keepCardFocus(), and each change of the card then goes through the
 * function that it returns. A new state without the focused element passes the focus to its
 * data-first-focus heading, as long as the focus was still in the card.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type * as cardFocus from "../../../../app/renderer/lib/swap-view/card-focus.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const focus: typeof cardFocus;
declare let drawCard: (draw: () => void) => void;

const ORDER = `
  <h3 data-first-focus tabindex="-1" id="order">Send the deposit</h3>
  <button id="leave">New swap</button>
  <button id="pay">Send from this wallet</button>`;
const RESULT = `<h3 data-first-focus tabindex="-1" id="result">Swap complete</h3>`;

async function openCard() {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "../../app/renderer/lib/swap-view/card-focus.ts", "focus");
  await page.evaluate((order) => {
    document.body.innerHTML = `<section id="card">${order}</section><dialog><button>Cancel</button></dialog><button id="elsewhere"></button>`;
    // The assignment makes drawCard a global of the page, where the later evaluate calls find it.
    drawCard = focus.keepCardFocus(document.querySelector("#card")!);
  }, ORDER);
  return {
    page,
    draw: (markup: string) =>
      page.evaluate((html) => {
        drawCard(() => (document.querySelector("#card")!.innerHTML = html));
      }, markup),
    readFocus: () => page.evaluate(() => document.activeElement!.id),
  };
}

test("a cancelled payment returns the focus to its button", async () => {
  const { page, readFocus } = await openCard();
  await page.focus("#pay");
  await page.evaluate(async () => {
    const pay = document.querySelector<HTMLButtonElement>("#pay")!;
    const dialog = document.querySelector("dialog")!;
    drawCard(() => (pay.disabled = true));
    dialog.showModal();
    // The close event comes after close() has returned, so its listener is added first and awaited
    // before the button is enabled again.
    const closed = new Promise((resolve) => dialog.addEventListener("close", resolve));
    dialog.close();
    await closed;
    drawCard(() => (pay.disabled = false));
  });
  assert.equal(await readFocus(), "pay");
});

test("the card's next state takes the focus, unless the user has left the card", async () => {
  const { page, draw, readFocus } = await openCard();
  await page.focus("#leave");
  await draw(RESULT);
  assert.equal(await readFocus(), "result");

  for (const [name, leave] of [
    ["elsewhere", () => page.focus("#elsewhere")],
    ["", () => page.evaluate(() => (document.activeElement as HTMLElement).blur())],
  ] as const) {
    // The pass before left the result on the card, which has no button to focus. The empty name
    // stands for the body, which is the active element after blur().
    await draw(ORDER);
    await page.focus("#leave");
    await leave();
    await draw(RESULT);
    assert.equal(await readFocus(), name);
  }
});
