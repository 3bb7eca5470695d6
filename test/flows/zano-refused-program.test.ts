import { test } from "node:test";
import { lastFirst } from "../support/last-first.js";
import {
  historyIsStill,
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

test("a wallet whose node refuses its program shows no zeros, and everything again once a node serves it", async (context) => {
  const t = lastFirst(context);
  const { page, network } = await startZanoApplication(t);
  await unlock(page);
  await unlocked(page);
  await historyIsStill(page);
  const showsWallet = async () => {
    await page.waitForFunction(() => /^40$/m.test(document.querySelector("main")!.innerText));
    await page.waitForSelector("#history button.historyRow");
  };
  network.troubleNode("refuses-programs");
  await waitForText(page, "#sidebarStatusText", "Update needed");
  await showsWallet();

  await page.click("#navLock");
  await unlock(page);
  await unlocked(page);
  await waitForText(page, "#sidebarStatusText", "Update needed");
  network.troubleNode();
  await page.click("#sidebarSyncDetail");
  await page.locator("#btnSyncRetry").click();
  await waitForText(page, "#sidebarStatusText", "Connected");
  await page.keyboard.press("Escape");
  await showsWallet();

  network.troubleNode("refuses-programs");
  await waitForText(page, "#sidebarStatusText", "Update needed");
  network.troubleNode();
  await page.click("#navLock");
  await unlock(page);
  await unlocked(page);
  await waitForText(page, "#sidebarStatusText", "Connected");
  await showsWallet();
});
