// What the Swap view learns about a Bitcoin wallet, and how that wallet pays a deposit.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type { FeeWarning, SendPlanPreview } from "../../../app/contract/records/bitcoin.js";
import { SEND_IN_PROGRESS_TEXT } from "../../../app/renderer/lib/send/send-flow.js";
import { openBitcoinModules, PASSWORD, WALLET } from "../../support/bitcoin-page.js";
import { sampleOrder } from "../lib/swap/sample-order.js";
import type * as modules from "./swap-modules.js";

declare const btc: typeof modules;

const order = sampleOrder();
const DEPOSIT = order.deposit!.address;
const TXID = "ab".repeat(32);
const plan: SendPlanPreview = {
  planId: "plan-1",
  amountSat: "50000000",
  feeSat: "1410",
  changeSat: "0",
  totalInputSat: "50001410",
  vsize: 141,
  feeRateSatPerVb: 10,
  inputCount: 1,
  sweep: false,
  toAddress: DEPOSIT,
  feeWarnings: [],
  waitingSat: [],
};

/** A wallet with one confirmed bitcoin, and half a bitcoin pending. */
async function openSwaps(answers: Record<string, unknown> = {}): Promise<Page> {
  const page = await openBitcoinModules("swap-modules.ts", "btc", {
    config: { spendConfirm: false },
    answers: {
      estimateFee: { ok: true, tiers: { fast: 12, normal: 6, slow: 1 } },
      estimateSweep: { ok: true, totalSat: "100000000", feeSat: "1000" },
      prepareSend: { ok: true, ...plan },
      send: { ok: true, txid: TXID },
      ...answers,
    },
  });
  await page.evaluate(
    async (walletFile, password) => {
      await btc.loadKeptItems();
      btc.initWalletDisplay();
      btc.initSwapWallet();
      btc.state.currentWalletFile = walletFile;
      btc.setSessionPassword(password);
      const balance = {
        confirmedSat: "100000000",
        sendableSat: "100000000",
        totalSat: "150000000",
        pendingSat: "50000000",
      };
      engine.push({ status: "running", walletFile, network: "mainnet", balance });
      document.getElementById("unlockOverlay")!.classList.add("hidden");
    },
    WALLET,
    PASSWORD,
  );
  return page;
}

/** Waits until the fee is known, or unknown again. */
async function getHolding(page: Page, feePending: boolean) {
  await page.waitForFunction(
    (isPending) =>
      btc.swapWallet.getHolding({ coinFrom: "BTC", networkFrom: "BTC" })?.feePending === isPending,
    {},
    feePending,
  );
  return page.evaluate(() => {
    const holding = btc.swapWallet.getHolding({ coinFrom: "BTC", networkFrom: "BTC" })!;
    return [holding.balanceText, String(holding.maxAtomic), holding.feeReserved];
  });
}

const calls = (page: Page, method: string) =>
  page.evaluate((name) => engine.calls.filter(([called]) => called === name), method);

test("offers the confirmed coins for swaps, less twice the fee of sending them all", async () => {
  const page = await openSwaps();
  assert.deepEqual(await getHolding(page, true), ["1 BTC", "100000000", false]);
  await page.evaluate(() => btc.swapWallet.refresh());
  assert.deepEqual(await getHolding(page, false), ["1 BTC", "99998000", true]);

  // An estimate is stale once the coins have changed.
  await page.evaluate(() => {
    engine.held = ["estimateSweep"];
    engine.push({
      balance: { confirmedSat: "1500", sendableSat: "1500", totalSat: "1500", pendingSat: "0" },
    });
  });
  assert.deepEqual(await getHolding(page, true), ["0.000015 BTC", "1500", false]);
  await page.evaluate(() =>
    engine.answer("estimateSweep", { ok: true, totalSat: "1500", feeSat: "1000" }),
  );
  assert.deepEqual(await getHolding(page, false), ["0.000015 BTC", "0", true]);

  const pending = await page.evaluate(() => {
    engine.push({
      balance: { confirmedSat: "0", sendableSat: "0", totalSat: "1500", pendingSat: "1500" },
    });
    const holding = btc.swapWallet.getHolding({ coinFrom: "BTC", networkFrom: "BTC" })!;
    return [holding.holdsNone, holding.stillPending];
  });
  assert.deepEqual(pending, [false, true]);

  const others = await page.evaluate(() => {
    const { getHolding } = btc.swapWallet;
    const other = getHolding({ coinFrom: "BTC", networkFrom: "BSC" });
    btc.setSessionPassword();
    return [other, getHolding({ coinFrom: "BTC", networkFrom: "BTC" })];
  });
  assert.deepEqual(others, [null, null]);
});

