/*
 * Runs the Send view in a browser against a stubbed engine that records each call and gives
 * prepared answers. The usual path is openSend, then preview, which fills the form and waits for
 * the confirmation, then clicks through the dialogs that follow. The engine's plan from
 * prepareSend drives what the confirmation shows, and its planId is what goes back in the send
 * call. Tests override single answers, push new engine state, or hold an answer back to see what a
 * late one does. Amounts travel as strings in the smallest unit, with ether at 2,000 dollars.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type {
  EthSendPreview,
  EthSendResult,
  TokenBalance,
} from "../../../app/contract/records/ethereum.js";
import { openEthereumModules, PASSWORD, WALLET } from "../../support/ethereum-page.js";
import { paste } from "../../support/paste.js";
import { findAccessibilityFaults } from "../../support/renderer.js";
import type * as modules from "./send-modules.js";

/**
 * Exists for the type checker; the page has the real object, under the global name that openSend
 * passes as "ether".
 */
declare const ether: typeof modules;

const FRIEND = "0x70997970C51812dc3A010C7d01b50e0d17dc79C8";
const HASH = `0x${"ab".repeat(32)}`;
const GWEI = 10n ** 9n;

/**
 * The balance is 2,450.5 USDC at 6 decimals. There is no price for it, which the tests of dollar
 * amounts rely on.
 */
const usdc: TokenBalance = {
  address: "0xA0b86991c6218b36c1d19D4a2e9Eb0cE3606eB48",
  symbol: "USDC",
  name: "USD Coin",
  decimals: 6,
  icon: "usdc.svg",
  balanceAtomic: "2450500000",
};
/**
 * The tip is 2 gwei whatever the maximum, so the maximum must not be below 2. The values are
 * strings because that is how the engine sends wei.
 */
const fees = (gwei: bigint) => ({
  maxFeePerGas: String(gwei * GWEI),
  maxPriorityFeePerGas: String(2n * GWEI),
});
/**
 * The maximum cost is 21,000 gas × 20 gwei = 0.00042 ETH. That rate differs on purpose from the 10
 * gwei of the normal tier below, so a confirmation that took its figures from the fee card instead
 * of the plan would fail the test.
 */
const plan: EthSendPreview = {
  planId: "plan-1",
  type: "eth",
  to: FRIEND,
  amountAtomic: "1000000000000000",
  symbol: "ETH",
  decimals: 18,
  gasLimit: "21000",
  ...fees(20n),
  maxCostWei: "420000000000000",
  expectedCostWei: "231000000000000",
  nonce: 3,
  sweep: false,
  feeReasons: [],
  waitsFor: null,
};
/**
 * A token payment needs more gas: 65,000 × 20 gwei = 0.0013 ETH. The amount is 100 USDC, while the
 * fee stays in wei.
 */
const tokenPlan: EthSendPreview = {
  ...plan,
  type: "token",
  amountAtomic: "100000000",
  symbol: "USDC",
  decimals: 6,
  token: usdc,
  gasLimit: "65000",
  maxCostWei: "1300000000000000",
};
const result: EthSendResult = { hash: HASH, maxCostWei: plan.maxCostWei, nonce: 3 };

/** The Send view of an unlocked wallet with 1.5 ether and some USDC. New prices can't be fetched. */
async function openSend(answers: Record<string, unknown> = {}): Promise<Page> {
  // The price is a minute old. It gives the dollar figures throughout: 0.001 ETH is $2.00.
  const price = JSON.stringify({ ethereum: { usd: 2000, fetchedAt: Date.now() - 60_000 } });
  // The test's own answers are spread last, so an entry there replaces the whole default answer of
  // that name and is not merged with it.
  const page = await openEthereumModules("send-modules.ts", "ether", {
    config: { spendConfirm: false },
    storage: { zuderud_eviduv_ethereum_price: price },
    answers: {
      validateAddress: { ok: true, address: FRIEND, hadChecksum: true },
      estimateFee: {
        ok: true,
        tiers: {
          baseFeeWei: String(7n * GWEI),
          slow: fees(8n),
          normal: fees(10n),
          fast: fees(25n),
          gasLimitEthTransfer: "21000",
        },
      },
      prepareSend: { ok: true, ...plan },
      send: { ok: true, ...result },
      ...answers,
    },
  });
  await page.evaluate(
    async (walletFile, password, token) => {
      // The kept items are loaded and the parts of the page are set up before the balance is
      // pushed, so they are in place to receive it. The click at the end opens the view as a user
      // would.
      await ether.loadKeptItems();
      ether.initWalletDisplay();
      ether.initBalances();
      ether.initHistory();
      ether.initSend();
      ether.state.currentWalletFile = walletFile;
      ether.setSessionPassword(password);
      const balance = { wei: "1500000000000000000", tokens: [token] };
      engine.push({ status: "running", walletFile, accountIndex: 0, balance } as never);
      document.getElementById("unlockOverlay")!.classList.add("hidden");
      document.getElementById("btnOpenSend")!.click();
    },
    WALLET,
    PASSWORD,
    usdc,
  );
  return page;
}

/**
 * Input fields give their value. Other elements have none, and an empty field has no text content
 * either, so one helper reads both.
 */
const text = (page: Page, id: string) =>
  page.$eval(`#${id}`, (element) => (element as HTMLInputElement).value || element.textContent);
const texts = (page: Page, ids: string[]) => Promise.all(ids.map((id) => text(page, id)));
const isShown = (page: Page, id: string) =>
  page.$eval(`#${id}`, (element) => element.checkVisibility());
/**
 * A recorded call is its name and then its arguments; this returns the first argument of each call
 * to the method, in the order of the calls.
 */
const calls = (page: Page, method: string) =>
  page.evaluate(
    (name) => engine.calls.filter(([called]) => called === name).map(([, ...values]) => values[0]),
    method,
  );

