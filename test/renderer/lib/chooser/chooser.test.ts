// The switcher and the launcher on the built Bitcoin page.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { type Chain, NETWORKS } from "../../../../app/contract/networks.js";
import { openBitcoinPage, PASSWORD } from "../../../support/bitcoin-page.js";
import { findAccessibilityFaults } from "../../../support/renderer.js";
import { NO_WALLETS } from "../../../support/wallet-chooser.js";

const fileOf = (chain: Chain, name: string) =>
  `/${chain}/${name}${NETWORKS[chain].walletFileEnding}`;
const list = (chain: Chain, ...names: string[]) =>
  names.map((name) => ({ name, walletFile: fileOf(chain, name) }));

/**
 * The names are deliberately out of order and mix upper and lower case, because the lists sort
 * them without regard to case. Two Bitcoin wallets differ only in the case of one letter, so a
 * comparison that ignores case would confuse them.
 */
const wallets = {
  zano: list("zano", "Shop", "Zoo", "everyday"),
  monero: list("monero", "c"),
  bitcoin: list("bitcoin", "savings", "Travel", "Savings", "cold"),
  ethereum: [],
};
const member = (chain: Chain, name: string, exists = true) => ({
  chain,
  walletFile: fileOf(chain, name),
  exists,
});
/**
 * One member's file doesn't exist. It still counts towards the three wallets, but its row is
 * disabled. The members are listed here in another order than the switcher shows them.
 */
const group = {
  ok: true,
  active: true,
  file: "/groups/family",
  name: "Family",
  members: [member("monero", "c"), member("bitcoin", "gone", false), member("zano", "Shop")],
};
const OPEN_FILE = fileOf("bitcoin", "Savings");

/**
 * `answers` replaces single replies of the main process, and `bitcoin` single settings of that
 * network. What isn't given keeps the values below: no group, and each request answered without an
 * error.
 */
const open = (answers: object = {}, bitcoin = {}) =>
  openBitcoinPage({
    config: {
      bitcoin: { electrumServers: [], autoSelectNode: true, lastWalletPath: "", ...bitcoin },
    },
    answers: {
      listAllWallets: wallets,
      groupsStatus: { ok: true, active: false },
      groupsList: { ok: true, groups: [] },
      openChain: { ok: true },
      ...answers,
    },
  });

async function openWithWallet(answers?: object): Promise<Page> {
  const page = await open(answers, { lastWalletPath: OPEN_FILE });
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  // The line break at the end submits the password.
  await page.type("#unlockPassword", `${PASSWORD}\n`);
  await page.waitForSelector("#unlockOverlay.hidden");
  return page;
}

async function openSwitcher(page: Page): Promise<void> {
  // The button is clicked only after one of the page's views shows.
  await page.waitForSelector(".view:not(.hidden)");
  await page.click("#btnWalletSwitch");
  await page.waitForSelector(".walletMenu.open");
}

/** The switcher's text above its last three rows, a line per row, with the row's state. */
const readSwitcher = (page: Page) =>
  page.$$eval(".groupBannerName, .topbarMenuSection, .topbarMenuItem, .walletMenuNote", (rows) =>
    (rows as HTMLElement[])
      .filter((row) => row.checkVisibility() && !row.closest(".walletMenuActions"))
      .map((row) => {
        // A mark that doesn't apply is false and is filtered out below. The open wallet reads
        // "Savings open", a missing one "gone disabled", and a heading starts with "#".
        const marks = [
          row.matches(":disabled") && "disabled",
          row.ariaChecked === "true" && "open",
        ];
        const isHeader = row.matches(".groupBannerName, .topbarMenuSection");
        const text = row.innerText.replaceAll(/\s+/g, " ");
        return [isHeader && "#", text, ...marks].filter(Boolean).join(" ");
      }),
  );

/**
 * The new replies count from the next call on. `void` keeps the changed object from being sent
 * back to the test.
 */
const answerWith = (page: Page, answers: object) =>
  page.evaluate((given) => void Object.assign(engine.answers, given), answers);
/**
 * Whole calls with their arguments, so a test can check both that the page was left and for which
 * wallet.
 */
const leaving = (page: Page) =>
  page.evaluate(() => engine.calls.filter(([method]) => method === "openChain"));
/**
 * The text matches any element that contains it, so a short name such as "c" needs a narrow
 * `inside`.
 */
