// A payment that its sender has locked for a year, made with Monero's real programs.
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { moneroIsMissing, startMonero } from "../../peers/monero/index.js";
import { startMoneroApplication, walletFileIn } from "../support/monero-application.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { unlock, unlocked, waitForText } from "../support/zano-application.js";

test(
  "warns of a payment that its sender has locked, and doesn't count it as spendable",
  { skip: moneroIsMissing },
  async (t) => {
    const monero = await startMonero();
    t.after(() => monero.stop());
    const senderFolder = temporaryFolder();
    // Alice is run by a bare wallet program in a folder of her own, because the test needs a
    // transfer with an unlock time. The application opens Bob, the recipient.
    const alice = monero.addWallet("alice", path.join(senderFolder, "alice"));
    const dataFolder = temporaryFolder();
    const bob = monero.addWallet("bob", walletFileIn(dataFolder, "bob"));
    const { rpc } = await monero.openWalletProgram(senderFolder);
    await rpc("open_wallet", { filename: "alice", password: alice.password });
    await rpc("refresh");
    // Monero reads small unlock times as block heights and large ones as Unix times in seconds,
    // hence the division by 1000.
    const inAYear = Math.floor(Date.now() / 1000) + 365 * 86_400;
    // One XMR is 10^12 atomic units, so this is 7.777 XMR, an amount that is easy to find in the
    // history.
    const destinations = [{ address: bob.address, amount: 7_777_000_000_000 }];
    try {
      await rpc("transfer", { destinations, unlock_time: inAYear });
    } catch (error) {
      // Just this one refusal skips the test. Any other error, such as a wrong password or too
      // little money, still fails it.
      if (!/non-zero unlock time/.test((error as Error).message)) throw error;
      return t.skip("since version 0.18.4, Monero's programs lock no payments");
    }
    // Ordinary Monero payments become spendable after 10 blocks. Once these are mined, the
    // sender's lock alone keeps the amount pending.
    await monero.mine(10);

    const { page } = await startMoneroApplication(t, { monero, dataFolder, walletFile: bob.file });
    await unlock(page, bob.password);
    await unlocked(page);
    await page.click("#navWallet");
    await waitForText(page, "#historyList", "+7.777 XMR");
    const row = await page.$eval("#historyList li", (item) => item.innerText);
    assert.match(row, /Locked by the sender/);
    // The expected year comes from the same `inAYear` that went into the transfer, so the test
    // also holds when it runs close to the turn of a year.
    assert.match(row, new RegExp(`until about .*${new Date(inAYear * 1000).getFullYear()}`));
    await page.click("#btnOpenSend");
    await waitForText(page, "#sendBalancePending", "7.777 XMR");
  },
);
