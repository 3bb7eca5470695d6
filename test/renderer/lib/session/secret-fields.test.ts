/*
 * Fills a handful of secret fields, runs one step that should clear some of them, and records
 * which still hold something. The ids passed to createSecretForms and the elements passed to add
 * end up in the same named forms.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type * as pageModule from "../../../../app/renderer/lib/session/secret-fields.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const secretFields: typeof pageModule;

test("clears secrets when their view is left", async () => {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "lib/session/secret-fields.ts", "secretFields");
  const seen = await page.evaluate(() => {
    document.body.innerHTML = `<input id="seed"><textarea id="phrase"></textarea>
      <input id="password"><p id="words"></p><input id="group">`;
    const get = (id: string) => document.getElementById(id) as HTMLInputElement;
    const fill = () => {
      for (const id of ["seed", "phrase", "password", "group"]) get(id).value = "x";
      get("words").innerHTML = "<b>x</b>";
    };
    // A paragraph has no value, so its child elements are counted instead; that is why fill puts a
    // <b> into it.
    const left = () =>
      ["seed", "phrase", "password", "words", "group"]
        .filter((id) => get(id).value || get(id).childElementCount)
        .join(" ");
    // One id has no element here, and a null field is added below. Neither may throw.
    const forms = secretFields.createSecretForms({
      restoreWallet: ["seed", "phrase", "notOnThisPage"],
      seedBackup: ["words"],
    });
    forms.add("restoreWallet", get("group"));
    forms.add("addWallet", get("password"));
    forms.add("addWallet", null);

    // Showing restoreWallet spares that form and clears the other two, which leaves "seed phrase
    // group". Clearing addWallet empties just the password. The view "wallet" has no form of its
    // own, so nothing is spared.
    const steps = [
      () => forms.viewShown("restoreWallet"),
      () => forms.clear("addWallet"),
      () => forms.viewShown("wallet"),
      () => forms.clearAll(),
      () => dispatchEvent(new PageTransitionEvent("pagehide")),
    ];
    // Refilled before each step, so a result shows the effect of that step alone.
    return steps.map((step) => {
      fill();
      step();
      return left();
    });
  });
  assert.deepEqual(seen, ["seed phrase group", "seed phrase words group", "", "", ""]);
});
