// Choosing the node: in Settings, and in the unlock prompt when the configured node doesn't respond.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { KNOWN_NODES } from "../../../app/renderer/monero/constants.js";
import { openMoneroPage, openUnlockedPage, PASSWORD, WALLET } from "../../support/monero-page.js";
import { findAccessibilityFaults } from "../../support/renderer.js";

const SILENT = "silent.example:18081";
const ALIVE = { ok: true, height: 100 };
/**
 * The tests pick the second option of the list and expect this second address, so the list has to
 * keep the order of KNOWN_NODES.
 */
const [publicNode, seoul] = KNOWN_NODES.map(({ address }) => address) as [string, string];

const open = (monero: object, answers: Record<string, unknown> = {}) =>
  openMoneroPage({ config: { monero, whatsNewSeenVersion: "2.14.20" }, answers });

const waitForText = (page: Page, id: string, text: string) =>
  page.waitForFunction(
    (id, text) => document.getElementById(id)!.textContent === text,
    {},
    id,
    text,
  );

/** Returns the Monero settings saved since the last call. */
const takeSaved = (page: Page) =>
  page.evaluate(() => {
    // The record of calls is emptied as a whole, not just of configSet. A test therefore calls
    // this once before an action to drop earlier saves, and must not look for other methods from
    // before that point.
    const saved = engine.calls.filter(([method]) => method === "configSet");
    engine.calls = [];
    return saved.map(([, change]) => (change as { monero: unknown }).monero);
  });

test("a node of a test network is never used, however often the user tries", async () => {
  const settings = { lastWalletPath: WALLET, daemonAddress: SILENT, autoSelectNode: false };
  // The reply isn't merely a failure: ofTestNetwork makes the refusal final, whereas a node that
  // doesn't respond can be tried anyway.
  const page = await open(settings, { getinfo: { ok: false, ofTestNetwork: true } });
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.type("#unlockPassword", PASSWORD);
  for (let attempt = 0; attempt < 2; attempt++) {
    // Without this, the text of the first refusal would still be there, and the second wait would
    // succeed before the second click had any effect.
    await page.$eval("#unlockLog", (line) => void (line.textContent = ""));
    await page.click("#btnUnlock");
    const refusal = `${SILENT} belongs to a test network, so your wallet can't use it. Pick another node below.`;
    await waitForText(page, "unlockLog", refusal);
  }
  // Checked after both attempts, because a second click on Ok is what overrides the warning about
  // an unresponsive node.
  const opened = await page.evaluate(() => engine.calls.some(([name]) => name === "openWallet"));
  assert.equal(opened, false);
});

