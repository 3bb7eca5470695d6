/*
 * Drives the address tip with mouse and keys in a page and checks its text, size, position and
 * closing. `open` puts two elements with tips into the page, and `readTip` waits until a tip is
 * showing and measures it. Each test opens a page of its own, so what one leaves behind can't
 * reach the next. The expected pixels follow from the 900 by 600 window and the places given to
 * the elements in `open`, so a change to either changes the expected numbers too.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type * as pageModule from "../../../../app/renderer/lib/addresses/address-tip.js";
import { loadModule, openPage } from "../../../support/renderer.js";

/**
 * The variable exists only inside the page, so it can be used only in functions handed to
 * `page.evaluate`.
 */
declare const addressTip: typeof pageModule;

/**
 * `:popover-open` leaves out a tip that is closed but still in the document, so a missing match
 * means that no tip is showing.
 */
const TIP = ".addressTip:popover-open";
/**
 * The two lengths lie on both sides of the limit for one line. The tip gives 56 characters a width
 * of 56.5ch, and splits 57 over two lines of 29.5ch, since half of 57 rounded up is 29.
 */
const LONG = "L".repeat(57);
const SHORT = "S".repeat(56);

/** An address in the top left corner, and one at the right edge inside a tall row. */
async function open(): Promise<Page> {
  const page = await openPage("showcase/showcase.html", { width: 900, height: 600 });
  await loadModule(page, "lib/addresses/address-tip.ts", "addressTip");
  // The page shows tips itself; rewriting its document removes those listeners, and the styles are put back.
  await page.evaluate(() => {
    // This has to be read before `document.open()` empties the document.
    const styles = document.querySelector("link[rel=stylesheet]")!.outerHTML;
    document.open();
    document.write(`<!doctype html>${styles}<body>`);
    document.close();
  });
  // The stylesheet loads again after the rewrite, and a tip measured before that would have the
  // wrong size.
  await page.waitForFunction(() => document.styleSheets.length > 0);
  await page.evaluate(
    (long, short) => {
      document.body.innerHTML = `
        <div id="corner" title="old" style="position: absolute; top: 0; left: 0">LL…LL</div>
        <button id="row" style="position: absolute; top: 300px; right: 0; height: 90px">
          <span id="edge">SS…SS</span>
        </button>`;
      const [corner, edge, row] = ["corner", "edge", "row"].map((id) =>
        document.getElementById(id)!,
      );
      addressTip.setAddressTip(corner!, ` ${long} `);
      addressTip.setAddressTip(edge!, short, { row });
    },
    LONG,
    SHORT,
  );
  return page;
}

async function readTip(page: Page) {
  const tip = await page.waitForSelector(TIP);
  return tip!.evaluate((element) => {
    const { top, bottom, left, right } = element.getBoundingClientRect();
    const { width } = (element as HTMLElement).style;
    const text = element.firstChild!;
    // A range around the text has one rectangle for each line of it, while the element itself
    // would give a single box however often its text wraps.
    const range = document.createRange();
    range.selectNode(text);
    const lines = range.getClientRects().length;
    return { text: text.textContent, width, lines, top, bottom, left, right };
  });
}

test("the mouse shows the last address it reached, in full and inside the window", async () => {
  const page = await open();
  await page.hover("#edge");
  await page.hover("#corner");
  const { text, width, lines, top, left } = await readTip(page);
  assert.deepEqual(
    { text, width, lines, left },
    { text: LONG, width: "29.5ch", lines: 2, left: 8 },
  );
  const corner = await page.$eval("#corner", (element) => element.getBoundingClientRect().bottom);
  // The tip starts 8 pixels below its element. It also keeps 8 pixels from the window's side,
  // which is why `left` is 8 for an element at 0.
  assert.equal(top, Math.round(corner + 8));
  // With the old `title` in place, the browser would show a tooltip of its own beside the tip.
  assert.equal(await page.$("[title]"), null);

  await page.hover("#edge");
  const edge = await readTip(page);
  assert.deepEqual([edge.text, edge.width, edge.lines], [SHORT, "56.5ch", 1]);
  // The tip ends 8 pixels from the window's right side, 900 - 8 = 892, and 8 above the row, 300 -
  // 8 = 292. Measured from the small address inside the row, it would cover part of the row.
  assert.ok(Math.abs(edge.right - 892) <= 1 && Math.abs(edge.bottom - 292) <= 1);

  await page.evaluate(() => addressTip.setAddressTip(document.getElementById("edge")!, " "));
  assert.equal(await page.$(`${TIP}, #edge[data-full-address], #edge[aria-description]`), null);
});

test("the tip closes with anything that makes it pointless", async () => {
  const page = await open();
  const ends = [
    () => page.keyboard.press("Escape"),
    () => page.mouse.click(5, 5),
    () => page.setViewport({ width: 901, height: 600 }),
    () => page.hover("#row"),
    () => page.evaluate(() => document.getElementById("corner")!.classList.add("hidden")),
  ];
  for (const end of ends) {
    await page.hover("#corner");
    await readTip(page);
    await end();
    await page.waitForFunction((tip) => !document.querySelector(tip), {}, TIP);
    // The pointer has to leave `#corner`, or the next hover wouldn't enter it again. The case that
    // hides `#corner` comes last because nothing shows it again.
    await page.mouse.move(400, 500);
  }
});

test("a row shows its address when the keyboard focuses it, but not when the mouse does", async () => {
  const page = await open();
  const description = () => page.$eval("#row", (row) => row.getAttribute("aria-describedby"));
  // The row is the page's only element that Tab can reach, so one press focuses it.
  await page.keyboard.press("Tab");
  assert.equal(await description(), "addressTip");
  assert.equal((await readTip(page)).text, SHORT);

  await page.mouse.click(400, 500);
  assert.equal(await page.$(TIP), null);
  assert.equal(await description(), null);
  // This point is in the row's lower right corner, away from the address in its middle, so the
  // click focuses the row without the pointer reaching the address.
  await page.mouse.click(895, 385);
  assert.equal(await page.evaluate(() => document.activeElement!.id), "row");
  assert.equal(await description(), null);
});
