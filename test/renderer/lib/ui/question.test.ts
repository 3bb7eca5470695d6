import assert from "node:assert/strict";
import { test } from "node:test";
import type * as pageModule from "../../../../app/renderer/lib/ui/question.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const question: typeof pageModule;
declare global {
  var unasked: Promise<boolean>;
}

test("a question that comes up by itself isn't answered by what the user is typing", async () => {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "lib/ui/question.tsx", "question");
  const ask = (isUnasked: boolean) =>
    page.evaluate((value) => {
      const words = { title: "Share?", text: "", yes: "Share", isUnasked: value };
      globalThis.unasked = question.askYesOrNo({ id: `unasked-${value}`, ...words });
    }, isUnasked);
  await ask(true);
  await page.keyboard.type("1 a\n");
  await page.mouse.click(5, 5);
  assert.notEqual(await page.$("dialog[open]"), null);
  await page.keyboard.press("Escape");
  assert.equal(await page.evaluate(() => unasked), false);

  await ask(false);
  await page.keyboard.press("Enter");
  assert.equal(await page.evaluate(() => unasked), true);
});
