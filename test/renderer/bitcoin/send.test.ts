/*
 * Drives the Send view in a browser page against a scripted engine, from typing an address to the
 * message after the payment. openSend prepares an unlocked wallet with a known balance and price;
 * small helpers then fill fields, open the confirmation and read elements by id. The tests compare
 * what the page shows with the calls that reached the engine. Paying takes two calls: prepareSend
 * returns a plan, and send names that plan by its id. A test can replace an answer in
 * engine.answers, or name a method in engine.held and release it later with engine.answer to look
 * at the time in between.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type { SendPlanPreview, SendResult } from "../../../app/contract/records/bitcoin.js";
import { describeFailedPayment } from "../../../app/renderer/lib/send/failed-payment.js";
import { openBitcoinModules, PASSWORD, WALLET } from "../../support/bitcoin-page.js";
import { paste } from "../../support/paste.js";
import { findAccessibilityFaults } from "../../support/renderer.js";
import type * as modules from "./send-modules.js";

/**
 * This exists for the compiler only. The modules live in the page under the global name given to
 * openBitcoinModules, so btc can be used inside functions that run in the page, but not in the
 * test's own code.
 */
declare const btc: typeof modules;

/**
 * Written in lower case on purpose: the payment link test pastes it in capitals and expects this
 * form back.
 */
const FRIEND = "bc1qar0srrr7xfkvy5l643lydnw9re59gtzzwf5mdq";
/**
 * 64 hexadecimal digits, the length of a real transaction id.
 */
const TXID = "ab".repeat(32);
const MINUTE_MS = 60_000;

/**
 * The figures agree with each other: 141 vB at 10 sat/vB cost 1,410 sats, and 1,250,000 + 1,410 =
 * 1,251,410, which uses up the input without change. Keep it so when changing one, as the
 * confirmation shows several of them together.
 */
const plan: SendPlanPreview = {
  planId: "plan-1",
  amountSat: "1250000",
  feeSat: "1410",
  changeSat: "0",
  totalInputSat: "1251410",
  vsize: 141,
  feeRateSatPerVb: 10,
  inputCount: 1,
  sweep: false,
  toAddress: FRIEND,
  feeWarnings: [],
  waitingSat: [],
};
/**
 * A payment that a server took at once. Tests that need another outcome spread a change over it or
 * answer with an error.
 */
const result: SendResult = {
  txid: TXID,
  feeSat: "1410",
  vsize: 141,
  broadcastUnconfirmed: false,
  lastAnswer: null,
  resendUntil: 0,
  stopped: false,
  stoppedBecause: null,
  recordsError: null,
};

interface Setting {
  /** The age of the stored price of 100,000 dollars; null for a price without a time. */
  priceAgeMinutes?: number | null;
  /**
   * With true, the page asks for the password after the confirmation, before anything goes to the
   * engine.
   */
  spendConfirm?: boolean;
  /**
   * Replaces the default answer of a method as a whole. Fields are not merged, so an override has
   * to repeat ok and the rest of the plan or result.
   */
  answers?: Record<string, unknown>;
}

/** The Send view of an unlocked wallet with half a bitcoin. New prices can't be fetched. */
async function openSend(setting: Setting = {}): Promise<Page> {
  // A default applies to undefined only, so null passes through and can mean a price without a
  // time.
  const { priceAgeMinutes = 1, spendConfirm = false, answers } = setting;
  // JSON.stringify leaves out an undefined value, so the stored price then has no fetchedAt at
  // all. A negative age gives a time in the future: -5 lies five minutes ahead.
  const fetchedAt = priceAgeMinutes === null ? undefined : Date.now() - priceAgeMinutes * MINUTE_MS;
  // At 100,000 dollars a bitcoin, one satoshi is worth $0.001, which makes the expected dollar
  // texts easy to check by hand.
  const page = await openBitcoinModules("send-modules.ts", "btc", {
    config: { spendConfirm },
    storage: {
      zuderud_eviduv_bitcoin_price: JSON.stringify({ bitcoin: { usd: 100_000, fetchedAt } }),
    },
    answers: {
      validateAddress: { ok: true, type: "wpkh" },
      estimateFee: { ok: true, tiers: { fast: 12.4, normal: 6.4, slow: 0.3 } },
      prepareSend: { ok: true, ...plan },
      send: { ok: true, ...result },
      ...answers,
    },
  });
  // The function runs in the page and can't see variables of the test, so the file and the
  // password are handed over as arguments.
  await page.evaluate(
    async (walletFile, password) => {
      // Awaited, so that kept items are loaded before the screens are set up.
      await btc.loadKeptItems();
      btc.initWalletDisplay();
      btc.initSend();
      btc.state.currentWalletFile = walletFile;
      btc.setSessionPassword(password);
      // Everything is confirmed and can be sent, so Max starts from exactly 0.5 BTC. Amounts are
      // strings of satoshis.
      const half = {
        confirmedSat: "50000000",
        sendableSat: "50000000",
        totalSat: "50000000",
        pendingSat: "0",
      };
      // Reports a state to the page as the engine would. Later tests push just the part that
      // changes.
      engine.push({ status: "running", walletFile, network: "mainnet", balance: half });
      // The unlock form isn't used here, so its overlay has to be hidden by hand. Puppeteer clicks
      // at a point on the screen, and an overlay in front would take the click.
      document.getElementById("unlockOverlay")!.classList.add("hidden");
      document.getElementById("btnOpenSend")!.click();
    },
    WALLET,
    PASSWORD,
  );
  return page;
}

