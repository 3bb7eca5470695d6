/*
 * Drives ZANO to qUSD swaps in a real browser page, against a test network and a local swap
 * server. openSwaps funds and starts the wallet, forwards the page's zano calls to the main
 * process, and puts the store, the swaps and the pair on the page as globals. A test then starts a
 * swap with press, answers its dialogs, and reads the outcome and the texts shown with getEnd. In
 * between, the tests disturb the server, the wallet, the clock or the session, to check what is
 * sent, reused or written to the history.
 */
import { prepareZanoPage } from "../../../support/zano-page.js";
import assert from "node:assert/strict";
import path from "node:path";
import { test, type TestContext } from "node:test";
import type { Page } from "puppeteer-core";
import { methods, type RequestMethod } from "../../../../app/contract/methods.js";
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import { SESSION_ENDED_TEXT } from "../../../../app/renderer/lib/send/send-flow.js";
import { SEND_OUTCOME_UNKNOWN_TEXT } from "../../../../app/renderer/lib/send/send-outcome.js";
import { EXPIRED_ON_ARRIVAL_TEXT } from "../../../../app/renderer/lib/swap/expired-on-arrival.js";
import type { SwapOrderStore } from "../../../../app/renderer/lib/swap/order-store.js";
import type {
  InnerEnd,
  InnerProgress,
  InnerSwaps,
} from "../../../../app/renderer/lib/swap-view/form/inner-swaps.js";
import type { AssetPair } from "../../../../app/renderer/lib/swap-view/form/pair-rules.js";
import { startIonicSwapServer } from "../../../../peers/ionic-swap-server/index.js";
import { findAccessibilityFaults, loadModule, openPage } from "../../../support/renderer.js";
import { request } from "../../../support/request.js";
import { ZANO_MARKUP } from "../../../support/zano-markup.js";
import type * as fixture from "../fixture/swap.js";

declare const swaps: typeof fixture;
declare global {
  var store: SwapOrderStore;
  var inner: InnerSwaps;
  var pair: AssetPair;
  var progress: InnerProgress[];
  var end: Promise<InnerEnd>;
  /** Calls the main process, and returns a refusal as a record. */
  var askMain: (
    method: keyof typeof zano,
    values: unknown[],
  ) => Promise<{ answer?: unknown; error?: object }>;
}

const ZANO = 10n ** 12n;

/**
 * Turns positional values into the single argument of a request. A method listed with field names
 * gets a record, with the first value under the first name and so on; a method without them gets
 * its first value as it is.
 */
async function askMain(name: keyof typeof methods.zano, values: unknown[]) {
  const [channel, ...fields] = methods.zano[name] as RequestMethod;
  const isRecord = typeof fields[0] === "string";
  const argument: unknown = isRecord
    ? Object.fromEntries(fields.map((field, index) => [field, values[index]]))
    : values[0];
  try {
    return { answer: await request(channel, argument) };
  } catch (error) {
    // Returned as plain data so that the status reaches the page along with the message. The page
    // builds an Error from both again.
    const { message, status } = error as Error & { status?: number };
    return { error: { message, status } };
  }
}

