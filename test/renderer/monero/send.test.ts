// What the Send view asks of the wallet, and how it reports the outcome.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { ADDRESS, openMoneroModules, PASSWORD, WALLET } from "../../support/monero-page.js";
import { findAccessibilityFaults } from "../../support/renderer.js";
import type * as modules from "./send-modules.js";

/**
 * Exists only inside the test page, where the bundle is loaded under this name. It can therefore
 * be used in functions passed to page.evaluate, but not in the test process itself.
 */
declare const xmr: typeof modules;

const TXID = "ab".repeat(32);
const MINUTE_MS = 60_000;
/**
 * The reply was lost, but the hash is known, which is what makes a look-up possible.
 */
const LOST = { error: "[SEND_OUTCOME_UNKNOWN] no answer", txid: TXID };

/**
 * A balance may be given as a string because a number above 2^53, about 9,007 XMR in atomic units,
 * can't hold each atomic unit exactly.
 */
interface Setting {
  /** The age of the stored price of 200 dollars. */
  priceAgeMinutes?: number;
  /** The open account's balances, in atomic units. */
  unlocked?: number | string;
  locked?: number;
  answers?: Record<string, unknown>;
}

/** The Send view of an unlocked wallet with 2 XMR, half of it spendable. */
async function openSend({
  priceAgeMinutes = 1,
  unlocked = 10 ** 12,
  locked = 10 ** 12,
  answers,
}: Setting = {}) {
  // The price is stored before the page opens, so its age is set by shifting the time of its
  // retrieval back.
  const fetchedAt = Date.now() - priceAgeMinutes * MINUTE_MS;
  const account = {
    account_index: 0,
    base_address: ADDRESS,
    label: "",
    unlocked_balance: unlocked,
  };
  const page = await openMoneroModules("send-modules.ts", "xmr", {
    config: { spendConfirm: false },
    storage: { zuderud_eviduv_monero_price: JSON.stringify({ monero: { usd: 200, fetchedAt } }) },
    answers: {
      get_accounts: {
        subaddress_accounts: [{ ...account, balance: String(BigInt(unlocked) + BigInt(locked)) }],
      },
      transfer: { tx_hash: TXID, fee: 1, amount: 1 },
      ...answers,
    },
  });
  // Puts the wallet into its unlocked state directly, without going through the prompt: the file
  // and the password are set, the wallet is drawn, and the overlay is hidden so that it doesn't
  // catch the clicks. The kept items are loaded before the Send view is set up.
  await page.evaluate(
    async (walletFile, password) => {
      await xmr.loadKeptItems();
      xmr.initSend();
      xmr.state.currentWalletFile = walletFile;
      xmr.setSessionPassword(password);
      await xmr.renderWallet();
      document.getElementById("unlockOverlay")!.classList.add("hidden");
      document.getElementById("btnOpenSend")!.click();
    },
    WALLET,
    PASSWORD,
  );
  return page;
}

/**
 * An input has its text in value, other elements in textContent. An empty input falls through to
 * its textContent, which is empty too.
 */
const text = (page: Page, id: string) =>
  page.$eval(`#${id}`, (element) => (element as HTMLInputElement).value || element.textContent);
const calls = (page: Page, method: string) =>
  page.evaluate(
    (name) => engine.calls.filter(([called]) => called === name).map(([, params]) => params),
    method,
  );

/**
 * Typing adds to what is there, so the field is emptied first. Setting the value fires no input
 * event; the typing that follows does.
 */
async function fill(page: Page, id: string, value: string): Promise<void> {
  await page.$eval(`#${id}`, (field) => ((field as HTMLInputElement).value = ""));
  await page.type(`#${id}`, value);
}

/** The sidebar is hidden. */
const reopen = (page: Page) => page.$eval("#btnOpenSend", (item) => (item as HTMLElement).click());

/**
 * Stops at the open confirmation, so a test can read it, cancel it or confirm it.
 */
async function preview(page: Page, amount = "0.5"): Promise<void> {
  await fill(page, "sendAddress", ADDRESS);
  await fill(page, "sendAmount", amount);
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
}