/**
 * Inputs give their value. Other elements have no value, and a button's is usually empty, so for
 * those the text content is returned.
 */
const text = (page: Page, id: string) =>
  page.$eval(`#${id}`, (element) => (element as HTMLInputElement).value || element.textContent);
const isOpen = (page: Page, id: string) =>
  page.$eval(`#${id}`, (dialog) => dialog.matches("[open]"));
/**
 * Gives the first argument of each call to the method, in the order of the calls. An empty list
 * proves that the engine was never asked.
 */
const calls = (page: Page, method: string) =>
  page.evaluate(
    (name) => engine.calls.filter(([called]) => called === name).map(([, ...values]) => values[0]),
    method,
  );

/**
 * Assigning the empty value fires no input event; only the typing does. With an empty string
 * nothing is typed, so the page notices the blank field only when it reads it, for example on
 * Send.
 */
async function fill(page: Page, id: string, value: string): Promise<void> {
  await page.$eval(`#${id}`, (field) => ((field as HTMLInputElement).value = ""));
  await page.type(`#${id}`, value);
}

/**
 * Ends with the confirmation open, so callers must confirm or cancel before they use the form
 * again. The dialog shows the engine's canned plan, whatever amount was typed.
 */
async function preview(page: Page, amount = "0.0125"): Promise<void> {
  await fill(page, "sendAddress", FRIEND);
  await fill(page, "sendAmount", amount);
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
}

test("sends exactly the engine's plan that the confirmation showed", async () => {
  const page = await openSend();
  // The spaces around the note must be gone both in the confirmation and in the stored note.
  await page.type("#sendNote", " Rent ");
  await preview(page);
  const ids = ["Amount", "UsdValue", "Address", "Fee", "FeeRate", "Total", "Note"];
  // At the stored price 0.0125 BTC is $1,250 and the fee of 1,410 sats is $1.41. The total is
  // 1,251,410 sats, or 0.0125141 BTC.
  assert.deepEqual(await Promise.all(ids.map((id) => text(page, `confirm${id}`))), [
    "0.0125 BTC",
    "≈ $1,250.00 · 1 BTC = $100,000.00",
    FRIEND,
    "0.0000141 BTC (1,410 sats · ≈ $1.41)",
    "10 sat/vB · 141 vB",
    "0.0125141 BTC",
    "Rent",
  ]);
  // The summary in the form takes over the planned fee as well, so it agrees with the dialog in
  // front of it.
  assert.equal(await text(page, "sendSummaryFee"), "0.0000141 BTC");
  assert.deepEqual(await findAccessibilityFaults(page), []);

  await page.click("#btnConfirmSend");
  await page.waitForSelector("#sendStatusDialog[open] [data-state=sent]");
  // The typed amount reaches the engine as whole satoshis in a string. The note isn't part of the
  // request.
  assert.deepEqual(await calls(page, "prepareSend"), [
    { toAddress: FRIEND, amountSat: "1250000", tier: "normal" },
  ]);
  // Only the id of the plan goes back. Address, amount and fee are not sent a second time, so they
  // can't differ from what was confirmed.
  assert.deepEqual(await calls(page, "send"), [{ planId: "plan-1" }]);
  // Read from engine.calls directly, because the calls helper returns only the first argument and
  // this check needs the key and the value.
  const [kept] = await page.evaluate(() => engine.calls.filter(([name]) => name === "keptWrite"));
  // The note is filed under the id of the transaction, which is known only after the send.
  assert.deepEqual(kept!.slice(1), [
    "zuderud_eviduv_bitcoin_tx_notes",
    JSON.stringify({ [TXID]: "Rent" }),
  ]);
  // A successful payment empties the form, so the same payment isn't repeated by another click.
  assert.deepEqual(
    await Promise.all(
      ["sendAddress", "sendAmount", "sendNote", "sendLog"].map((id) => text(page, id)),
    ),
    ["", "", "", `Sent. Tx: ${TXID}`],
  );
});

