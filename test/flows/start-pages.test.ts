/*
 * Drives the start pages as a user would, from "Get Started" through the choice of a network to
 * the welcome view, and checks what the application saves and reports on the way. Navigation
 * replaces the document, so the tests wait with `arrival` before they press or click on a new
 * start page. The configuration given to `startApplication` decides which page comes first.
 */
import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { DEFAULTS } from "../../app/main/config/defaults.js";
import { startApplication } from "../support/application.js";
import { temporaryFolder } from "../support/temporary-folder.js";

/** Waits until the page is there and its veil is gone. */
const arrival = (page: Page, title: string) =>
  page.waitForFunction(
    (start) =>
      document.title.startsWith(start) &&
      document.readyState === "complete" &&
      !document.documentElement.matches("[data-page-veil], .pageLeaving"),
    {},
    title,
  );

test("a first start works with the keyboard alone, and with the mouse", async (t) => {
  const { page } = await startApplication(t);
  await arrival(page, "Get Started");
  await page.keyboard.press("Enter");
  await arrival(page, "Select Network");

  // The button is hidden at first, and a hidden element can't take the focus, so an earlier Tab
  // would go elsewhere.
  await page.waitForSelector("#networkBack:not([hidden])");
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await arrival(page, "Get Started");
  await page.keyboard.press("Enter");
  await arrival(page, "Select Network");

  await page.waitForSelector("#networkBack:not([hidden])");
  await page.click("#networkBack");
  await arrival(page, "Get Started");
  await page.click("#getStartedContinue");
  await arrival(page, "Select Network");
  await page.click("#networks [data-chain=zano] .coin");
  await page.waitForSelector("#welcomeView:not(.hidden)");
});

test("a network that is chosen after the start answers its page's requests and reports its wallet", async (t) => {
  // With this setting the application opens the choice of a network directly, without "Get
  // Started" before it.
  const { page } = await startApplication(t, { config: { forceNetworkSelect: true } });
  await arrival(page, "Select Network");
  await page.click("#networks [data-chain=ethereum]");
  await page.waitForSelector("#welcomeView:not(.hidden)");
  const [opened, told] = await page.evaluate(async () => {
    const password = "right one";
    const { walletFile } = await eth.generateWallet({ name: "later", password });
    // Listens before the wallet is opened, so the report can't be missed. States without a wallet
    // file are passed over.
    const told = new Promise((resolve) => {
      eth.onState((state) => state.walletFile && resolve(state.walletFile));
    });
    await eth.openWallet({ walletFile, password });
    return [walletFile, await told];
  });
  assert.equal(told, opened);
});

test("the first start after an update removes the defaults that the earlier version saved", async (t) => {
  const dataFolder = temporaryFolder();
  // The values that must survive. The rest of the saved configuration equals `DEFAULTS`, so after
  // the start the file must hold exactly these.
  const own = {
    forceNetworkSelect: true,
    theme: "light",
    formerWalletsCopied: true,
    dataFolder: { current: dataFolder, former: [], hasRest: false },
  };
  const config = { ...DEFAULTS, ...own };
  const { page, userDataFolder } = await startApplication(t, { dataFolder, config });
  await arrival(page, "Select Network");
  const saved = readFileSync(path.join(userDataFolder, "config.json"), "utf8");
  assert.deepEqual(JSON.parse(saved), own);
});