/** An unlocked wallet with 40 ZANO, on a page that has only its dialogs. */
async function openSwaps(t: TestContext, marketUsd = 10) {
  const { wallet, network } = await prepareZanoPage(t);
  const server = await startIonicSwapServer({
    assets: [
      { ticker: "qUSD", id: QUSD_ASSET_ID, decimals: 4, price: 1 },
      { ticker: "ZANO", id: ZANO_ASSET_ID, decimals: 12, price: 10 },
    ],
    completeSwap: (proposal) => network.completeSwap(proposal),
  });
  t.after(() => server.stop());
  // The main process code runs in this same Node process, so its calls to fetch land at the local
  // server. The mock is undone when the test ends.
  t.mock.method(globalThis, "fetch", server.fetch);
  for (let coin = 0; coin < 4; coin++) network.fund(wallet.address, 10n * ZANO);
  network.mine(11);
  await request("simplewallet:start", wallet);

  const page = await openPage("showcase/showcase.html");
  await page.exposeFunction("askMain", askMain);
  // Puppeteer refuses to expose a name that the page already has, so the function must go before
  // another test can expose it again.
  t.after(() => page.removeExposedFunction("askMain"));
  await page.evaluate(
    (markup, usd) => {
      document.body.innerHTML = markup;
      const prices = { ZANO: { usd, fetchedAt: Date.now() } };
      // Stored before the module is loaded, so that the market price is there from its start. The
      // default of 10 USD equals the server's price, which makes an offer fair; another value
      // makes it look better or worse than the market.
      localStorage.setItem("zano_wallet_last_prices_v3", JSON.stringify(prices));
      const call = async (method: keyof typeof zano, values: unknown[]) => {
        const { answer, error } = await askMain(method, values);
        if (error) throw Object.assign(new Error(), error);
        return answer;
      };
      // A property read gives a function that forwards its own name and arguments, so no method
      // has to be listed here.
      globalThis.zano = new Proxy({} as typeof zano, {
        get:
          (_, method: keyof typeof zano) =>
          (...values: unknown[]) =>
            call(method, values),
      });
    },
    ZANO_MARKUP,
    marketUsd,
  );
  await loadModule(page, path.resolve("test/renderer/zano/fixture/swap.ts"), "swaps");
  await page.evaluate(async (file) => {
    await swaps.loadKeptItems();
    globalThis.store = swaps.createSwapOrderStore("zuderud_eviduv_swaps");
    // Entries left by an earlier test would spoil the checks on the history.
    for (const { id } of store.history.list()) await store.history.remove(id);
    globalThis.inner = swaps.recordNativeSwaps(swaps.createInnerSwaps(), store);
    const find = (name: string) => swaps.NATIVE_ZANO_ASSETS.find(({ ticker }) => ticker === name)!;
    globalThis.pair = { from: find("ZANO"), to: find("qUSD") };
    swaps.state.currentWalletFile = file;
  }, wallet.walletFile);
  await unlock(page, wallet.password);
  return { page, server, wallet, network };
}

/**
 * Null takes the password away, which the tests use to lock the session.
 */
const unlock = (page: Page, password: string | null) =>
  page.evaluate((word) => swaps.setSessionPassword(word), password);

/** Starts a swap from a form that shows `shown` as the amount to be received. */
function press(page: Page, amount: string, shown: string): Promise<void> {
  // Returns as soon as the swap has started. The promise of its end is kept in a global and not
  // returned, since evaluate would wait for it, and the test could then never answer the dialog
  // that the swap itself waits for.
  return page.evaluate(
    (amount, shown) => {
      progress = [];
      end = inner.swap(pair, amount, shown, (step) => {
        progress.push(step);
        // A broken view must not stop the swap.
        throw new Error("could not be drawn");
      });
    },
    amount,
    shown,
  );
}

/**
 * The end is awaited before the texts are collected, so the last step is among them.
 */
const getEnd = (page: Page) =>
  page.evaluate(async () => ({ ...(await end), said: progress.map(({ text }) => text) }));

/**
 * Looks at the latest step alone, so a step that passes between two polls is missed. Cases that
 * must act during a step slow the wallet down first.
 */
const untilSaid = (page: Page, text: string) =>
  page.waitForFunction((wanted) => progress.at(-1)?.text === wanted, {}, text);

async function confirm(page: Page, password: string): Promise<void> {
  await page.locator("#btnSwapConfirmYes").click();
  await page.locator("#pwdConfirmInput").fill(password);
  await page.keyboard.press("Enter");
}

/**
 * Shifts add up, since each wraps the Date.now it finds: 1 and then -1 bring the page back to its
 * former time. Fractions work too, and 35 / 3600 is 35 seconds. The clock of the Node process
 * stays as it is.
 */
const setClock = (page: Page, hours: number) =>
  page.evaluate((ms) => {
    const { now } = Date;
    Date.now = () => now() + ms;
  }, hours * 3_600_000);

/**
 * Compares endings, so "offer" counts both requests for an offer and acceptances of one.
 */
const countRequests = ({ requests }: { requests: { path: string }[] }, ending: string) =>
  requests.filter(({ path }) => path.endsWith(ending)).length;