test("an unresponsive node can be replaced in the unlock prompt", async () => {
  const settings = { lastWalletPath: WALLET, daemonAddress: SILENT, autoSelectNode: false };
  const page = await open(settings, { getinfo: { ok: false } });
  // In a window this low, the open list of nodes could push Ok out of view, which is checked
  // below.
  await page.setViewport({ width: 1093, height: 614 });
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.type("#unlockPassword", PASSWORD);
  await page.keyboard.press("Enter");
  const advice =
    "It may be full. Check your internet connection, pick another node below, or click Ok to try it anyway.";
  await waitForText(
    page,
    "unlockLog",
    `${SILENT} didn't respond. ${advice} On hotel or train Wi-Fi, log in with your browser first.`,
  );
  const count = (selector: string) =>
    page.$$eval(`#unlockNodePicker ${selector}`, (all) => all.length);
  // The count below is taken at once, without waiting, so a failed result has to be on the page
  // first.
  await page.waitForSelector(".assetOption:nth-of-type(4) .bad");
  assert.equal(await count(".bad"), KNOWN_NODES.length);
  // Tests a point 5 pixels inside the lower left corner of the button. elementFromPoint returns
  // the topmost element there, or null outside the window, so the check fails both when Ok is
  // covered and when it is cut off.
  const isOkInSight = await page.$eval("#btnUnlock", (ok) => {
    const { left, bottom } = ok.getBoundingClientRect();
    return document.elementFromPoint(left + 5, bottom - 5) === ok;
  });
  assert.ok(isOkInSight);
  assert.equal(
    await page.$eval("#unlockCustomNode", (field) => (field as HTMLInputElement).value),
    SILENT,
  );
  assert.deepEqual(await findAccessibilityFaults(page), []);

  // Reopening the list tests every node again, and marks the fastest once the last has responded.
  await page.evaluate((alive) => {
    // Replies to getinfo are held back so that the test can release them one by one. The calls are
    // cleared so that the count below covers just this round of tests.
    engine.answers.getinfo = alive;
    engine.held = ["getinfo"];
    engine.calls = [];
  }, ALIVE);
  // The list is already open after the failed unlock, so the first click closes it and the second
  // one opens it again.
  await page.click("#btnUnlockChangeNode");
  await page.click("#btnUnlockChangeNode");
  await page.waitForFunction((count) => engine.calls.length === count, {}, KNOWN_NODES.length);
  const answerNext = () => page.evaluate(() => engine.answer("getinfo"));
  // Starting at 1 leaves exactly one node unanswered. The row that is waited for next shows a
  // result by then, but no node may be marked as the fastest yet, since the last one could still
  // win.
  for (let asked = 1; asked < KNOWN_NODES.length; asked++) await answerNext();
  await page.waitForSelector(".assetOption:nth-of-type(3) .ok, .assetOption:nth-of-type(3) .slow");
  assert.equal(await count(".chip"), 0);
  await answerNext();
  await page.waitForSelector("#unlockNodePicker .chip");
  assert.equal(await count(".chip"), 1);

  // Unlocking asks the node again, and a held reply would leave it hanging.
  await page.evaluate(() => void (engine.held = []));
  await takeSaved(page);
  await page.click(".assetOption:nth-of-type(2)");
  await waitForText(page, "unlockLog", `Node changed to ${seoul}. Click Ok to unlock.`);
  // Picking a node by hand also saves autoSelectNode as false, or the automatic selection could
  // replace the choice later.
  assert.deepEqual(await takeSaved(page), [{ daemonAddress: seoul, autoSelectNode: false }]);
  // The password typed at the start is still in its field, so Enter is enough to unlock with the
  // new node.
  await page.keyboard.press("Enter");
  await page.waitForSelector("#unlockOverlay.hidden");
});

test("a kept password waits for a node that responds", async () => {
  const settings = { lastWalletPath: WALLET, daemonAddress: SILENT, autoSelectNode: false };
  // The prompt gets this password without any typing, so the failure of the node is all that keeps
  // it from unlocking.
  const kept = { ok: true, password: PASSWORD, exact: true };
  const page = await open(settings, { getinfo: { ok: false }, sessionTake: kept });
  await page.waitForSelector("#unlockLog.error");
  await page.evaluate((alive) => {
    engine.answers.getinfo = alive;
    // Holding openWallet keeps the prompt on the page long enough to read its message. With an
    // immediate reply the overlay could close first.
    engine.held = ["openWallet"];
  }, ALIVE);
  await page.click(".assetOption:nth-of-type(2)");
  await waitForText(page, "unlockLog", `Node changed to ${seoul}. Unlocking automatically…`);
  // The call has to be recorded before it is answered, as there is nothing to release until then.
  await page.waitForFunction(() => engine.calls.some(([method]) => method === "openWallet"));
  await page.evaluate(() => engine.answer("openWallet"));
  await page.waitForSelector("#unlockOverlay.hidden");
});

test("the unlock prompt accepts a custom node without unlocking the wallet", async () => {
  const page = await open({ lastWalletPath: WALLET, daemonAddress: publicNode });
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.click("#btnUnlockChangeNode");
  await page.waitForSelector(".assetOption.selected");
  await page.focus("#unlockCustomNode");
  // The field is still empty, so this checks that the picker itself shows the problem, and that
  // Enter in it doesn't submit the password form.
  await page.keyboard.press("Enter");
  const problem = "Enter a node address, for example host:port.";
  await page.waitForFunction(
    (text) => document.querySelector("#unlockNodePicker .error")?.textContent === text,
    {},
    problem,
  );
  // The spaces around the address must be gone from the message at the end, as they often come
  // along with pasted text.
  await page.type("#unlockCustomNode", " own.example:18089 ");
  // A failed save has to be reported and must leave the typed address in the field. The later
  // Enter relies on that, since nothing is typed again.
  await page.evaluate(() => void (engine.answers.configSet = { error: "The disk is full" }));
  await page.keyboard.press("Enter");
  await page.waitForFunction(
    () => document.querySelector("#unlockNodePicker .error")?.textContent === "The disk is full",
  );
  await page.evaluate(() => delete engine.answers.configSet);
  await page.focus("#unlockCustomNode");
  await page.keyboard.press("Enter");
  const next = "Enter your wallet password to unlock.";
  await waitForText(page, "unlockLog", `Node changed to own.example:18089. ${next}`);
  // The next step is the password, so the focus has to move there once the picker is done.
  assert.equal(await page.evaluate(() => document.activeElement?.id), "unlockPassword");
});

