// Monero's real wallet program on a private chain, which the tests share: each goes on where the last one ended.
import assert from "node:assert/strict";
import { after, before, test } from "node:test";
import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "puppeteer-core";
import { moneroIsMissing, startMonero, type MoneroNetwork } from "../../peers/monero/index.js";
import { WALLETS } from "../../peers/monero/ready-chain.js";
import { startMoneroApplication, walletFileIn } from "../support/monero-application.js";
import { pay } from "../support/send-form.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { unlock, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
const BLOCKS = "/getblocks.bin";

let monero: MoneroNetwork;

before(async () => {
  if (!moneroIsMissing) monero = await startMonero();
});
after(() => monero?.stop());

async function fill(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [id, text] of Object.entries(fields)) await page.locator(`#${id}`).fill(text);
}

async function restore(page: Page, name: "alice" | "bob"): Promise<void> {
  await page.locator("#btnWelcomeRestore").click();
  await fill(page, {
    restoreName: name,
    restoreSeed: WALLETS[name].seed,
    restorePassword: PASSWORD,
    restorePassword2: PASSWORD,
  });
  await page.click("#btnRestoreConfirm");
  await page.waitForSelector("#accountView:not(.hidden)");
}

async function waitUntilSent(page: Page): Promise<void> {
  await waitForText(page, "#sendStatusTitle", "Transaction sent");
  await page.keyboard.press("Escape");
  await page.waitForSelector("#saveRecipientDialog[open]");
  await page.keyboard.press("Escape");
}

test(
  "a new wallet spends what it has mined, and the recipient finds it after a restore",
  { skip: moneroIsMissing },
  async (t) => {
    const { page } = await startMoneroApplication(t, { monero });
    await page.waitForSelector("#welcomeView:not(.hidden)");
    await page.click("#btnWelcomeCreate");
    await fill(page, {
      createName: "savings",
      createPassword: PASSWORD,
      createPassword2: PASSWORD,
    });
    await page.keyboard.press("Enter");
    await page.waitForSelector("#seedKeysDialog[open]");
    await page.waitForFunction(() => /^4/.test(document.getElementById("skAddress")!.textContent));
    const address = await page.$eval("#skAddress", (line) => line.textContent);
    await page.keyboard.press("Escape");

    await page.click("#navWallet");
    await monero.mine(1, address);
    await waitForText(page, "#historyList", "1/60 conf");
    await monero.mine(60);
    await waitForText(page, "#historyList", "Confirmed");

    await page.click("#btnOpenSend");
    await pay(page, WALLETS.bob.subaddress, "1.25");
    await page.waitForSelector("#pwdConfirmDialog[open]");
    await page.type("#pwdConfirmInput", PASSWORD);
    await page.keyboard.press("Enter");
    await waitUntilSent(page);
    await monero.mine();

    await page.click("#btnWalletSwitch");
    await restore(page, "bob");
    await page.click("#navWallet");
    await waitForText(page, "#historyList", "+1.25 XMR");
  },
);

test(
  "a node that stops and comes back, and one that loses its reply to a payment",
  { skip: moneroIsMissing },
  async (t) => {
    const dataFolder = temporaryFolder();
    const alice = monero.addWallet("alice", walletFileIn(dataFolder, "alice"));
    const { page } = await startMoneroApplication(t, {
      monero,
      dataFolder,
      walletFile: alice.file,
      config: { spendConfirm: false },
    });
    await unlock(page, alice.password);
    await waitForText(page, "#sidebarAccountCard", "166.419");

    await page.click("#navWallet");
    await monero.endpoint.close();
    await monero.mine(1, alice.address);
    await waitForText(page, "#connectionPill", "offline");
    await monero.endpoint.reopen();
    await waitForText(page, "#historyList", "1/60 conf");

    monero.endpoint.behaviour.payments = { takes: true, then: "resets" };
    await page.click("#btnOpenSend");
    await pay(page, WALLETS.bob.address, "2.5");
    await waitUntilSent(page);
    monero.endpoint.behaviour.payments = undefined;
    await monero.mine();
    await page.click("#navWallet");
    await waitForText(page, "#historyList", "1/10 conf");
    assert.equal(monero.endpoint.requests["/sendrawtransaction"], 2);
  },
);

test(
  "what was read of the chain is kept when the window is closed in the middle of it",
  { skip: moneroIsMissing },
  async (t) => {
    const dataFolder = temporaryFolder();
    const { behaviour, requests } = monero.endpoint;
    const countReplies = () => requests[BLOCKS] ?? 0;
    const before = countReplies();
    behaviour.blocksPerReply = 10;
    behaviour.delaysMs = { [BLOCKS]: 200 };
    const T = (n: string) => console.log(n, new Date().toISOString());
    const first = await startMoneroApplication(t, { monero, dataFolder });
    await restore(first.page, "alice");
    T("restored");
    while (countReplies() < before + 5) await delay(10);
    behaviour.failing = { [BLOCKS]: "hangs" };
    T("quitting");
    assert.equal(await first.quit(), 0);
    T("quit");

    behaviour.failing = { [BLOCKS]: "resets" };
    const { page } = await startMoneroApplication(t, {
      monero,
      dataFolder,
      walletFile: walletFileIn(dataFolder, "alice"),
    });
    await unlock(page, PASSWORD);
    await waitForText(page, "#sidebarAccountCard", "175.9");
    await page.screenshot({ path: "/tmp/peer-try/s/2.png" });
    behaviour.failing = undefined;
    await waitForText(page, "#sidebarAccountCard", "166.4");
  },
);