test("swaps at the price that the form showed, and adds the swap to the history", async (t) => {
  const { page, server, wallet } = await openSwaps(t);
  // By that clock, offers have expired long before they are made.
  server.behaviour.clockAheadMs = -60_000;
  const estimate = () => page.evaluate(() => inner.estimate(pair, "1.5"));
  assert.deepEqual(await estimate(), { receives: "", rate: "", max: "" });
  // Estimates come from figures fetched earlier, so they are empty until this call. Afterwards 1.5
  // ZANO at 10 qUSD each gives 15.
  await page.evaluate(() => inner.refresh());
  const figures = { receives: "15", rate: "1 ZANO ≈ 10 qUSD", max: "50000" };
  assert.deepEqual(await estimate(), figures);

  // The offer pays 15, less than the 15.2 on the form, so the swap must stop before it asks for a
  // confirmation.
  await press(page, "1.5", "15.2");
  const worse = await getEnd(page);
  assert.match(worse.said.at(-1)!, /^The price changed\. The form showed 15\.2 qUSD/);
  assert.deepEqual(worse, { outcome: "stopped", offer: figures, said: worse.said });

  // Now the form agrees with the offer. The one from the stopped attempt was never handed over, so
  // it is used again without a second request.
  await press(page, "1.5", "15");
  await page.waitForSelector("#swapConfirmDialog[open]");
  assert.equal(countRequests(server, "offer"), 1, "the offer is still good");
  const shown = await page.$eval("#swapConfirmDialog", (dialog) => dialog.textContent);
  for (const text of ["1.5 ZANO", "15 qUSD", figures.rate, "0.01 ZANO", "Offer expires in "]) {
    assert.ok(shown.includes(text), text);
  }
  assert.deepEqual(await findAccessibilityFaults(page), []);
  await confirm(page, wallet.password);
  await untilSaid(page, "Signing…");
  assert.ok(await page.evaluate(() => swaps.state.sendInProgress));

  const sent = await getEnd(page);
  // This also narrows the type, as the fields read below belong to a sent swap.
  assert.ok(sent.outcome === "sent");
  assert.deepEqual([sent.sent, sent.received], ["1.5 ZANO", "15 qUSD"]);
  const steps = ["Quoting…", "Waiting for your confirmation…", "Signing…", "Broadcasting…"];
  assert.deepEqual(sent.said, [...steps, "Swap sent"]);
  const [entry] = await page.evaluate(() => store.history.list());
  assert.deepEqual(
    [entry?.txId, entry?.fromText, entry?.toText, entry?.status, entry?.explorerUrl],
    [sent.txId, "1.5 ZANO", "15 qUSD", "success", sent.explorerUrl],
  );
  assert.equal(await page.evaluate(() => swaps.state.sendInProgress), false);

  // The page was already 60 seconds ahead of the server, which was tolerated. With 35 more it is
  // 95 seconds ahead, and the offer counts as expired on arrival.
  await setClock(page, 35 / 3600);
  await press(page, "1", "10");
  const early = await getEnd(page);
  assert.deepEqual([early.outcome, early.said.at(-1)], ["stopped", EXPIRED_ON_ARRIVAL_TEXT]);
});