/**
 * Setting the value from a script fires no input event. The page learns of the change from the
 * typing that follows, so an empty value here would clear the field without its notice.
 */
async function fill(page: Page, id: string, value: string): Promise<void> {
  await page.$eval(`#${id}`, (field) => ((field as HTMLInputElement).value = ""));
  await page.type(`#${id}`, value);
}

/**
 * An empty amount leaves the field as it is, which the tests of Max and of typed dollars need:
 * typing would end Max.
 */
async function preview(page: Page, amount = "0.001"): Promise<void> {
  await fill(page, "sendAddress", FRIEND);
  if (amount) await fill(page, "sendAmount", amount);
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
}

async function chooseToken(page: Page): Promise<void> {
  await page.click("#sendAssetSelect .assetDropdownTrigger");
  await page.click(`#sendAssetSelect [data-value="${usdc.address}"]`);
}

/**
 * A RegExp can't be passed into the page, so its source is sent and compiled there. Flags would be
 * lost.
 */
const waitForLog = (page: Page, words: RegExp) =>
  page.waitForFunction(
    (source) => new RegExp(source).test(document.getElementById("sendLog")!.textContent),
    {},
    words.source,
  );

test("ether: sends exactly the engine's plan that the confirmation showed", async () => {
  const page = await openSend();
  // The cards go from fast to slow, and the empty last entry is the custom card's. A card's worth
  // uses the smaller of its maximum and base fee plus tip: 7 + 2 = 9 gwei × 21,000 gas is 0.000189
  // ETH, or $0.38, for both fast and normal. Slow is capped at 8 gwei and gives $0.34.
  assert.deepEqual(
    await page.$$eval("[data-tier-rate], [data-tier-usd]", (lines) =>
      lines.map(({ textContent }) => textContent),
    ),
    ["25 gwei", "≈ $0.38", "10 gwei", "≈ $0.38", "8.0 gwei", "≈ $0.34", ""],
  );
  await page.type("#sendNote", " Rent ");
  await preview(page);
  const ids = ["Amount", "UsdValue", "Address", "LikelyFee", "Fee", "FeeRate", "Total", "Note"];
  // The likely fee of 0.000231 ETH is shown rounded up to 0.00024, while its dollar worth of $0.46
  // comes from the exact value. The total adds the maximum fee: 0.001 + 0.00042.
  assert.deepEqual(
    await texts(
      page,
      ids.map((id) => `confirm${id}`),
    ),
    [
      "0.001 ETH",
      "≈ $2.00 · 1 ETH = $2,000.00",
      FRIEND,
      "0.00024 ETH (≈ $0.46)",
      "0.00042 ETH (max · ≈ $0.84)",
      "21,000 gas × 20 gwei max",
      "0.00142 ETH",
      "Rent",
    ],
  );
  assert.equal(await isShown(page, "confirmGasNote"), false);
  assert.deepEqual(await findAccessibilityFaults(page), []);

  await page.click("#btnConfirmSend");
  await page.waitForSelector("#sendStatusDialog[open] [data-state=sent]");
  // The request carries the tier's name and no fee figures. The send call then names the plan
  // alone, so the amount and fee can't differ from what was confirmed.
  assert.deepEqual(await calls(page, "prepareSend"), [
    { toAddress: FRIEND, amountAtomic: "1000000000000000", tier: "normal" },
  ]);
  assert.deepEqual(await calls(page, "send"), [{ planId: "plan-1" }]);
  const kept = await page.evaluate(() => engine.calls.find(([name]) => name === "keptWrite"));
  // The note is trimmed and stored under the transaction's hash, which is known only after the
  // send.
  assert.deepEqual(kept!.slice(1), [
    "zuderud_eviduv_ethereum_tx_notes",
    JSON.stringify({ [HASH]: "Rent" }),
  ]);
  const form = ["sendAddress", "sendAmount", "sendNote", "sendLog"];
  // A sent payment empties the form but leaves its result in the log.
  assert.deepEqual(await texts(page, form), ["", "", "", `Sent. Tx: ${HASH}`]);
});

test("the fee cards show what a payment to the entered recipient will probably cost, and why", async () => {
  const answer = (expectedGas: string) => ({ ok: true, expectedGas });
  // The estimate of 204,600 gas replaces the usual 21,000 once a recipient is entered: × 9 gwei ×
  // $2,000 gives $3.68.
  const page = await openSend({ estimateGas: { ...answer("204600"), createsAccount: true } });
  const waitForWorth = (worth: string) =>
    page.waitForFunction(
      (wanted) => document.querySelector("[data-tier-usd=normal]")!.textContent === wanted,
      {},
      worth,
    );
  await waitForWorth("≈ $0.38");
  assert.equal(await isShown(page, "sendNewAccountHint"), false);
  await page.type("#sendAddress", FRIEND);
  await waitForWorth("≈ $3.68");
  assert.match(String(await text(page, "sendNewAccountHint")), /always charges more for the first/);
  // A custom maximum of 20 gwei is above base fee plus tip, so the cost stays at 9 gwei. At 5 gwei
  // the maximum is the limit: 204,600 × 5 gwei is about $2.05.
  for (const [rate, worth] of [
    ["20", "≈ $3.68"],
    ["5", "≈ $2.05"],
  ] as const) {
    await fill(page, "feeCustomRate", rate);
    assert.equal(await page.$eval("[data-tier-usd=custom]", (line) => line.textContent), worth);
  }

  // Held answers wait until the test releases them, so the cards can be seen between the request
  // and its answer.
  await page.evaluate(() => (engine.held = ["estimateGas"]));
  await chooseToken(page);
  // The cards don't jump while the answer is awaited.
  await waitForWorth("≈ $3.68");
  // The new estimate gives 150,000 × 9 gwei, or $2.70. It doesn't mention a new account, so the
  // hint goes away as well.
  await page.evaluate((gas) => engine.answer("estimateGas", gas), answer("150000"));
  await waitForWorth("≈ $2.70");
  assert.equal(await isShown(page, "sendNewAccountHint"), false);
  assert.deepEqual(await calls(page, "estimateGas"), [
    { toAddress: FRIEND },
    { toAddress: FRIEND, tokenAddress: usdc.address },
  ]);

  // A late answer for a recipient that is gone changes nothing.
  await page.evaluate(() => document.getElementById("btnOpenSend")!.click());
  // Locking clears the recipient before the answer arrives. If the late 900,000 gas were used, the
  // card would read $16.20. The timer lets the page handle the answer before the check.
  await page.evaluate(async (gas) => {
    ether.setSessionPassword(null);
    engine.answer("estimateGas", gas);
    await new Promise((done) => setTimeout(done));
  }, answer("900000"));
  await waitForWorth("≈ $0.38");
});