test("says that a contact's address was changed, until this wallet has paid it", async () => {
  const friend = { id: "c_1", name: "Ann", address: FRIEND, createdAt: 1, updatedAt: 1 };
  const year = new Date().getFullYear();
  // Noon on a day of the current year, in local time, so the warning can name Jan 2 without a
  // shift by a time zone.
  const contacts = [{ ...friend, addressChangedAt: new Date(year, 0, 2, 12).getTime() }];
  const page = await openSend({
    answers: { keptRead: { zuderud_eviduv_bitcoin_contacts: JSON.stringify({ contacts }) } },
  });
  // Leaves the confirmation open; what follows is either pay or a cancel.
  const readWarning = async () => {
    await preview(page);
    return text(page, "confirmAddressWarning");
  };
  // Needs an open confirmation. The status dialog closes without a key press here, and the wait
  // for that keeps it from covering the form at the next preview.
  const pay = async () => {
    await page.click("#btnConfirmSend");
    await page.waitForSelector("#sendStatusDialog[open] [data-state=sent]");
    await page.waitForSelector("#sendStatusDialog:not([open])");
  };
  // Changes only which wallet is open. The contact and its changed address stay the same.
  const useWallet = (file: string) =>
    page.evaluate((walletFile) => void (btc.state.currentWalletFile = walletFile), file);
  const warning =
    "This contact's address was changed on Jan 2. Before you send, ask them by phone whether it is right.";
  await useWallet("/wallets/new");
  assert.equal(await readWarning(), warning);
  await pay();
  // One successful payment from this wallet is enough to end the warning.
  assert.equal(await readWarning(), "");
  await page.click("#btnConfirmCancel");

  // The first wallet's payment must not speak for this one: the warning is back until this wallet
  // has paid the address itself.
  await useWallet(WALLET);
  assert.equal(await readWarning(), warning);
  await page.click("#btnConfirmCancel");
  // A refused send is no proof that the address is right, so the warning must survive it.
  await page.evaluate(() => (engine.answers.send = { error: "Not enough funds." }));
  assert.equal(await readWarning(), warning);
  await page.click("#btnConfirmSend");
  await page.waitForFunction(() => document.getElementById("sendLog")!.textContent);
  // Puts back the successful answer, so that the same wallet can now pay and end the warning.
  await page.evaluate((answer) => void (engine.answers.send = answer), { ok: true, ...result });
  assert.equal(await readWarning(), warning);
  await pay();
  assert.equal(await readWarning(), "");
});

test("reads an amount in the pill's unit, to the last satoshi", async () => {
  const page = await openSend();
  await page.click("#btnSendAmountMode");
  // $0.07 at $100,000 is 0.0000007 BTC, or 70 satoshis. The line under the field shows eight
  // decimals, and the summary drops the final zero.
  await fill(page, "sendAmount", "0.07");
  const shown = ["sendAmountTicker", "btnSendAmountMode", "sendAmountEq", "summaryAmount"];
  assert.deepEqual(await Promise.all(shown.map((id) => text(page, id))), [
    "USD",
    "USD",
    "≈ 0.00000070 BTC",
    "0.0000007",
  ]);
  // A comma works as the decimal separator. $333.33 becomes 0.0033333 BTC, or 333,330 satoshis.
  await preview(page, "333,33");
  await page.click("#btnConfirmCancel");
  // Changing the unit converts the amount in the field instead of reading 333.33 as bitcoin.
  await page.click("#btnSendAmountMode");
  assert.deepEqual(await Promise.all(["sendAmount", "summaryUsdEq"].map((id) => text(page, id))), [
    "0.0033333",
    "≈ $333.33",
  ]);
  // 1.5 BTC is more than the wallet holds, yet the request goes out: whether the funds suffice is
  // for the engine to decide.
  await preview(page, "1,5");
  const sent = (await calls(page, "prepareSend")) as { amountSat: string }[];
  assert.deepEqual(
    sent.map(({ amountSat }) => amountSat),
    ["333330", "150000000"],
  );
});

test("a payment link fills the form and the contact dialog", async () => {
  const page = await openSend();
  // Starts with an amount in dollars, to show that a link's amount, which is in bitcoin, also sets
  // the unit back.
  await page.click("#btnSendAmountMode");
  await page.type("#sendAmount", "100");
  // An address of this kind may be written all in capitals. The form shows it in lower case, and
  // the amount without its final zeros.
  await paste(page, "sendAddress", `bitcoin:${FRIEND.toUpperCase()}?amount=0.00125000&label=JOHN`);
  const form = async () =>
    Promise.all(["sendAddress", "sendAmount", "sendAmountTicker"].map((id) => text(page, id)));
  assert.deepEqual(await form(), [FRIEND, "0.00125", "BTC"]);
  // Nine decimals are finer than a satoshi, so the amount is refused rather than rounded.
  await paste(page, "sendAddress", `bitcoin:${FRIEND}?amount=0.123456789`);
  assert.match(
    String(await text(page, "sendAddressError")),
    /^The amount in this code can't be paid\. BTC amounts can have at most 8 decimal places\./,
  );

  await page.click("#btnAddContact");
  await paste(page, "contactAddressInput", `monero:${FRIEND}`);
  assert.match(String(await text(page, "contactDialogError")), /^This code is for Monero, but/);
  // The contact dialog takes the address alone. The amount of 7 must not reach the payment form
  // behind it.
  await paste(page, "contactAddressInput", `bitcoin:${FRIEND}?amount=7`);
  assert.deepEqual(
    [await text(page, "contactAddressInput"), await text(page, "contactDialogError")],
    [FRIEND, ""],
  );
  // Still the amount of the first link: neither the refused link nor the one pasted into the
  // dialog changed it.
  assert.equal(await text(page, "sendAmount"), "0.00125");
});