/**
 * A regular expression can't be passed into the page, so its source is sent and compiled there.
 * Flags would be lost on the way.
 */
async function waitForLog(page: Page, words: RegExp): Promise<void> {
  await page.waitForFunction(
    (source) => new RegExp(source).test(document.getElementById("sendLog")!.textContent),
    {},
    words.source,
  );
}

test("pays exactly the amount that the confirmation shows", async () => {
  // This is 20,000 XMR, enough for the large payment below.
  const page = await openSend({ unlocked: "20000000000000000" });
  await page.type("#sendNote", " Rent ");
  await preview(page, "12345.678901234567");
  const ids = [
    "confirmAmount",
    "confirmUsdValue",
    "confirmAddress",
    "confirmWallet",
    "confirmNote",
  ];
  // All twelve decimals have to be shown, since this is what the user agrees to. The dollar value
  // is 12,345.678901234567 × 200 = 2,469,135.78 when rounded, and the spaces around the note are
  // gone.
  assert.deepEqual(await Promise.all(ids.map((id) => text(page, id))), [
    "12,345.678901234567 XMR",
    "≈ $2,469,135.78 · 1 XMR = $200.00",
    ADDRESS,
    "savings",
    "Rent",
  ]);
  assert.deepEqual(await findAccessibilityFaults(page), []);
  await page.click("#btnConfirmSend");
  await waitForLog(page, /^Sent\. Tx: (ab)+$/);
  // The amount travels as a string of 17 digits. As a number it would lie above 2^53 and be
  // rounded to 12345678901234568, one atomic unit more than was confirmed.
  assert.deepEqual(await calls(page, "transfer"), [
    {
      destinations: [{ address: ADDRESS, amount: "12345678901234567" }],
      account_index: 0,
      priority: 0,
    },
  ]);
  const kept = await page.evaluate(() => engine.calls.filter(([name]) => name === "keptWrite"));
  assert.ok(
    kept.some(([, key, value]) => /tx_notes/.test(String(key)) && String(value).includes("Rent")),
  );
  const fields = ["sendAddress", "sendAmount", "sendNote"];
  // The recipient stays for the moment, because the offer to save it follows. The amount and the
  // note are cleared, so the same payment isn't repeated by accident.
  assert.deepEqual(await Promise.all(fields.map((id) => text(page, id))), [ADDRESS, "", ""]);
  // A new recipient can be saved once the user has seen the outcome.
  await page.waitForSelector("#saveRecipientDialog[open]");
});

test("forgets a paid recipient when the view is left, but not one that was entered since", async () => {
  const page = await openSend();
  await preview(page);
  await page.click("#btnConfirmSend");
  await page.waitForSelector("#saveRecipientDialog[open]");
  await page.click("#btnSaveRecipientDismiss");
  assert.equal(await text(page, "sendAddress"), ADDRESS);
  // Opening the view again counts as leaving it. The recipient was paid, so it is cleared, while
  // the same address entered afterwards hasn't been paid yet and stays.
  await reopen(page);
  assert.equal(await text(page, "sendAddress"), "");
  await fill(page, "sendAddress", ADDRESS);
  await reopen(page);
  assert.equal(await text(page, "sendAddress"), ADDRESS);
});

test("warns before a second payment to an address while the first, from any account, waits for a block", async () => {
  // The pending payment has two recipients. The warning must give the share of the address in the
  // form, not the 3 XMR of the first recipient or the total.
  const other = { address: `8${ADDRESS.slice(1)}`, amount: 3 * 10 ** 12 };
  const own = { address: ADDRESS, amount: "12345678901234567" };
  // The pending payment was made from account 1, while account 0 is open, so the warning can't
  // depend on the account. Transaction b2 is already in a block and must not be named.
  const get_transfers = {
    pending: [
      { txid: "a1", amount: 1, destinations: [other, own], subaddr_index: { major: 1, minor: 0 } },
    ],
    out: [{ txid: "b2", height: 90, destinations: [own] }],
  };
  const page = await openSend({ answers: { get_transfers } });
  await preview(page);
  assert.equal(
    await text(page, "confirmRepeatWarning"),
    "An earlier payment of 12,345.678901234567 XMR to this address is still waiting for a block. If you send this one too, both are paid.",
  );
  await page.click("#btnConfirmCancel");
  // More than the 1 XMR that is unlocked, though less than the balance of 2 XMR. A repeated
  // payment still has to pass the usual checks.
  await fill(page, "sendAmount", "1.5");
  await page.click("#btnSend");
  await waitForLog(page, /^Not enough unlocked XMR/);
});