test("an account without ether sees the usual fee, since nodes estimate no payment from it", async () => {
  // This estimate would raise the card to $3.78 if the page used it. The account's balance of 0
  // has to keep the card at 21,000 gas.
  const page = await openSend({ estimateGas: { ok: true, expectedGas: "210000" } });
  await page.evaluate(() => engine.push({ balance: { wei: "0", tokens: [] } }));
  await page.type("#sendAddress", FRIEND);
  await page.evaluate(() => new Promise((done) => setTimeout(done)));
  const worth = await page.$eval("[data-tier-usd=normal]", (line) => line.textContent);
  assert.equal(worth, "≈ $0.38");
});

test("warns of a pending payment of the same asset to the same address", async () => {
  // The base row matches the payment that preview makes: same asset, same address and still
  // pending. Its address is in lower case, so the comparison must ignore case.
  const row = {
    hash: HASH,
    kind: "eth",
    direction: "out",
    amountAtomic: "2000000000000000000",
    symbol: "ETH",
    decimals: 18,
    to: FRIEND.toLowerCase(),
    status: "pending",
  };
  const page = await openSend({ prepareSend: { ok: true, ...plan } });
  // Each change makes one row of the history, which is put straight into the shared state.
  // Cancelling closes the dialog, so that the next call can open it again.
  const warningAfter = async (...changes: object[]) => {
    const rows = changes.map((change) => ({ ...row, ...change }));
    await page.evaluate((history) => (ether.state.history = history as never), rows);
    await preview(page);
    const warning = await text(page, "confirmRepeatWarning");
    await page.click("#btnConfirmCancel");
    return warning;
  };
  assert.equal(
    await warningAfter({}),
    "An earlier payment of 2 ETH to this address is still waiting for a block. If you send this one too, both are paid.",
  );
  // Each row differs from the base in one respect, and each difference alone must be enough to
  // keep it from counting. They are tested together, so any one that counted would bring up the
  // warning.
  const others = [
    { status: "confirmed" },
    { status: "stopped" },
    { to: `0x${"12".repeat(20)}` },
    { kind: "token", symbol: "USDC", contractAddress: usdc.address.toLowerCase() },
    { kind: "call" },
  ];
  assert.equal(await warningAfter(...others), "");
});

test("warns of an address that only looks like one that was paid before", async () => {
  // Keeps the first four and last four hex digits of FRIEND and puts 32 times f between them,
  // which makes a full address of 42 characters that looks the same when shortened.
  const lookalike = `${FRIEND.slice(0, 6)}${"f".repeat(32)}${FRIEND.slice(-4)}`.toLowerCase();
  const page = await openSend();
  const warningAfter = async (rows: object[], contact = "") => {
    await page.evaluate(
      async (history, address) => {
        const { contactStore, state } = ether;
        // The contact store lives as long as the page, so contacts from the previous case are
        // removed first. Otherwise they would decide the next one.
        for (const { id } of contactStore.getContacts()) await contactStore.removeContact(id);
        if (address) await contactStore.addContact({ name: "Anna", address });
        state.history = history as never;
      },
      rows,
      contact,
    );
    await preview(page);
    const warning = await text(page, "confirmRepeatWarning");
    await page.click("#btnConfirmCancel");
    return warning;
  };
  const paid = { kind: "eth", direction: "out", status: "confirmed", to: lookalike };
  const paidFriend = { ...paid, to: FRIEND.toLowerCase() };
  const forged = { kind: "token", contractAddress: `0x${"7".repeat(40)}` };
  const usdcPayment = { kind: "token", contractAddress: usdc.address.toLowerCase() };
  // A warning needs a lookalike that was paid or is a contact. What silences it is a real payment
  // to the entered address: one claimed by an unlisted token or one that was never sent doesn't
  // count, and neither does a contact entry, since the address could have been copied from the
  // history. An incoming row isn't a payment, and both ends of the address have to match.
  const cases: [name: string, isWarned: boolean, rows: object[], contact?: string][] = [
    ["another address was paid", true, [paid]],
    ["another address got a token", true, [{ ...paid, ...usdcPayment }]],
    ["a contact has another address", true, [], lookalike],
    ["a forged token claims a payment to this one", true, [paid, { ...paidFriend, ...forged }]],
    ["a payment to this one was never made", true, [paid, { ...paidFriend, status: "unsent" }]],
    ["this one was copied from the history into the contacts", true, [paid], FRIEND],
    ["this one was paid too", false, [paid, paidFriend]],
    ["this one is a contact", false, [], FRIEND],
    ["the other one only sent something", false, [{ ...paid, direction: "in", from: lookalike }]],
    ["only the beginning is the same", false, [{ ...paid, to: `${lookalike.slice(0, -1)}0` }]],
  ];
  for (const [name, isWarned, rows, contact] of cases) {
    const warning = String(await warningAfter(rows, contact));
    assert.equal(
      warning.startsWith("This address only looks like one that you have"),
      isWarned,
      name,
    );
    // The element holds other warnings too, so it must be empty here and not just start
    // differently.
    if (!isWarned) assert.equal(warning, "", name);
  }
});