test("accepts dollars only at a recent price, and shows hints at one up to a day old", async () => {
  // At 16 minutes a price is too old for typing dollars but still good for a hint. At a full day
  // the hint goes too, as it does for a time in the future or none at all.
  for (const [priceAgeMinutes, worth] of [
    [16, "≈ $50,000.00"],
    [24 * 60, ""],
    [-5, ""],
    [null, ""],
  ] as const) {
    const page = await openSend({ priceAgeMinutes });
    await page.type("#sendAmount", "0.5");
    assert.equal(await text(page, "sendAmountEq"), worth);
    const isDisabled = await page.$eval("#btnSendAmountMode", (pill) => pill.matches(":disabled"));
    assert.equal(isDisabled, true, `${priceAgeMinutes} minutes`);
  }
  // 14 minutes is still recent enough to switch to dollars; together with the 16 above, this
  // encloses the limit.
  const page = await openSend({ priceAgeMinutes: 14 });
  await page.click("#btnSendAmountMode");
  await page.type("#sendAmount", "100");
  // Moves the page's clock on by two minutes, so the price goes from 14 to 16 minutes old after
  // the dollars were typed. The age therefore has to be checked again on Send.
  await page.evaluate(() => {
    const now = Date.now();
    Date.now = () => now + 2 * 60_000;
  });
  await page.type("#sendAddress", FRIEND);
  await page.click("#btnSend");
  await page.waitForFunction(() => document.getElementById("sendLog")!.textContent);
  assert.match(String(await text(page, "sendLog")), /^There is no recent Bitcoin price/);
  // The refusal comes before the engine is asked, so no plan is made from an old price.
  assert.deepEqual(await calls(page, "prepareSend"), []);
});

test("an implausible price never converts typed dollars, and the number isn't reused as bitcoin", async () => {
  const page = await openSend({ priceAgeMinutes: 4 });
  await page.click("#btnSendAmountMode");
  await fill(page, "sendAddress", FRIEND);
  await fill(page, "sendAmount", "10");
  // $10 at the stored $100,000 is 0.0001 BTC, so the conversion works before the price changes.
  assert.equal(await text(page, "summaryAmount"), "0.0001");
  // The stored price is now six minutes old, and a new one would be $1,000, a hundredth of it. At
  // that price the same dollars would buy a hundred times as much bitcoin.
  await page.evaluate(() => {
    const now = Date.now();
    Date.now = () => now + 2 * 60_000;
    globalThis.fetch = async () => Response.json({ bitcoin: { usd: 1000 } });
  });
  // Turns 10 into 100, and the typing makes the page look at the price again.
  await page.type("#sendAmount", "0");
  await page.waitForSelector("#sendPriceHint:not([hidden])");
  const shown = ["sendAmount", "sendAmountTicker", "sendAmountEq", "summaryAmount", "summaryUsdEq"];
  const read = () => Promise.all(shown.map((id) => text(page, id)));
  // The typed dollars stay in the field, but no bitcoin amount is derived from them: the summary
  // shows a dash, not zero.
  assert.deepEqual(await read(), ["100", "USD", "", "—", ""]);
  await page.click("#btnSend");
  await page.waitForFunction(() => document.getElementById("sendLog")!.textContent);
  assert.equal(await text(page, "sendLog"), await text(page, "sendPriceHint"));
  assert.deepEqual(await calls(page, "prepareSend"), []);

  // Back in bitcoin the field is emptied. Otherwise 100 dollars would turn into 100 BTC.
  await page.click("#btnSendAmountMode");
  assert.deepEqual(await read(), ["", "BTC", "", "0", ""]);
  assert.ok(await page.$("#btnSendAmountMode:disabled"));
  // Paying in bitcoin needs no price, so it still works, only without a dollar value in the
  // confirmation.
  await preview(page);
  assert.equal(await text(page, "confirmUsdValue"), "");
});

