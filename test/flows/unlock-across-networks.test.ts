/*
 * Checks that one password, once typed, opens wallets of several networks until the user locks. A
 * Zano and a Bitcoin wallet share the password and an Ethereum wallet has another, so moving
 * between the networks shows both outcomes. The steps build on each other: wallets are made first,
 * then the setting is switched on, then networks are changed, and the lock comes last.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Chain } from "../../app/contract/networks.js";
import { freePort } from "../support/free-port.js";
import {
  PASSWORD,
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

const OTHER_PASSWORD = "another one";

test("one password opens every network's wallets that share it, until the lock", async (t) => {
  // Both other networks are pointed at this port, so the test depends on no real server; opening a
  // wallet has to work without one.
  const silent = await freePort();
  const { page } = await startZanoApplication(t, {
    config: {
      bitcoin: { network: "signet", electrumServers: [{ host: "127.0.0.1", port: silent }] },
      ethereum: { network: "sepolia", rpcEndpoints: [`http://127.0.0.1:${silent}`] },
    },
  });
  await unlock(page);
  await unlocked(page);
  const files = await page.evaluate(
    async (password, otherPassword) => {
      // Both networks have to be loaded before their wallets can be made, as the application
      // started with Zano.
      await Promise.all([zano.loadNetwork("bitcoin"), zano.loadNetwork("ethereum")]);
      const wallet = { name: "savings", passphrase: "" };
      const made = [
        await bitcoin.generateWallet({ ...wallet, password }),
        await eth.generateWallet({ ...wallet, password: otherPassword }),
      ];
      return made.map(({ walletFile }) => walletFile);
    },
    PASSWORD,
    OTHER_PASSWORD,
  );

  await page.click("#navSettings");
  await page.click("#crossChainSelect .assetDropdownTrigger");
  await page.locator("#crossChainSelect .assetOption ::-p-text(While app is open)").click();
  await page.waitForSelector("#pwdConfirmDialog[open]");
  await page.type("#pwdConfirmInput", PASSWORD);
  await page.keyboard.press("Enter");
  await page.waitForFunction(async () => (await zano.configGet()).crossChainUnlock === "session");

  const change = async (chain: Chain) => {
    // Waiting starts before the change is requested, or a quick navigation could be missed. `void`
    // keeps `evaluate` from waiting for an answer that the old page might no longer give.
    const loaded = page.waitForNavigation();
    await page.evaluate((next) => void zano.openChain(next), chain);
    await loaded;
  };
  /** Waits until the page has tried everything, and returns what its prompt shows. */
  const findPrompt = async (chain: Chain, walletFile: string) => {
    await change(chain);
    await page.waitForSelector("#unlockOverlay:not(.hidden)");
    // An enabled button alone could be seen before the page has made its attempt, so the session
    // must also have nothing to give for this wallet.
    await page.waitForFunction(
      async (wallet) => {
        const isFree = document.querySelector("#btnUnlock:enabled") !== null;
        return !(await zano.sessionTake(wallet)).ok && isFree;
      },
      {},
      { chain, walletFile },
    );
    return page.$eval("#unlockOverlay:not(.hidden)", (prompt) => [
      prompt.querySelector("input")!.value,
      prompt.querySelector("#unlockLog")!.textContent,
    ]);
  };
  await change("bitcoin");
  await page.waitForSelector("#navLock:not([hidden])");
  await unlocked(page);

  // Two empty strings mean that no password is filled in and no error is shown: the failed attempt
  // with the shared password stays invisible to the user.
  assert.deepEqual(await findPrompt("ethereum", files[1]!), ["", ""]);
  await unlock(page, OTHER_PASSWORD);
  await unlocked(page);

  await change("zano");
  await waitForText(page, "#navLock", "Lock wallet");
  await unlocked(page);
  await page.click("#navLock");
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  // Bitcoin opened by itself before, and asks now, so locking in Zano has ended the session for
  // the other networks too.
  assert.deepEqual(await findPrompt("bitcoin", files[0]!), ["", ""]);
  assert.deepEqual(await findPrompt("ethereum", files[1]!), ["", ""]);
});
