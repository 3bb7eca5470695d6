/*
 * Tests the password prompt in a real browser, with a bridge whose password check stays pending
 * until the test answers it. The hook renders the dialog, installs the bridge and loads the
 * module, so each test starts with an open wallet and an empty list of calls. A test starts a
 * prompt with ask, types with enter, settles the check through answerCheck and reads the outcome
 * with answer. The recorded calls show what reached the main process and in which order.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { renderToString } from "preact-render-to-string";
import type { Page } from "puppeteer-core";
import { PasswordDialog } from "../../../../app/renderer/lib/session/password-dialog.js";
import type * as pageModule from "../../../../app/renderer/lib/session/password-confirm.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const confirmation: typeof pageModule;
declare global {
  /** The page's wallet, and the answer that the main process gives when the test lets it. */
  var wallet: { password: string | null; config: object; calls: string[] };
  // Replaced at each sessionVerify, so it settles the latest check. An Error rejects it, any other
  // object resolves it.
  var answerCheck: (answer: object | Error) => void;
  // The outcome of the prompt that ask started: "yes", "no" or "busy".
  var first: Promise<string>;
}

let page: Page;

beforeEach(async () => {
  page = await openPage("start/get-started.html");
  await page.evaluate(
    (html) => {
      document.body.innerHTML = html;
      globalThis.wallet = { password: "right one", config: { spendConfirm: true }, calls: [] };
      const note = (call: string, value?: unknown) =>
        void wallet.calls.push(value ? `${call} ${JSON.stringify(value)}` : call);
      const bridge = {
        onConfigChange() {},
        configGet: async () => wallet.config,
        sessionVerify: (proof: object) => {
          note("verify", proof);
          return new Promise((resolve, reject) => {
            globalThis.answerCheck = (answer) =>
              answer instanceof Error ? reject(answer) : resolve(answer);
          });
        },
        sessionClearAuthorization: async () => note("clear"),
      };
      Object.assign(globalThis, { zano: bridge });
    },
    renderToString(<PasswordDialog />),
  );
  await loadModule(page, "lib/session/password-confirm.ts", "confirmation");
});

/**
 * Returns as soon as the prompt has been requested. The promise stays on the page in first,
 * because returning it would make evaluate wait for an answer that the test has yet to give.
 */
function ask(options: { title?: string; force?: boolean } = {}): Promise<void> {
  return page.evaluate((given) => {
    const getPassword = () => wallet.password;
    const getWalletFile = () => "/wallets/a.zan";
    globalThis.first = confirmation.askPassword({ getPassword, getWalletFile, ...given });
  }, options);
}

const open = () => page.waitForSelector("#pwdConfirmDialog[open]");
/**
 * Gives false while the line is hidden, and its text otherwise.
 */
const problem = () => page.$eval("p#pwdConfirmError", (line) => !line.hidden && line.textContent);
const answer = () => page.evaluate(() => first);
/**
 * Calls are compared as JSON text, so the order of the two properties matters.
 */
const verification = `verify {"password":"right one","walletFile":"/wallets/a.zan"}`;

/**
 * Typing adds to what the field already holds, so a second attempt depends on the prompt having
 * emptied it.
 */
async function enter(password: string): Promise<void> {
  await page.type("#pwdConfirmInput", password);
  await page.keyboard.press("Enter");
}

test("a locked page confirms nothing, and a disabled confirmation is asked for only if forced", async () => {
  await page.evaluate(() => {
    wallet.password = null;
    wallet.config = { spendConfirm: false };
  });
  // Without a password on the page the answer is "no", even when forced. With one, and
  // spendConfirm off, the plain request is answered "yes" without a dialog, while the forced one
  // opens it.
  await ask({ force: true });
  assert.equal(await answer(), "no");
  await page.evaluate(() => (wallet.password = "right one"));
  await ask();
  assert.equal(await answer(), "yes");
  assert.equal(await page.$("#pwdConfirmDialog[open]"), null);
  await ask({ force: true });
  await open();
});

test("the main process decides whether the password is right", async () => {
  await ask();
  await open();
  const refusals = [
    [{ ok: false, reason: "wrong_password" }, /^Incorrect password/],
    [{ ok: false, reason: "no_session", starting: true }, /^The wallet is still starting/],
    [{ ok: false, reason: "no_session" }, /^Could not authorize/],
  ] as const;
  for (const [refusal, text] of refusals) {
    await enter("right one");
    // Otherwise a screen reader wouldn't read the same problem a second time.
    assert.equal(await problem(), false);
    // A second Enter while the check is pending must not start another one: the list of calls at
    // the end has one verification for each refusal.
    await page.keyboard.press("Enter");
    await page.evaluate((given) => answerCheck(given), refusal);
    assert.match(String(await problem()), text);
    assert.equal(await page.$eval("input#pwdConfirmInput", (field) => field.value), "");
  }
  // Differs from the page's own password and is still accepted, so the page can't be comparing the
  // two itself.
  await enter("the group's");
  await page.evaluate(() => answerCheck({ ok: true }));
  assert.equal(await answer(), "yes");
  assert.deepEqual(await page.evaluate(() => wallet.calls), [
    ...refusals.map(() => verification),
    `verify {"password":"the group's","walletFile":"/wallets/a.zan"}`,
  ]);
});

test("a cancelled prompt leaves no authorization behind", async () => {
  await ask();
  await open();
  await enter("right one");
  // The check is still pending here. The prompt answers "no" without waiting for it, and when the
  // approval arrives late, the authorization it granted is cleared, hence "clear" after the
  // verification.
  await page.keyboard.press("Escape");
  assert.equal(await answer(), "no");
  await page.evaluate(() => answerCheck({ ok: true }));
  assert.deepEqual(await page.evaluate(() => wallet.calls), [verification, "clear"]);
});

test("shows one prompt at a time, each with its own text", async () => {
  await ask({ title: "Turn on Companion" });
  await open();
  const title = () => page.$eval("#pwdConfirmDialogTitle", (heading) => heading.textContent);
  // Returns its own outcome and leaves first alone, so answer still refers to the prompt that is
  // open.
  const second = () =>
    page.evaluate(() =>
      confirmation.askPassword({ getPassword: () => wallet.password, title: "Second" }),
    );
  assert.equal(await second(), "busy");
  assert.equal(await title(), "Turn on Companion");

  // The dialog closes at once, but the first prompt is answered only by the close event.
  const meanwhile = await page.evaluate(() => {
    // close() fires its event in a later task. Both statements run in the same one, so the new
    // request arrives while the first prompt is still unanswered and has to be "busy".
    document.querySelector<HTMLDialogElement>("#pwdConfirmDialog")!.close();
    return confirmation.askPassword({ getPassword: () => wallet.password, force: true });
  });
  assert.equal(meanwhile, "busy");
  assert.equal(await answer(), "no");
  await ask();
  await open();
  // The default title is back, so the text of the earlier prompt doesn't stick.
  assert.equal(await title(), "Authorize transaction");
});
