/*
 * Follows the reveal of a seed from the button through the password prompt to the panel, in a
 * browser page where the test plays the main process. Verifying the password and fetching the
 * secrets both go through ask, which logs the request and leaves its promise open until answerSeed
 * ends it. That lets a test close the dialog or lock the session between a request and its answer.
 * The order is fixed: button, password, verify, fetch, panel.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { renderToString } from "preact-render-to-string";
import type { Page } from "puppeteer-core";
import { SeedPanel } from "../../../../app/renderer/lib/seed/seed-panel.js";
import type * as revealModule from "../../../../app/renderer/lib/seed/seed-reveal.js";
import { SeedWarning } from "../../../../app/renderer/lib/seed/seed-warning.js";
import type * as sessionModule from "../../../../app/renderer/lib/session/session.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const seedReveal: typeof revealModule;
declare const pageSession: typeof sessionModule;
declare global {
  var session: ReturnType<typeof sessionModule.createSession>;
  /** Ends the pending request to the main process. */
  var answerSeed: (answer: object | Error) => void;
  var copied: string[];
}

/**
 * The entry with hasNoCopy is shown without a copy button, so copying everything gives two values
 * for three secrets.
 */
const SECRETS = [
  { key: "seed", label: "Recovery phrase", id: "skSeedWords" },
  { key: "address", label: "Receiving address", id: "skAddress" },
  { key: "derivation", label: "Derivation", id: "skDerivation", hasNoCopy: true },
];
/**
 * The stray blanks in the seed are deliberate input: the panel must still count three words, and
 * the copied text loses only the blanks at its ends.
 */
const VALUES = { seed: " abandon  ability able\n", address: "bc1q", derivation: "m/84'" };
let page: Page;

/** A page whose main process checks the password before it returns a seed. */
beforeEach(async () => {
  page = await openPage("start/get-started.html");
  await loadModule(page, "lib/session/session.ts", "pageSession");
  await loadModule(page, "lib/seed/seed-reveal.ts", "seedReveal");
  const markup = (
    <>
      <button id="btnViewSeed" />
      <p id="settingsLog" />
      <SeedWarning text="Careful" confirmLabel="SHOW" progress="Preparing…" />
      <SeedPanel title="Recovery phrase" secrets={SECRETS} canHavePassphrase />
    </>
  );
  await page.evaluate(
    (html, secrets) => {
      document.body.innerHTML = html;
      globalThis.copied = [];
      const writeText = async (text: string) => void copied.push(text);
      // The browser defines clipboard with a getter and no setter, so a plain assignment wouldn't
      // replace it.
      Object.defineProperty(navigator, "clipboard", { value: { writeText } });
      const ask = (...request: unknown[]) => {
        requests.push(request);
        return new Promise<never>((resolve, reject) => {
          // Belongs to the latest request only, so a test must answer one request before it causes
          // the next.
          globalThis.answerSeed = (answer) =>
            answer instanceof Error ? reject(answer) : resolve(answer as never);
        });
      };
      Object.assign(globalThis, {
        zano: { sessionVerify: (proof: object) => ask("verify", proof) },
      });
      globalThis.session = pageSession.createSession({ currentWalletFile: "/w/a" });
      seedReveal.createSeedReveal({
        ...session,
        secrets,
        getWalletFile: () => "/w/a",
        fetchSecrets: () => ask("fetch"),
      });
    },
    renderToString(markup),
    SECRETS,
  );
});

const unlock = () => page.evaluate(() => session.setSessionPassword("right one"));
const answer = (given: object) => page.evaluate((value) => answerSeed(value), given);
const press = (id: string) => page.evaluate((name) => document.getElementById(name)!.click(), id);
const textOf = (id: string) => page.$eval(`#${id}`, (element) => element.textContent);
const openDialog = () => page.evaluate(() => document.querySelector("dialog[open]")?.id ?? "none");
const asked = () => page.evaluate(() => requests.map(([name]) => name));

/**
 * Submits the password but leaves the verify request open; the test still has to answer it.
 */
async function confirm(): Promise<void> {
  await page.type("#seedConfirmPassword", "right one");
  await page.keyboard.press("Enter");
}

test("the main process decides whether the password is right", async () => {
  await press("btnViewSeed");
  assert.equal(await textOf("settingsLog"), "Unlock this wallet before viewing the seed phrase.");
  assert.equal(await openDialog(), "none");

  await unlock();
  await press("btnViewSeed");
  await confirm();
  // The typed password equals the session's, yet the refusal stands: the page must not decide by
  // its own comparison.
  await answer({ ok: false, reason: "no_session" });
  assert.match(await textOf("seedConfirmError"), /^Could not authorize/);

  await confirm();
  // The prompt is closed while the request is open, so the approval that follows must not lead to
  // a fetch. The log therefore holds two verify requests and nothing else.
  await page.keyboard.press("Escape");
  await answer({ ok: true });
  assert.deepEqual(await asked(), ["verify", "verify"]);

  await press("btnViewSeed");
  await confirm();
  await answer({ ok: true });
  // The error is created inside the page, because an Error doesn't survive as an argument of
  // evaluate. Being one, it rejects the fetch.
  await page.evaluate(() => answerSeed(new Error("Seed is not available")));
  assert.equal(await textOf("seedConfirmError"), "Seed is not available");
  assert.ok(await page.$("#btnConfirmViewSeed:disabled"));
});

test("the panel's secrets can be copied until it closes", async () => {
  await unlock();
  await press("btnViewSeed");
  await confirm();
  await answer({ ok: true });
  await answer({ values: VALUES, passphraseProtected: true });
  assert.equal(await openDialog(), "seedKeysDialog");
  assert.equal(await textOf("skSeedWords"), "1 abandon2 ability3 able");
  assert.equal(await textOf("skDerivation"), VALUES.derivation);
  assert.ok(await page.$("#skPassphraseNote:not([hidden])"));

  // The list is emptied first and returned right after the clicks, so it holds what this round has
  // copied and nothing older.
  const copyAll = () =>
    page.$$eval("[data-copy]", (buttons) => {
      copied = [];
      for (const button of buttons) (button as HTMLElement).click();
      return copied;
    });
  assert.deepEqual(await copyAll(), [VALUES.seed.trim(), VALUES.address]);
  await page.keyboard.press("Escape");
  await page.waitForSelector("#skSeedWords:empty");
  // Closing must clear what the copy buttons hand out, not just the words on display.
  assert.deepEqual(await copyAll(), []);
  assert.ok(await page.$("#skPassphraseNote[hidden]"));
});

test("never shows the secrets over a locked page", async () => {
  // Stops with the fetch still open, so that the caller chooses whether the lock or the secrets
  // come first.
  async function reveal(): Promise<void> {
    await unlock();
    await press("btnViewSeed");
    await confirm();
    await answer({ ok: true });
  }
  await reveal();
  // The lock overtakes the fetch, and the secrets that arrive afterwards must be dropped.
  await page.evaluate(() => session.setSessionPassword());
  await answer({ values: VALUES });
  assert.equal(await openDialog(), "none");

  await reveal();
  await answer({ values: VALUES });
  assert.equal(await openDialog(), "seedKeysDialog");
  // This time the panel is already open, so the lock has to close it and also empty it, as a
  // closed dialog would keep its text in the page.
  await page.evaluate(() => session.setSessionPassword());
  assert.deepEqual([await openDialog(), await textOf("skSeedWords")], ["none", ""]);
});