test("sends a token in its own units, with the fee in ether", async () => {
  const page = await openSend({ prepareSend: { ok: true, ...tokenPlan } });
  await chooseToken(page);
  assert.deepEqual(
    await texts(page, ["btnSend", "summaryTicker", "sendBalanceMax", "sendGasBalance"]),
    ["Send USDC", "USDC", "2,450.5 USDC", "1.5 ETH"],
  );
  // Dollars can't be typed without the token's price.
  assert.equal(await page.$eval("#btnSendAmountMode", (pill) => pill.matches(":disabled")), true);
  await preview(page, "100");
  // Without a price the dollar line stays empty. The total can't add two assets, so it names the
  // gas separately: 65,000 × 20 gwei = 0.0013 ETH.
  assert.deepEqual(await texts(page, ["confirmAmount", "confirmUsdValue", "confirmTotal"]), [
    "100 USDC",
    "",
    "100 USDC + 0.0013 ETH gas",
  ]);
  assert.equal(await isShown(page, "confirmGasNote"), true);
  const [request] = await calls(page, "prepareSend");
  // 100 USDC at 6 decimals is 100000000. The token's address tells the engine which asset is
  // meant, and there is none in a request for ether.
  assert.deepEqual(request, {
    toAddress: FRIEND,
    tokenAddress: usdc.address,
    amountAtomic: "100000000",
    tier: "normal",
  });
});

test("a pasted code selects its own asset, and is refused if the wallet can't send that", async () => {
  const page = await openSend();
  const transfer = (contract: string, amount: string) =>
    `ethereum:${contract}@1/transfer?address=${FRIEND}&uint256=${amount}`;
  const form = ["sendAddress", "sendAmount", "sendAmountTicker", "btnSend"];
  const dai = "0x6B175474E89094C44Da98b954EedeAC495271d0F";
  // Hidden tokens are left out of the choices when their balance is zero, as with DAI. LINK
  // inherits the balance of USDC, so it is listed although it is hidden.
  const hidden = { ...usdc, decimals: 18, hidden: true as const };
  await page.evaluate(
    (tokens) => engine.push({ balance: { wei: "1500000000000000000", tokens } }),
    [
      usdc,
      { ...hidden, address: dai, symbol: "DAI", balanceAtomic: "0" },
      { ...hidden, address: FRIEND, symbol: "LINK" },
    ],
  );
  // Reads the ticker from the parentheses that end each option's text.
  const choices = () =>
    page.$$eval("#sendAssetSelect [data-value]", (options) =>
      options.map(({ textContent }) => textContent.match(/(\w+)\)$/)?.[1]),
    );
  assert.deepEqual(await choices(), ["ETH", "USDC", "LINK"]);
  const other = `0x${"7".repeat(40)}`;

  // Starts in dollar mode, where the pasted amount would be misread. The code has to switch the
  // field back to units of the coin.
  await page.click("#btnSendAmountMode");
  await fill(page, "sendAmount", "100");
  await paste(page, "sendAddress", transfer(usdc.address, "25000001"));
  assert.deepEqual(await texts(page, form), [FRIEND, "25.000001", "USDC", "Send USDC"]);
  // The last digit would be lost if the 19-digit amount passed through a floating-point number.
  await paste(page, "sendAddress", `ethereum:${FRIEND}@1?value=1000000000000000001`);
  assert.deepEqual(await texts(page, form), [FRIEND, "1.000000000000000001", "ETH", "Send ETH"]);
  await paste(page, "sendAddress", transfer(dai, "1500000000000000001"));
  assert.deepEqual(await texts(page, form), [FRIEND, "1.500000000000000001", "DAI", "Send DAI"]);
  // DAI has joined the list because it is selected now, despite its zero balance.
  assert.deepEqual(await choices(), ["ETH", "USDC", "DAI", "LINK"]);
  await paste(page, "sendAddress", `ethereum:${FRIEND}@1?value=1`);
  // The amount belonged to the previous code.
  await paste(page, "sendAddress", `ethereum:${FRIEND}`);
  assert.deepEqual(await texts(page, form), [FRIEND, "", "ETH", "Send ETH"]);

  const refused: [code: string, reason: RegExp][] = [
    [
      transfer(other, "5"),
      new RegExp(`^This code asks for a token \\(5 of its smallest units\\).* ${other}`),
    ],
    [`ethereum:${FRIEND}@137?value=1e18`, /^This code asks for a payment on Polygon/],
  ];
  // A refused code stays visible in the address field but sets neither amount nor asset. Pressing
  // Send repeats the reason in the log, so the payment can't go ahead with what is left in the
  // form.
  for (const [code, reason] of refused) {
    await paste(page, "sendAddress", code);
    assert.deepEqual(await texts(page, form), [code, "", "ETH", "Send ETH"]);
    assert.match(String(await text(page, "sendAddressError")), reason);
    await page.click("#btnSend");
    await waitForLog(page, reason);
  }
  assert.deepEqual(await findAccessibilityFaults(page), []);
  // Locking the wallet must also remove the error, which names what was pasted.
  await page.evaluate(() => ether.setSessionPassword(null));
  assert.ok(await page.$("#sendAddressError[hidden]"));
});

test("falls back to ether when the wallet no longer lists the chosen token", async () => {
  const page = await openSend();
  await chooseToken(page);
  await fill(page, "sendAmount", "100");
  // The amount goes with the token: 100 was meant as USDC, and would otherwise stay in the form as
  // 100 ETH. A null asset means ether.
  await page.evaluate(() => engine.push({ balance: { wei: "1500000000000000000", tokens: [] } }));
  assert.equal(await text(page, "btnSend"), "Send ETH");
  assert.equal(await text(page, "sendAmount"), "");
  assert.equal(await page.evaluate(() => ether.state.sendAsset), null);
});

