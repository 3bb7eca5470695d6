// The files of an open Monero wallet are replaced and deleted, with Monero's real wallet program.
import assert from "node:assert/strict";
import { rmSync } from "node:fs";
import { test } from "node:test";
import { moneroIsMissing, startMonero } from "../../peers/monero/index.js";
import { WALLETS } from "../../peers/monero/ready-chain.js";
import { startMoneroApplication, walletFileIn } from "../support/monero-application.js";
import { saveSeed } from "../support/save-seed.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { openWalletForm } from "../support/wallet-chooser.js";
import { unlock, unlocked, waitForText } from "../support/zano-application.js";

const NEW_PASSWORD = "correct horse";

test(
  "warns of deleted wallet files, and opens whatever wallet has taken the name of the open one",
  { skip: moneroIsMissing },
  async (t) => {
    const monero = await startMonero();
    t.after(() => monero.stop());
    const dataFolder = temporaryFolder();
    // The file is called "savings" although it holds Alice's keys. What matters below is which
    // wallet lies under this name, and the name stays the same throughout.
    const { file, password } = monero.addWallet("alice", walletFileIn(dataFolder, "savings"));
    monero.addWallet("alice", walletFileIn(dataFolder, "other"));
    const { page } = await startMoneroApplication(t, { monero, dataFolder, walletFile: file });
    // Unlocks and then asks the wallet program itself for its address. That shows which wallet is
    // really open, where a name or a path would look the same after a replacement.
    async function openedAddress(withPassword: string): Promise<string> {
      await unlock(page, withPassword);
      await unlocked(page);
      return page.evaluate(async () => {
        const answer = await globalThis.monero.rpc({ method: "get_address", params: {} });
        return (answer as { data: { result: { address: string } } }).data.result.address;
      });
    }
    assert.equal(await openedAddress(password), WALLETS.alice.address);

    // Bob's files take the place of Alice's while hers is open. The application must notice this
    // without a click and ask for a password again. The next line can use the same password
    // because both ready wallets have it.
    monero.addWallet("bob", file);
    await waitForText(page, "#unlockLog", "its file was replaced");
    assert.equal(await openedAddress(password), WALLETS.bob.address);

    // A Monero wallet consists of two files, the cache under the plain name and the keys under the
    // name with ".keys", so both have to go.
    for (const ending of ["", ".keys"]) rmSync(file + ending);
    await waitForText(page, "#sidebarStatus", "Files missing");
    // When the same wallet comes back, the status recovers by itself: no unlock lies between this
    // line and the next.
    monero.addWallet("bob", file);
    await waitForText(page, "#sidebarStatus", "Connected");
    // The files go once more, so that the name "savings" is free for a new wallet while the
    // application still has the old one open.
    for (const ending of ["", ".keys"]) rmSync(file + ending);
    await openWalletForm(page, "create");
    await page.locator("#createName").fill("savings");
    await page.type("#createPassword", NEW_PASSWORD);
    await page.type("#createPassword2", NEW_PASSWORD);
    await page.keyboard.press("Enter");
    await saveSeed(page);
    await page.waitForSelector("#accountView:not(.hidden)");
    await page.click("#navLock");
    // A new wallet has random keys, so its address can't be known beforehand. It is enough that it
    // is neither of the two that had this name before.
    assert.ok(
      ![WALLETS.alice.address, WALLETS.bob.address].includes(await openedAddress(NEW_PASSWORD)),
    );
  },
);
