import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import type { Page } from "puppeteer-core";
import { loadModule, openPage } from "../../support/renderer.js";
import { ZANO_MARKUP } from "../../support/zano-markup.js";
import type * as modules from "./session-modules.js";

/**
 * Exists only inside the page, under the name passed to `loadModule`. Only functions given to
 * `page.evaluate` and its relatives can use it, and they see no variables of the test except those
 * passed as arguments.
 */
declare const session: typeof modules;

interface Bridge {
  /** The answers by method; a method named in `held` waits for `answer`. */
  answers: Record<string, unknown>;
  /**
   * Read at the moment of a call: taking a name out later doesn't release a call that is already
   * waiting.
   */
  held: string[];
  /**
   * Resolves the latest waiting call of the method. It throws if no call of that method has been
   * held yet, so tests wait with `called` first.
   */
  answer: (method: string, value: unknown) => void;
  push: (record: object) => void;
  /** Changes the configuration without telling the page. */
  configure: (config: object) => void;
  /**
   * One entry per call, in order: the method's name, then a space and the argument as JSON if
   * there is one.
   */
  calls: string[];
}
declare global {
  var bridge: Bridge;
  /** Ends the wait for a start that reports nothing. */
  var passTime: () => void;
}

const FIRST = "/wallets/first.zan";
const SECOND = "/wallets/second.zan";
const STARTED = { ok: true, state: { status: "running" }, rpcUrl: "" };
/**
 * What a pending start resolves to when it was stopped on request. It is a normal answer, not a
 * rejection.
 */
const STOPPED = { ok: false, stopped: true, state: { status: "stopped" } };
let page: Page;

/** The page after a start: it asks for the first wallet's password. */
beforeEach(async () => {
  page = await openPage("start/get-started.html");
  await page.evaluate((html) => {
    document.body.innerHTML = html;
    const waiting: Record<string, (value: unknown) => void> = {};
    const listeners = new Set<(record: object) => void>();
    // `configGet` answers with this same object, so a later read sees what `configSet` merged into
    // it.
    const config = { lastWalletPath: "", daemonAddress: "node:1", autoLockMinutes: 0 };
    globalThis.bridge = {
      answers: {
        configGet: config,
        simplewalletState: { status: "stopped" },
        simplewalletResolveExe: { resolved: "/simplewallet", candidates: [] },
        daemonGetinfo: { ok: true },
        walletFileExists: true,
      },
      held: [],
      answer: (method, value) => waiting[method]!(value),
      push: (record) => listeners.forEach((listener) => listener(record)),
      configure() {},
      calls: [],
    };
    // These methods bypass `call`: they can't be held or scripted, and they don't appear in
    // `bridge.calls`.
    const methods: Record<string, (value?: object) => unknown> = {
      // The page's own listener becomes `bridge.configure`, so a test hands it a configuration
      // directly. The object that `configGet` answers with isn't touched by this.
      onConfigChange: (listener) => void (bridge.configure = listener as Bridge["configure"]),
      configSet: async (change) => Object.assign(config, change),
      onSimplewalletState: (listener) => {
        listeners.add(listener as () => void);
        return () => listeners.delete(listener as () => void);
      },
    };
    const call = (method: string) => async (value?: object) => {
      // Recorded before the call can wait or fail, so `called` also notices a call that is still
      // pending.
      bridge.calls.push(value ? `${method} ${JSON.stringify(value)}` : method);
      if (bridge.held.includes(method)) return new Promise((done) => (waiting[method] = done));
      const answer = bridge.answers[method] as { error?: string; code?: string } | undefined;
      // A method without an answer rejects, as does one whose answer has an `error`. An answer
      // such as { ok: false } resolves, which lets tests tell a refusal from a failed call.
      if (!answer || answer.error) {
        const error = new Error(answer?.error ?? `${method} was refused`);
        throw Object.assign(error, { code: answer?.code });
      }
      return answer;
    };
    // The proxy gives a function for whatever name the page asks for, so a test scripts only the
    // methods it cares about. It has to be in place before the modules are loaded and initialized,
    // since they call it.
    globalThis.zano = new Proxy({} as typeof zano, {
      get: (_, method: string) => methods[method] ?? call(method),
    });
  }, ZANO_MARKUP);
  await loadModule(page, "../../test/renderer/zano/session-modules.ts", "session");
  // The handlers are attached to the markup inserted above, and the prompt comes last because the
  // tests start from it.
  await page.evaluate((walletFile) => {
    session.initUnlock();
    session.initLock();
    session.initSeedViews();
    session.promptForWallet(walletFile);
  }, FIRST);
});

