/*
 * Checks in a browser page which QR code a deposit shows, and when it shows none. A replacement
 * for `walletQr` records the requests or holds their answers back, so the tests decide when a code
 * arrives. It has to be in place before `showOrder` draws, because drawing is what asks for the
 * code.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { loadModule, openPage } from "../../../../support/renderer.js";
import type * as orderPage from "../order-page.js";

declare const orders: typeof orderPage;
/** Runs in the page: answers the request for a text's QR code. */
declare const answerQr: (text: string, answer: object) => Promise<void>;

test("a deposit with a memo shows no QR code, and copies the memo by itself", async () => {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "../../test/renderer/lib/swap-view/order-page.tsx", "orders");
  const shown = await page.evaluate(async () => {
    const requested: string[] = [];
    const copied: string[] = [];
    const walletQr = async (text: string) => {
      requested.push(text);
      return { ok: true, dataUrl: "data:," };
    };
    Object.assign(globalThis, { zano: { walletQr } });
    // Records what would be copied, so the test doesn't depend on access to the real clipboard.
    navigator.clipboard.writeText = async (text) => void copied.push(text);
    document.body.replaceChildren();
    orders.showOrder("rShared", "1849203375");
    document.querySelector<HTMLElement>("#btnExtCopyDepositMemo")!.click();
    // Leaves time for a request that shouldn't come; without the wait, `requested` might be empty
    // just because it was read too early.
    await new Promise((resolve) => setTimeout(resolve, 50));
    const code = document.querySelector(".qrFigure")!;
    return {
      requested,
      copied,
      images: code.querySelectorAll("img").length,
      text: code.textContent,
    };
  });
  assert.deepEqual(shown, {
    requested: [],
    copied: ["1849203375"],
    images: 0,
    text: "Enter address and memo by hand",
  });
});

test("the QR code belongs to the order on the card, however late an earlier one arrives", async () => {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "../../test/renderer/lib/swap-view/order-page.tsx", "orders");
  await page.evaluate(() => {
    // Keeps the `resolve` of every request under its text. `answerQr` can therefore answer them in
    // another order than they were made, but throws for a text that wasn't requested.
    const waiting = new Map<string, (answer: object) => void>();
    const walletQr = (text: string) => new Promise((resolve) => waiting.set(text, resolve));
    const answerQr = async (text: string, answer: object) => {
      waiting.get(text)!(answer);
      await new Promise((resolve) => setTimeout(resolve, 20));
    };
    Object.assign(globalThis, { zano: { walletQr }, answerQr });
    document.body.replaceChildren();
  });
  const show = (address: string) =>
    page.evaluate(async (shown) => {
      orders.showOrder(shown);
      await new Promise((resolve) => setTimeout(resolve, 50));
    }, address);
  // Reads the image's address if there is one, and otherwise the text in its place, which is empty
  // while a code is awaited.
  const read = () =>
    page.$eval("#extDepositQr", (box) => box.querySelector("img")?.src ?? box.textContent);
  const draw = (text: string) =>
    page.evaluate((of) => answerQr(of, { ok: true, dataUrl: `data:,${of}` }), text);

  await show("first");
  await show("second");
  await draw("first");
  // The answer for "first" comes while the card shows "second". Drawing it would make the user pay
  // to the address of another order.
  assert.equal(await read(), "");
  await draw("second");
  assert.equal(await read(), "data:,second");

  await show("third");
  // The code of "second" has to go as soon as the address changes, not when the next answer
  // arrives.
  assert.equal(await read(), "");
  await page.evaluate(() => answerQr("third", { ok: false, error: "no" }));
  assert.equal(await read(), "QR unavailable");
  await show("");
  assert.equal(await read(), "Awaiting address");
});