test("Max sends everything until the user types an amount or chooses another asset", async () => {
  const page = await openSend();
  // Reads the latest request, since earlier ones stay in the record.
  const sweep = async () => ((await calls(page, "prepareSend")).at(-1) as { sweep?: true }).sweep;
  await page.click("#btnSendMax");
  assert.equal(await text(page, "sendAmount"), "1.5");
  assert.match(String(await text(page, "sendSweepHint")), /^Sending everything/);
  assert.equal(await text(page, "summaryUsdEq"), "less the fee");
  assert.equal(await isShown(page, "sendMaxWarning"), true);
  await preview(page, "");
  // A request to send everything carries no amount. The engine works it out, because the fee has
  // to come off the balance.
  assert.deepEqual(await calls(page, "prepareSend"), [
    { toAddress: FRIEND, sweep: true, tier: "normal" },
  ]);
  await page.click("#btnConfirmCancel");
  // Typing turns the request back into one with a fixed amount, so the sweep flag must be missing
  // from the next one.
  await page.type("#sendAmount", "1");
  await preview(page, "");
  assert.equal(await sweep(), undefined);
  await page.click("#btnConfirmCancel");

  await page.click("#btnSendMax");
  await chooseToken(page);
  assert.equal(await isShown(page, "sendSweepHint"), false);
  await page.click("#btnSendMax");
  assert.equal(await isShown(page, "sendMaxWarning"), false);
  // The whole token balance can go, since the fee is paid in ether. So neither the warning nor the
  // words about the fee appear.
  assert.equal(await text(page, "sendAmount"), "2450.5");
  assert.match(String(await text(page, "sendSweepHint")), /^Sending your entire USDC balance\./);
  assert.doesNotMatch(String(await text(page, "summaryUsdEq")), /fee/);

  // A payment is pending.
  await page.evaluate(
    (token) =>
      engine.push({
        balance: {
          wei: "1500000000000000000",
          spendableWei: "400000000000000000",
          tokens: [token],
        },
      }),
    { ...usdc, spendableAtomic: "7000000" },
  );
  // Max is still active and follows the new balance. It uses the spendable part, 7 USDC, and not
  // the 2,450.5 that include the pending payment. The ether shown for gas is the spendable 0.4 as
  // well.
  assert.deepEqual(await texts(page, ["sendAmount", "sendBalanceMax", "sendGasBalance"]), [
    "7",
    "7 USDC",
    "0.4 ETH",
  ]);
});

test("warns in the form and the confirmation that the last ether leaves the tokens stuck", async () => {
  // The plan sweeps the account and leaves 0 wei, so nothing remains to pay the fee of a later
  // token payment.
  const page = await openSend({ prepareSend: { ok: true, ...plan, sweep: true, restWei: "0" } });
  const address = "0x6B175474E89094C44Da98b954EedeAC495271d0F";
  const dai = { ...usdc, address, symbol: "DAI", balanceAtomic: "5" };
  // Two tokens that must not be named: LINK has no balance, and UNI has one but none of it is
  // spendable. DAI's 5 smallest units are enough to be named.
  const none = { ...usdc, address: `0x${"7".repeat(40)}`, symbol: "LINK", balanceAtomic: "0" };
  const sent = { ...dai, address: `0x${"8".repeat(40)}`, symbol: "UNI", spendableAtomic: "0" };
  const hold = (...tokens: TokenBalance[]) =>
    page.evaluate(
      (held) => engine.push({ balance: { wei: "1500000000000000000", tokens: held } }),
      tokens,
    );
  // Returns the warning in the form and the one in the confirmation, as they are filled separately
  // and have to agree.
  const warnings = async () => {
    await page.click("#btnSendMax");
    await preview(page, "");
    const shown = await texts(page, ["sendMaxWarning", "confirmRepeatWarning"]);
    await page.click("#btnConfirmCancel");
    return shown;
  };
  // Hides the helper of the same name in this test; texts still uses the helper.
  const text = "Your USDC and DAI can't be sent without ETH. Send them first.";
  await hold(usdc, none, dai);
  assert.deepEqual(await warnings(), [text, text]);
  await hold(none, sent);
  assert.deepEqual(await warnings(), ["", ""]);

  // A typed amount can leave too little, too, after a pending payment that the balance shown still includes. A token
  // payment costs up to 0.002 ETH here.
  await hold(usdc);
  // The two values lie just below and just above the 0.002 ETH limit: 0.001999 is too little for a
  // token payment, and 0.002001 is enough.
  for (const [restWei, isStuck] of [
    ["1999000000000000", true],
    ["2001000000000000", false],
  ] as const) {
    const answer = { ok: true, ...plan, restWei };
    // Changes the engine's answer on the open page. The `void` keeps evaluate from returning the
    // assigned object to the test.
    await page.evaluate((given) => void (engine.answers.prepareSend = given), answer);
    const [, warning] = await warnings();
    assert.equal(warning !== "", isStuck, restWei);
  }
});

test("a small window shows the amount and every asset's name, whatever the length of a symbol", async () => {
  const page = await openSend();
  await page.setViewport({ width: 960, height: 640 });
  // Eighteen letters without a space can't wrap, so they take room from the amount field beside
  // them.
  const symbol = "WRAPPEDSTAKEDETHER";
  await page.evaluate(
    (token) => engine.push({ balance: { wei: "1500000000000000000", tokens: [token] } } as never),
    { ...usdc, symbol, name: symbol, custom: true },
  );
  await chooseToken(page);
  const { width } = (await (await page.$("#sendAmount"))!.boundingBox())!;
  assert.ok(width > 90, `${width} px`);
  await page.click("#sendAssetSelect .assetDropdownTrigger");
  // Positive when the open list sticks out to the left of its field, where the start of the names
  // could be cut off.
  const overhang = await page.$eval("#sendAssetSelect .assetDropdownPanel", (list) => {
    const field = list.closest(".input")!;
    return field.getBoundingClientRect().left - list.getBoundingClientRect().left;
  });
  assert.ok(overhang <= 0, `${overhang} px`);
});

