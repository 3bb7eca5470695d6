// The real application on a simulated Zano network, with a funded wallet.
import path from "node:path";
import type { TestContext } from "node:test";
import type { Page } from "puppeteer-core";
import manifest from "../../package.json" with { type: "json" };
import { startZanoNetwork } from "../../peers/zano-network.js";
import {
  startFocusedApplication,
  type Application,
  type ApplicationOptions,
} from "./application.js";
import { freePort } from "./free-port.js";
import { temporaryFolder } from "./temporary-folder.js";

export const PASSWORD = "right one";

/** Opens on the locked wallet "savings", which holds 40 ZANO and 250 qUSD. */
export async function startZanoApplication(
  t: Pick<TestContext, "after">,
  {
    speed = 20,
    ...options
  }: Pick<ApplicationOptions, "config" | "command" | "standIns"> & { speed?: number } = {},
) {
  const network = await startZanoNetwork({ speed });
  const folder = temporaryFolder();
  const wallet = network.createWallet(path.join(folder, "savings.zan"), PASSWORD);
  for (let coin = 0; coin < 4; coin++) network.fund(wallet.address, 10n * 10n ** 12n);
  network.fund(wallet.address, 250n * 10n ** 4n, network.assets[0]!.id);
  network.mine(20);
  // The application's wallet program needs the node until the application has ended.
  t.after(() => network.stop());

  const application = await startOnWallet(t, network, wallet.file, options);
  return { ...application, network, wallet, folder };
}

/** Opens another profile on a locked wallet of the same network. */
export async function startOnWallet(
  t: Pick<TestContext, "after">,
  network: Awaited<ReturnType<typeof startZanoNetwork>>,
  walletFile: string,
  {
    config,
    ...options
  }: Pick<ApplicationOptions, "config" | "command" | "standIns" | "dataFolder"> = {},
): Promise<Application> {
  const settings = {
    selectedChain: "zano",
    whatsNewSeenVersion: manifest.version,
    _networkSelectionSeen: true,
    daemonAddress: network.nodeAddress,
    autoSelectNode: false,
    lastWalletPath: walletFile,
    simplewalletExePath: network.program,
    walletRpcBindPort: await freePort(),
    ...config,
  };
  const application = await startFocusedApplication(t, {
    config: settings,
    env: network.env,
    ...options,
  });
  return application;
}

/** Waits until a visible element contains `text`. */
export async function waitForText(page: Page, selector: string, text: string): Promise<void> {
  const isThere = (element: string, words: string) =>
    [...document.querySelectorAll<HTMLElement>(element)].some(
      (found) => found.checkVisibility() && found.textContent.includes(words),
    );
  try {
    await page.waitForFunction(isThere, {}, selector, text);
  } catch (cause) {
    const shown = await page.evaluate(() => document.body.innerText).catch(String);
    throw new Error(`"${text}" isn't in ${selector}. The page says:\n${shown}`, { cause });
  }
}

export async function unlock(page: Page, password = PASSWORD): Promise<void> {
  await page.waitForSelector("#unlockPassword", { visible: true });
  await page.type("#unlockPassword", password);
  await page.keyboard.press("Enter");
}

/** Waits for the unlock prompt to go. Until then, it gets the clicks that are meant for the page. */
export async function unlocked(page: Page): Promise<void> {
  await page.waitForSelector("#unlockOverlay.hidden");
}

/** Waits until the card above the history's rows has closed. They move up then, so a click could meet another one. */
export async function historyIsStill(page: Page): Promise<void> {
  await page.waitForSelector("#history button.historyRow");
  await page.waitForSelector("#scanBanner[data-open='false']");
}
