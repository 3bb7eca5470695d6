import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type { BridgeFeeView } from "../../../app/contract/records/bridge-deposit.js";
import type { PreparedDeposit } from "../../../app/renderer/lib/swap-view/page.js";
import { openEthereumModules, PASSWORD, WALLET } from "../../support/ethereum-page.js";
import { findAccessibilityFaults } from "../../support/renderer.js";
import type * as modules from "./bridge-modules.js";

declare const bridge: typeof modules;
declare global {
  var prepared: Promise<PreparedDeposit | null>;
}

const TARGET = { token: "USDT", amount: "25", zanoAddress: "Zx1" };
const PAYOUT = {
  receives: "24.95 qUSD",
  note: "This swap pays out less.",
  recipient: TARGET.zanoAddress,
  network: "ZANO",
};
const REQUEST = { ...TARGET, payoutAmount: "24.95" };
const fee: BridgeFeeView = {
  feeQuoteId: "fee-1",
  token: "USDT",
  transactions: 3,
  maxFeePerGas: "1",
  maxPriorityFeePerGas: "1",
  approveMaxCostWei: "1",
  depositMaxCostWei: "1",
  maxCostWei: "1250000000000000",
  expectedCostWei: "395000000000000",
  feeReasons: [],
  validForMs: 120_000,
};

async function openPage(change: Partial<BridgeFeeView> = {}): Promise<Page> {
  const price = JSON.stringify({ ethereum: { usd: 2000, fetchedAt: Date.now() - 60_000 } });
  const page = await openEthereumModules("bridge-modules.ts", "bridge", {
    config: { spendConfirm: false },
    storage: { zuderud_eviduv_ethereum_price: price },
    answers: {
      bridgePrepare: { ok: true, data: { ...fee, ...change } },
      bridgeDeposit: { ok: true, data: {} },
    },
  });
  await page.evaluate(
    (walletFile, password) => {
      bridge.state.currentWalletFile = walletFile;
      bridge.setSessionPassword(password);
    },
    WALLET,
    PASSWORD,
  );
  return page;
}

/** Starts a deposit, and returns the lines of the fee question. */
async function ask(page: Page): Promise<(string | null)[]> {
  await page.evaluate(
    (target, payout) => {
      globalThis.prepared = bridge.ownBridgeSigner.prepare(target, payout);
      prepared.catch(() => {});
    },
    TARGET,
    PAYOUT,
  );
  await page.waitForSelector("#feeConfirmDialog[open]");
  return page.$$eval("#feeConfirmDialog :is(h2, p)", (lines) =>
    lines.map(({ textContent }) => textContent),
  );
}

const makeDeposit = (page: Page) =>
  page.evaluate(async (request) => {
    await (await prepared)!.ask(request);
    return engine.calls.at(-1);
  }, REQUEST);

test("the user sees a deposit's likely and its maximum cost before anything is signed", async () => {
  const page = await openPage();
  assert.deepEqual(await ask(page), [
    "Confirm swap deposit",
    "25 USDT",
    "24.95 qUSD",
    "This swap pays out less.",
    TARGET.zanoAddress,
    "This wallet signs the deposit in up to 3 Ethereum transactions. Their network fees will probably come to about 0.0004 ETH (≈ $0.79), and at most 0.00125 ETH (≈ $2.50).",
    "If a step would cost more than twice the maximum shown here, the deposit stops before signing it.",
  ]);
  assert.deepEqual(await findAccessibilityFaults(page), []);
  await page.keyboard.press("Enter");
  const request = { ...REQUEST, feeQuoteId: "fee-1", feeAcknowledged: false };
  assert.deepEqual(await makeDeposit(page), ["bridgeDeposit", request]);
});

test("Enter alone doesn't accept an unusual fee", async () => {
  const page = await openPage({
    feeReasons: [
      { code: "fee-total-high", feeWei: "61000000000000000", limitWei: "50000000000000000" },
    ],
  });
  const lines = await ask(page);
  const [title, reason] = [lines[0], lines.at(-2)];
  assert.deepEqual([title, reason], ["Unusually high network fee", "That is above 0.05 ETH."]);
  await page.keyboard.press("Enter");
  const problem = await page.evaluate(() => prepared.catch(({ message }: Error) => message));
  assert.equal(problem, "Deposit cancelled. Nothing was signed.");

  await ask(page);
  await page.click("#feeConfirmDialog .danger");
  const [, request] = (await makeDeposit(page))!;
  assert.deepEqual(request, { ...REQUEST, feeQuoteId: "fee-1", feeAcknowledged: true });
});

test("Enter alone starts no deposit through a node that is out of date", async () => {
  const page = await openPage();
  await page.evaluate((outdatedSince) => {
    Object.assign(bridge.state, { lastEthState: { outdatedSince } });
  }, Date.now() - 3_600_000);
  const lines = await ask(page);
  assert.equal(lines[0], "Confirm swap deposit");
  assert.match(lines.at(-2)!, /^Your Ethereum node is out of date/);
  await page.keyboard.press("Enter");
  assert.equal(
    await page.evaluate(() => prepared.catch((error: Error) => error.message)),
    "Deposit cancelled. Nothing was signed.",
  );
});

test("a deposit started in one wallet isn't confirmed in the next", async () => {
  const page = await openPage();
  const answer = await page.evaluate(
    (target, payout) => {
      engine.held = ["bridgePrepare"];
      const prepared = bridge.ownBridgeSigner.prepare(target, payout);
      bridge.setSessionPassword();
      engine.answer("bridgePrepare");
      return prepared;
    },
    TARGET,
    PAYOUT,
  );
  assert.equal(answer, null);
  assert.equal(await page.$("#feeConfirmDialog[open]"), null);
});

test("a deposit from the Zano page fills in the form if this page offers its pair", async () => {
  const page = await openPage();
  const intent = {
    kind: "bridgeDeposit",
    ownAsset: "USDC:ETH",
    counterAsset: "QUSD:ZANO",
    amount: "25.5",
    payoutAddress: "Zx1",
  };
  const apply = (change: object, isOwn = true) =>
    page.evaluate(
      async (note, isOwnAddress) => {
        engine.answers.walletsIsOwnAddress = isOwnAddress;
        localStorage.setItem("qw.swapIntent", JSON.stringify({ ...note, ts: Date.now() }));
        const done: unknown[] = [];
        await bridge.applyPendingSwapIntent(
          {
            async fill({ from, to, ...swap }) {
              done.push([from.ticker, to.ticker, swap]);
            },
          },
          () => done.push("shown"),
        );
        return done;
      },
      { ...intent, chain: "ethereum", ...change },
      isOwn,
    );
  const chosen = { provider: "dazodadorozur", rateType: "float" };
  const swap = { amount: "25.5", payoutAddress: "Zx1", chosen };
  assert.deepEqual(await apply({}), ["shown", ["USDC", "qUSD", swap]]);
  const withoutPayout = ["shown", ["USDC", "qUSD", { ...swap, payoutAddress: "" }]];
  assert.deepEqual(
    await apply({}, false),
    withoutPayout,
    "another page wrote a stranger's address",
  );
  const refused = [
    { chain: "zano" },
    { kind: "other" },
    { ownAsset: "USDT:TRX" },
    { counterAsset: "BTC:BTC" },
    { amount: "0" },
  ];
  for (const change of refused) assert.deepEqual(await apply(change), [], JSON.stringify(change));
});
