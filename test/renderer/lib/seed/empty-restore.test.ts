/*
 * Checks when a restored wallet that proves empty gets an explanation, and when its entry in
 * restoredWallets is cleared. The page combines a real session with a fake config and with
 * knownWallet, which answers the two callbacks. The function look changes these inputs, runs check
 * and reports the text and whether the entry remains. The calls within a test build on each other,
 * because the page keeps all this state between them.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import type { Page } from "puppeteer-core";
import type * as emptyRestoreModule from "../../../../app/renderer/lib/seed/empty-restore.js";
import type * as sessionModule from "../../../../app/renderer/lib/session/session.js";
import { loadModule, openPage } from "../../../support/renderer.js";

/**
 * Null means that it isn't known yet whether the wallet has received anything, which must not be
 * taken for false.
 */
type Answer = boolean | null;

declare const emptyRestore: typeof emptyRestoreModule;
declare const pageSession: typeof sessionModule;
declare global {
  var session: ReturnType<typeof sessionModule.createSession>;
  var config: { restoredWallets: Record<string, object | null>; pendingFullScan: object };
  /** What the page knows of its wallet. */
  var knownWallet: { showsIncome: boolean; hasReceived: Answer | Promise<Answer> };
  // Looks at the wallet again; the page has to call it after a change.
  var check: () => void;
}

let page: Page;

beforeEach(async () => {
  page = await openPage("start/get-started.html");
  await loadModule(page, "lib/session/session.ts", "pageSession");
  await loadModule(page, "lib/seed/empty-restore.tsx", "emptyRestore");
  await page.evaluate(() => {
    document.body.innerHTML = `<div id="emptyRestore" hidden></div>`;
    const restored = { chain: "bitcoin", walletFile: "/w/a" };
    globalThis.config = { restoredWallets: { "bitcoin:/w/a": restored }, pendingFullScan: {} };
    const configSet = async ({ restoredWallets }: typeof config) => {
      // Merging can't remove a key, so an entry is cleared by storing null under it, which look
      // reports as false.
      Object.assign(config.restoredWallets, restoredWallets);
      return config;
    };
    const zano = { configGet: async () => config, configSet, onConfigChange() {} };
    Object.assign(globalThis, { zano, knownWallet: { showsIncome: false, hasReceived: false } });
    globalThis.session = pageSession.createSession({ currentWalletFile: "/w/a" });
    globalThis.check = emptyRestore.initEmptyRestore({
      chain: "bitcoin",
      session,
      showsIncome: () => knownWallet.showsIncome,
      hasReceived: () => knownWallet.hasReceived,
    });
    session.setSessionPassword("right one");
  });
});

/** Returns the explanation, and whether the wallet could still get one. */
function look(change: { showsIncome?: boolean; hasReceived?: Answer; pendingFullScan?: object }) {
  // A pending scan lasts for one call, as it falls back to none, while the other two inputs keep
  // their last value when left out.
  return page.evaluate(async ({ pendingFullScan = {}, ...news }) => {
    Object.assign(knownWallet, news);
    Object.assign(config, { pendingFullScan });
    check();
    // The config and the wallet's answer arrive through promises, so the text can change only
    // after check has returned.
    await new Promise((resolve) => setTimeout(resolve, 20));
    const host = document.getElementById("emptyRestore")!;
    return [host.hidden ? "" : host.textContent, Boolean(config.restoredWallets["bitcoin:/w/a"])];
  }, change);
}

test("explains an empty restored wallet only once all of it was read, and until it receives something", async () => {
  const scan = { "bitcoin:/w/a": { startedAt: 5 } };
  assert.deepEqual(await look({ hasReceived: null }), ["", true]);
  assert.deepEqual(await look({ hasReceived: false, pendingFullScan: scan }), ["", true]);
  const [text, isKept] = await look({});
  assert.match(
    String(text),
    /Nothing found on the addresses .*If somebody sent you these words, put no money here.*The seed passphrase .* is missing or wrong/,
  );
  assert.equal(isKept, true);
  assert.deepEqual(await look({ pendingFullScan: scan }), ["", true], "a rescan may find money");
  assert.notEqual((await look({}))[0], "");
  assert.deepEqual(await look({ showsIncome: true }), ["", false]);
  // The entry went when income appeared, so hiding the income doesn't bring the explanation back.
  assert.deepEqual(await look({ showsIncome: false }), ["", false]);
});

test("says nothing about income that the page hides, and nothing more once the user has read it", async () => {
  assert.notEqual((await look({}))[0], "");
  await page.locator("#emptyRestore ::-p-text(Got it)").click();
  assert.deepEqual(await look({}), ["", false]);
  await page.evaluate(() => {
    // Puts the entry back, as if its removal had not been saved. The session itself must remember
    // that the user has read the text.
    config.restoredWallets["bitcoin:/w/a"] = { chain: "bitcoin", walletFile: "/w/a" };
  });
  assert.deepEqual(
    await look({}),
    ["", true],
    "not twice in a session, even if that can't be saved",
  );
  // A new session forgets that the text was read, so now it is the received money that keeps it
  // away. The entry is cleared although the page shows no income.
  await page.evaluate(() => session.setSessionPassword("right one"));
  assert.deepEqual(await look({ hasReceived: true }), ["", false]);
});

test("an answer that comes after a lock isn't about the next wallet", async () => {
  const text = await page.evaluate(async () => {
    let answer = (_: Answer) => {};
    knownWallet.hasReceived = new Promise((resolve) => (answer = resolve));
    check();
    // Gives check time to reach the open question before the wallet is locked.
    await new Promise((resolve) => setTimeout(resolve, 20));
    session.setSessionPassword();
    session.setSessionPassword("other");
    // In the session that asked, this answer would bring up the explanation. The lock in between
    // must make it void, even though the page is unlocked again.
    answer(false);
    await new Promise((resolve) => setTimeout(resolve, 20));
    return document.getElementById("emptyRestore")!.textContent;
  });
  assert.equal(text, "");
});
