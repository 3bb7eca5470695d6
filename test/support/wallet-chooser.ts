// The ways from the top bar of any wallet page to another wallet.
import type { Page } from "puppeteer-core";
import { type Chain, CHAINS } from "../../app/contract/networks.js";

/** What `listAllWallets` returns without any wallet. A network that it leaves out couldn't be read. */
export const NO_WALLETS = Object.fromEntries(CHAINS.map((chain) => [chain, []])) as Readonly<
  Record<Chain, never[]>
>;

/** Clicks an element as soon as it exists. */
async function click(page: Page, selector: string): Promise<void> {
  const control = await page.waitForSelector(selector);
  await control!.evaluate((element) => (element as HTMLElement).click());
}

async function openSwitcher(page: Page): Promise<void> {
  // By then the page has bound its buttons.
  await page.waitForSelector(".view:not(.hidden)");
  await click(page, "#btnWalletSwitch:enabled");
  await page.waitForSelector(".walletMenu.open");
}

export async function clickWallet(page: Page, walletFile: string): Promise<void> {
  await openSwitcher(page);
  await click(page, `.walletMenu [title="${walletFile}"]`);
}

/** Opens the wallet's password prompt. */
export async function pickWallet(page: Page, walletFile: string): Promise<void> {
  await clickWallet(page, walletFile);
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
}

export async function showLauncher(page: Page): Promise<void> {
  await openSwitcher(page);
  await click(page, ".walletMenuActions > :nth-child(2)");
  await page.waitForSelector("#welcomeView[data-shows]:not(.hidden)");
}

/** Opens the form for another wallet of the page's network. */
export async function openWalletForm(page: Page, action: "create" | "restore"): Promise<void> {
  const chain = await page.$eval("html", ({ dataset }) => dataset.chain);
  await openSwitcher(page);
  await click(page, ".walletMenuActions > :first-child");
  await click(page, `#chainChoiceDialog[open] [value="${chain}"]`);
  await click(page, `#walletActionDialog[open] [value="${action}"]`);
}