const press = (page: Page, text: string, inside = ".walletMenu") =>
  page.locator(`${inside} ::-p-text(${text})`).click();

// A wallet that is in the group isn't repeated under its network: Shop is missing from Zano, and
// Monero has only a note left. The open wallet comes first in its network, and the others follow
// by name.
test("the switcher lists the unlocked group first, then the page's network with its open wallet", async () => {
  const page = await openWithWallet({ groupsStatus: group });
  await openSwitcher(page);
  // These six rows are the same before and after the group is locked, so both checks use them.
  const networks = ["# Bitcoin", "Savings open", "cold", "savings", "Travel", "# Zano"];
  assert.deepEqual(await readSwitcher(page), [
    "# Family 3 wallets",
    "Shop",
    "c",
    "gone disabled",
    ...networks,
    "everyday",
    "Zoo",
    "# Monero",
    "All in the group above",
    "# Ethereum",
    "No wallets yet",
    "Add Wallet",
  ]);
  assert.deepEqual(await findAccessibilityFaults(page), []);

  // The request failed, so the group may or may not be locked now.
  await press(page, "Lock");
  await page.waitForSelector(".groupBanner [role=alert]");
  // Both replies change before the second press, so that the lock succeeds and a status read after
  // it agrees.
  await answerWith(page, { groupsLock: { ok: true }, groupsStatus: { ok: true, active: false } });
  await press(page, "Lock");
  await page.waitForFunction(() => !document.querySelector(".groupBanner"));
  // Shop and c are back under their own networks. The six shared rows and these five make the
  // eleven that are compared.
  assert.deepEqual((await readSwitcher(page)).slice(0, 11), [
    ...networks,
    "everyday",
    "Shop",
    "Zoo",
    "# Monero",
    "c",
  ]);
});

test("opens exactly the wallet that was picked, and never locks the open one", async () => {
  const page = await openWithWallet();
  await openSwitcher(page);
  // The title holds the full path, which tells Savings from savings where the visible text might
  // match both.
  await page.click(`.walletMenu [title="${OPEN_FILE}"]`);
  // Picking the wallet that is already open only closes the menu. `$` gives null when nothing
  // matches, so these lines check for the hidden state itself.
  assert.ok(await page.$(".walletMenu[hidden]"));
  assert.ok(await page.$("#unlockOverlay.hidden"));

  // The name differs only in letter case, which on most systems means another file.
  await openSwitcher(page);
  await page.click(`.walletMenu [title="${fileOf("bitcoin", "savings")}"]`);
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  assert.equal(await page.$eval("#unlockWalletLabel", (label) => label.textContent), "savings");
  await page.click("#btnCancelUnlock");

  // The file is looked for before the page is left: if it's gone, a dialog says so and `openChain`
  // is never called.
  await answerWith(page, { walletFileExists: false });
  await openSwitcher(page);
  await press(page, "everyday");
  await page.waitForSelector("#walletGoneDialog[open]");
  await page.keyboard.press("Escape");
  assert.deepEqual(await leaving(page), []);

  await answerWith(page, { walletFileExists: true });
  await openSwitcher(page);
  await press(page, "everyday");
  await page.waitForFunction(() => engine.calls.some(([method]) => method === "openChain"));
  // Exactly one call is expected, which also shows that the earlier picks on this page didn't
  // leave it.
  assert.deepEqual(await leaving(page), [["openChain", "zano", fileOf("zano", "everyday")]]);
});

test("a switcher that loads late doesn't open over a locked page", async () => {
  const page = await openWithWallet();
  // The list of wallets is held back, so the switcher is still loading when the page is locked.
  await page.evaluate(() => void (engine.held = ["listAllWallets"]));
  await page.click("#btnWalletSwitch");
  // Both steps run in one go inside the page, so the answer is certain to arrive after the click
  // on the lock.
  await page.evaluate(() => {
    document.getElementById("navLock")!.click();
    engine.answer("listAllWallets");
  });
  // These rows exist only once the list has loaded. Without this wait the menu would be hidden
  // simply because it wasn't ready.
  await page.waitForFunction(() => document.querySelector(".walletMenuActions"));
  assert.ok(await page.$(".walletMenu[hidden]"));
});

