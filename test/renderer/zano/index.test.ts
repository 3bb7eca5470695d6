/*
 * Opens the real Zano page in a browser with canned answers and checks what it shows and which
 * requests it sends. The open function sets the configuration, the wallet file and the local
 * storage before the page loads, and look waits for the view that the page picks from them. The
 * list of starts covers that choice; the other tests follow a form requested by another chain's
 * page, the theme, and accessibility. Code passed to page.evaluate runs in the browser, where the
 * requests list records each call as its method followed by the arguments.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { findAccessibilityFaults, openPage } from "../../support/renderer.js";
import { NO_WALLETS } from "../../support/wallet-chooser.js";

const WALLET = "/home/anna/savings.zan";
const DEFAULT_WALLET = "/home/anna/wallets/wallet.zan";

interface Start {
  /**
   * Fields given here are laid over the defaults. Null leaves out the answer to configGet
   * altogether.
   */
  config?: object | null;
  walletFileExists?: boolean;
  storage?: Record<string, string>;
}

const open = ({ config, walletFileExists = true, storage }: Start) =>
  openPage("zano/index.html", {
    storage,
    answers: {
      ...(config !== null && {
        configGet: { lastWalletPath: "", daemonAddress: "", theme: "dark", monero: {}, ...config },
      }),
      getPaths: { walletPath: DEFAULT_WALLET },
      walletFileExists,
      simplewalletState: { status: "stopped" },
      listAllWallets: NO_WALLETS,
      openChain: { ok: true },
      showNetworkSelector: { ok: true },
    },
  });

/** The view, and the wallet whose password the page asks for, once it has settled. */
async function look(page: Page): Promise<string> {
  await page.waitForSelector(".view:not(.hidden)");
  return page.evaluate(() => {
    const prompt = document.querySelector("#unlockOverlay:not(.hidden) #unlockWalletName");
    // The prompt is matched only while its overlay is visible. Without it the result is just the
    // view's ID, such as "welcomeView", instead of "walletView savings".
    const view = document.querySelector(".view:not(.hidden)")!;
    return [view.id, prompt?.textContent].filter(Boolean).join(" ");
  });
}

/**
 * The third entry is the path that the page must save as the last wallet. Where it is absent, the
 * page must not write to the configuration at all, which is how a wallet that is gone for now
 * stays remembered.
 */
const starts: Record<string, [Start, view: string, lastWalletPath?: string]> = {
  "the last wallet": [{ config: { lastWalletPath: WALLET } }, "walletView savings", WALLET],
  "the default wallet when no other was used": [{}, "walletView wallet", DEFAULT_WALLET],
  // It may be on a drive that is connected again later.
  "the welcome view when the last wallet is gone, and doesn't forget it": [
    { config: { lastWalletPath: WALLET }, walletFileExists: false },
    "welcomeView",
  ],
  "the welcome view without a configuration or a wallet": [
    { config: null, walletFileExists: false },
    "welcomeView",
  ],
  "the form that another chain's page requested": [
    { config: { lastWalletPath: WALLET }, storage: { "qw.welcomeIntent": "zano:create" } },
    "addWalletView",
  ],
  "the last wallet when the request was for another chain": [
    { config: { lastWalletPath: WALLET }, storage: { "qw.welcomeIntent": "monero:create" } },
    "walletView savings",
    WALLET,
  ],
};
for (const [what, [start, view, lastWalletPath]] of Object.entries(starts)) {
  test(`the page starts with ${what}`, async () => {
    const page = await open({
      ...start,
      storage: { "qw.returnChain": "zano:bitcoin", ...start.storage },
    });
    assert.equal(await look(page), view);
    const { saved, notes } = await page.evaluate(() => ({
      saved: requests.filter(([method]) => method === "configSet").map(([, change]) => change),
      notes: ["qw.welcomeIntent", "qw.returnChain"].map((key) => localStorage.getItem(key)),
    }));
    assert.deepEqual(saved, lastWalletPath === undefined ? [] : [{ lastWalletPath }]);
    // Both notes are good for one start. If they stayed, the next visit would open the form again.
    assert.deepEqual(notes, [null, null]);
  });
}

test("a form that another chain's page requested leads back there, once", async () => {
  const page = await open({
    walletFileExists: false,
    storage: { "qw.welcomeIntent": "zano:create", "qw.returnChain": "zano:bitcoin" },
  });
  await page.waitForSelector("#addWalletView:not(.hidden)");
  await page.type("#addWalletName", "savings");
  const problems: string[] = [];
  // Typing the empty string changes nothing, so the first click tests a form without a password.
  // The second fails because the repeated password is still blank.
  for (const password of ["", "correct-horse"]) {
    await page.type("#addWalletPassword", password);
    await page.click("#btnCreateWalletWizard");
    problems.push(await page.$eval("#addWalletLog", (log) => log.textContent));
  }
  assert.deepEqual(problems, ["Enter a wallet password.", "Passwords do not match."]);

  const cancel = () =>
    page.evaluate(() => {
      document.getElementById("btnCancelAddWallet")!.click();
      // Read in the same step as the click, so the password has to be cleared at once and not only
      // when the page is left. Any remainder would appear in front of the view's ID.
      const password = document.querySelector<HTMLInputElement>("#addWalletPassword")!.value;
      return password + document.querySelector(".view:not(.hidden)")!.id;
    });
  // The page stays on the form while it asks for the other chain. As the stub only answers and
  // doesn't leave, the button can be pressed again.
  assert.equal(await cancel(), "addWalletView");
  await page.waitForFunction(() => requests.some(([method]) => method === "openChain"));
  // The way back is used up, so cancelling now leads to this page's own welcome view.
  assert.equal(await cancel(), "welcomeView");
  await page.click("#welcomeBack");
  const leaving = await page.evaluate(() =>
    requests.filter(([method]) => /^(openChain|showNetworkSelector)$/.test(method as string)),
  );
  // A single openChain shows that the second cancel didn't send the user to the other chain again.
  assert.deepEqual(leaving, [["openChain", "bitcoin", null], ["showNetworkSelector"]]);
});

test("the configuration's theme overrides the one saved for the first paint", async () => {
  // The two themes must differ, or the test couldn't tell which one was applied.
  const storage = { "qw.theme.pref": "dark" };
  const page = await open({ config: { theme: "light", lastWalletPath: WALLET }, storage });
  await look(page);
  assert.equal(await page.$eval("html", (root) => root.dataset.theme), "light");
  assert.equal(
    await page.$eval("#btnThemeToggle", (toggle) => toggle.getAttribute("title")),
    "Switch to dark mode",
  );
});

test("every view is accessible", async () => {
  const page = await open({ config: { lastWalletPath: WALLET } });
  await look(page);
  // Covers the page with the password prompt on top. The prompt is then hidden, so that the views
  // beneath it can be checked.
  assert.deepEqual(await findAccessibilityFaults(page), []);
  await page.evaluate(() => {
    document.getElementById("unlockOverlay")!.classList.add("hidden");
  });
  // Taken from the page itself, so a view that is added later is checked without a change here.
  const views = await page.$$eval(".view", (all) => all.map(({ id }) => id));
  for (const view of views) {
    // Shows one view at a time. Its ID is passed as an argument because this function can't see
    // the test's variables.
    await page.evaluate((shown) => {
      for (const element of document.querySelectorAll(".view")) {
        element.classList.toggle("hidden", element.id !== shown);
      }
    }, view);
    assert.deepEqual(await findAccessibilityFaults(page), [], view);
  }
});