test("warns before a second payment to an address while a failed one may still arrive", async () => {
  const failed = (daysAgo: number, amount: number) => ({
    txid: `f${daysAgo}`,
    timestamp: Math.floor(Date.now() / 1000) - daysAgo * 24 * 60 * 60,
    height: 0,
    confirmations: 3_800_000,
    destinations: [{ address: ADDRESS, amount }],
  });
  // One payment failed a day ago, the other four days ago. The warning names only the 0.5 XMR of
  // the recent one; the 0.7 XMR of the older one no longer counts.
  const get_transfers = { failed: [failed(1, 5 * 10 ** 11), failed(4, 7 * 10 ** 11)] };
  const page = await openSend({ answers: { get_transfers } });
  await preview(page);
  assert.equal(
    await text(page, "confirmRepeatWarning"),
    "An earlier payment of 0.5 XMR to 44AFFq…QBEP3A may already have gone out. Check History before you send this one.",
  );
});

test("looks up a payment by its id when the reply was lost, and never sends it again", async () => {
  const page = await openSend({ answers: { transfer: LOST } });
  await preview(page);
  await page.click("#btnConfirmSend");
  // The look-up has found nothing so far. The wallet gets its answer only after this text appears,
  // which shows that the search goes on after an unsuccessful try.
  await page.waitForFunction(
    () => document.getElementById("sendStatusTitle")!.textContent === "Still working…",
  );
  await page.evaluate(() => {
    engine.answers.get_transfer_by_txid = { transfers: [{ type: "pending" }] };
  });
  await page.waitForSelector("#sendStatusDialog[open] [data-state=sent]");
  // Repeating the transfer could pay twice, so after a lost reply the wallet is asked only about
  // the hash.
  assert.equal((await calls(page, "transfer")).length, 1);
  assert.deepEqual((await calls(page, "get_transfer_by_txid"))[0], {
    txid: TXID,
    account_index: 0,
  });
  await page.waitForSelector("#saveRecipientDialog[open]");
  await page.click("#btnSaveRecipientDismiss");
  await preview(page);
  // The payment found by its hash now counts as waiting for a block, not as one with an unknown
  // outcome. The wording of the warning differs between the two.
  assert.match(
    String(await text(page, "confirmRepeatWarning")),
    /^An earlier payment of 0\.5 XMR to this address is still waiting for a block/,
  );
});

test("warns before the next payment if the last one can't be found", async () => {
  const page = await openSend({ answers: { transfer: LOST } });
  await preview(page);
  await page.evaluate(() => {
    const now = Date.now();
    // performance.now keeps the real pace and drives the faked Date.now a hundred times faster, so
    // 300 seconds pass in 3.
    const start = performance.now();
    // Lets the five minutes of the look-up pass in a few seconds.
    Date.now = () => now + (performance.now() - start) * 100;
  });
  await page.click("#btnConfirmSend");
  await waitForLog(page, /^The wallet did not confirm this payment, so it may have been sent\./);
  // The new amount differs from the lost one. The warning has to name the 0.5 XMR of the earlier
  // payment, not the 0.25 XMR entered now.
  await preview(page, "0.25");
  assert.match(
    String(await text(page, "confirmRepeatWarning")),
    /^An earlier payment of 0\.5 XMR to 44AFFq…QBEP3A may already have gone out/,
  );
});

