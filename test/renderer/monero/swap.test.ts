// What the Swap view learns about a Monero wallet, and how that wallet pays a deposit.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { ADDRESS, openMoneroModules, PASSWORD, WALLET } from "../../support/monero-page.js";
import { sampleOrder } from "../lib/swap/sample-order.js";
import type * as modules from "./swap-modules.js";

/**
 * The name under which openSwaps has the bundle loaded into the page. The import above is for
 * types alone, so these modules run in the browser and not in Node.
 */
declare const xmr: typeof modules;

const DEPOSIT =
  "888tNkZrPN6JsEgekjMnABU4TBzc2Dt29EPAvkRxbANsAnjyPbb3iQ1YBRk1UXcdRsiKc9dhwMVgN5S9cQUiyoogDavup3H";
const TXID = "ab".repeat(32);
/**
 * A reply with both an error and an id: the payment may have gone out, and the id is what it can
 * be looked up by.
 */
const LOST = { error: "[SEND_OUTCOME_UNKNOWN] no answer", txid: TXID };
/**
 * Atomic units in one XMR, as a bigint so that amounts stay exact.
 */
const XMR = 10n ** 12n;

const pair = { coinFrom: "XMR", networkFrom: "XMR", coinTo: "QUSD", networkTo: "ZANO" };
const order = sampleOrder(pair);
// Makes the sample order ask for 0.5 XMR, which is 500000000000 atomic units in the transfer
// checked below.
Object.assign(order.deposit!, { ...pair, address: DEPOSIT, amount: "0.5" });

/**
 * Builds a get_accounts reply. Account 0 has ADDRESS itself and the later ones have their index
 * appended, so that a test can tell the accounts apart. Balances become strings because JSON can't
 * hold a bigint.
 */
const accounts = (...held: [balance: bigint, unlocked: bigint][]) => ({
  subaddress_accounts: held.map(([balance, unlocked], index) => ({
    account_index: index,
    base_address: `${ADDRESS}${index || ""}`,
    label: "",
    balance: String(balance),
    unlocked_balance: String(unlocked),
  })),
});

/** An open wallet, by default with one XMR. Payments need no password. */
async function openSwaps(answers: Record<string, unknown> = {}): Promise<Page> {
  // The given answers are spread last, so a test can replace the balance or the transfer's reply.
  const page = await openMoneroModules("swap-modules.ts", "xmr", {
    config: { spendConfirm: false },
    answers: { get_accounts: accounts([XMR, XMR]), transfer: { tx_hash: TXID }, ...answers },
  });
  await page.evaluate(
    async (walletFile, password) => {
      await xmr.loadKeptItems();
      xmr.initAccounts();
      // The session is set up by hand, and before the rendering, so that the wallet is drawn with
      // its file and password in place.
      xmr.state.currentWalletFile = walletFile;
      xmr.setSessionPassword(password);
      await xmr.renderWallet();
      // No unlock form was used, so its overlay has to be hidden by hand too.
      document.getElementById("unlockOverlay")!.classList.add("hidden");
    },
    WALLET,
    PASSWORD,
  );
  return page;
}

/** Returns the transaction's id, "backed out", or the error's message. */
const pay = (page: Page) =>
  page.evaluate(async (asked) => {
    const { getWallet, prepare, send } = xmr.depositPayer;
    try {
      const prepared = await prepare(
        xmr.depositInstructions(asked, getWallet().assets),
        asked,
        () => null,
      );
      // A preparation that yields nothing means the payment was called off, and send is then not
      // reached.
      return prepared ? await send(prepared) : "backed out";
    } catch (error) {
      // Errors come back as text because tests leave this promise pending while they handle the
      // dialog, where a rejection could go unhandled.
      return (error as Error).message;
    }
  }, order);

/** Accepts or cancels the confirmation, and returns its text. */
async function confirm(page: Page, answer: "pay" | "cancel" = "pay"): Promise<string> {
  // The caller must not await the payment first: it stays pending until this dialog is answered.
  const dialog = (await page.waitForSelector("#extPayConfirmDialog[open]"))!;
  const text = await dialog.evaluate((element) => element.textContent);
  await page.click(`#extPayConfirmDialog [value="${answer}"]`);
  return text;
}

const countTransfers = (page: Page) =>
  page.evaluate(() => engine.calls.filter(([method]) => method === "transfer").length);

test("offers the active account's unlocked coins for swaps, less their fee", async () => {
  // Account 0 holds 2 XMR with 1.5 unlocked, account 1 holds 1 XMR that is all locked, and account
  // 2 is empty. Both of the latter offer 0, but stillLocked and holdsNone tell them apart.
  const page = await openSwaps({
    get_accounts: accounts([2n * XMR, (3n * XMR) / 2n], [XMR, 0n], [0n, 0n]),
  });
  const seen = await page.evaluate(() => {
    const describe = () => {
      const holding = xmr.swapWallet.getHolding({ coinFrom: "XMR", networkFrom: "XMR" });
      if (!holding) return null;
      const { balanceText, maxAtomic, holdsNone, stillLocked } = holding;
      return [balanceText, String(maxAtomic), holdsNone, stillLocked];
    };
    const seen = [describe()];
    const addresses: string[] = [];
    // Collects the address at each change. The set below folds repeats, so the test doesn't depend
    // on how often listeners are told.
    xmr.swapWallet.onChange(() => addresses.push(xmr.swapWallet.getAddress()));
    for (const index of [1, 2]) {
      xmr.setActiveAccount(index);
      seen.push(describe());
    }
    // Clearing the password ends the session, so the describe call that follows finds no holding.
    xmr.setSessionPassword();
    return [...seen, describe(), ...new Set(addresses)];
  });
  assert.deepEqual(seen, [
    ["1.5 XMR", "1500000000000", false, true],
    ["0 XMR", "0", false, true],
    ["0 XMR", "0", true, false],
    null,
    `${ADDRESS}1`,
    `${ADDRESS}2`,
    "",
  ]);
});