test("a collapsed network stays collapsed, and shows its number of wallets", async () => {
  const page = await open();
  await openSwitcher(page);
  await press(page, "Zano", ".walletMenu .topbarMenuSection");
  const folded = ["# Zano 3", "# Monero", "c"];
  // The Bitcoin heading and its four wallets are rows 0 to 4, so Zano starts at 5. Its three
  // wallets are replaced by the number 3, and Monero follows directly.
  assert.deepEqual((await readSwitcher(page)).slice(5, 8), folded);
  await page.click("#btnWalletSwitch");
  assert.ok(await page.$(".walletMenu[hidden]"));
  await openSwitcher(page);
  assert.deepEqual((await readSwitcher(page)).slice(5, 8), folded);
});

/** One line for each network in the launcher. */
const readLauncher = (page: Page) =>
  page.$$eval(".launcherSection", (sections) =>
    (sections as HTMLElement[]).map((section) => section.innerText.replaceAll(/\s+/g, " ")),
  );

// Travel was used last, so it stands above cold, which would otherwise come first. The other
// wallets are sorted by name, and each network with wallets shows their number.
test("the launcher lists the page's network first, with the last used wallet on top", async () => {
  const page = await open(
    {
      groupsList: { ok: true, groups: [{ file: "/groups/family", name: "Family", active: false }] },
    },
    { lastWalletPath: fileOf("bitcoin", "Travel") },
  );
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  // The page opens with the last wallet's password prompt, and this button leads from there to the
  // launcher.
  await page.click("#btnUnlockSwitch");
  await page.waitForSelector(".groupsStrip");
  assert.deepEqual(await readLauncher(page), [
    "Bitcoin 4 Travel Last used cold savings Savings Add wallet",
    "Zano 3 everyday Shop Zoo Add wallet",
    "Monero 1 c Add wallet",
    "Ethereum No wallets yet ETH and ERC-20 Add wallet",
  ]);
  assert.deepEqual(await findAccessibilityFaults(page), []);

  await press(page, "New group", ".groupsStrip");
  await page.waitForSelector("dialog[open] :checked");
  // Ethereum is selected as well, although it has no wallets yet.
  assert.equal((await page.$$("dialog[open] :checked")).length, 4, "a wallet on each network");
  await page.keyboard.press("Escape");

  // A wallet that is deleted while the list is on screen.
  await answerWith(page, { walletFileExists: false, listAllWallets: { ...wallets, monero: [] } });
  await press(page, "c", '[data-chain="monero"] li');
  await page.waitForSelector("#walletGoneDialog[open]");
  await page.keyboard.press("Escape");
  await page.waitForFunction(() => !document.querySelector('[data-chain="monero"] li'));
  assert.deepEqual(await leaving(page), []);

  await page.click('[aria-label="Zano wallet options"]');
  await press(page, "Restore From Backup", ".topbarMenu.open");
  // The choice is kept as network and action, here "zano:restore". The wait is itself the check,
  // as it fails if the value never appears.
  await page.waitForFunction(() => localStorage.getItem("qw.welcomeIntent") === "zano:restore");
  assert.equal(
    (await page.$$(".topbarMenu[role=menu]")).length,
    5,
    "the switcher's and one a network",
  );
});

// A failed read shows a message and a way to try again on each network, and no number of wallets.
// Only a complete and empty answer leads to the first-run screen.
test("an unreadable list of wallets doesn't look empty", async () => {
  const page = await open({ listAllWallets: { error: "The main process is gone" } });
  await page.waitForSelector("#welcomeView[data-shows=wallets]");
  const unread = "These wallets could not be read. Try again Add wallet";
  assert.deepEqual(
    await readLauncher(page),
    ["Bitcoin", "Zano", "Monero", "Ethereum"].map((name) => `${name} ${unread}`),
  );
  // Ethereum is left out of this answer. The other three are now known to be empty, but Ethereum
  // must still say that it could not be read.
  await answerWith(page, { listAllWallets: { zano: [], monero: [], bitcoin: [] } });
  await press(page, "Try again", '[data-chain="ethereum"]');
  // A note that isn't an alert appears only after the new answer is on screen, so the old text
  // isn't read by mistake.
  await page.waitForSelector("#welcomeView .launcherNote:not([role=alert])");
  assert.equal((await readLauncher(page))[3], `Ethereum ${unread}`);

  await answerWith(page, { listAllWallets: NO_WALLETS });
  await press(page, "Try again", '[data-chain="ethereum"]');
  await page.waitForSelector("#welcomeView[data-shows=firstRun] #btnWelcomeCreate");
  assert.match(await page.$eval("#welcomeSubtitle", (text) => text.textContent), /^Your self-cust/);
});
