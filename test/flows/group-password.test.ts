// The user knows only the master password of a wallet group.
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { startElectrum } from "../../peers/electrum/index.js";
import { startBitcoinApplication } from "../support/bitcoin-application.js";
import { pay, waitUntilSent } from "../support/send-form.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { unlock, waitForText } from "../support/zano-application.js";

const MASTER_PASSWORD = "master of the family";

test("a group's master password opens its wallet, shows the phrase and authorizes a payment", async (t) => {
  const folder = temporaryFolder();
  const electrum = await startElectrum();
  t.after(() => electrum.stop());
  // The wallet file's own password differs from the master password and is never typed in the
  // page, so every later success in the forms has to come through the group.
  const password = "known to nobody";
  const { file, address } = electrum.createWallet(path.join(folder, "savings.btcw"), password);
  const shop = electrum.createWallet(path.join(folder, "shop.btcw"), password).address;
  // 5,000,000 satoshis are 0.05 bitcoin, the balance that the sidebar must show after the unlock.
  electrum.fund(address, 5_000_000n);
  electrum.mine();
  const { page } = await startBitcoinApplication(t, {
    electrum,
    config: {
      bitcoin: { network: "signet", electrumServers: [electrum.server], lastWalletPath: file },
    },
  });
  const added = await page.evaluate(
    async (wallet, master) => {
      await zano.groupsCreate({ name: "Family", password: master });
      const answer = await zano.groupsAddMember(wallet);
      // This makes "Work" the group that was used last.
      await zano.groupsCreate({ name: "Work", password: "another master" });
      // With the groups locked again, the page has to get from the master password to the wallet
      // by itself. "Work" was used last, so a lookup that tried just the latest group would fail
      // here.
      await zano.groupsLock();
      return answer.ok;
    },
    { chain: "bitcoin", walletFile: file, password } as const,
    MASTER_PASSWORD,
  );
  assert.ok(added);

  await unlock(page, MASTER_PASSWORD);
  await waitForText(page, "#sidebarBalanceAmount", "0.05");
  // This clicks from inside the page, because Puppeteer's own click needs the button to be
  // visible, and no step has opened a view that shows it.
  await page.evaluate(() => document.getElementById("btnViewSeed")!.click());
  await page.waitForSelector("#seedWarningDialog[open]");
  await page.type("#seedConfirmPassword", MASTER_PASSWORD);
  await page.keyboard.press("Enter");
  await page.waitForSelector("#seedKeysDialog[open] #skSeedWords:not(:empty)");
  await page.keyboard.press("Escape");

  // The master password still works while another group is unlocked.
  await page.evaluate(() => zano.groupsCreate({ name: "Club", password: "a third master" }));
  await page.locator("#btnOpenSend").click();
  await pay(page, shop, "0.01");
  await page.waitForSelector("#pwdConfirmDialog[open]");
  // A wrong guess comes first, to show that the dialog checks the password and stays open. Typing
  // doesn't clear a field, so the right password works afterwards only if the guess has been
  // emptied or selected by then.
  await page.type("#pwdConfirmInput", "a guess");
  await page.keyboard.press("Enter");
  await waitForText(page, "#pwdConfirmError", "Incorrect password. Please try again.");
  await page.type("#pwdConfirmInput", MASTER_PASSWORD);
  await page.keyboard.press("Enter");
  await waitUntilSent(page);
});
