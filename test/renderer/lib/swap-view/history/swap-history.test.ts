/*
 * Draws the swap history in a browser page and checks what a user sees and can do there.
 * `openHistory` loads the page's module, empties the body and draws the entries; its `show` draws
 * another list into the same page, so what the user has opened carries over. Entries reach the
 * page through `evaluate`, which means they have to be plain data. Tests that need the open wallet
 * or a rejected transaction start with an empty list and call `showHistory` themselves, since
 * `show` passes on nothing but entries.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  cleanHistoryEntry,
  UNKNOWN_STATUS,
  type SwapHistoryEntry,
} from "../../../../../app/renderer/lib/swap/history-entry.js";
import type { SwapOrder } from "../../../../../app/renderer/lib/swap/order/order.js";
import { loadModule, openPage } from "../../../../support/renderer.js";
import { sampleOrder } from "../../swap/sample-order.js";
import type * as orderPage from "../order-page.js";

/**
 * Exists inside the browser page, under the name given to `loadModule`; the test process has no
 * such variable, so use it in callbacks that run in the page.
 */
declare const orders: typeof orderPage;

const HASH = "ab".repeat(32);

/**
 * The order id also goes into `id` and `toText`, which keeps entries distinct. `fields` is spread
 * last and wins, but it doesn't change the derived `id`: an entry made with "3" and an empty
 * `orderId` is still `cross:3`.
 */
function makeEntry(orderId: string, fields: Partial<SwapHistoryEntry> = {}): SwapHistoryEntry {
  return {
    id: `cross:${orderId}`,
    kind: "cross",
    provider: "exolix",
    walletFile: "",
    fromText: "0.5 BTC",
    toText: `${orderId} ETH`,
    status: "success",
    txId: "",
    orderId,
    explorerUrl: "",
    envelope: null,
    ts: 1_800_000_000_000,
    updatedAt: 0,
    ...fields,
  };
}

async function openHistory(entries: SwapHistoryEntry[]) {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "../../test/renderer/lib/swap-view/order-page.tsx", "orders");
  const show = (shown: SwapHistoryEntry[]) =>
    page.evaluate((given) => orders.showHistory(given), shown);
  // With the start page's own controls gone, the first press of Tab lands on the history.
  await page.evaluate(() => document.body.replaceChildren());
  await show(entries);
  // A closed row has no details element and reads as "", so one array shows which rows are open.
  const readRows = () =>
    page.$$eval("#swapHistoryList > li", (rows) =>
      rows.map((row) => ({
        title: row.querySelector(".rowTitle")?.textContent,
        details: row.querySelector(".rowDetails")?.textContent ?? "",
      })),
    );
  return { page, show, readRows };
}

test("the keyboard opens one row at a time, which stays open when the list is redrawn", async () => {
  const filed = {
    status: "expired",
    envelope: { status: "expired", expiredLocally: Date.now(), envelope: {} },
  };
  const entries = [
    makeEntry("1"),
    makeEntry("2"),
    makeEntry("3", { status: "odd", envelope: { status: "odd", envelope: {} } }),
    makeEntry("4", filed),
  ];
  const { page, show, readRows } = await openHistory(entries);
  const readOpen = async () => (await readRows()).map(({ details }) => details);

  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  assert.deepEqual(await readOpen(), ["Order ID 1", "", "", ""]);
  // Opening the second row has to close the first, as the next list of details shows.
  await page.keyboard.press("Tab");
  await page.keyboard.press("Space");
  assert.deepEqual(await readOpen(), ["", "Order ID 2", "", ""]);
  // The new entry pushes the others down by one. The details move from index 1 to index 2, so the
  // open state belongs to the entry and not to its position.
  await show([makeEntry("0"), ...entries]);
  assert.deepEqual(await readOpen(), ["", "", "Order ID 2", "", ""]);
  // Without another Tab, this closes order 2 only if the focus has survived the redraw too.
  await page.keyboard.press("Enter");
  assert.deepEqual(await readOpen(), ["", "", "", "", ""]);

  // An order that may still go on is put back on the card instead.
  for (const key of ["Tab", "Enter", "Tab", "Space"] as const) await page.keyboard.press(key);
  // The focus was still on order 2, so the two Tabs lead to 3 and 4. Both end up in `onOpen` and
  // unfold no details.
  assert.deepEqual(await page.evaluate(() => orders.openedOrders), ["3", "4"]);
  assert.deepEqual(await readOpen(), ["", "", "", "", ""]);
});

test("names the wallet of a swap from another one, and doesn't call an unanswered swap complete", async () => {
  const [open, other] = ["/wallets/savings.zan", "/wallets/holidays.zan"];
  const native = { kind: "native", orderId: "", walletFile: other };
  // Orders have always named their wallet, but their history entries only recently.
  const order = makeEntry("2", {
    envelope: { status: "success", walletFile: other, envelope: {} },
  });
  const { page } = await openHistory([]);
  const entries = [
    makeEntry("1", { walletFile: open }),
    cleanHistoryEntry(order)!,
    makeEntry("3", { ...native, status: UNKNOWN_STATUS }),
    makeEntry("4"),
  ];
  // The first entry belongs to the open wallet and the last has no wallet file; neither row names
  // a wallet. The others show the file's name without its folder and extension, as in `holidays`.
  await page.evaluate((...given) => orders.showHistory(...given), entries, open);
  const rows = await page.$$eval("#swapHistoryList > li", (found) =>
    found.map((row) => [
      /wallet ".*"/.exec(row.textContent)?.[0] ?? "",
      row.querySelector(".chip")?.textContent,
    ]),
  );
  assert.deepEqual(rows, [
    ["", "Complete"],
    ['wallet "holidays"', "Complete"],
    ['wallet "holidays"', "Not confirmed"],
    ["", "Complete"],
  ]);
});