test("Settings say when a new node applies, and lock the choice while the wallet selects one", async () => {
  // Without a last wallet the welcome view opens instead of the unlock prompt, and Settings can be
  // reached from there.
  const page = await open({ lastWalletPath: "", daemonAddress: SILENT, autoSelectNode: false });
  await page.waitForSelector("#welcomeView:not(.hidden)");
  await page.click("#btnWelcomeSettings");
  await page.waitForSelector("#nodeSelect .assetTriggerLabel");
  // The configured address is selected first so that typing replaces it rather than adding to it.
  await page.$eval("#customNode", (field) => (field as HTMLInputElement).select());
  await page.type("#customNode", "own.example:18089");
  await takeSaved(page);
  await page.click("#btnSaveSettings");
  const saved = "Saved. The new node applies the next time you unlock.";
  await waitForText(page, "settingsLog", saved);
  // Only the changed address is saved. The switch for automatic selection was off already and
  // isn't written again.
  assert.deepEqual(await takeSaved(page), [{ daemonAddress: "own.example:18089" }]);

  // Clicks from within the page, which works even if the control has no visible area of its own
  // for the mouse to hit.
  const toggle = () => page.$eval("#autoNodeToggle", (control) => (control as HTMLElement).click());
  await toggle();
  // The expression returns the address in the parentheses, or undefined while the message isn't
  // there. waitForFunction polls until it gets a truthy value and hands that over, so the test
  // learns which node won without having to predict it.
  const told = await page.waitForFunction(
    () =>
      /^Fastest node selected \((.+)\)\. It applies/.exec(
        document.getElementById("settingsLog")!.textContent,
      )?.[1],
  );
  const daemonAddress = await told.jsonValue();
  // There are two saves in this order: the switch at once, and the address when the search is
  // over.
  assert.deepEqual(await takeSaved(page), [{ autoSelectNode: true }, { daemonAddress }]);
  assert.ok(await page.$("#customNode:disabled"));
  // The search runs when the switch is turned on, so it has to be turned off and on again to meet
  // nodes that no longer respond.
  await page.evaluate(() => void (engine.answers.getinfo = { ok: false }));
  await toggle();
  await waitForText(page, "settingsLog", "Auto node selection disabled.");
  await toggle();
  await waitForText(page, "settingsLog", "No node responded; keeping the current node.");
});

test("a node that the user chooses during the search for the fastest one stays", async () => {
  const page = await openUnlockedPage();
  await page.click("#navSettings");
  await page.waitForSelector("#nodeSelect .assetTriggerLabel");
  // Holding the replies keeps the search for the fastest node open while the user locks the wallet
  // and picks a node.
  await page.evaluate(() => void (engine.held = ["getinfo"]));
  await takeSaved(page);
  await page.$eval("#autoNodeToggle", (control) => (control as HTMLElement).click());
  await waitForText(page, "settingsLog", "Finding the fastest node…");
  await page.locator("#navLock").click();
  await page.locator("#btnUnlockChangeNode").click();
  await page.locator("#unlockCustomNode").fill("own.example:18089");
  await page.keyboard.press("Enter");
  await page.waitForSelector("#unlockNodePicker[hidden]");
  // Releases one reply for each known node, so that the search comes to its end after the user's
  // choice.
  await page.evaluate((count) => {
    for (let node = 0; node < count; node++) engine.answer("getinfo");
  }, KNOWN_NODES.length);
  // The switch is disabled during a search. Waiting for it to be enabled makes sure that the
  // search had its chance to save a node before the saves are compared.
  await page.waitForSelector("#autoNodeToggle:not(:disabled)");
  // No third entry follows: the late result of the search doesn't overwrite the chosen address or
  // turn the automatic selection back on.
  assert.deepEqual(await takeSaved(page), [
    { autoSelectNode: true },
    { daemonAddress: "own.example:18089", autoSelectNode: false },
  ]);
});