/**
 * Answers are merged, so those of an earlier call remain unless named again. Without `held`
 * nothing waits any more, and the record of calls is emptied: `set({})` does only these two
 * things.
 */
const set = (change: Partial<Bridge>) =>
  page.evaluate((given) => {
    Object.assign(bridge.answers, given.answers);
    bridge.held = given.held ?? [];
    bridge.calls = [];
  }, change);
const answer = (method: string, value: unknown) =>
  page.evaluate((given, result) => bridge.answer(given, result), method, value);
const push = (record: object) => page.evaluate((given) => bridge.push(given), record);
/**
 * Compares the whole name before the first space, so arguments don't matter and a longer method
 * name doesn't match.
 */
const calls = (method: string) =>
  page.evaluate((name) => bridge.calls.filter((call) => call.split(" ")[0] === name), method);
/**
 * Returns at once if the call was already recorded since the last `set`. A `set` must therefore
 * come before the action that is awaited, not after it.
 */
const called = (method: string) =>
  page.waitForFunction((name) => bridge.calls.some((call) => call.startsWith(name)), {}, method);

/**
 * Typing adds to what the field already holds, so the field must be empty for the page to receive
 * exactly this password.
 */
async function submit(password: string): Promise<void> {
  await page.type("#unlockPassword", password);
  await page.keyboard.press("Enter");
}

/** What the page shows, and whether it holds a password. */
function look() {
  return page.evaluate(() => {
    const prompt = document.getElementById("unlockOverlay")!;
    const button = document.querySelector<HTMLButtonElement>("#btnUnlock")!;
    // During an attempt the button is disabled or has another label; both must be back to normal
    // before the prompt counts as idle.
    const isReady = !button.disabled && button.textContent === "Ok";
    const view = document.querySelector(".view:not(.hidden)")!.id;
    const hint = document.getElementById("unlockHint")!.textContent;
    return {
      shows: prompt.classList.contains("hidden") ? view : isReady ? "prompt" : "busy prompt",
      hint,
      wallet: session.state.currentWalletFile,
      password: session.getSessionPassword(),
    };
  });
}

/**
 * Waits for the overlay to disappear, so the wallet is open and its password is held when this
 * returns.
 */
async function unlockFirst(): Promise<void> {
  await set({ answers: { simplewalletStart: STARTED } });
  await submit("first password");
  await page.waitForSelector("#unlockOverlay.hidden");
}
/**
 * The idle prompt for the first wallet, with no message and no password in memory. Tests spread it
 * and override only what differs.
 */
const locked = { shows: "prompt", hint: "", wallet: FIRST, password: null };

test("a cancelled attempt opens nothing later, and stops the program only if it started it", async () => {
  await set({ held: ["daemonGetinfo"] });
  await submit("secret");
  await called("daemonGetinfo");
  await page.click("#btnUnlockCancel");
  // The node's answer is still pending here, so Cancel must free the prompt without waiting for
  // it. The late answer that follows must change nothing.
  assert.deepEqual(await look(), locked);
  await answer("daemonGetinfo", { ok: true });

  // A soft lock leaves the program running.
  await set({ answers: { simplewalletState: { status: "running" } }, held: ["sessionVerify"] });
  // No password is typed again: Enter alone has to start the next attempt after a Cancel.
  await page.keyboard.press("Enter");
  await called("sessionVerify");
  // Checking the password of a running program must not authorize payments as a side effect.
  assert.match((await calls("sessionVerify"))[0]!, /"authorize":false/);
  await page.click("#btnUnlockCancel");
  await answer("sessionVerify", { ok: true });
  assert.deepEqual(await look(), locked);
  assert.deepEqual(await calls("simplewalletStop"), []);

  await set({ answers: { simplewalletState: { status: "stopped" } }, held: ["simplewalletStart"] });
  await page.keyboard.press("Enter");
  await called("simplewalletStart");
  await page.click("#btnUnlockCancel");
  // Unlike the two attempts before, this one started the program. Cancel asks for one stop and
  // then waits for the start to settle, which the hint shows.
  assert.equal((await look()).hint, "Cancelling…");
  assert.equal((await calls("simplewalletStop")).length, 1);
  await push({ status: "starting", passwordVerified: false });
  // The password was accepted after Cancel, which would normally open the wallet. The prompt has
  // to stay, and becomes idle only when the start resolves.
  await push({ status: "starting", passwordVerified: true });
  await answer("simplewalletStart", STOPPED);
  assert.deepEqual(await look(), locked);

  // With no attempt under way, the same button leaves the prompt and forgets the chosen wallet.
  await page.click("#btnUnlockCancel");
  assert.deepEqual(await look(), { ...locked, shows: "welcomeView", wallet: "" });
});