test("a waiting order says whether it was paid, and whether it still can be", async () => {
  const startedAt = Date.now();
  const deposit = sampleOrder().deposit!;
  const failedTxId = "cd".repeat(32);
  // One millisecond before the start, so the deadline has passed by the time the rows are drawn.
  const ended = { ...deposit, expiresAt: startedAt - 1 };
  const unknown = { state: "unknown", at: 0 } as const;
  const doubt = "Not confirmed: the deposit may have been sent";
  const bridge = { route: "bridge", txId: "dep:1", deposit: undefined, envelope: {} };
  // Signs of a payment outrank the deadline: an ended deposit reads "Too late to pay", but
  // "Deposit sent" with a `payTxId` and "Deposit seen" with a `depositSeenAt`. A missing deposit
  // means "Don't pay" except on the bridge, whose orders have none here.
  const cases: [changes: Partial<SwapOrder>, told: string][] = [
    [{}, "Waiting"],
    [{ direction: "in" }, "Waiting"],
    [{ deposit: ended }, "Too late to pay"],
    [{ direction: "in", deposit: ended }, "Too late to pay"],
    [{ direction: "in", deposit: ended, depositSeenAt: 5 }, "Deposit seen"],
    [{ depositConflict: { at: 0, fields: [] } }, "Don't pay"],
    [{ deposit: undefined }, "Don't pay"],
    [{ payTxId: HASH, deposit: ended }, "Deposit sent"],
    [{ payTxId: failedTxId }, "Deposit failed"],
    [{ payTxId: HASH, isDepositReplaced: true }, doubt],
    [{ payment: unknown, deposit: ended }, doubt],
    [bridge, "Waiting"],
    [{ ...bridge, payTxId: HASH }, "Deposit sent"],
    [{ ...bridge, payTxId: HASH, signError: "Its result is not known yet." }, doubt],
  ];
  const entries = cases.map(([changes], at) =>
    makeEntry(String(at), {
      status: "waiting",
      envelope: sampleOrder({ startedAt, ...changes }),
    }),
  );
  const { page } = await openHistory([]);
  await page.evaluate((...given) => orders.showHistory(...given), entries, "", failedTxId);
  // The 14 cases exceed the ten rows that a history starts with, so the list has to be expanded.
  await page.click("#btnSwapHistoryToggle");
  const told = await page.$$eval("#swapHistoryList > li", (rows) =>
    rows.map((row) => {
      // Only doubtful rows contain this phrase. It is joined to the chip, which gives "Not
      // confirmed: the deposit may have been sent"; other rows yield their chip alone.
      const doubt = /the deposit may.*/.exec(row.querySelector(".rowExplanation")!.textContent);
      return [row.querySelector(".chip")!.textContent, ...(doubt ?? [])].join(": ");
    }),
  );
  assert.deepEqual(
    told,
    cases.map(([, expected]) => expected),
  );
});

test("links transactions to known explorers, which open in the user's browser", async () => {
  const order = { status: "success", networkFrom: "BTC", networkTo: "SOL" };
  const payoutHash = "5".repeat(88);
  const explorerUrl = "https://a.example/";
  const envelope = { ...order, envelope: { depositHash: HASH, payoutHash, explorerUrl } };
  const { page } = await openHistory([makeEntry("1", { envelope, explorerUrl })]);
  await page.click("#swapHistoryList > li > button");
  const links = await page.$$eval("a", (found) =>
    found.map(({ textContent, protocol, target }) => [textContent, protocol, target]),
  );
  // The deposit's hash is the single link. The explorer address in the entry leads to an unknown
  // host and is not used, and the payout's hash stays plain text.
  assert.deepEqual(links, [[HASH, "https:", "_blank"]]);
  const text = await page.$eval("#swapHistoryList", (list) => list.textContent);
  assert.ok(text.includes(payoutHash));
});

test("a long history starts with ten rows, and an entry that can't be shown doesn't affect the others", async () => {
  const entries = Array.from({ length: 11 }, (_, at) => makeEntry(String(at)));
  // Far beyond the 8.64e15 milliseconds that a `Date` can hold, so this entry has no time that
  // could be shown.
  entries[1]!.ts = 1e300;
  const { page, show, readRows } = await openHistory(entries);
  const readToggle = () =>
    page.$$eval("#btnSwapHistoryToggle", (found) => found.map((toggle) => toggle.textContent));
  const count = async () => [(await readRows()).length, ...(await readToggle())];

  // The first ten entries include the broken one, which leaves nine rows, while the button counts
  // all 11.
  assert.deepEqual(await count(), [9, "Show all (11)"]);
  await page.click("#btnSwapHistoryToggle");
  assert.deepEqual(await count(), [10, "Show less"]);
  await show(entries.slice(1));
  // Ten entries need no button, so `count` returns just the number of rows; the broken entry is
  // still missing from them.
  assert.deepEqual(await count(), [9]);
  await show([]);
  assert.match(await page.$eval("#swapHistoryList", (list) => list.textContent), /No swaps yet/);
});