test("offers no more than one payment can carry", async () => {
  // The account has 1 XMR unlocked, but a single payment can carry 0.9, so 0.9 is the limit to
  // offer.
  const page = await openSwaps({ largestPayment: { atomic: "900000000000", leavesCoins: true } });
  const seen = await page.waitForFunction(() => {
    const asset = { coinFrom: "XMR", networkFrom: "XMR" };
    const { maxAtomic, feePending, leavesCoins } = xmr.swapWallet.getHolding(asset)!;
    // False while the fee is pending, which keeps the wait going. After that the array is truthy
    // and becomes the result.
    return !feePending && [String(maxAtomic), leavesCoins];
  });
  assert.deepEqual(await seen.jsonValue(), ["900000000000", true]);
});

test("pays a deposit only after a confirmation, and only from the wallet that was open then", async () => {
  const page = await openSwaps();
  let paid = pay(page);
  const question = await confirm(page, "cancel");
  for (const detail of ["0.5 XMR", DEPOSIT, "Estimated on submit"]) {
    assert.ok(question.includes(detail), detail);
  }
  assert.equal(await paid, "backed out");

  paid = pay(page);
  await page.waitForSelector("#extPayConfirmDialog[open]");
  // The session changes while the question is open, so accepting it afterwards must not pay from
  // the new one.
  await page.evaluate(() => xmr.setSessionPassword("another"));
  await confirm(page);
  assert.equal(await paid, "backed out");
  // Covers both tries above, the cancelled one and the one accepted too late.
  assert.equal(await countTransfers(page), 0);

  paid = pay(page);
  // Held before the confirmation, since the transfer is sent after it. This keeps the payment
  // under way long enough to look at the page.
  await page.evaluate(() => engine.held.push("transfer"));
  await confirm(page);
  assert.ok(await page.waitForSelector("#sendStatusDialog[open]"), "the page can be left");
  const isSending = () => page.evaluate(() => xmr.state.sendInProgress);
  assert.equal(await isSending(), true, "the wallet program would be asked for more meanwhile");
  await page.evaluate(() => engine.answer("transfer"));
  assert.equal(await paid, TXID);
  assert.equal(await page.$("#sendStatusDialog[open]"), null);
  assert.equal(await isSending(), false);
  const [, parameters] = await page.evaluate(() =>
    engine.calls.find(([method]) => method === "transfer")!,
  );
  const destinations = [{ address: DEPOSIT, amount: "500000000000" }];
  assert.deepEqual(parameters, { destinations, account_index: 0, priority: 0 });

  const confirmations = await page.evaluate(async (txid) => {
    const before = await xmr.depositPayer.getConfirmations(txid);
    // One transfer for each case: sent with 4 confirmations, still in the pool, and failed. The
    // failed one must count as 0 although its record gives 3,800,000. Before this reply is read,
    // the id is unknown and yields null.
    engine.answers.get_transfers = {
      out: [{ txid, confirmations: 4 }],
      pool: [{ txid: "cd" }],
      failed: [{ txid: "ef", height: 0, confirmations: 3_800_000 }],
    };
    await xmr.renderWallet();
    const { getConfirmations } = xmr.depositPayer;
    const after = await Promise.all([txid, "cd", "ef"].map(getConfirmations));
    return [before, ...after];
  }, TXID);
  assert.deepEqual(confirmations, [null, 4, 0, 0]);
});

test("looks up a deposit whose reply was lost, and warns before it is repeated", async () => {
  const page = await openSwaps({ transfer: LOST });
  let paid = pay(page);
  await confirm(page);
  // This title shows that the look-up is running, so the session change below interrupts it.
  await page.waitForFunction(
    () => document.getElementById("sendStatusTitle")!.textContent === "Still working…",
  );
  // A lock ends the look-up, and the outcome stays unknown.
  await page.evaluate((password) => xmr.setSessionPassword(password), PASSWORD);
  assert.match(await paid, /SEND_OUTCOME_UNKNOWN/);

  await page.evaluate(async (txid) => {
    await xmr.renderWallet();
    engine.answers.transfer = { tx_hash: txid };
  }, TXID);
  paid = pay(page);
  // The dot doesn't match line breaks here, so the warning must stand in the first line of the
  // dialog's text.
  assert.match(
    await confirm(page),
    /^.*An earlier payment of 0\.5 XMR to .* may already have gone/,
  );
  assert.equal(await paid, TXID);
  // One lost payment and one repeat: looking up the first sent nothing more.
  assert.equal(await countTransfers(page), 2);
});

test("refuses what the account can't pay before asking for confirmation", async () => {
  const page = await openSwaps({ get_accounts: accounts([XMR, XMR / 4n]) });
  // Nobody answers a dialog here, so this would hang if the page asked before refusing. The
  // account holds 1 XMR, but 0.25 unlocked can't cover 0.5.
  assert.equal(await pay(page), "Not enough unlocked XMR. Available: 0.25 XMR.");
  await page.evaluate(() => {
    // The balance is still too low, yet the message changes, so an unfinished scan is reported
    // ahead of missing coins.
    xmr.state.program = { status: "running", isScanning: true, scanConfident: true };
  });
  assert.match(await pay(page), /^The wallet is still reading the chain/);
  assert.equal(await countTransfers(page), 0);
});
