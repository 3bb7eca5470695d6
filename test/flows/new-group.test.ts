// The real engines create a group with a wallet on each network, and one password opens them all again.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { CHAINS, NETWORKS } from "../../app/contract/networks.js";
import manifest from "../../package.json" with { type: "json" };
import { moneroIsMissing, startMonero } from "../../peers/monero/index.js";
import { startZanoNetwork } from "../../peers/zano-network.js";
import { startFocusedApplication } from "../support/application.js";
import { freePort } from "../support/free-port.js";
import { unlock, unlocked, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct-horse";

/**
 * Waits for the lock button to be visible with its label as well as for the unlocked page. The
 * test calls this after every switch of wallet, where an older state of the page could otherwise
 * be taken for the new one.
 */
async function opened(page: Page): Promise<void> {
  await waitForText(page, "#navLock:not([hidden])", "Lock wallet");
  await unlocked(page);
}

test(
  "one password opens the wallets of a new group on every network",
  { skip: moneroIsMissing },
  async (t) => {
    // Nothing listens on the port `silent`. The Bitcoin and Ethereum settings point to it, so
    // those two wallets have to be created and opened without a server.
    const [zanoNetwork, moneroNetwork, silent] = await Promise.all([
      startZanoNetwork({ speed: 20 }),
      startMonero(),
      freePort(),
    ]);
    t.after(() => Promise.all([zanoNetwork.stop(), moneroNetwork.stop()]));
    // Creating wallets needs no node.
    await moneroNetwork.endpoint.close();
    const { page } = await startFocusedApplication(t, {
      config: {
        selectedChain: "bitcoin",
        whatsNewSeenVersion: manifest.version,
        _networkSelectionSeen: true,
        daemonAddress: zanoNetwork.nodeAddress,
        autoSelectNode: false,
        simplewalletExePath: zanoNetwork.program,
        walletRpcBindPort: await freePort(),
        monero: moneroNetwork.settings,
        bitcoin: { network: "signet", electrumServers: [{ host: "127.0.0.1", port: silent }] },
        ethereum: { network: "sepolia", rpcEndpoints: [`http://127.0.0.1:${silent}`] },
      },
      env: zanoNetwork.env,
    });
    await page.waitForSelector("#welcomeView[data-shows]:not(.hidden)");
    await page.click("#btnWalletSwitch");
    await page.locator(".walletMenuActions ::-p-text(Wallet Groups)").click();
    await page.locator("#groupsDialog ::-p-text(New Group…)").click();
    await page.locator("#newGroupName").fill("Family");
    // The boxes are named after the chains, so a network that is added to `CHAINS` is covered here
    // without a change.
    for (const chain of CHAINS) {
      await page.locator(`#groupsDialog input[name=${chain}]`).click();
    }
    await page.locator("#newGroupPassword").fill(PASSWORD);
    await page.locator("#newGroupConfirmation").fill(PASSWORD);
    await page.keyboard.press("Enter");
    // Each new wallet has a phrase of its own to confirm, and this is what makes every member
    // count as `verified` below. Waiting for the twelfth word ensures that the phrase is on the
    // page before it is acknowledged.
    for (const chain of CHAINS) {
      await page.locator(`[aria-label="Show recovery phrase: ${NETWORKS[chain].name}"]`).click();
      await page.waitForSelector("#seedBackupWords li:nth-child(12)");
      await page.click("#seedBackupAck");
      await page.click("#btnSeedBackupContinue");
    }
    await page.locator("#groupsDialog ::-p-text(Open a Group Wallet)").click();
    await opened(page);
    // Creation went through without Monero's node. It comes back before the Monero wallet is
    // opened further down.
    await moneroNetwork.endpoint.reopen();

    const group = await page.evaluate(() => zano.groupsStatus());
    assert.ok(group.active);
    const { members } = group;
    // Compares the order as well: the members must be listed as in `CHAINS`, each with its phrase
    // confirmed and its file on disk.
    assert.deepEqual(
      members.map(({ chain, verified, exists }) => [chain, verified, exists]),
      CHAINS.map((chain) => [chain, true, true]),
    );
    await page.click("#navLock");
    await page.waitForSelector("#unlockOverlay:not(.hidden)");
    // The overlay can appear before the group itself is locked, so the test waits for the group's
    // state too. Otherwise the requests below might come too early.
    await page.waitForFunction(async () => !(await zano.groupsStatus()).active);
    // After the lock, no member's session may be handed out, not even to a page that knows the
    // chain and the path of the file.
    for (const wallet of members) {
      assert.equal((await page.evaluate((asked) => zano.sessionTake(asked), wallet)).ok, false);
    }

    await unlock(page, PASSWORD);
    await opened(page);
    // The Bitcoin wallet is the one that was just unlocked, so the switch is tried with the
    // others.
    const others = members.filter(({ chain }) => chain !== "bitcoin");
    for (const { chain, walletFile } of others) {
      await page.click("#btnWalletSwitch");
      // The wait begins before the click. If it began afterwards, a fast page load could be over
      // already, and the test would wait for another one in vain.
      const loaded = page.waitForNavigation();
      await page.locator(`.walletMenu.open [title="${walletFile}"]`).click();
      await loaded;
      // No password is typed between the switch and this line, so the group's single unlock must
      // have opened this wallet too.
      await opened(page);
      assert.equal(await page.$eval("html", ({ dataset }) => dataset.chain), chain);
    }

    // After a change of the master password, the new one reveals the wallets' own password.
    const newPassword = "another master";
    await page.evaluate((change) => zano.groupsChangePassword(change), {
      currentPassword: PASSWORD,
      newPassword,
    });
    await page.click("#btnWalletSwitch");
    await page.locator(".walletMenuActions ::-p-text(Wallet Groups)").click();
    await page.locator("#groupsDialog ::-p-text(Manage)").click();
    await page.locator("#groupsDialog [aria-label='Group options']").click();
    // Picks the last entry of the menu by its position, so an entry added after it would break
    // this step.
    await page.locator("#groupsDialog [role=menuitem]:last-child").click();
    await page.locator("#groupOwnPassword").fill(newPassword);
    await page.keyboard.press("Enter");
    // Each wallet is one row, so once the fourth shows its password the whole list can be read.
    await page.waitForSelector("#groupsDialog li:nth-child(4) .ownPassword");
    const shown = await page.$$eval(".ownPassword", (all) => all.map((each) => each.textContent));
    // The wallets got the group's first password when they were created. Changing the master
    // password must leave the files as they are, so each row still shows the old one.
    assert.deepEqual(
      shown,
      CHAINS.map(() => PASSWORD),
    );
    // Deleting the group is the last step, because the checks above need its members.
    await page.locator("#groupsDialog .danger").click();
    await waitForText(page, "#groupsDialog", "No groups yet.");
  },
);