test("converts typed dollars, and refuses an ambiguous amount like 1,000", async () => {
  const page = await openSend();
  await fill(page, "sendAddress", FRIEND);
  await fill(page, "sendAmount", "1,000");
  await page.click("#btnSend");
  // The amount is refused instead of being read as 1 or 1000, and the focus moves to the field
  // that needs correcting.
  await waitForLog(page, /^A comma can mean thousands or decimals\./);
  assert.equal(await page.evaluate(() => document.activeElement!.id), "sendAmount");
  await page.click("#btnSendAmountMode");
  await fill(page, "sendAmount", "100");
  // 100 dollars at 2,000 per ether is 0.05 ETH. The engine gets that in wei, as the last check
  // shows, and not the dollars.
  assert.deepEqual(await texts(page, ["sendAmountEq", "summaryAmount", "summaryUsdEq"]), [
    "≈ 0.050000 ETH",
    "0.05",
    "≈ $100.00",
  ]);
  await preview(page, "");
  const [request] = (await calls(page, "prepareSend")) as { amountAtomic: string }[];
  assert.equal(request!.amountAtomic, "50000000000000000");
});

test("another asset keeps a typed coin amount, but not dollars or Max", async () => {
  const page = await openSend();
  // Ether has no contract address, so its option carries an empty value.
  const chooseEther = async () => {
    await page.click("#sendAssetSelect .assetDropdownTrigger");
    await page.click('#sendAssetSelect [data-value=""]');
  };
  await page.click("#btnSendAmountMode");
  await fill(page, "sendAmount", "100");
  // The token has no price.
  await chooseToken(page);
  // The 100 were dollars. Left in place, they would now read as 100 USDC.
  assert.deepEqual(await texts(page, ["sendAmount", "sendAmountTicker"]), ["", "USDC"]);
  await page.click("#btnSendMax");
  await chooseEther();
  assert.equal(await text(page, "sendAmount"), "");
  await fill(page, "sendAmount", "0.5");
  // A coin amount has no such link to a price or a balance, so 0.5 stays when the asset changes.
  await chooseToken(page);
  assert.equal(await text(page, "sendAmount"), "0.5");
});

test("a custom max fee also caps the tip", async () => {
  const page = await openSend();
  // Returns the maximum and the tip of the latest request. A custom rate sends these figures,
  // where a tier sends its name.
  const send = async (gwei: string) => {
    await fill(page, "feeCustomRate", gwei);
    await preview(page);
    await page.click("#btnConfirmCancel");
    const { maxFeePerGas, maxPriorityFeePerGas } = (await calls(page, "prepareSend")).at(
      -1,
    ) as typeof plan;
    return [maxFeePerGas, maxPriorityFeePerGas];
  };
  // The network doesn't accept a tip above the maximum fee. At 1.5 gwei the usual tip of 2 is
  // lowered to 1.5, and at 30 it stays at 2.
  assert.deepEqual(await send("1.5"), ["1500000000", "1500000000"]);
  assert.deepEqual(await send("30"), ["30000000000", "2000000000"]);
  // Without tiers there is no tip to take over, and 1 gwei is used.
  await page.evaluate(() => (ether.state.feeTiers = null));
  assert.deepEqual(await send("30"), ["30000000000", "1000000000"]);
  await fill(page, "feeCustomRate", "abc");
  await page.click("#btnSend");
  await waitForLog(page, /^Enter a custom max fee in gwei \(e\.g\. 2\.5\)\.$/);
});

test("resolves an ENS name while it is typed, and again for the payment", async () => {
  const page = await openSend({
    validateAddress: { ok: false, reason: "A name", ens: true },
    resolveEns: { ok: true, name: "payee.eth", address: FRIEND },
  });
  await page.type("#sendAddress", "payee.eth");
  assert.equal(await text(page, "sendEnsHint"), "Resolving ENS name…");
  await page.waitForFunction(
    (found) => document.getElementById("sendEnsHint")!.textContent === found,
    {},
    `payee.eth → ${FRIEND}`,
  );
  await page.type("#sendAmount", "0.001");
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
  // One lookup came from typing and one from Send. The second matters because a name can point to
  // another address by then, and it is the one that the confirmation vouches for with "just now".
  assert.equal((await calls(page, "resolveEns")).length, 2);
  assert.equal(await text(page, "confirmEnsLine"), "Resolved from ENS name payee.eth just now.");
  await page.click("#btnConfirmCancel");

  // A late answer for a name that has been cleared is ignored.
  await page.evaluate(() => (engine.held = ["resolveEns"]));
  await page.type("#sendAddress", " ");
  await page.waitForFunction(
    () => engine.calls.filter(([name]) => name === "resolveEns").length === 3,
  );
  await page.evaluate(async () => {
    // The lock empties the field first, and the answer comes after it. Filling the hint then would
    // show an address for a name that is no longer there.
    ether.setSessionPassword(null);
    engine.answer("resolveEns");
    await new Promise((done) => setTimeout(done));
  });
  assert.deepEqual(await texts(page, ["sendAddress", "sendEnsHint"]), ["", ""]);
});

test("the confirmation says if only one server knew the ENS name, and shows the whole address", async () => {
  const page = await openSend({
    validateAddress: { ok: false, reason: "A name", ens: true },
    resolveEns: { ok: true, name: "payee.eth", address: FRIEND, unconfirmed: true },
  });
  await preview(page);
  assert.match(
    String(await text(page, "confirmEnsLine")),
    /^Only one server confirmed that payee\.eth is this address\./,
  );
  assert.equal(await text(page, "confirmAddress"), FRIEND);
  assert.deepEqual(await findAccessibilityFaults(page), []);
});