test("shows the wallet as soon as the new program accepts the password, and a lock survives the start", async () => {
  await set({ held: ["simplewalletStart"] });
  await submit("secret");
  await called("simplewalletStart");
  // This report carries the acceptance of an earlier run. It must not count: only a change from
  // false to true in the new program proves that this password is right.
  await push({ status: "stopped", passwordVerified: true });
  assert.equal((await look()).shows, "busy prompt");
  const stdoutTail = "Loading wallet...\n";
  await push({ status: "starting", passwordVerified: false, stdoutTail });
  assert.equal((await look()).hint, "Loading wallet…");
  await push({ status: "starting", passwordVerified: true });
  // The start itself is still held, so the wallet appears on the strength of the report alone.
  assert.equal((await look()).shows, "walletView");

  await page.evaluate(() => session.lockWallet());
  assert.deepEqual(await look(), locked);
  // The successful answer arrives after the lock. If it opened the wallet regardless, the lock
  // would be undone.
  await answer("simplewalletStart", STARTED);
  assert.deepEqual(await look(), locked);
});

test("names a node that can't serve the wallet, and doesn't test it again at the next Ok", async () => {
  await set({
    answers: { daemonGetinfo: { ok: false, outdated: true }, simplewalletStart: STARTED },
  });
  await submit("secret");
  await page.waitForSelector("#btnUnlockChangeNode:not([hidden])");
  const { shows, hint } = await look();
  assert.equal(shows, "prompt");
  assert.match(hint, /^Node node:1 hasn't installed Zano's emergency upgrade/);
  // The node still answers as outdated, so the wallet can open only if this second attempt doesn't
  // let that answer stop it.
  await page.keyboard.press("Enter");
  await page.waitForSelector("#unlockOverlay.hidden");
});

test("asks before a wallet is opened on a node that is far behind", async () => {
  await page.evaluate(
    (file) => localStorage.setItem("qw.zano.readHeight", JSON.stringify({ [file]: 1000 })),
    FIRST,
  );
  // The bridge turns this into a rejection with the same message and code, as when the program's
  // start is refused.
  const refusal = { error: "The node node:1 is far behind.", code: "node-behind" };
  const node = { ok: true, height: 300 };
  await set({ answers: { daemonGetinfo: node, simplewalletStart: refusal } });
  // The question comes at once here, and the Enter key would answer it too.
  const submitByClick = async () => {
    await page.type("#unlockPassword", "secret");
    await page.click("#btnUnlock");
  };
  await submitByClick();
  await page.locator("#shortChainDialog button:not(.danger)").click();
  await page.waitForSelector("#unlockHint.error");
  assert.deepEqual(await look(), { ...locked, hint: refusal.error });
  // The wallet was last read to height 1000 and the node is at 300, hence the question. The
  // cautious button still tries to start, but demands a node height of at least 900, which 300
  // doesn't meet.
  const [start] = await calls("simplewalletStart");
  assert.match(start!, /"minNodeHeight":900/);

  await submitByClick();
  await page.waitForSelector("#shortChainDialog button.danger");
  // Swapped while the question is open, before the start is requested. It also empties the record,
  // so the check below sees only the second start.
  await set({ answers: { simplewalletStart: STARTED } });
  await page.click("#shortChainDialog button.danger");
  await page.waitForSelector("#unlockOverlay.hidden");
  // Confirming the risk drops the minimum height altogether, so the start isn't refused for it.
  assert.doesNotMatch((await calls("simplewalletStart")).join(), /minNodeHeight/);
});