test("hands nothing over once the user, the wallet or the offer is gone", async (t) => {
  const { page, server, wallet, network } = await openSwaps(t);
  const switchWallet = () => page.evaluate(() => (swaps.state.currentWalletFile = "/other.zan"));
  const waiting = "Waiting for your confirmation…";

  // Each act runs while the confirmation is open, and the third item is the last text expected.
  // Where that is still the waiting text, the swap ended without adding a message of its own.
  const cases: [string, () => Promise<unknown>, said: string][] = [
    ["Escape", () => page.keyboard.press("Escape"), waiting],
    ["Enter held since the press", () => page.keyboard.press("Enter"), waiting],
    [
      "no password",
      async () => {
        await page.locator("#btnSwapConfirmYes").click();
        await page.waitForSelector("#pwdConfirmDialog[open]");
        await page.keyboard.press("Escape");
      },
      waiting,
    ],
    [
      "a lock",
      async () => {
        await unlock(page, null);
        await page.evaluate(() => swaps.closeDialogs());
      },
      waiting,
    ],
    [
      "another wallet while this one signs",
      async () => {
        // Half a second of signing leaves time to switch wallets before the signed proposal comes
        // back.
        network.misbehave(wallet.address, { answerAfterMs: 500 });
        await confirm(page, wallet.password);
        await untilSaid(page, "Signing…");
        await switchWallet();
      },
      SESSION_ENDED_TEXT,
    ],
    [
      "an offer that runs out meanwhile",
      async () => {
        network.misbehave(wallet.address, { answerAfterMs: 500 });
        await confirm(page, wallet.password);
        await untilSaid(page, "Signing…");
        // The hour stays on the clock after this case, so it has to be the last one. It is taken
        // back below the loop.
        await setClock(page, 1);
      },
      "Swap offer expired while building proposal. Please try again.",
    ],
  ];
  for (const [name, act, said] of cases) {
    await press(page, "1", "10");
    await page.waitForSelector("#swapConfirmDialog[open]");
    await act();
    const end = await getEnd(page);
    assert.deepEqual([end.outcome, end.said.at(-1)], ["stopped", said], name);
    assert.equal(await page.$("dialog[open]"), null, name);
    // Puts the wallet's behaviour, file and password back, so that no case depends on the one
    // before.
    network.misbehave(wallet.address);
    await page.evaluate((file) => (swaps.state.currentWalletFile = file), wallet.walletFile);
    await unlock(page, wallet.password);
  }

  await setClock(page, -1);
  // The slow answer lets the lock fall into the quoting step. A new amount is used, so that an
  // offer has to be fetched.
  server.behaviour.delaysMs = [300];
  await press(page, "2", "20");
  await unlock(page, null);
  assert.deepEqual((await getEnd(page)).said, ["Quoting…", SESSION_ENDED_TEXT]);
  // Counts over the whole test, so this holds for the cases in the loop as well.
  assert.equal(countRequests(server, "accept-swap-offer"), 0);
});

test("the confirmation says how much less an offer pays out than it costs", async (t) => {
  // With ZANO at 40 USD, the user gives 40 and gets 10 qUSD, which is 30 of 40 or 75% less.
  const { page } = await openSwaps(t, 40);
  await press(page, "1", "10");
  const notice = await page.waitForSelector("#swapConfirmDialog[open] .notice");
  assert.equal(
    await notice!.evaluate(({ textContent }) => textContent),
    "This swap pays out 75% less than what you send is worth.",
  );
  await page.click("#btnSwapConfirmCancel");
  assert.equal((await getEnd(page)).outcome, "stopped");
});