test("a change of account clears the form and drops the plan under way", async () => {
  const page = await openSend();
  await chooseToken(page);
  // Keeps the plan under way, so that the account can change between the request and its answer.
  await page.evaluate(() => (engine.held = ["prepareSend"]));
  await page.type("#sendAddress", FRIEND);
  await page.type("#sendAmount", "0.1");
  await page.click("#btnSend");
  await page.waitForFunction(() => engine.calls.some(([name]) => name === "prepareSend"));
  // While a plan is awaited the form can't be edited, so the plan and the fields can't drift
  // apart.
  assert.equal(await page.$eval("#sendView", (view) => (view as HTMLElement).inert), true);
  await page.evaluate(() => {
    // The order is the point: the account changes first and the plan arrives second. That plan
    // belongs to the previous account, so no confirmation may open for it.
    engine.push({ accountIndex: 1 });
    engine.answer("prepareSend");
  });
  await page.waitForFunction(() => !document.getElementById("sendView")!.inert);
  assert.equal(await page.$("#sendConfirmDialog[open]"), null);
  assert.deepEqual(await texts(page, ["sendAddress", "sendAmount", "sendLog", "btnSend"]), [
    "",
    "",
    "",
    "Send ETH",
  ]);
});

test("asks about an unusual fee, and sends only after an explicit yes", async () => {
  // One reason of each known kind and one with an unknown code, which gets a general sentence. The
  // feeWei of 1 is no realistic fee: the dialog has to take its figures from the plan.
  const feeReasons = [
    { code: "fee-total-high", feeWei: "1", limitWei: "50000000000000000" },
    { code: "fee-per-gas-high", maxFeePerGas: "2500000000", limitWei: "2000000000" },
    { code: "fee-share-high", feeWei: "1", amountWei: plan.amountAtomic, limitPercent: 10 },
    { code: "another" },
  ];
  const page = await openSend({ prepareSend: { ok: true, ...plan, feeReasons } });
  // Enter must not count as a yes, since it may still be on its way from the dialog before. Both
  // keys close the question without sending.
  for (const key of ["Enter", "Escape"] as const) {
    await preview(page);
    await page.click("#btnConfirmSend");
    await page.waitForSelector("#feeConfirmDialog[open]");
    await page.keyboard.press(key);
    await page.waitForSelector("#feeConfirmDialog:not([open])");
  }
  assert.deepEqual(await calls(page, "send"), []);
  // The form keeps what was typed.
  assert.equal(await text(page, "sendAmount"), "0.001");

  await preview(page);
  await page.click("#btnConfirmSend");
  await page.waitForSelector("#feeConfirmDialog[open]");
  assert.deepEqual(
    await page.$$eval("#feeConfirmDialog :is(h2, p)", (lines) =>
      lines.map(({ textContent }) => textContent),
    ),
    [
      "Unusually high network fee",
      "The network fee will probably be about 0.00024 ETH (≈ $0.46), and at most 0.00042 ETH (≈ $0.84).",
      "That is above 0.05 ETH.",
      "The fee rate is up to 2.5 gwei per gas, above 2 gwei.",
      "That is more than 10% of the 0.001 ETH you are sending.",
      "The wallet flagged this fee as unusual.",
      "If you did not expect this, cancel and try again later.",
    ],
  );
  await page.click("#feeConfirmDialog .danger");
  await page.waitForSelector("#sendStatusDialog[open]");
  // The acknowledgement goes along only after the explicit yes. Without fee reasons the call has
  // just the planId, as in the first test.
  assert.deepEqual(await calls(page, "send"), [{ planId: "plan-1", feeAcknowledged: true }]);
});

test("says why ether for a new address costs more, and doesn't advise to wait", async () => {
  const feeReasons = [
    { code: "fee-share-high", feeWei: "1", amountWei: plan.amountAtomic, limitPercent: 10 },
  ];
  const prepareSend = { ok: true, ...plan, createsAccount: true, feeReasons };
  const page = await openSend({ prepareSend });
  await preview(page);
  const reason =
    "This address has never received ether. The network always charges more for the first payment to an address.";
  assert.equal(await text(page, "confirmGasNote"), reason);
  await page.click("#btnConfirmSend");
  await page.waitForSelector("#feeConfirmDialog[open]");
  // The usual advice to try again later is missing here: the extra charge comes from the new
  // address, and waiting doesn't lower it.
  const hint = await page.$eval("#feeConfirmDialog .hint", (line) => line.textContent);
  assert.equal(hint, `${reason} If you did not expect this, cancel.`);
});

/**
 * Pays the higher fee out of the amount. 0.00058 + 0.00084 ETH is the same 0.00142 total as 0.001
 * + 0.00042 in the plan, so the recipient gets less and the user pays no more. Its own fee reason
 * makes the fee question appear for this plan alone.
 */
const replacement = {
  ...plan,
  planId: "plan-2",
  amountAtomic: "580000000000000",
  maxCostWei: "840000000000000",
  feeReasons: [{ code: "another" }],
};

