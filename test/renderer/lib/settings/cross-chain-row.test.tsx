/*
 * Plays each row of a table on a page of its own: picks an option for keeping wallets unlocked
 * across networks, answers the password prompt where one is expected, and compares the label, the
 * note and the requests made. A proxy stands in for the bridge and records the name of each method
 * that is called. The configuration is one object that configSet changes, unless the row has it
 * fail. Requests that merely read are left out of the comparison.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { renderToString } from "preact-render-to-string";
import { CrossChainUnlockRow } from "../../../../app/renderer/lib/settings/cross-chain-row.js";
import type * as pageModule from "../../../../app/renderer/lib/settings/cross-chain-row.js";
import { PasswordDialog } from "../../../../app/renderer/lib/session/password-dialog.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const row: typeof pageModule;
declare global {
  /** The requests that change something. */
  var asked: () => unknown[];
}

/**
 * What a row leaves out gets its default in the test: the setting was "never", the pick is "While
 * app is open" and the password is "right one".
 */
interface Choice {
  name: string;
  before?: "never" | "session";
  pick?: "Off" | "While app is open";
  /**
   * Serves as the open wallet's password and as the text typed into the prompt. An empty one means
   * that no wallet is open.
   */
  password?: string;
  /** The user's answer to the password prompt, if one is expected. */
  answer?: "Enter" | "Escape";
  /** The main process's error when saving. */
  refusal?: string;
  /**
   * The label alone if the note is hidden, otherwise "label: note".
   */
  shows: string;
  /** The expected requests to the main process. */
  calls: string[];
}

/**
 * Follow once the setting is in force with a wallet open: after a successful save, or when the
 * option that already applies is picked again.
 */
const CACHED = ["sessionCache", "groupsUpdateMember"];
/**
 * In the rows that fail to save, the label returns to the setting that was in force before.
 * Turning it off clears the vault before saving, so that request is expected even when the save
 * then fails.
 */
const choices: Choice[] = [
  {
    name: "without an open wallet",
    password: "",
    shows: "Off: Unlock a wallet first. Turning this on asks for that wallet's password.",
    calls: [],
  },
  { name: "called off", answer: "Escape", shows: "Off", calls: [] },
  {
    name: "confirmed",
    answer: "Enter",
    shows: "While app is open",
    calls: ["sessionVerify", "configSet", ...CACHED],
  },
  {
    name: "without the main process's consent",
    answer: "Enter",
    refusal: "authorization_required: this operation needs a fresh password confirmation",
    shows: "Off: Not turned on: the wallet did not accept the password confirmation. Try again.",
    calls: ["sessionVerify", "configSet"],
  },
  {
    name: "on a full disk",
    answer: "Enter",
    refusal: "config write failed: The disk is full",
    shows: "Off: Could not save this setting: The disk is full",
    calls: ["sessionVerify", "configSet"],
  },
  { name: "again", before: "session", shows: "While app is open", calls: CACHED },
  {
    name: "off",
    before: "session",
    pick: "Off",
    shows: "Off",
    calls: ["sessionClearVault", "configSet"],
  },
  {
    name: "off, on a full disk",
    before: "session",
    pick: "Off",
    refusal: "The disk is full",
    shows: "While app is open: Could not save this setting: The disk is full",
    calls: ["sessionClearVault", "configSet"],
  },
];

test("keeps passwords only after a confirmation, and shows the setting in force", async () => {
  for (const choice of choices) {
    const { name, before = "never", pick = "While app is open", password = "right one" } = choice;
    const page = await openPage("closing-panel/closing-panel.html");
    await page.evaluate(
      (markup, config, refusal) => {
        document.body.innerHTML = markup;
        // Methods without an entry here are recorded too and resolve to undefined.
        const methods: Record<string, (value?: object) => unknown> = {
          onConfigChange() {},
          configGet: () => config,
          configSet(change) {
            // Thrown within the proxy's async function, so the page sees a rejected promise, and
            // the configuration stays as it was.
            if (refusal) throw new Error(refusal);
            return Object.assign(config, change);
          },
          // Approves any password, so a row with a refusal fails at the save and not at the
          // prompt.
          sessionVerify: () => ({ ok: true }),
        };
        const questions = ["onConfigChange", "configGet", "groupsStatus"];
        globalThis.asked = () =>
          requests.flatMap(([method]) => (questions.includes(method as string) ? [] : [method]));
        // Answers to any method name, so a request that nobody expected is recorded as well and
        // fails the comparison at the end.
        globalThis.zano = new Proxy({} as typeof zano, {
          get: (_, method: string) => async (value?: object) => {
            requests.push([method, value]);
            return methods[method]?.(value);
          },
        });
      },
      renderToString(
        <>
          <CrossChainUnlockRow />
          <PasswordDialog />
        </>,
      ),
      { crossChainUnlock: before },
      choice.refusal,
    );
    await loadModule(page, "lib/settings/cross-chain-row.tsx", "row");
    await page.evaluate(async (open) => {
      const getWalletFile = () => "/wallets/a.btcw";
      row.initCrossChainUnlock({ getPassword: () => open, getWalletFile });
      row.showCrossChainUnlock(await zano.configGet());
      // Drops what the start of the row requested, so that the comparison covers the user's choice
      // alone.
      requests.length = 0;
    }, password);
    await page.click(".assetDropdownTrigger");
    await page.locator(`.assetOption ::-p-text(${pick})`).click();
    if (choice.answer) {
      await page.waitForSelector("#pwdConfirmDialog[open]");
      await page.type("#pwdConfirmInput", password);
      // The password is typed even before Escape, so the row that is called off shows that a typed
      // password alone turns nothing on.
      await page.keyboard.press(choice.answer);
    }
    // Waits for the number of requests as well as the text, because some can follow after the
    // label has changed. More than expected also ends the wait, and the comparison below then
    // reports them.
    await page.waitForFunction(
      (shows, count) => {
        const value = document.querySelector(".assetTriggerLabel")!.textContent;
        const note = document.querySelector<HTMLElement>("#crossChainNote")!;
        const isShown = shows === (note.hidden ? value : `${value}: ${note.textContent}`);
        return isShown && asked().length >= count;
      },
      {},
      choice.shows,
      choice.calls.length,
    );
    assert.deepEqual(await page.evaluate(() => asked()), choice.calls, name);
  }
});
