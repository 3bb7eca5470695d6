// What a confirmation shows in a window of 1280 × 800 pixels at a high zoom.
import assert from "node:assert/strict";
import { test } from "node:test";
import type * as confirmDepositModule from "../../../app/renderer/lib/swap/confirm-deposit.js";
import type * as sendStatusModule from "../../../app/renderer/lib/send/send-status.js";
import type * as confirmSwapModule from "../../../app/renderer/zano/swap/confirm-swap.js";
import { loadModule, openPage } from "../../support/renderer.js";

declare const sendStatus: typeof sendStatusModule;
declare const confirmDeposit: typeof confirmDepositModule;
declare const confirmSwap: typeof confirmSwapModule;

interface Confirmation {
  file: string;
  module: [file: string, name: string];
  open: () => void;
  /** What the user checks, from top to bottom. */
  checked: [string, string];
}

function openPayment(): void {
  document.getElementById("confirmAmount")!.textContent = "12345.678901234567 qUSD";
  document.getElementById("confirmAddress")!.textContent = "Zx7uJgSxxT".repeat(10);
  sendStatus.openSendConfirmation();
}

const payments = ["zano", "bitcoin", "ethereum", "monero"].map((chain): [string, Confirmation] => [
  `a payment on the ${chain} page`,
  {
    file: `${chain}/index.html`,
    module: ["lib/send/send-status.ts", "sendStatus"],
    open: openPayment,
    checked: ["#confirmAmount", "#confirmAddress"],
  },
]);

const CONFIRMATIONS: Record<string, Confirmation> = {
  ...Object.fromEntries(payments),
  "a swap's deposit": {
    file: "bitcoin/index.html",
    module: ["lib/swap/confirm-deposit.tsx", "confirmDeposit"],
    open: () => {
      const payout = {
        receives: "9.95 ETH",
        recipient: "0x52908400098527886E0F7030069857D2E4169EE7",
        network: "ETH",
      };
      const [amount, fee, total] = ["12345.12345678 BTC", "0.00001234 BTC", "12345.12346912 BTC"];
      const address = "bc1qar0srrr7xfkvy5l643lydnw9re59gtzzwf5mdq";
      void confirmDeposit.confirmDepositPayment({ amount, address, fee, total, payout });
    },
    checked: [".confirmHero > .amount", "#extPayConfirmAddress"],
  },
  "a swap between two assets": {
    file: "zano/index.html",
    module: ["zano/swap/confirm-swap.tsx", "confirmSwap"],
    open: () => {
      const send = { assetId: "zano", amount: "12345.678901234567", ticker: "ZANO" };
      const receive = { assetId: "qusd", amount: "1234567.8901", ticker: "qUSD" };
      const offer = { terms: { send, receive }, getMsLeft: () => 30_000 };
      void confirmSwap.confirmSwap(offer as never, "");
    },
    checked: ["#swapConfirmFromAmount", "#swapConfirmToAmount"],
  },
};

/** Whether an element's first and last line can be seen once the user has scrolled to them. */
function isReadable(element: Element): boolean {
  return [0, -1].every((line) => {
    const range = document.createRange();
    range.selectNodeContents(element);
    const getLine = () => [...range.getClientRects()].at(line)!;
    const dialog = element.closest("dialog")!;
    // As far as needed, like the arrow keys.
    const below = getLine().bottom - dialog.getBoundingClientRect().bottom + 2;
    if (below > 0) dialog.scrollTop += below;
    const { left, right, top, bottom } = getLine();
    return element.contains(document.elementFromPoint((left + right) / 2, (top + bottom) / 2));
  });
}

for (const [name, { file, module, open, checked }] of Object.entries(CONFIRMATIONS)) {
  test(`the confirmation of ${name} can be read at 300% and 400%`, async () => {
    for (const [width, height] of [
      [427, 267],
      [320, 200],
    ] as const) {
      const page = await openPage(file, { isStill: true, width, height });
      await loadModule(page, ...module);
      await page.evaluate(open);
      const dialog = (await page.waitForSelector("dialog[open]"))!;
      assert.equal(await dialog.evaluate(({ scrollTop }) => scrollTop), 0, "It opens further down");
      for (const selector of checked) {
        assert.ok(await dialog.$eval(selector, isReadable), `${selector} is covered at ${width}`);
      }
      const cut = await dialog.evaluate((element) => {
        const { right } = element.querySelector("form")!.getBoundingClientRect();
        const parts = [...element.querySelectorAll("p, dd, button")];
        return parts
          .filter((part) => part.getBoundingClientRect().right > right + 1)
          .map(({ textContent }) => textContent);
      });
      assert.deepEqual(cut, [], `Cut off at ${width}`);
    }
  });
}