test("every failure gives its reason, and leaves the page locked", async () => {
  const running = { status: "running" };
  const refusal = { ok: false, reason: "wrong_password" };
  const wrong = "Password is not correct.";
  // The hint is the first line of the error without its bracketed code. A line of 500 characters
  // is kept whole, while one of 501 is cut to 497 plus an ellipsis. The last case must stay last:
  // `set` merges answers, so the running state would carry over to cases after it. Its successful
  // start would open the wallet if a refused verification went on to a start.
  const cases: [answers: Record<string, unknown>, hint: string][] = [
    [{ simplewalletStart: { error: `[ZANO_WRONG_PASSWORD] ${wrong}` } }, wrong],
    [{ simplewalletStart: { error: `${"x".repeat(500)}\nmore` } }, "x".repeat(500)],
    [{ simplewalletStart: { error: "x".repeat(501) } }, `${"x".repeat(497)}…`],
    [{ simplewalletState: running, sessionVerify: refusal, simplewalletStart: STARTED }, wrong],
  ];
  for (const [answers, hint] of cases) {
    await set({ answers });
    await submit("secret");
    await page.waitForSelector("#unlockHint.error");
    const shown = await look();
    // The second wrong password also brings advice.
    const reason = shown.hint.replace(/ If you have this wallet’s words.*/, "");
    assert.deepEqual({ ...shown, hint: reason }, { ...locked, hint });
    // A refused password leaves the field, which also lets the next round type into an empty one.
    assert.equal(await page.$eval("input#unlockPassword", (field) => field.value), "");
  }
  // The record covers the last case, in which the program was running before the attempt and must
  // keep running after the refusal.
  assert.deepEqual(await calls("simplewalletStop"), []);
});

test("Cancel returns to the open wallet, but not after a lock", async () => {
  // Two requests at once must leave one prompt. If the second took the first one's prompt for the
  // state to return to, Cancel would no longer lead back to the open wallet.
  const pick = () =>
    page.evaluate(async (file) => {
      // As a double click does.
      await Promise.all([1, 2].map(() => session.openWalletFromLauncher(file)));
    }, SECOND);
  await unlockFirst();
  const open = await look();
  assert.equal(open.password, "first password");
  await pick();
  assert.deepEqual(await look(), { ...locked, wallet: SECOND });
  await page.click("#btnUnlockCancel");
  // The whole earlier state returns, including the password, so the user needn't unlock again.
  assert.deepEqual(await look(), open);

  await pick();
  // A click from inside the page works even if the button isn't visible, which `page.click` would
  // require.
  await page.evaluate(() => {
    document.getElementById("btnSettingsLockWallet")!.click();
  });
  assert.deepEqual(await look(), { ...locked, wallet: SECOND });
  // The lock has discarded the open wallet's session, so there is nothing to return to and Cancel
  // leads to the welcome view.
  await page.click("#btnUnlockCancel");
  assert.deepEqual(await look(), { ...locked, shows: "welcomeView", wallet: "" });
});

test("a lock ends every payment authorization, and a hard lock stops the wallet program too", async () => {
  await unlockFirst();
  const lock = async (hardLock: boolean) => {
    await page.evaluate((config) => bridge.configure(config), { hardLock, lastWalletPath: FIRST });
    // Empties the record after the unlock, so the list returned below holds only what the lock
    // itself called.
    await set({});
    await page.evaluate(() => session.lockWallet());
    assert.deepEqual(await look(), locked);
    return page.evaluate(() =>
      bridge.calls.filter((call) => /^(session|simplewalletSt(art|op))/.test(call)),
    );
  };
  // The order counts too. The program isn't stopped by this kind of lock.
  assert.deepEqual(await lock(false), ["sessionClearVault", "sessionClearAuthorization"]);

  // The program is sending a payment, so it must not be stopped.
  await page.evaluate(() => {
    // The soft lock above has cleared the password. Setting it again makes the page look unlocked,
    // so that the check after the dialog can show that the lock was held back.
    session.setSessionPassword("first password");
    session.state.sendInProgress = true;
    bridge.configure({ hardLock: true });
    return session.lockWallet();
  });
  await page.waitForSelector("#paymentOutDialog[open]");
  assert.equal((await look()).password, "first password");
  // With the payment over, the same hard lock goes through.
  await page.evaluate(() => (session.state.sendInProgress = false));

  assert.deepEqual(await lock(true), ["sessionClearVault", "simplewalletStop", "sessionForget"]);
});