test("a lock before the password is confirmed sends nothing", async () => {
  const page = await openSend();
  await preview(page);
  // These steps run without a break in one call. The click starts the payment, which then waits
  // for the held configGet; the password is removed meanwhile, and only then does the reply
  // arrive. The payment must notice the lock after the wait instead of going on with what it knew
  // before.
  await page.evaluate(() => {
    engine.held = ["configGet"];
    document.getElementById("btnConfirmSend")!.click();
    xmr.setSessionPassword(null);
    engine.held = [];
    engine.answer("configGet");
  });
  await page.waitForSelector("#btnConfirmSend:not(:disabled)");
  assert.deepEqual(await calls(page, "transfer"), []);
  // The lock clears the form too, and no message is left behind for whoever unlocks next.
  const fields = ["sendAddress", "sendAmount", "sendNote", "sendLog"];
  assert.deepEqual(await Promise.all(fields.map((id) => text(page, id))), ["", "", "", ""]);
});

test("explains why a payment can't be made, and focuses the field at fault", async () => {
  const page = await openSend();
  // Changing the last character breaks the checksum, while the length and the first characters
  // still look right.
  const mistyped = `${ADDRESS.slice(0, -1)}B`;
  // Each row fails at a single point, with the rest of the form valid, so the message and the
  // focused field belong to that point. In the last row, 1.5 XMR is within the balance of 2 XMR
  // but above the 1 XMR that is unlocked.
  for (const [address, amount, words, field] of [
    ["", "1", /^Enter a Monero destination address\.$/, "sendAddress"],
    [mistyped, "1", /^Invalid Monero address\.$/, "sendAddress"],
    ["1A1zP1eP5QGefi2DMPTfTL5SLmv7DivfNa", "1", /^This address is for Bitcoin/, "sendAddress"],
    [ADDRESS, "", /^Enter an amount\.$/, "sendAmount"],
    [ADDRESS, "0", /^Amount must be greater than zero\.$/, "sendAmount"],
    [ADDRESS, "1e3", /^Write the amount using only digits/, "sendAmount"],
    [ADDRESS, "5.", /^An amount can't end with a dot/, "sendAmount"],
    [ADDRESS, "0.1234567890123", /^XMR amounts can have at most 12 decimal/, "sendAmount"],
    [ADDRESS, "1.5", /^Not enough unlocked XMR\. Available: 1 XMR\.$/, "sendAmount"],
  ] as const) {
    await fill(page, "sendAddress", address);
    await fill(page, "sendAmount", amount);
    await page.click("#btnSend");
    assert.match(String(await text(page, "sendLog")), words);
    assert.equal(await page.evaluate(() => document.activeElement!.id), field);
  }

  // An amount that starts with a dot is accepted. With a valid form, the state of the wallet is
  // the only thing left to refuse the payment.
  await fill(page, "sendAmount", ".5");
  const scan = { isScanning: true, scanConfident: true };
  for (const [program, words] of [
    [scan, /^The wallet is still reading the chain/],
    [{ ...scan, missesUpgrade: true }, /^Monero has had an upgrade .+ Get the newest version/],
    [{ chainProblem: "The node has other blocks." }, /^The node has other blocks\.$/],
    [{ isViewOnly: true }, /^This is a view-only wallet/],
  ] as const) {
    // The state is replaced as a whole, so nothing from the previous row carries over into the
    // next one.
    await page.evaluate((state) => {
      xmr.state.program = { status: "running", ...state };
    }, program);
    await page.click("#btnSend");
    assert.match(String(await text(page, "sendLog")), words);
  }
  await reopen(page);
  // The last row made the wallet view-only. It can't spend, so no spendable amount is shown.
  assert.equal(await text(page, "sendBalanceMax"), "—");
  assert.equal(await page.$("#sendConfirmDialog[open]"), null);
});

test("refuses to pay from an account without unlocked coins, and says when they unlock", async () => {
  const received = {
    txid: TXID,
    amount: 10 ** 12,
    height: 90,
    confirmations: 1,
    subaddr_index: { major: 0, minor: 0 },
  };
  // The first coins have 1 of the 10 confirmations they need: 9 blocks of about 2 minutes make 18
  // minutes. The next row has a lock set by the sender, then come locked coins without a listed
  // payment, where no time can be given, and finally an account with nothing in it.
  const cases: [setting: Setting, words: RegExp][] = [
    [{ answers: { get_transfers: { in: [received] } } }, /still locked .* send it in ~18 min\.$/],
    [
      { answers: { get_transfers: { in: [{ ...received, unlock_time: 9000 }] } } },
      /^All XMR in this account is locked by its sender\./,
    ],
    [{}, /still locked .* send it once it unlocks\.$/],
    [{ locked: 0 }, /^This account has no XMR to send\.$/],
  ];
  for (const [setting, words] of cases) {
    const page = await openSend({ unlocked: 0, ...setting });
    await fill(page, "sendAddress", ADDRESS);
    // Typing an amount and pressing Max take different ways to the same refusal. Max in particular
    // must not lead to a confirmation of zero.
    for (const enterAmount of [
      () => fill(page, "sendAmount", "0.5"),
      () => page.click("#btnSendMax"),
    ]) {
      await enterAmount();
      await page.click("#btnSend");
      assert.match(String(await text(page, "sendLog")), words);
      assert.equal(await page.$("#sendConfirmDialog[open]"), null);
    }
  }
});

test("Max writes what one payment can carry, and says why that isn't everything", async () => {
  // This is 0.123456789012 XMR, much less than the 1 XMR available. leavesCoins says that one
  // payment can't carry everything.
  const largestPayment = { atomic: "123456789012", leavesCoins: true };
  const page = await openSend({ answers: { largestPayment } });
  await page.locator("#btnSendMax:enabled").click();
  const shown = ["sendAmount", "sendBalanceMax", "sendBalancePending"];
  assert.deepEqual(await Promise.all(shown.map((id) => text(page, id))), [
    "0.123456789012",
    "1 XMR",
    "1 XMR",
  ]);
  const warning = await page.waitForSelector("#sendManyCoins:not([hidden])");
  // The warning rounds down to 0.123, because a rounded-up figure would promise more than one
  // payment can carry. Entering exactly that amount below makes the warning disappear.
  assert.match(await warning!.evaluate((line) => line.textContent), /^Up to 0\.123 XMR is sure to/);
  await fill(page, "sendAmount", "0.123");
  assert.ok(await page.$("#sendManyCoins[hidden]"));

  // With the same amount but no coins left behind, there is nothing to explain, so the flag
  // decides about the warning and not the size of the amount.
  const whole = await openSend({
    answers: { largestPayment: { ...largestPayment, leavesCoins: false } },
  });
  await whole.locator("#btnSendMax:enabled").click();
  assert.ok(await whole.$("#sendManyCoins[hidden]"));
});

test("dollars need a recent price", async () => {
  const page = await openSend();

  await page.click("#btnSendAmountMode");
  // At 200 dollars per XMR, 50 dollars are 0.25 XMR. The summary shows the converted amount, since
  // XMR is what is sent.
  await fill(page, "sendAmount", "50");
  assert.deepEqual(
    [await text(page, "sendAmountTicker"), await text(page, "summaryAmount")],
    ["USD", "0.25"],
  );
  // A price that is 16 minutes old is too old to convert with, so the switch to dollars is
  // disabled. In the page above it was one minute old.
  const late = await openSend({ priceAgeMinutes: 16 });
  assert.ok(await late.$("#btnSendAmountMode:disabled"));
});

test("saves a contact only with a valid Monero address, and fills the form from it", async () => {
  const page = await openSend();
  await page.click("#btnAddContact");
  await page.type("#contactNameInput", "Alice");
  // The address has a wrong last character. The dialog stays open with the error, so the name
  // doesn't have to be typed again for the second try.
  await page.type("#contactAddressInput", `${ADDRESS.slice(0, -1)}B`);
  await page.click("#btnContactSave");
  await page.waitForSelector("#contactDialogError:not([hidden])");
  assert.equal(await text(page, "contactDialogError"), "That doesn't look like a Monero address.");
  await fill(page, "contactAddressInput", ADDRESS);
  await page.click("#btnContactSave");
  await page.waitForSelector("#contactBookList li");
  // The first button of the entry puts the saved address into the form, which was empty until now.
  await page.click("#contactBookList li button");
  assert.equal(await text(page, "sendAddress"), ADDRESS);
});