test("explains why a payment can't be made, and focuses the field at fault", async () => {
  const page = await openSend();
  // A RegExp can't be passed into the page, so its source is sent and compiled there. Flags would
  // be lost, so the patterns must not rely on any.
  const refuse = async (message: RegExp, field: string) => {
    await page.click("#btnSend");
    await page.waitForFunction(
      (source) => new RegExp(source).test(document.getElementById("sendLog")!.textContent),
      {},
      message.source,
    );
    // The focus moves to the field that has to be corrected, so the user can type at once.
    assert.equal(await page.evaluate(() => document.activeElement!.id), field);
  };
  await refuse(/^Enter a Bitcoin destination address\.$/, "sendAddress");
  await page.type("#sendAddress", FRIEND);
  // Typing removes the old message, which no longer describes the form.
  assert.equal(await text(page, "sendLog"), "");
  for (const [amount, message] of [
    ["", /^Enter an amount greater than zero\.$/],
    ["0", /^Enter an amount greater than zero\.$/],
    ["100,", /^An amount can't end with a dot or a comma\. Write .+ 1\.5\.$/],
    ["1 000", /^An amount can't contain spaces\. Write .+ 1\.5\.$/],
    ["-1", /^Write the amount using only digits/],
    ["1.123456789", /^BTC amounts can have at most 8 decimal places\.$/],
  ] as const) {
    await fill(page, "sendAmount", amount);
    await refuse(message, "sendAmount");
  }
  // The amount has to be valid from here on, because it is checked before the fee rate.
  await fill(page, "sendAmount", "0.1");
  for (const rate of ["0", "fast"]) {
    await fill(page, "feeCustomRate", rate);
    await refuse(/^Enter a custom fee rate in sat\/vB \(e\.g\. 12\)\.$/, "feeCustomRate");
  }
  // The form is now complete, and the refusal comes from the engine. No field is at fault, so the
  // focus stays on the button.
  await fill(page, "feeCustomRate", "12,5");
  await page.evaluate(() => (engine.answers.prepareSend = { error: "Not enough funds." }));
  await refuse(/^Not enough funds\.$/, "btnSend");
  // The first request is the one with 12.5 sat/vB, which proves that none of the earlier refusals
  // reached the engine. A custom rate takes the place of the tier.
  const [request] = await calls(page, "prepareSend");
  assert.deepEqual(request, { toAddress: FRIEND, amountSat: "10000000", feeRateSatPerVb: 12.5 });
});

test("Max sends everything until the user types an amount", async () => {
  const page = await openSend();
  const hint = () => page.$eval("#sendSweepHint", (line) => !(line as HTMLElement).hidden);
  await page.type("#sendAddress", FRIEND);
  await page.click("#btnSendMax");
  // Max fills in the whole balance of 0.5 BTC, and the hint says that the fee still comes out of
  // it.
  assert.deepEqual([await text(page, "sendAmount"), await hint()], ["0.5", true]);
  assert.equal(await text(page, "summaryUsdEq"), "less the fee");
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
  await page.click("#btnConfirmCancel");
  // The fee in the summary belonged to the plan, so it goes away when the confirmation is
  // cancelled.
  await page.waitForFunction(
    () => document.getElementById("sendSummaryFee")!.textContent === "Shown on preview",
  );
  // The digit is added to the 0.5 in the field, which makes 0.51 and ends the sweep.
  await page.type("#sendAmount", "1");
  assert.equal(await hint(), false);
  assert.doesNotMatch(String(await text(page, "summaryUsdEq")), /fee/);
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
  // A sweep names no amount, since what arrives depends on the fee. After typing, the request has
  // an amount of 51,000,000 sats and no sweep flag.
  assert.deepEqual(await calls(page, "prepareSend"), [
    { toAddress: FRIEND, sweep: true, tier: "normal" },
    { toAddress: FRIEND, amountSat: "51000000", tier: "normal" },
  ]);
});

test("Max follows the fee rate and the balance, and says what stays in the wallet", async () => {
  const page = await openSend({
    answers: { estimateSweep: { ok: true, totalSat: "49990000", feeSat: "900" } },
  });
  // Waits until the field and the hint agree with the expected words, because the estimate arrives
  // some time after the click.
  const shows = (amount: string, hint: string) =>
    page.waitForFunction(
      (expected, ending) =>
        document.querySelector<HTMLInputElement>("#sendAmount")!.value === expected &&
        document.getElementById("sendSweepHint")!.textContent.endsWith(ending),
      {},
      amount,
      hint,
    );
  await page.click("#btnSendMax");
  const left = "in coins that don't fit into one payment or cost more to send than they are worth.";
  // The sweep covers 49,990,000 of 50,000,000 sats; the other 10,000 are the 0.0001 BTC that stay.
  await shows("0.4999", `0.0001 BTC stays in the wallet, ${left}`);
  const everything = { ok: true, totalSat: "50000000", feeSat: "200" };
  await page.evaluate((answer) => (engine.answers.estimateSweep = answer), everything);
  // Another rate changes which coins are worth sending, so choosing a card asks for a new
  // estimate.
  await page.click('.feeTierBtn[data-tier="slow"]');
  await shows("0.5", "the network fee comes out of this amount.");
  // The new answer has to be in place before the push, because the change of balance makes the
  // page ask again. What stays is the total less what can be sent, 80,000,000 - 70,000,000 sats,
  // or 0.1 BTC, and not the whole pendingSat.
  await page.evaluate(() => {
    engine.answers.estimateSweep = { ok: true, totalSat: "70000000", feeSat: "200" };
    const balance = { confirmedSat: "20000000", sendableSat: "70000000" };
    engine.push({ balance: { ...balance, totalSat: "80000000", pendingSat: "60000000" } });
  });
  await shows("0.7", "0.1 BTC stays in the wallet because it is still pending.");
  const rates = (await calls(page, "estimateSweep")) as { feeRateSatPerVb: number }[];
  // The estimate after the change of balance still uses the rate of the slow card chosen before.
  assert.equal(rates.at(-1)!.feeRateSatPerVb, 0.3);
});

test("warns of an earlier payment to the same address that is still unconfirmed", async () => {
  const page = await openSend({
    answers: { prepareSend: { ok: true, ...plan, waitingSat: ["1250000"] } },
  });
  await preview(page);
  assert.equal(
    await text(page, "confirmRepeatWarning"),
    "An earlier payment of 0.0125 BTC to this address is still waiting for a block. If you send this one too, both are paid.",
  );
  await page.click("#btnConfirmCancel");
  // A plan without waiting payments must hide the warning again, or it would be shown for the
  // wrong payment.
  await page.evaluate((answer) => (engine.answers.prepareSend = answer), { ok: true, ...plan });
  await preview(page);
  assert.ok(await page.$("#confirmRepeatWarning[hidden]"));
});

test("the fee cards keep their height without a price, and typing a rate selects it", async () => {
  const page = await openSend();
  // Returns the rate and dollar lines of each card. The custom card has a dollar line only, as its
  // rate is typed.
  const cards = () =>
    page.$$eval(".feeTierBtn", (all) =>
      all.map((card) =>
        [...card.querySelectorAll("[data-tier-rate], [data-tier-usd]")].map(
          (line) => line.textContent,
        ),
      ),
    );
  const height = () => page.$eval("#feeTierRow", (row) => row.getBoundingClientRect().height);
  // A rate of 12.4 is shown as 12, while smaller ones keep a decimal. The custom card stays empty
  // until a rate is typed.
  assert.deepEqual(await cards(), [
    ["12 sat/vB", "≈ $1.74"],
    ["6.4 sat/vB", "≈ $0.90"],
    ["0.3 sat/vB", "≈ $0.04"],
    [""],
  ]);
  await page.type("#feeCustomRate", "0.02");
  // The fee is a few satoshis, less than a cent, and must not be shown as $0.00.
  assert.equal((await cards())[3]![0], "< $0.01");
  assert.equal(
    await page.$eval(":checked", (radio) => (radio as HTMLInputElement).value),
    "custom",
  );
  assert.deepEqual(await findAccessibilityFaults(page), []);
  const withPrice = await height();
  // Empties the dollar lines as if there were no price. The row must keep its height, so the form
  // doesn't jump when a price comes or goes.
  await page.$$eval("[data-tier-usd]", (lines) => lines.forEach((line) => (line.textContent = "")));
  assert.equal(await height(), withPrice);
});

test("the fee cards show what Max costs with all of its coins", async () => {
  const page = await openSend({
    answers: { estimateSweep: { ok: true, totalSat: "50000000", feeSat: "64000" } },
  });
  // Joins the lines of the four cards into one string to compare them in one step; the last, empty
  // one is the custom card.
  const show = (...worth: string[]) =>
    page.waitForFunction(
      (expected) =>
        [...document.querySelectorAll("[data-tier-usd]")].map((line) => line.textContent).join() ===
        expected,
      {},
      worth.join(),
    );
  await show("≈ $1.74", "≈ $0.90", "≈ $0.04", "");
  await page.click("#btnSendMax");
  // 64,000 sats at the normal rate of 6.4 sat/vB mean 10,000 vB. The fast card is then 124,000
  // sats, or $124, and the slow one 3,000 sats, or $3.
  await show("≈ $124.00", "≈ $64.00", "≈ $3.00", "");
  // Typing an amount ends Max, and the cards return to the cost of an ordinary payment.
  await page.type("#sendAmount", "1");
  await show("≈ $1.74", "≈ $0.90", "≈ $0.04", "");
});

test("pays the fee of the selected card, and the next session starts with the usual one", async () => {
  const page = await openSend();
  // Goes only as far as the preview. It returns the selected card and the tier that was requested,
  // which have to be the same.
  const pay = async () => {
    const selected = await page.$eval(":checked", (radio) => (radio as HTMLInputElement).value);
    await preview(page);
    await page.click("#btnConfirmCancel");
    const request = (await calls(page, "prepareSend")).at(-1) as { tier: string };
    return [selected, request.tier];
  };
  await page.click('.feeTierBtn[data-tier="fast"]');
  assert.deepEqual(await pay(), ["fast", "fast"]);
  // Setting the password starts a new session, even without a lock in between, and that resets the
  // choice of card.
  await page.evaluate((password) => btc.setSessionPassword(password), PASSWORD);
  assert.deepEqual(await pay(), ["normal", "normal"]);
});

test("drops a plan that arrives after the session or the view has changed", async () => {
  for (const change of ["lock", "view"]) {
    const page = await openSend();
    // Holds the answer back, so that the session or view can change while the plan is still on its
    // way.
    await page.evaluate(() => (engine.held = ["prepareSend"]));
    await page.type("#sendAddress", FRIEND);
    await page.type("#sendAmount", "0.1");
    await page.click("#btnSend");
    // The request must have left before the change, or the test would only show that nothing was
    // asked.
    await page.waitForFunction(() => engine.calls.some(([name]) => name === "prepareSend"));
    // The form is locked while its payment is being planned.
    await page.keyboard.type("9");
    assert.equal(await text(page, "sendAmount"), "0.1");
    // The change comes first and the answer second, so the plan is late in both rounds.
    await page.evaluate((what) => {
      if (what === "lock") btc.setSessionPassword(null);
      else btc.switchView("account");
      engine.answer("prepareSend");
    }, change);
    // The form becomes usable again once the late answer has been dealt with; only then does a
    // closed dialog prove anything.
    await page.waitForFunction(() => !document.getElementById("sendView")!.inert);
    assert.equal(await isOpen(page, "sendConfirmDialog"), false);
    // A lock empties the form, while a change of view keeps what was typed. In neither case is
    // there a message.
    assert.deepEqual(
      [await text(page, "sendAmount"), await text(page, "sendLog")],
      [change === "lock" ? "" : "0.1", ""],
    );
  }
});

test("asks about an unusual fee, and sends only after an explicit yes", async () => {
  // The warnings don't fit the plan: 1,410 sats are nowhere near 12.1% of its amount. The page has
  // to repeat the engine's figures instead of working them out again.
  const warned = {
    ...plan,
    feeWarnings: [
      { code: "fee-rate-high", feeRateSatPerVb: 300.1, limitSatPerVb: 300 },
      {
        code: "fee-share-high",
        feeSat: "1410",
        amountSat: "1",
        feePercent: 12.1,
        limitPercent: 10,
      },
      { code: "fee-amount-high", feeSat: "1410", limitSat: "100000" },
    ],
  };
  const page = await openSend({ answers: { prepareSend: { ok: true, ...warned } } });
  const confirm = async () => {
    await preview(page);
    await page.click("#btnConfirmSend");
    await page.waitForSelector("#feeConfirmDialog[open]");
  };
  // Enter must count as a no, like Escape, so that a key pressed out of habit doesn't send the
  // payment.
  for (const key of ["Enter", "Escape"] as const) {
    await confirm();
    // The open question must not hold back the auto-lock.
    assert.equal(await page.evaluate(() => btc.state.sendInProgress), false);
    await page.keyboard.press(key);
    await page.waitForSelector("#feeConfirmDialog:not([open])");
  }
  assert.deepEqual(await calls(page, "send"), []);

  await confirm();
  // Asks a second question while the first is open. It has to be answered with no at once and must
  // leave the first one's text alone, so the 99 sats don't appear below.
  const second = await page.evaluate((other) => btc.confirmUnusualFee(other as never, null), {
    ...warned,
    feeSat: "99",
  });
  assert.equal(second, false);
  const shown = await page.$$eval("#feeConfirmDialog :is(h2, dd, .error)", (lines) =>
    lines.map(({ textContent }) => textContent),
  );
  assert.deepEqual(shown, [
    "Unusually high network fee",
    "0.0000141 BTC (1,410 sats · ≈ $1.41)",
    "0.0125 BTC",
    "The fee rate is 300.1 sat/vB. Rates above 300 sat/vB are rarely needed.",
    "The fee is 12.1% of the amount you are sending.",
    "The fee is more than 0.001 BTC.",
  ]);
  await page.click("#feeConfirmDialog .danger");
  await page.waitForSelector("#sendStatusDialog[open]");
  // The confirmed fee goes along with the plan's id. A plan without warnings is sent with the id
  // alone.
  assert.deepEqual(await calls(page, "send"), [{ planId: "plan-1", acknowledgedFeeSat: "1410" }]);
});

test("the page counts as busy only while the engine sends", async () => {
  const page = await openSend({ spendConfirm: true });
  // Keeps the send unanswered, so the busy state can be seen before it ends.
  await page.evaluate(() => (engine.held = ["send"]));
  await preview(page);
  await page.click("#btnConfirmSend");
  await page.waitForSelector("#pwdConfirmDialog[open]");
  // Waiting for the password is not yet sending. The state turns true only once the engine has
  // been asked.
  assert.equal(await page.evaluate(() => btc.state.sendInProgress), false);
  await page.type("#pwdConfirmInput", PASSWORD);
  await page.keyboard.press("Enter");
  await page.waitForSelector("#sendStatusDialog[open]");
  assert.equal(await page.evaluate(() => btc.state.sendInProgress), true);
  await page.evaluate(() => engine.answer("send"));
  await page.waitForFunction(() => !btc.state.sendInProgress);
});

test("shows why a send was refused, and doesn't show it as sent", async () => {
  const page = await openSend({ answers: { send: { error: "This send preview has expired" } } });
  await preview(page);
  await page.click("#btnConfirmSend");
  await page.waitForFunction(() => document.getElementById("sendLog")!.textContent);
  // The page puts "Nothing was sent." before the engine's reason.
  assert.equal(await text(page, "sendLog"), "Nothing was sent. This send preview has expired");
  assert.equal(await isOpen(page, "sendStatusDialog"), false);
  // The form keeps its content after a refusal, so the user can try again without typing it anew.
  assert.equal(await text(page, "sendAmount"), "0.0125");
});

test("doesn't say that nothing was sent once a server had the payment", async () => {
  // The code "handed-out" marks an error that came after a server had received the payment. The
  // usual opening "Nothing was sent." would then be a false promise, so the message stays as it
  // is.
  const error = Object.assign(new Error("The server refused this payment."), {
    code: "handed-out",
  });
  assert.equal(describeFailedPayment(error), error.message);
});

test("a half-filled payment stays while the user looks at another view", async () => {
  const page = await openSend();
  const fields = { sendAddress: FRIEND, sendAmount: "0.1", sendNote: "Rent" };
  for (const [id, value] of Object.entries(fields)) await fill(page, id, value);
  await page.evaluate(() => {
    btc.switchView("account");
    document.getElementById("btnOpenSend")!.click();
  });
  const read = () => Promise.all(Object.keys(fields).map((id) => text(page, id)));
  assert.deepEqual(await read(), Object.values(fields));
  // Changing views keeps the fields, but a lock must empty them.
  await page.evaluate(() => btc.setSessionPassword(null));
  assert.deepEqual(await read(), ["", "", ""]);
});

test("says after the next unlock that a lock kept the payment from being sent", async () => {
  const page = await openSend({ answers: { send: { error: "The wallet was closed" } } });
  await page.evaluate(() => (engine.held = ["send"]));
  await preview(page);
  await page.click("#btnConfirmSend");
  await page.waitForSelector("#sendStatusDialog[open]");
  // The lock comes before the answer, so the failure arrives when no session is open to show it.
  await page.evaluate(() => {
    btc.setSessionPassword(null);
    engine.answer("send");
  });
  await page.waitForSelector("#sendStatusDialog:not([open])");
  await page.evaluate((password) => btc.setSessionPassword(password), PASSWORD);
  await page.$eval("#btnOpenSend", (button) => (button as HTMLElement).click());
  // The message was kept over the lock and appears when the view is opened again. It names the
  // lock as the cause instead of the engine's error.
  assert.match(
    String(await text(page, "sendLog")),
    /^Nothing was sent because the wallet was locked/,
  );
  await page.type("#sendAmount", "1");
  assert.equal(await text(page, "sendLog"), "");
});

test("the message about an unconfirmed payment stays until its status changes", async () => {
  // The payment was handed over, but no server confirmed it, which is a different outcome from a
  // refusal.
  const unconfirmed = { ...result, broadcastUnconfirmed: true };
  const page = await openSend({ answers: { send: { ok: true, ...unconfirmed } } });
  const report = (status: string) =>
    page.evaluate(
      (txid, given) => engine.push({ pendingSends: [{ txid, status: given }] as never }),
      TXID,
      status,
    );
  await preview(page);
  // The page learns of the status before the payment is sent. The same status must not clear the
  // message that follows; only a different one may.
  await report("unconfirmed");
  await page.click("#btnConfirmSend");
  await page.waitForSelector("#sendStatusDialog[open] [data-state=unconfirmed]");
  await page.keyboard.press("Escape");
  // Closing the status brings up the question about saving the recipient, which has to be closed
  // as well before the form can be used.
  await page.waitForSelector("#saveRecipientDialog[open]");
  await page.keyboard.press("Escape");
  // Typing clears other messages, but this one has to survive it, because the payment is still
  // open.
  await page.type("#sendAmount", "1");
  const words = String(await text(page, "sendLog"));
  assert.match(words, new RegExp(`^Payment not confirmed yet\\. Tx: ${TXID}`));
  // Now the status differs from the one the message was about, so the message goes.
  await report("accepted");
  assert.equal(await text(page, "sendLog"), "");
});

test("asks to save a new recipient, but not one of an invoice", async () => {
  const page = await openSend();
  // An amount in the link marks it as an invoice, whose address is not worth saving. That round
  // comes first, so the second also shows that having paid an address once doesn't stop the
  // question.
  for (const [query, isAsked] of [
    ["?amount=0.0125", false],
    ["", true],
  ] as const) {
    await paste(page, "sendAddress", `bitcoin:${FRIEND}${query}`);
    await fill(page, "sendAmount", "0.0125");
    await page.click("#btnSend");
    await page.waitForSelector("#sendConfirmDialog[open]");
    await page.click("#btnConfirmSend");
    await page.waitForSelector("#sendStatusDialog[open] [data-state=sent]");
    await page.keyboard.press("Escape");
    await page.waitForSelector("#sendStatusDialog:not([open])");
    // The question comes a moment after the status has been closed.
    const question = page.waitForSelector("#saveRecipientDialog[open]", {
      timeout: isAsked ? 30_000 : 500,
    });
    // For an invoice the wait has to fail: running out its 500 ms without the dialog is the proof
    // that nothing was asked.
    if (isAsked) await question;
    else await assert.rejects(question, /Waiting/);
  }
});

test("loads missing fee rates once the server is connected", async () => {
  const page = await openSend({ answers: { estimateFee: { error: "Not connected" } } });
  const rate = () => page.$eval('[data-tier-rate="normal"]', (line) => line.textContent);
  // Without rates the card shows a dash, not a zero or an invented rate.
  assert.equal(await rate(), "— sat/vB");
  // The answer is replaced before the push, because news of a connected server is what makes the
  // page ask for the rates again.
  await page.evaluate(() => {
    engine.answers.estimateFee = { ok: true, tiers: { fast: 12, normal: 6.4, slow: 2 } };
    engine.push({ server: { host: "electrum.example", port: 50002 } });
  });
  await page.waitForFunction(
    () => document.querySelector('[data-tier-rate="normal"]')!.textContent === "6.4 sat/vB",
  );
});
