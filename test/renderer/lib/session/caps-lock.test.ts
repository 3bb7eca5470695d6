/*
 * Sends key events with and without Caps Lock to the unlock prompt's password field and reads the
 * notice that the style sheet draws after its label.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { openBitcoinPage, WALLET } from "../../../support/bitcoin-page.js";

test("the label of the password field that has the focus says that Caps Lock is on", async () => {
  const page = await openBitcoinPage({
    config: { bitcoin: { lastWalletPath: WALLET, electrumServers: [], autoSelectNode: true } },
  });
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  const press = (key: string, modifierCapsLock: boolean) =>
    page.$eval(
      "#unlockPassword",
      (field, init) => {
        // modifierCapsLock is what getModifierState("CapsLock") reports for the event. It bubbles,
        // so a listener further up hears it too.
        field.dispatchEvent(new KeyboardEvent("keydown", { ...init, bubbles: true }));
        return getComputedStyle(field.closest(".field")!.querySelector("label")!, "::after")
          .content;
      },
      { key, modifierCapsLock },
    );
  // "none" is the computed content while nothing is drawn. The third press proves that the notice
  // goes away again.
  assert.equal(await press("a", false), "none");
  assert.match(await press("A", true), /Caps Lock is on/);
  assert.equal(await press("a", false), "none");
});