test("lets the user choose whether to pay after a payment that waits elsewhere, or to replace it", async () => {
  const page = await openSend({
    prepareSend: { ok: true, ...plan, replacement },
    send: { error: "Refused" },
  });
  // Goes from the form to the choice and presses the given button. The dialog has to name the
  // replacement's higher fee, 0.00084 ETH or $1.68, and the smaller amount that arrives.
  const answer = async (choice: string) => {
    await preview(page);
    await page.click("#btnConfirmSend");
    await page.waitForSelector("#waitingPaymentDialog[open]");
    assert.match(
      String(await text(page, "waitingPaymentDialog")),
      /and at most 0\.00084 ETH \(≈ \$1\.68\)\. Your recipient then gets 0\.00058 ETH\. This fee is a guess/,
    );
    await page.click(`#waitingPaymentDialog [value="${choice}"]`);
    await page.waitForSelector("#waitingPaymentDialog:not([open])");
  };
  await answer("cancel");
  assert.deepEqual(await calls(page, "send"), []);
  for (const choice of ["after", "replace"]) {
    await answer(choice);
    // The replacement has a fee reason and the original plan has none, so the question about the
    // fee comes up for one choice only. The locator waits for the dialog to open.
    if (choice === "replace") await page.locator("#feeConfirmDialog[open] .danger").click();
    await waitForLog(page, /^Nothing was sent\. Refused$/);
  }
  // Each choice sends a plan of its own: "after" the original, and "replace" the one with the
  // higher fee.
  assert.deepEqual(await calls(page, "send"), [
    { planId: "plan-1" },
    { planId: "plan-2", feeAcknowledged: true },
  ]);

  // Nothing says when a payment goes through that waits for another one.
  for (const [choice, detail] of [
    ["after", /^It goes through after the other payment/],
    ["replace", /Confirmation usually lands within a minute/],
  ] as const) {
    // From here on the engine accepts the payment, so the result dialog can be read for both
    // choices.
    await page.evaluate((sent) => (engine.answers.send = sent), { ok: true, ...result });
    await page.locator("#sendAddress").fill(FRIEND);
    await answer(choice);
    if (choice === "replace") await page.locator("#feeConfirmDialog[open] .danger").click();
    await page.waitForSelector("#sendStatusDialog[open] [data-state=sent]");
    assert.match(String(await text(page, "sendStatusDetail")), detail);
    await page.keyboard.press("Escape");
    // Closing the result brings up an offer to save the recipient. It has to be closed too, or it
    // would cover the form in the next round.
    await page.waitForSelector("#saveRecipientDialog[open]");
    await page.keyboard.press("Escape");
  }

  // The engine can give a reason instead of a replacement plan. The dialog then shows the reason
  // and has no button to replace.
  const refusal = "The priority fee is too high.";
  await page.evaluate((answer) => (engine.answers.prepareSend = answer), {
    ok: true,
    ...plan,
    replacement: { refusal },
  });
  await preview(page);
  await page.click("#btnConfirmSend");
  await page.waitForSelector("#waitingPaymentDialog[open]");
  assert.match(String(await text(page, "waitingPaymentDialog")), new RegExp(refusal));
  assert.equal(await page.$('#waitingPaymentDialog [value="replace"]'), null);
});

test("doesn't offer to send all ether after a payment that waits elsewhere", async () => {
  // A sweep counts on the whole balance, and the payment that waits would take part of it first.
  // So "after" is missing from the choices.
  const everything = { ...plan, sweep: true };
  const page = await openSend({ prepareSend: { ok: true, ...everything, replacement } });
  await preview(page);
  await page.click("#btnConfirmSend");
  await page.waitForSelector("#waitingPaymentDialog[open]");
  const choices = await page.$$eval("#waitingPaymentDialog button", (buttons) =>
    buttons.map(({ value }) => value),
  );
  assert.deepEqual(choices, ["cancel", "replace"]);
});

test("says before and after a payment that an earlier one with a low fee holds it up", async () => {
  // The engine supplies just the description of the earlier payment. The page builds the same
  // sentence around it for the confirmation, the result and the log.
  const waitsFor = "payment of 0.5 ETH";
  const page = await openSend({ prepareSend: { ok: true, ...plan, waitsFor } });
  await preview(page);
  const wait =
    "has to wait for your earlier payment of 0.5 ETH, whose fee is too low now. That can take hours, unless you raise that fee in another Ethereum wallet with the same recovery phrase.";
  assert.equal(await text(page, "confirmRepeatWarning"), `This payment ${wait}`);
  await page.click("#btnConfirmSend");
  await page.waitForSelector("#sendStatusDialog[open] [data-state=sent]");
  assert.equal(await text(page, "sendStatusDetail"), `It ${wait}`);
  assert.match(String(await text(page, "sendLog")), /^Sent\. It has to wait .* Tx: 0xabab/);
});

test("the warning about an unconfirmed payment stays until the history shows its outcome", async () => {
  const unconfirmed = { ...result, broadcastUnconfirmed: true, resendUntil: Date.now() + 60_000 };
  const page = await openSend({ send: { ok: true, ...unconfirmed } });
  await preview(page);
  await page.click("#btnConfirmSend");
  await page.waitForSelector("#sendStatusDialog[open] [data-state=unconfirmed]");
  await page.keyboard.press("Escape");
  await page.waitForSelector("#saveRecipientDialog[open]");
  await page.keyboard.press("Escape");
  // Typing a new amount must not wipe the warning, as the user could otherwise pay a second time
  // without seeing it.
  await page.type("#sendAmount", "1");
  assert.match(String(await text(page, "sendLog")), /^Payment not confirmed yet\. .+ Tx: 0xabab/);

  // The row has the hash of the unconfirmed payment and a final status. Once a refresh brings it
  // into the history, the outcome can be seen there and the log is emptied.
  const row = { hash: HASH, kind: "eth", direction: "out", amountAtomic: "1", symbol: "ETH" };
  const rows = [{ ...row, decimals: 18, from: "", to: FRIEND, status: "confirmed" }];
  await page.evaluate((given) => {
    engine.answers.history = { ok: true, rows: given, accountIndex: 0, unavailable: false };
    document.getElementById("btnRefresh")!.click();
  }, rows);
  await page.waitForFunction(() => !document.getElementById("sendLog")!.textContent);
});

test("shows why a send was refused, and keeps what was typed", async () => {
  const page = await openSend({ send: { error: "This preview has expired" } });
  await preview(page);
  await page.click("#btnConfirmSend");
  // The engine refused the plan, so the log can say that nothing was sent. No result dialog opens,
  // and the amount stays for another try.
  await waitForLog(page, /^Nothing was sent\. This preview has expired$/);
  assert.equal(await page.$("#sendStatusDialog[open]"), null);
  assert.equal(await text(page, "sendAmount"), "0.001");
});
