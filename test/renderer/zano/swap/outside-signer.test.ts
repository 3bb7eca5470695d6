/*
 * Draws the external signer's checklist and bar in a real page and reads back what the user would
 * see. openSigner prepares canned answers for the page's requests and loads the drawing helpers as
 * the page's global signer, so calls to them have to run inside page.evaluate. Clicks are then
 * checked through the page's requests list and its localStorage.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { findAccessibilityFaults, loadModule, openPage } from "../../../support/renderer.js";
import type * as modules from "./signer-modules.js";

declare const signer: typeof modules;

const ACCOUNT = "0x52908400098527886E0F7030069857D2E4169EE7";
const ETHEREUM_WALLET = { name: "Savings", walletFile: "/wallets/savings.ethw" };

/**
 * The session's fields are spread last, so they override the disconnected default.
 */
async function openSigner(session: object, ethereum = [ETHEREUM_WALLET]) {
  const page = await openPage("zano/index.html", {
    answers: {
      wcStatus: { ok: true, data: { connected: false, account: "", ...session } },
      wcDisconnect: { ok: true },
      listAllWallets: { ethereum },
      priceTickers: { ETH: { usd: 3000, fetchedAt: Date.now() } },
      openChain: { ok: true },
    },
  });
  await loadModule(page, "../../test/renderer/zano/swap/signer-modules.tsx", "signer");
  return page;
}

// The steps arrive as a log: approveSent completes the approval, and deposit makes the second row
// active. Fees use the canned price of 3000 dollars, so 0.00042 ETH becomes $1.26 and 0.0012 ETH
// becomes $3.60.
test("the checklist shows which request the external wallet has in front of it", async () => {
  const page = await openSigner({});
  await page.evaluate((ethAccount) => {
    signer.drawOrder({
      status: "waiting",
      envelope: {},
      amount: 25,
      sendTicker: "USDT",
      receiveTicker: "qUSD",
      ethAccount,
      signSteps: [
        { step: "approve", label: "Approve USDT in your wallet" },
        { step: "approveCost", index: 0, costEth: 0.00042 },
        { step: "approveSent" },
        { step: "deposit" },
        { step: "depositCost", costEth: 0.0012 },
      ],
    });
  }, ACCOUNT);
  // The dollar figures depend on a requested price, so the rows are read once the last of them has
  // appeared.
  await page.waitForFunction(() => document.body.textContent.includes("$3.60"));
  const rows = await page.$$eval("#extSignSteps li", (items) =>
    items.map((item) => `${item.dataset.state}: ${item.querySelector(".rowText")!.textContent}`),
  );
  assert.deepEqual(rows, [
    "done: Approve USDT in your walletNetwork fee ≈ 0.00042 ETH (≈ $1.26)",
    "active: Confirm the deposit in your walletNetwork fee ≈ 0.00120 ETH (≈ $3.60)",
    "pending: Receive qUSD in this wallet",
  ]);
  assert.deepEqual(await findAccessibilityFaults(page), []);
});

test("shows below the form which wallet signs, and offers the user's own Ethereum wallet instead", async () => {
  const page = await openSigner({ connected: true, account: ACCOUNT });
  // With this provider selected, no bar may be drawn even though a wallet is connected.
  await page.evaluate(() => signer.drawBar("exolix"));
  assert.equal(await page.$(".signerBar"), null);
  // The button follows the form's own start state: first disabled, then enabled by the next
  // drawing.
  await page.evaluate(() => signer.drawBar("dazodadorozur", false));
  await page.waitForSelector("#btnSwapPayFromEth:disabled");
  await page.evaluate(() => signer.drawBar("dazodadorozur"));
  await page.waitForSelector("#btnSwapPayFromEth:enabled");
  const wallet = await page.$eval("#swapWcStatus", (chip) => chip.textContent);
  assert.equal(wallet, "Wallet connected0x5290…9EE7Disconnect");
  assert.deepEqual(await findAccessibilityFaults(page), []);
  await page.click("#btnSwapWcDisconnect");
  assert.ok(await page.evaluate(() => requests.some(([method]) => method === "wcDisconnect")));

  await page.click("#btnSwapPayFromEth");
  await page.waitForFunction(() => requests.some(([method]) => method === "openChain"));
  // The note for the Ethereum page must be stored by the time openChain has been requested. Its ts
  // is overwritten with 0 because the real value differs between runs.
  const [opened, note] = await page.evaluate(() => [
    requests.find(([method]) => method === "openChain"),
    { ...(JSON.parse(localStorage.getItem("qw.swapIntent")!) as object), ts: 0 },
  ]);
  assert.deepEqual(opened, ["openChain", "ethereum", ETHEREUM_WALLET.walletFile]);
  assert.deepEqual(note, {
    kind: "bridgeDeposit",
    ownAsset: "USDT:ETH",
    counterAsset: "QUSD:ZANO",
    amount: "25",
    payoutAddress: "Zx1",
    chain: "ethereum",
    ts: 0,
  });
});