test("a kept password opens the wallet, and survives an unavailable node", async () => {
  const pick = () => page.evaluate((file) => session.openWalletFromLauncher(file), SECOND);
  const kept = { ok: true, password: "kept one", exact: false };
  // The attempt with the kept password fails because of the node, not the password, so the
  // password has to remain usable.
  await set({ answers: { sessionTake: kept, daemonGetinfo: { ok: false, outdated: true } } });
  await pick();
  await page.waitForSelector("#unlockHint.error");
  assert.equal(await page.$eval("input#unlockPassword", (field) => field.value), "");

  // The user has set another node in the meantime.
  await set({ answers: { daemonGetinfo: { ok: true } }, held: ["simplewalletStart"] });
  // The field is empty, so Ok must fall back on the kept password. It isn't stored again until the
  // program has accepted it.
  await page.click("#btnUnlock");
  await called("simplewalletStart");
  assert.deepEqual(await calls("sessionCache"), []);
  await push({ status: "starting", passwordVerified: false });
  await push({ status: "starting", passwordVerified: true });
  assert.deepEqual(await look(), {
    shows: "walletView",
    hint: "",
    wallet: SECOND,
    password: "kept one",
  });
  // Kept at once: the first scan takes minutes, during which the user may go to another network.
  assert.deepEqual(await calls("sessionCache"), [
    `sessionCache ${JSON.stringify({ chain: "zano", walletFile: SECOND, password: "kept one" })}`,
  ]);
  assert.deepEqual(await calls("sessionEvict"), []);
});

test("tries a kept password once, and shows no error if the wallet refuses it", async () => {
  await set({
    answers: {
      sessionTake: { ok: true, password: "kept one", exact: false },
      sessionEvict: { ok: true },
      simplewalletStart: { error: "[ZANO_WRONG_PASSWORD] Password is not correct." },
    },
  });
  await page.evaluate((file) => session.openWalletFromLauncher(file), SECOND);
  // The eviction shows that the kept password was tried and refused. The user typed nothing wrong,
  // so the prompt is idle and has no hint.
  await called("sessionEvict");
  assert.deepEqual(await look(), { ...locked, wallet: SECOND });
  assert.deepEqual(await calls("sessionCache"), []);
});

test("a start that can't succeed leads to the setting that would fix it", async () => {
  const notice = "#unlockCard .missingProgram:not([hidden])";
  const advice = "First allow the folder /programs there.";
  // Without a resolved program the attempt ends in a notice, before any start is requested.
  await set({ answers: { simplewalletResolveExe: { resolved: null, candidates: [], advice } } });
  await submit("first password");
  await page.waitForSelector(notice);
  assert.ok((await page.$eval(notice, (element) => element.textContent)).includes(advice));
  assert.deepEqual(await calls("simplewalletStart"), []);

  await set({ answers: { simplewalletChooseExe: { error: "Install zenity" } } });
  await page.click(`${notice} button`);
  // The selector matches only a visible notice; while there is none, the optional chaining gives
  // undefined and the wait goes on.
  await page.waitForFunction(
    (selector) => document.querySelector(selector)?.textContent.includes("Install zenity"),
    {},
    notice,
  );
  await set({
    answers: {
      simplewalletChooseExe: { path: "/simplewallet" },
      simplewalletResolveExe: { resolved: "/simplewallet", candidates: [] },
      simplewalletStart: { error: "The wallet backend did not stop." },
    },
  });
  await page.click(`${notice} button`);
  await page.waitForSelector("#unlockCard .missingProgram[hidden]");

  // The password is still in its field, which has the focus.
  await page.keyboard.press("Enter");
  // An error without a cause the page can name still offers the way to the node's settings.
  await page.waitForSelector("#btnUnlockChangeNode:not([hidden])");
  assert.equal((await look()).hint, "The wallet backend did not stop.");
  await page.click("#btnUnlockChangeNode");
  assert.equal((await look()).shows, "settingsView");
});

