// A page that keeps its wallet open behind the prompt for another one, unlike Zano's.
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { renderToString } from "preact-render-to-string";
import type { Page } from "puppeteer-core";
import { isSameWalletFile } from "../../../../app/renderer/lib/page/same-wallet-file.js";
import { UnlockPrompt } from "../../../../app/renderer/lib/session/unlock-prompt.js";
import { loadModule, openPage } from "../../../support/renderer.js";
import type * as modules from "./session-modules.js";

declare const lib: typeof modules;
declare global {
  // Lives on the page, where the fake engine and the test's helpers both reach it.
  var wallets: {
    view: string;
    /** The passwords that were tried. */
    tried: string[];
    pick: (walletFile: string) => void;
    lock: () => void;
    look: () => string;
    /** Finishes the pending unlock, with an error if one is given. */
    answer: (problem?: string) => void;
  };
}

let page: Page;

beforeEach(async () => {
  page = await openPage("start/get-started.html");
  await page.evaluate(
    (html) => {
      document.body.innerHTML = html;
    },
    renderToString(<UnlockPrompt chain="bitcoin" />),
  );
  // Paths start at the renderer's folder, so this one climbs out of it to the bundle beside this
  // test. One bundle lets the session and the wallet sessions share their modules.
  await loadModule(page, "../../test/renderer/lib/session/session-modules.ts", "lib");
  await page.evaluate(() => {
    // One object for the session, the wallet sessions and look, so a change of the current file is
    // seen by all three.
    const state = { currentWalletFile: "" };
    const session = lib.createSession(state);
    const show = (view: string) => void (wallets.view = view);
    const sessions = lib.createWalletSessions({
      chain: "bitcoin",
      state,
      session,
      engine: {
        // Notes the password and then hangs until the test calls answer. No problem means that the
        // wallet opens; otherwise the text becomes both the message and the code of the error.
        async openWallet({ walletFile, password }) {
          wallets.tried.push(password);
          // Each attempt puts its own function here, so answer settles the latest one.
          const problem = await new Promise((done) => (wallets.answer = done));
          if (problem) throw Object.assign(new Error(problem as string), { code: problem });
          return { walletFile };
        },
        closeWallet: async () => {},
      },
      secretForms: { clearAll() {} },
      setConnectionPhase() {},
      renderWallet: async () => {},
      showWallet: () => show("account"),
      showWelcome: () => show("welcome"),
      mayCloseWallet: () => true,
    });
    sessions.initUnlock();
    const text = (selector: string) => document.querySelector(selector)!.textContent;
    globalThis.wallets = {
      view: "",
      tried: [],
      pick: sessions.openWalletFromLauncher,
      lock: sessions.lockWallet,
      // Sums up the page in one line: the prompt as "file: button log" while it is shown,
      // otherwise the view and the current file. "(unlocked)" is added in both cases, which
      // reveals a wallet that stays open behind the prompt.
      look() {
        const isAsked = document.querySelector("#unlockOverlay:not(.hidden)") !== null;
        const prompt = `${text("#unlockWalletLabel")}: ${text("#btnUnlock")} ${text("#unlockLog")}`;
        const shown = isAsked ? prompt.trim() : `${wallets.view} ${state.currentWalletFile}`;
        return session.isUnlocked() ? `${shown} (unlocked)` : shown;
      },
      answer() {},
    };
  });
});

const look = () => page.evaluate(() => wallets.look());
const pick = (walletFile: string) => page.evaluate((file) => wallets.pick(file), walletFile);
const answer = (problem?: string) => page.evaluate((text) => wallets.answer(text), problem);

/**
 * Returns while the attempt is still pending; the test ends it with answer.
 */
async function unlock(password: string): Promise<void> {
  await page.type("#unlockPassword", password);
  await page.keyboard.press("Enter");
}

async function openFirst(): Promise<void> {
  await pick("first");
  await unlock("secret");
  await answer();
  assert.equal(await look(), "account first (unlocked)");
}

test("Cancel returns to the open wallet, and Switch wallet leads to the others", async () => {
  await openFirst();
  // The blanks around the name don't make it another file, so no prompt appears for the wallet
  // that is already open.
  await pick(" first ");
  assert.equal(await look(), "account first (unlocked)");
  await pick("second");
  // The first wallet stays unlocked behind the prompt. Cancel goes back to its account, and Switch
  // wallet shows the welcome view with it still open.
  assert.equal(await look(), "second: Ok (unlocked)");
  await page.click("#btnCancelUnlock");
  assert.equal(await look(), "account first (unlocked)");
  await pick("second");
  await page.click("#btnUnlockSwitch");
  assert.equal(await look(), "welcome first (unlocked)");
});

