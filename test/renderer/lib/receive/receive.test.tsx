/*
 * Runs the receive cards in a browser page and checks which QR code and caption they show. The
 * markup is rendered by the test and put into the page before createReceive is called. The QR
 * request is replaced by promises that the test ends through answerQr, so answers can come late or
 * out of order. Each round starts with showAddress.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { renderToString } from "preact-render-to-string";
import type { Page } from "puppeteer-core";
import { AddressCard, RequestCard } from "../../../../app/renderer/lib/receive/receive.js";
import type * as receiveModule from "../../../../app/renderer/lib/receive/receive.js";
import { loadModule, openPage } from "../../../support/renderer.js";

/**
 * Exists only in the page, where loadModule provides it; functions given to evaluate run there and
 * can't reach the test's imports.
 */
declare const receiving: typeof receiveModule;
declare global {
  var receive: ReturnType<typeof receiveModule.createReceive>;
  /** Ends the pending request for a text's code. */
  var answerQr: Record<string, (answer: object) => void>;
}

let page: Page;

/** A page whose links may leave the amount out, and whose QR codes come from the test. */
beforeEach(async () => {
  page = await openPage("start/get-started.html");
  await loadModule(page, "lib/receive/receive.tsx", "receiving");
  const markup = (
    <>
      <AddressCard alt="Receive QR" logo="btc.svg" caption="Scan to send BTC" />
      <RequestCard hint="Pre-fill an amount.">
        <input id="recvRequestAmount" />
        <input id="recvRequestName" />
      </RequestCard>
    </>
  );
  await page.evaluate((html) => {
    document.body.innerHTML = html;
    globalThis.answerQr = {};
    // Files the resolve function under the requested text, so a test can end the requests in
    // whatever order it likes.
    const walletQr = (text: string) => new Promise((resolve) => (answerQr[text] = resolve));
    Object.assign(globalThis, { zano: { walletQr } });
    globalThis.receive = receiving.createReceive({
      fields: ["recvRequestAmount", "recvRequestName"],
      readRequest(address, amount) {
        const name = document.querySelector<HTMLInputElement>("#recvRequestName")!.value;
        const request = amount + name;
        // An amount or a name is enough for a link; with neither, the link is an empty string.
        return { link: request && `bitcoin:${address}?${request}`, ticker: "BTC" };
      },
      scheme: "bitcoin:",
      onSessionChange() {},
    });
  }, renderToString(markup));
});

const show = (address: string) => page.evaluate((text) => receive.showAddress(text), address);
const answer = (text: string, given: object) =>
  page.evaluate((asked, value) => answerQr[asked]!(value), text, given);
const code = () =>
  page.$eval("#receiveQr", (frame) => [
    frame.querySelector(".qrImg")!.getAttribute("src"),
    frame.classList.contains("loading"),
  ]);

test("shows the code that was requested last, or none", async () => {
  await show("first");
  await show("second");
  await answer("bitcoin:second", { ok: true, dataUrl: "data:,2" });
  // The older request is answered last, and its code must not replace the newer one.
  await answer("bitcoin:first", { ok: true, dataUrl: "data:,1" });
  assert.deepEqual(await code(), ["data:,2", false]);

  await show("third");
  assert.equal((await code())[1], true);
  // A failed request must leave no picture, because the previous code belongs to another address.
  await answer("bitcoin:third", { ok: false, error: "Too long" });
  assert.deepEqual(await code(), [null, false]);

  await show("fourth");
  // An empty address withdraws the request, so the answer that follows is dropped.
  await show("");
  await answer("bitcoin:fourth", { ok: true, dataUrl: "data:,4" });
  assert.deepEqual(await code(), [null, false]);
});

test("the caption names the requested amount, and nothing else", async () => {
  // Amounts are rounded to eight decimals, which turns 0.000000001 into 0. A comma can be a
  // decimal sign, as in "0,5", but "1,000" could mean one or a thousand, so the caption names no
  // amount.
  const cases = [
    ["", "", "Scan to send BTC"],
    ["", "John", "Scan to send BTC"],
    ["1234.123456789", "", "Scan to pay 1,234.12345679 BTC"],
    ["0.000000001", "John", "Scan to pay 0 BTC"],
    ["0,5", "", "Scan to pay 0.5 BTC"],
    ["1,000", "", "Scan to send BTC"],
  ] as const;
  for (const [amount, name, caption] of cases) {
    const shown = await page.evaluate(
      (...typed) => {
        // Setting a value from code fires no input event, so showAddress has to read the fields
        // itself.
        ["recvRequestAmount", "recvRequestName"].forEach((id, index) => {
          document.querySelector<HTMLInputElement>(`#${id}`)!.value = typed[index]!;
        });
        receive.showAddress("bc1q");
        return document.getElementById("receiveQrCaption")!.textContent;
      },
      amount,
      name,
    );
    assert.equal(shown, caption);
  }
});