test("ignores reports from another wallet's program that is still running", async () => {
  const other = { status: "starting", walletFile: SECOND, stdoutTail: "Loading wallet...\n" };
  await set({ held: ["simplewalletStart"] });
  await submit("first password");
  await called("simplewalletStart");
  // The acceptance belongs to the second wallet, so neither the wallet nor the loading hint may
  // appear. Reports in other tests carry no wallet file and are taken as the current program's.
  await push({ ...other, passwordVerified: true });
  const { shows, hint } = await look();
  assert.equal(shows, "busy prompt");
  assert.doesNotMatch(hint, /Loading/);
  await push({ status: "starting", walletFile: FIRST, passwordVerified: false });
  await push({ status: "starting", walletFile: FIRST, passwordVerified: true });
  assert.equal((await look()).shows, "walletView");
});

test("says so when an unlock waits for its wallet to be saved, but not at once", async () => {
  const SAVING = "This wallet is still being saved. It opens when that is done.";
  const saving = { status: "stopping", walletFile: FIRST, passwordVerified: true };
  await set({ answers: { simplewalletState: saving }, held: ["simplewalletStart"] });
  // Installed before the attempt, so that its timer is caught. Only a delay of exactly 2000 ms is
  // kept for `passTime`; other timers run as usual. If the page used another delay for this hint,
  // `passTime` would never be set.
  await page.evaluate(() => {
    const later = setTimeout;
    const setTimer = (action: () => void, ms?: number) =>
      ms === 2000 ? void (globalThis.passTime = action) : later(action, ms);
    Object.assign(globalThis, { setTimeout: setTimer });
  });
  await submit("first password");
  await called("simplewalletStart");
  // The true here dates from the run that is now ending, so it must not open the wallet. Nor does
  // the saving message come before the delay has passed.
  await push(saving);
  assert.equal((await look()).hint, "Verifying password…");
  await page.evaluate(() => passTime());
  assert.equal((await look()).hint, SAVING);
  await push({ status: "stopped", walletFile: FIRST, passwordVerified: true });
  assert.equal((await look()).hint, "Initializing…");
  // Another wallet was open in the meantime.
  await push({ status: "running", walletFile: SECOND, passwordVerified: true, isSavingLast: true });
  const { shows, hint } = await look();
  assert.deepEqual([shows, hint], ["busy prompt", SAVING]);
  await push({ status: "starting", walletFile: FIRST, passwordVerified: false });
  assert.equal((await look()).hint, "Initializing…");
  await push({ status: "starting", walletFile: FIRST, passwordVerified: true });
  assert.equal((await look()).shows, "walletView");
});

test("shows the seed only right after the user has confirmed the warning", async () => {
  const seed = "voyage ".repeat(25).trim();
  const secrets = { output: seed };
  const shown = () =>
    page.evaluate(() => ({
      dialog: document.querySelector("dialog[open]")?.id ?? "none",
      words: document.querySelectorAll("#skSeedWords .seedChip").length,
      key: document.getElementById("skViewSecret")!.textContent,
    }));
  const open = () => page.evaluate(() => document.getElementById("btnViewSeed")!.click());
  const confirm = async (password: string) => {
    await page.type("#seedConfirmPassword", password);
    await page.keyboard.press("Enter");
  };
  const nothing = { dialog: "seedWarningDialog", words: 0, key: "" };
  await open();
  // With no wallet unlocked, the button opens no dialog.
  assert.equal((await shown()).dialog, "none");
  await unlockFirst();

  await set({ held: ["walletShowSeed"] });
  await open();
  // Enter on an empty field and then a wrong password: both leave the warning open and request
  // nothing.
  await page.keyboard.press("Enter");
  await confirm("another");
  assert.deepEqual(await shown(), nothing);
  assert.deepEqual(await calls("walletShowSeed"), []);
  await confirm("first password");
  await called("walletShowSeed");
  // Closes the warning while the seed is on its way, then opens a new one. The late answer belongs
  // to the closed dialog, so it must not fill or replace the new one.
  await page.keyboard.press("Escape");
  await open();
  await answer("walletShowSeed", secrets);
  assert.deepEqual(await shown(), nothing);

  // The seed doesn't wait for the keys.
  await set({ answers: { walletShowSeed: secrets }, held: ["walletShowKeys"] });
  await confirm("first password");
  await page.waitForSelector("#seedKeysDialog[open]");
  // The 25 words are already visible while the key still has its placeholder, because the two
  // requests are shown independently.
  assert.deepEqual(await shown(), { dialog: "seedKeysDialog", words: 25, key: "Loading…" });
  await answer("walletShowKeys", { secret: "a1", public: "" });
  assert.deepEqual(await shown(), { dialog: "seedKeysDialog", words: 25, key: "a1" });
  // The lock has to close the dialog and also remove the words and the key from the document, not
  // merely hide them.
  await page.evaluate(() => session.lockWallet());
  assert.deepEqual(await shown(), { dialog: "none", words: 0, key: "" });
});