test("Cancel ends a running attempt, which has already closed the wallet behind the prompt", async () => {
  await openFirst();
  await pick("second");
  await unlock("another");
  await page.click("#btnCancelUnlock");
  // "(unlocked)" is gone and the file is the second one: the attempt had closed the first wallet,
  // so Cancel has no account to return to. The engine's late success must not open the second one
  // either.
  assert.equal(await look(), "welcome second");
  await answer();
  assert.equal(await look(), "welcome second");
});

test("after a lock behind the prompt there is no wallet to return to", async () => {
  await openFirst();
  await pick("second");
  await page.evaluate(() => wallets.lock());
  // The lock leaves the prompt in place but removes the open wallet behind it, so Cancel leads to
  // the welcome view.
  assert.equal(await look(), "second: Ok");
  await page.click("#btnCancelUnlock");
  assert.equal(await look(), "welcome second");
});

test("runs one attempt at a time, and a lock silences the one it ends", async () => {
  await pick("first");
  await unlock("");
  // An empty password is refused with a message of its own, and the prompt is ready again without
  // an answer from the engine.
  assert.equal(await look(), "first: Ok Password required.");
  await unlock("secret");
  assert.match(await look(), /^first: Unlocking…/);
  // Three controls of the card are disabled while the attempt runs, which keeps a second one from
  // starting.
  assert.equal(await page.$$eval("#unlockCard :disabled", (held) => held.length), 3);
  await answer("bad-password");
  assert.equal(await look(), "first: Ok Incorrect password. Please try again.");
  await unlock("secret");
  await answer("bad-format");
  assert.match(await look(), /^first: Ok .+ Put a backup of the file in its place/);
  // After the lock, the ended attempt once succeeds and once fails. Neither may unlock the wallet
  // or write to the prompt's log, so both rounds end with the bare "first: Ok".
  for (const problem of [undefined, "The wallet was closed while it was opening"]) {
    await unlock("secret");
    await page.evaluate(() => wallets.lock());
    await answer(problem);
    assert.equal(await look(), "first: Ok");
  }
});

test("from the second wrong password on, the prompt says what helps those who have forgotten it", async () => {
  await pick("first");
  const refuse = async () => {
    await unlock("guess");
    await answer("bad-password");
    return look();
  };
  const first = "first: Ok Incorrect password. Please try again.";
  assert.equal(await refuse(), first);
  const second = await refuse();
  assert.match(second, /try again\. If you have this wallet’s words, you can restore it/);
  // The third refusal reads like the second, so the advice isn't added twice.
  assert.equal(await refuse(), second);
  // Cancelling and picking the file again starts the count afresh, so the next refusal is the
  // short one.
  await page.click("#btnCancelUnlock");
  await pick("first");
  assert.equal(await refuse(), first);
});

test("a blank copied along with the password doesn't keep a wallet closed", async () => {
  await pick("first");
  await unlock("secret ");
  await answer("bad-password");
  // The engine has refused "secret " with its blank, but the prompt is still busy: a second try
  // without the blank is already running.
  assert.equal(await look(), "first: Unlocking… Verifying password…");
  await page.click("#btnCancelUnlock");
  // Refuses the second try after the prompt was cancelled, which must change nothing on the page.
  await answer("bad-password");
  assert.equal(await look(), "welcome first");

  await pick("first");
  await unlock("secret ");
  await answer("bad-password");
  await answer();
  assert.equal(await look(), "account first (unlocked)");
  // Both rounds try the password as typed first, since a blank may belong to it, and then without
  // the blank.
  const tried = ["secret ", "secret"];
  assert.deepEqual(await page.evaluate(() => wallets.tried), [...tried, ...tried]);
});

test("letter case distinguishes wallet files, except on Windows", () => {
  // A blank in front is ignored. Paths with a drive letter or a double slash at the start match
  // regardless of case and of the slash's direction; for the others, a.zan and A.zan are two
  // files.
  const pairs: [one: string, other: string, isSame: boolean][] = [
    ["/home/anna/a.zan", " /home/anna/a.zan", true],
    ["/home/anna/a.zan", "/home/anna/A.zan", false],
    ["C:\\Users\\Anna\\a.zan", "c:/users/anna/A.zan", true],
    ["\\\\server\\wallets\\a.zan", "//SERVER/wallets/a.zan", true],
  ];
  for (const [one, other, isSame] of pairs) assert.equal(isSameWalletFile(one, other), isSame, one);
});
