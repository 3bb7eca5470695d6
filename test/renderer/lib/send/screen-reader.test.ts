// What a screen reader says about a payment, by the browser's own account of the page.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { CHAINS } from "../../../../app/contract/networks.js";
import { openPage } from "../../../support/renderer.js";

async function describe(page: Page, selector: string): Promise<string[]> {
  const element = (await page.$(selector))!;
  const node = await page.accessibility.snapshot({ root: element, interestingOnly: false });
  return [node!.role, node!.description ?? ""];
}

for (const chain of CHAINS) {
  test(`${chain}: the amount's field isn't described by hidden hints, and the confirmation says what is paid`, async () => {
    const page = await openPage(`${chain}/index.html`, { isStill: true });
    await page.evaluate(() => {
      document.getElementById("sendView")!.classList.remove("hidden");
      document.getElementById("unlockOverlay")!.classList.add("hidden");
      const texts = {
        sendSweepHint: "Sending everything.",
        confirmAmount: "0.5 XYZ",
        confirmContactName: "Marta",
        confirmAddress: "address1",
      };
      for (const [id, text] of Object.entries(texts)) {
        document.getElementById(id)?.replaceChildren(text);
      }
    });
    assert.deepEqual(await describe(page, "#sendAmount"), ["textbox", ""]);
    await page.evaluate(() => {
      document.querySelector<HTMLDialogElement>("#sendConfirmDialog")!.showModal();
    });
    const confirmation = ["alertdialog", "0.5 XYZ To address1"];
    assert.deepEqual(await describe(page, "#sendConfirmDialog"), confirmation);
  });
}