/**
 * A test's own answers come last in the spread, so they override the defaults for creating a
 * wallet.
 */
async function fillCreateForm({ answers, held }: Partial<Bridge>): Promise<void> {
  await set({
    answers: {
      getPaths: { walletsDir: "/wallets" },
      suggestNewWalletPath: "/wallets/new.zan",
      simplewalletStop: { ok: true },
      ...answers,
    },
    held,
  });
  await page.evaluate(async () => {
    // The setup leaves the password prompt on top. Hiding it by hand reaches the form without
    // unlocking a wallet.
    document.getElementById("unlockOverlay")!.classList.add("hidden");
    session.initWizards();
    await session.openCreateForm();
  });
  await page.type("#addWalletName", "new");
  await page.type("#addWalletPassword", "correct-horse");
  await page.type("#addWalletPassword2", "correct-horse");
}

test("a new wallet joins its group, which stays unlocked while the open wallet closes", async () => {
  await unlockFirst();
  const group = { file: "/groups/Family.qwgroup", name: "Family" };
  await fillCreateForm({
    answers: {
      groupsList: { groups: [{ ...group, active: false }] },
      groupsStatus: { active: false },
      walletGenerate: { output: "Generated" },
      groupsAddMember: { ok: true },
      walletShowSeed: { output: "voyage ".repeat(25) },
    },
    held: ["groupsUnlock"],
  });
  await page.waitForSelector("#addWalletGroupField:not([hidden])");
  await page.click("#addWalletGroup button");
  await page.click(`#addWalletGroup [data-value="${group.file}"]`);
  // The group is locked, so the first Enter only asks for its master password. The open wallet
  // must still be untouched at that point.
  await page.keyboard.press("Enter");
  await page.waitForFunction(() =>
    document.getElementById("addWalletLog")!.textContent.startsWith("Enter the master"),
  );
  await page.waitForSelector("#addWalletGroupPassword:focus");
  assert.equal((await look()).password, "first password");

  await page.keyboard.type("master");
  await page.keyboard.press("Enter");
  await called("groupsUnlock");
  // Changed before the unlock is answered, so the page finds the group active if it asks for the
  // status afterwards.
  await page.evaluate((active) => void (bridge.answers.groupsStatus = active), {
    active: true,
    ...group,
  });
  await answer("groupsUnlock", { ok: true, active: true });
  await page.waitForSelector("#seedBackupView:not(.hidden)");
  // The filter also lets through calls that begin with sessionCl. Their absence from the expected
  // list shows that closing the open wallet clears neither the vault nor the authorization, which
  // the new member's group needs.
  const steps = await page.evaluate(() =>
    bridge.calls
      .map((call) => call.split(" ")[0]!)
      .filter((call) => /^(groups(Unlock|Add)|simplewalletStop|wallet[GS]|sessionCl)/.test(call)),
  );
  // The group is unlocked before the open wallet is stopped, so a wrong master password would not
  // cost the user the open wallet.
  assert.deepEqual(steps, [
    "groupsUnlock",
    "simplewalletStop",
    "walletGenerate",
    "groupsAddMember",
    "walletShowSeed",
  ]);
});

test("a new wallet doesn't replace one that was opened in the meantime", async () => {
  await fillCreateForm({ held: ["walletGenerate"] });
  await page.keyboard.press("Enter");
  await called("walletGenerate");
  // Another wallet is chosen while the new file is being generated. The result must not take over
  // the page afterwards.
  await page.evaluate((file) => session.promptForWallet(file), SECOND);
  await answer("walletGenerate", { output: "Generated" });
  // The busy mark goes away when the creation has finished, so the checks below see its final
  // effect.
  await page.waitForSelector("body:not(.busy)");
  assert.deepEqual(await look(), { ...locked, wallet: SECOND });
  // The new file exists all the same, so the log has to name it for the user to find.
  assert.match(
    await page.$eval("#addWalletLog", (log) => log.textContent),
    /Another wallet was opened in the meantime.*new\.zan/,
  );
});