test("never reuses an offer that was handed over, and doesn't call a lost answer a failure", async (t) => {
  const { page, server, wallet } = await openSwaps(t);
  const warnings: string[] = [];
  // The trouble is set once the dialog is open, so it hits the acceptance and not the request for
  // the offer. It is removed again before the next swap. The count returned covers the whole test
  // so far, so it must rise by one with each swap.
  const swap = async (trouble: Partial<typeof server.behaviour>) => {
    await press(page, "1", "10");
    await page.waitForSelector("#swapConfirmDialog[open]");
    warnings.push(
      await page.$$eval("#swapConfirmDialog .notice", (found) =>
        found.map((n) => n.textContent).join(),
      ),
    );
    Object.assign(server.behaviour, trouble);
    await confirm(page, wallet.password);
    const { outcome, said } = await getEnd(page);
    for (const name in trouble) delete server.behaviour[name as keyof typeof trouble];
    return [outcome, said.at(-1), countRequests(server, "request-swap-offer")];
  };
  const refused = "No available inputs in server wallet. Please wait a few minutes and try again.";
  const readHistory = () =>
    page.evaluate(() => store.history.list().map(({ status, txId }) => [status, txId !== ""]));
  // A clear refusal: nothing goes into the history, and the next swap gets no warning about an
  // earlier payment.
  const busy = { says: { status: 403, message: "Busy" } };
  assert.deepEqual(await swap(busy), ["stopped", refused, 1]);
  assert.deepEqual(await readHistory(), []);
  // Here the server's answer is lost although the swap goes through. The qUSD that arrives below
  // proves it, while the history still holds an unknown entry without a transaction.
  const lost = { losesAcceptance: "resets" } as const;
  assert.deepEqual(await swap(lost), ["unknown", SEND_OUTCOME_UNKNOWN_TEXT, 2]);
  // Runs in the page, where it can't see variables of this test, so the asset id is passed in.
  const hasQusd = (id: string) => Boolean(swaps.state.balancesById.get(id)?.totalAtomic);
  await page.waitForFunction(hasQusd, {}, QUSD_ASSET_ID);
  assert.deepEqual(await readHistory(), [["unknown", false]]);
  assert.deepEqual(await swap({}), ["sent", "Swap sent", 3]);
  const repeated = "An earlier payment of 1 ZANO to the swap server may already have gone out.";
  assert.deepEqual(warnings.slice(0, 2), ["", ""]);
  assert.match(warnings[2]!, new RegExp(`^${repeated}`));
  // Of two identical transactions, the first is left for the swap without an answer.
  await page.evaluate(() => swaps.settleLostSwaps(inner, store));
  // The newest entry comes first, so the swap whose answer was lost is the second in the list.
  const [second, first] = await page.evaluate(() => store.history.list());
  assert.deepEqual([first?.status, second?.status], ["success", "success"]);
  assert.notEqual(first!.txId, second!.txId);

  server.behaviour.offerLastsMs = 1000;
  await press(page, "1", "10");
  await page.waitForSelector("#swapConfirmDialog[open]");
  // By this clock the offer has about an hour left, though it really lasts one second. The swap
  // must still end in time, so its expiry can't hang on Date.now alone.
  await setClock(page, -1);
  const { said } = await getEnd(page);
  assert.equal(said.at(-1), "Swap offer expired before you confirmed. Please try again.");
});

test("a swap whose answer was lost follows a transaction only if that is certainly its own", async (t) => {
  const { page, server, wallet, network } = await openSwaps(t);
  const lose = async (amount: string, shown: string, trouble: typeof server.behaviour) => {
    await press(page, amount, shown);
    await page.waitForSelector("#swapConfirmDialog[open]");
    Object.assign(server.behaviour, trouble);
    await confirm(page, wallet.password);
    assert.equal((await getEnd(page)).outcome, "unknown");
    server.behaviour.says = server.behaviour.losesAcceptance = undefined;
  };
  /** Settles the lost swaps once the wallet lists this many transfers. */
  const settle = async (transfers: number) => {
    // The wallet learns of a transaction with some delay, and settling too early would find
    // nothing. The count includes the four payments that funded the wallet, so the first swap to
    // go through makes five.
    const knows = async (count: number) =>
      (await swaps.fetchRecentTxs({ offset: 0 })).transfers?.length === count;
    await page.waitForFunction(knows, {}, transfers);
    return page.evaluate(async () => {
      await swaps.settleLostSwaps(inner, store);
      return store.history.list().map(({ fromText, status }) => `${fromText} ${status}`);
    });
  };
  // A status of 500 leaves open whether the swap was made, unlike the 403 above, so both kinds of
  // trouble end as unknown. Only the second one puts a transaction on the network.
  const comesToNothing = { says: { status: 500, message: "Oops" } };
  const goesThrough = { losesAcceptance: "resets" } as const;

  await lose("1", "10", comesToNothing);
  await lose("2", "20", goesThrough);
  assert.deepEqual(await settle(5), ["2 ZANO success", "1 ZANO unknown"]);
  const [found] = await page.evaluate(() => store.history.list());
  assert.equal(network.paymentsTo(wallet.address).at(-1)?.hash, found?.txId);

  // Only one of two identical swaps went through, and nothing tells which.
  await lose("1", "10", goesThrough);
  // Two entries of 1 ZANO now compete for one transaction, so both stay unknown rather than one
  // being picked by chance.
  assert.deepEqual(await settle(6), ["1 ZANO unknown", "2 ZANO success", "1 ZANO unknown"]);

  await lose("3", "30", goesThrough);
  await lose("3", "30", goesThrough);
  // With two transactions for two identical swaps, none can be left over, so both entries are
  // settled.
  assert.deepEqual((await settle(8)).slice(0, 2), ["3 ZANO success", "3 ZANO success"]);
});
