// Checks every view and dialog of the Zano page, as a user reaches them, with axe-core.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { findAccessibilityFaults } from "../support/accessibility.js";
import { startApplication } from "../support/application.js";
import { openWalletForm, showLauncher } from "../support/wallet-chooser.js";
import { startZanoApplication, unlock, waitForText } from "../support/zano-application.js";

/** The accessibility faults that `page` has in its current state, in both themes. */
async function check(page: Page, name: string): Promise<string[]> {
  const faults = [];
  for (const theme of ["dark", "light"]) {
    // Only the attribute on the root element changes, so the view under test keeps its state
    // between the themes. The light theme stays set afterwards, and the next check begins by
    // setting the dark one again.
    await page.evaluate((value) => (document.documentElement.dataset.theme = value), theme);
    const found = await findAccessibilityFaults(page);
    faults.push(...found.map((fault) => `${name}, ${theme}: ${fault}`));
  }
  return faults;
}

test("the start pages have no accessibility faults", async (t) => {
  const { page } = await startApplication(t);
  // With reduced motion, a check is less likely to measure colours halfway through a transition.
  await page.emulateMediaFeatures([{ name: "prefers-reduced-motion", value: "reduce" }]);
  const faults = await check(page, "Get Started");
  await page.keyboard.press("Enter");
  await page.waitForSelector("#networks");
  // The next page can be in the document while the veil is still over it, so both waits are needed
  // before the check.
  await page.waitForSelector("html:not([data-page-veil])");
  faults.push(...(await check(page, "Select Network")));
  assert.deepEqual(faults, []);
});

test("no view and no dialog of an open wallet has accessibility faults", async (t) => {
  const { page } = await startZanoApplication(t);
  await page.emulateMediaFeatures([{ name: "prefers-reduced-motion", value: "reduce" }]);
  const faults: string[] = [];
  // Clicks its way to a state and then checks it. The faults are collected rather than asserted,
  // so one run reports those of all views, each with the view's name and theme.
  const visit = async (name: string, ...clicks: string[]) => {
    for (const selector of clicks) await page.locator(selector).click();
    faults.push(...(await check(page, name)));
  };

  await page.waitForSelector("#unlockPassword", { visible: true });
  await visit("unlock prompt");
  await unlock(page, "wrong one");
  await waitForText(page, "#unlockHint", "not correct");
  await visit("unlock prompt after a wrong password");
  await unlock(page);
  await waitForText(page, ".balanceCard", "ZANO40");
  await page.waitForSelector(".historyRow");
  await visit("wallet", ".historyRow");
  await visit("send", "#btnOpenSend");
  // The list stays open during the check. Escape then closes it, so that it can't cover what is
  // clicked next.
  await visit("dropdown", "#sendAssetSelect .assetDropdownTrigger");
  await page.keyboard.press("Escape");
  await visit("receive", "#btnOpenReceive");
  await page.click("#navSettings");
  // The ids come from the page itself, so a new settings tab is checked without a change here.
  for (const tab of await page.$$eval(".settingsTab", (tabs) => tabs.map(({ id }) => id))) {
    await visit(tab, `#${tab}`);
  }

  const dialogs = await page.$$eval("dialog", (found) => found.map(({ id }) => id));
  // Without this, a selector that finds nothing would let the loop below pass without checking a
  // single dialog.
  assert.ok(dialogs.length > 10);
  for (const id of dialogs) {
    const dialog = (await page.$(`dialog#${id}`))!;
    // Opens the dialog directly instead of through the application, so it is checked with whatever
    // content it has at that moment. This also reaches dialogs that would need a long path to
    // appear.
    await dialog.evaluate((element) => element.showModal());
    await visit(id);
    // An open modal dialog makes the rest of the page inert, so a leftover one would block the
    // clicks that follow.
    await dialog.evaluate((element) => element.close());
  }

  await page.locator("#btnOpenSend").click();
  await visit("scanner", ".qrScanBtn");
  await page.keyboard.press("Escape");
  await page.click("#btnWalletSwitch");
  await page.waitForSelector(".walletMenu.open");
  await visit("switcher");
  await page.keyboard.press("Escape");
  await showLauncher(page);
  await visit("launcher");
  await openWalletForm(page, "create");
  await page.waitForSelector("#addWalletView:not(.hidden)");
  await visit("new wallet");
  await openWalletForm(page, "restore");
  await page.waitForSelector("#restoreWalletView:not(.hidden)");
  await visit("restored wallet");
  assert.deepEqual(faults, []);
});

/** Names what lies outside the window or its card, what is cut off, and fields that hardly show a number. */
function findMisfits(): string[] {
  // Puppeteer sends this function to the page as text, so it can use only what exists there, and
  // nothing from this module.
  const misfits = [...document.querySelectorAll<HTMLElement>("main *, .navItem")].filter(
    (element) => {
      if (!element.checkVisibility({ visibilityProperty: true }) || element.closest("svg, .srOnly"))
        return false;
      const { width, right } = element.getBoundingClientRect();
      // The limit is the right edge of the surrounding card, or the window's width for an element
      // outside any card.
      const edge = element.closest(".card")?.getBoundingClientRect().right ?? innerWidth;
      // Content wider than its box counts as cut off, but only in history rows. The extra pixel
      // here and below absorbs rounding.
      const isCut =
        element.matches(".historyRow *") && element.scrollWidth > element.clientWidth + 1;
      const isNarrow = element.matches(".input > input") && width < 90;
      // Inline elements report a clientWidth of 0 whatever they contain, so they are left out of
      // the test for cut-off text.
      return (
        right > Math.min(edge, innerWidth) + 1 || (isCut && element.clientWidth > 0) || isNarrow
      );
    },
  );
  return misfits.map(({ id, className, textContent }) => `${id || className}: ${textContent}`);
}

test("with the text at twice its size, everything fits into the default window", async (t) => {
  const { page, network, wallet } = await startZanoApplication(t);
  await unlock(page);
  await waitForText(page, ".balanceCard", "ZANO40");
  network.fund(wallet.address, 123_456_789_012_345n);
  await waitForText(page, ".historyRow", "Pending");
  // 640 by 400 CSS pixels at a scale of 2 cover 1280 by 800 device pixels, so the text takes up
  // twice its usual share of the window.
  await page.setViewport({ width: 640, height: 400, deviceScaleFactor: 2 });
  for (const id of ["navWallet", "btnOpenSend", "btnOpenReceive", "navSwap", "navSettings"]) {
    await page.locator(`#${id}`).click();
    await page.waitForSelector(`#${id}[aria-current=page]`);
    assert.deepEqual(await page.evaluate(findMisfits), [], id);
  }
  // Even where the narrow sidebar has little room for labels, its buttons must keep their
  // accessible names.
  for (const name of ["Wallet", "Send", "Receive", "Swap", "Settings", "Lock wallet"]) {
    await page.waitForSelector(`.sidebar ::-p-aria([name="${name}"][role="button"])`);
  }
});

test("when the unlock prompt closes, the focus moves to the heading of the visible view", async (t) => {
  const { page } = await startZanoApplication(t);
  await page.waitForSelector("#unlockPassword", { visible: true });
  await page.click("#btnUnlockCancel");
  await page.waitForSelector("#welcomeView h1:focus");
  await page.locator("#welcomeWalletList li button").click();
  await unlock(page);
  await page.waitForSelector("#walletView h1:focus");
});