test("reports every change of the wallet's address", async () => {
  const page = await openSwaps();
  await page.waitForFunction(() => btc.swapWallet.getAddress() !== "");
  const seen = await page.evaluate(async () => {
    const addresses: string[] = [];
    btc.swapWallet.onChange(() => addresses.push(btc.swapWallet.getAddress()));
    engine.answers.receiveAddress = { ok: true, address: "bc1qnext", path: "" };
    await btc.swapWallet.loadAddress();
    btc.setSessionPassword();
    return [...new Set(addresses)];
  });
  assert.deepEqual(seen, ["bc1qnext", ""]);
  const failed = await page.evaluate(() => {
    engine.answers.receiveAddress = { error: "No Bitcoin wallet is open" };
    return btc.swapWallet.loadAddress();
  });
  assert.equal(failed, "");
});

test("pays a deposit with the confirmed plan and its unusual fee", async () => {
  const feeWarnings: FeeWarning[] = [{ code: "fee-amount-high", feeSat: "1410", limitSat: "1000" }];
  const page = await openSwaps({ prepareSend: { ok: true, ...plan, feeWarnings } });
  const paid = page.evaluate(async (asked) => {
    const { getWallet, prepare, send } = btc.depositPayer;
    const prepared = await prepare(
      btc.depositInstructions(asked, getWallet().assets),
      asked,
      () => null,
    );
    return prepared && send(prepared);
  }, order);
  const dialog = (await page.waitForSelector("#extPayConfirmDialog[open]"))!;
  const text = await dialog.evaluate((element) => element.textContent);
  for (const detail of ["0.5 BTC", DEPOSIT, "0.0000141 BTC", "0.5000141 BTC"]) {
    assert.ok(text.includes(detail), detail);
  }
  await page.click('#extPayConfirmDialog [value="pay"]');
  await page.waitForSelector("#feeConfirmDialog[open]");
  assert.deepEqual(await calls(page, "send"), []);
  await page.click('#feeConfirmDialog [value="pay"]');
  assert.equal(await paid, TXID);
  assert.deepEqual(await calls(page, "prepareSend"), [
    ["prepareSend", { toAddress: DEPOSIT, amountSat: "50000000", tier: "fast" }],
  ]);
  assert.deepEqual(await calls(page, "send"), [
    ["send", { planId: "plan-1", acknowledgedFeeSat: "1410" }],
  ]);
});

test("refuses a deposit while another payment is being sent", async () => {
  const page = await openSwaps();
  await page.evaluate(() => engine.held.push("prepareSend"));
  const refused = page.evaluate((asked) => {
    const { getWallet, prepare } = btc.depositPayer;
    const deposit = btc.depositInstructions(asked, getWallet().assets);
    return prepare(deposit, asked, () => null).catch((error: Error) => error.message);
  }, order);
  await page.waitForFunction(() => engine.calls.some(([method]) => method === "prepareSend"));
  await page.evaluate(() => {
    btc.state.sendInProgress = true;
    engine.answer("prepareSend");
  });
  assert.equal(await refused, SEND_IN_PROGRESS_TEXT);
  assert.equal(await page.$("#extPayConfirmDialog[open]"), null);
});

test("calls no deposit sent that the wallet's history has as not sent", async () => {
  const page = await openSwaps();
  const found = await page.evaluate(
    (txid, rows) =>
      rows.map((row) => {
        btc.state.history = [{ txid, ...row } as never];
        return btc.depositPayer.findTrouble!(txid) ?? null;
      }),
    TXID,
    [
      { confirmations: 0 },
      { sendStatus: "accepted" },
      { sendStatus: "unconfirmed" },
      { sendStatus: "given-up" },
      { sendStatus: "failed", conflictTxid: "a", replacedTxid: "b" },
      // The swap then says that another transaction took the deposit's place.
      { sendStatus: "failed", conflictTxid: "a", replacedTxid: null },
    ],
  );
  assert.deepEqual(found, [null, null, "unconfirmed", "unconfirmed", "failed", null]);
});
