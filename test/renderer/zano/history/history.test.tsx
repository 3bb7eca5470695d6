/*
 * Drives the wallet's history in a browser page against a fake wallet program. `open` builds the
 * page, installs the fake `zano` and loads the history modules, in that order. A test then changes
 * the fake through `program`, the disk through `kept`, or the modules' own state, refreshes, and
 * compares what the page shows. Callbacks given to `page.evaluate` run in the page, so they reach
 * only its globals and the arguments passed along.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { ZANO_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import type { RecentTxs, Transfer } from "../../../../app/renderer/zano/history/transfer.js";
import { loadModule, openPage } from "../../../support/renderer.js";
import { ZANO_MARKUP } from "../../../support/zano-markup.js";
import type * as modules from "./history-modules.js";

declare const zanoHistory: typeof modules;

/**
 * The controls of the fake, which live in the page as `program`. Tests change them through
 * `page.evaluate`, since Node can't touch the page's globals directly.
 */
interface WalletProgram {
  /** Newest first. */
  transfers: Transfer[];
  /** The hashes of transfers whose blocks were replaced. */
  replaced: string[];
  /** Without those that leave out unconfirmed transfers. */
  calls: { method: string; params: Record<string, unknown> }[];
  /** The next call is refused with this error. */
  refusal: string;
  /** Calls wait for `go`. */
  isHeld: boolean;
  /**
   * Releases the call that was held last. Each held call puts its own resolver here, so two calls
   * held at once would leave the first one waiting.
   */
  go: () => void;
}
declare global {
  var program: WalletProgram;
  /** The items on the main process's disk; null while the disk is full. */
  var kept: Record<string, string> | null;
}

const NOTES_KEY = "zuderud_eviduv_tx_notes";
const RECIPIENTS_KEY = "zuderud_eviduv_tx_recipients";
const TOP_HEIGHT = 5000;
/** Newest first: the first of 1 ZANO, the second of 2, and so on, with `mined` rewards after each payment. */
function makeTransfers(count: number, { mined = 0, isIncome = false } = {}): Transfer[] {
  // The amount tells the rows apart. With `mined` at 3, the payments are at indexes 0, 4 and 8,
  // that is 1, 5 and 9 ZANO; with 0, `index % 1` is 0 throughout and nothing is mined. Heights
  // start 20 blocks below the top, which is deep enough for the ten confirmations.
  return Array.from({ length: count }, (_, index) => ({
    tx_hash: `hash-${index + 1}`,
    height: TOP_HEIGHT - 20 - index,
    timestamp: 1_700_000_000 - index,
    is_mining: index % (mined + 1) !== 0,
    subtransfers_by_pid: [
      {
        subtransfers: [
          { asset_id: ZANO_ASSET_ID, amount: (index + 1) * 10 ** 12, is_income: isIncome },
        ],
      },
    ],
  }));
}

async function open(transfers: Transfer[], items: Record<string, string> = {}): Promise<Page> {
  const page = await openPage("start/get-started.html");
  // The function is sent to the page as source text, so the markup, the height and the other
  // values from this module have to come in as arguments.
  await page.evaluate(
    (html, given, topHeight, items) => {
      globalThis.kept = items;
      document.body.innerHTML = html;
      document.getElementById("walletView")!.classList.remove("hidden");
      globalThis.program = {
        transfers: given,
        replaced: [],
        calls: [],
        refusal: "",
        isHeld: false,
        go() {},
      };
      // Answers like the wallet program: `offset` counts confirmed transfers, mining rewards
      // included, even when the rewards are left out of the result.
      const answer = (params: Record<string, unknown>): RecentTxs => {
        const offset = params.offset as number;
        // A replaced transfer keeps its height but is treated as unconfirmed, as is one whose
        // height is 0.
        const isMined = ({ height, tx_hash = "" }: Transfer) =>
          height && !program.replaced.includes(tx_hash);
        const mined = program.transfers.filter(isMined);
        // Unconfirmed transfers come only with the first batch, on top of the confirmed ones that
        // the offset counts.
        const unconfirmed =
          offset || params.exclude_unconfirmed
            ? []
            : program.transfers.filter((transfer) => !isMined(transfer));
        // The index is noted before rewards are filtered out, so `last_item_index` is a position
        // in the whole list. Unconfirmed transfers use up part of `count`, but at least one place
        // is left for a confirmed one: 12 unconfirmed with a count of 10 still bring one confirmed
        // transfer along.
        const found = mined
          .map((transfer, index) => ({ transfer, index }))
          .slice(offset)
          .filter(({ transfer }) => !params.exclude_mining_txs || !transfer.is_mining)
          .slice(0, Math.max((params.count as number) - unconfirmed.length, 1));
        // The total becomes 0 once the offset is past the end, and the last index is 0 when
        // nothing was found, so neither number can be taken at face value for an empty batch.
        return {
          transfers: [...unconfirmed, ...found.map(({ transfer }) => transfer)],
          last_item_index: found.at(-1)?.index ?? 0,
          total_transfers: offset < mined.length ? mined.length : 0,
          pi: { curent_height: params.update_provision_info ? topHeight : 0 },
        };
      };
      Object.assign(globalThis, {
        zano: {
          keptRead: async () => kept,
          async keptWrite(key: string, text: string) {
            // With `kept` set to null each write is rejected, as on a full disk.
            if (!kept) throw new Error("ENOSPC");
            kept[key] = text;
          },
          notesStatus: async () => ({ ok: true, enabled: false }),
          simplewalletState: async () => ({ status: "running" }),
          walletCheckNode: async () => {},
          walletRpc: async ({ method, params }: WalletProgram["calls"][number]) => {
            // These calls are answered at once: they aren't recorded or held, and don't use up a
            // refusal meant for another call.
            if (params.exclude_unconfirmed) return { ok: true, data: { result: answer(params) } };
            program.calls.push({ method, params });
            // A page without the wallet's list of assets goes on without it.
            const error = method === "assets_whitelist_get" ? "" : program.refusal;
            // A refusal counts for one call. The error is settled here, when the call is made,
            // even if the call is then held.
            if (error) program.refusal = "";
            // Computed before the wait, so a held call delivers the list as it was when the call
            // was made, whatever a test changes in the meantime.
            const result = answer(params);
            if (program.isHeld) await new Promise<void>((resolve) => (program.go = resolve));
            return error ? { ok: false, error } : { ok: true, data: { result } };
          },
        },
      });
    },
    ZANO_MARKUP,
    transfers,
    TOP_HEIGHT,
    items,
  );
  // Loaded after the fake is in place, so that the modules find `zano` and the wallet's markup.
  await loadModule(page, "../../test/renderer/zano/history/history-modules.ts", "zanoHistory");
  // The kept items have to be read before the history starts, because notes and recipients given
  // to `open` come from them. Setting the password and the wallet file then gives the refreshes a
  // session to work in.
  await page.evaluate(async () => {
    await zanoHistory.loadKeptItems();
    zanoHistory.initHistory();
    zanoHistory.setSessionPassword("secret");
    zanoHistory.state.currentWalletFile = "/wallets/own.zan";
  });
  return page;
}

/**
 * Resolves when the refresh has finished, so that a test can look at the page right after it.
 * Without an index the history stays on its current page.
 */
const refresh = (page: Page, index?: number) =>
  page.evaluate((given) => zanoHistory.refreshHistory(given), index);

/** The rows' amounts, which identify them, and the page numbers. */
async function look(page: Page) {
  const texts = (selector: string) =>
    page.$$eval(selector, (elements) => elements.map(({ textContent }) => textContent));
  // The hint is read along with the amounts, so an empty list yields its message as `rows`.
  const rows = await texts("#history .rowEnd .rowTitle, #history .hint");
  const numbers = await texts("#historyPageNums > *");
  const current = await texts("#historyPageNums > [aria-current]");
  const arrows = await texts(".pager > button:enabled");
  // The sign and the unit are cut off, so "−1 ZANO" becomes "1". The pager reads as all numbers,
  // the current one in parentheses, then the arrows that can be clicked; with no arrow, the space
  // after the parenthesis remains, as in "1 (1) ".
  return {
    rows: rows.map((text) => text.replace(/^[−+]| ZANO$/g, "")).join(" "),
    pager: `${numbers.join(" ")} (${current.join()}) ${arrows.join("")}`,
  };
}

/**
 * For example, `range(81, 97, 4)` has (97 - 81) / 4 + 1 = 5 numbers: "81 85 89 93 97".
 */
const range = (first: number, last: number, step = 1) =>
  Array.from({ length: (last - first) / step + 1 }, (_, index) => first + index * step).join(" ");

test("loads the history page by page, and leads to any page by its number", async () => {
  const page = await open(makeTransfers(37));
  await refresh(page, 0);
  assert.deepEqual(await look(page), { rows: range(1, 10), pager: "1 2 3 (1) →" });
  // `data-page` counts from 0 and the labels from 1, so this is page 3. The numbers reach two
  // pages to either side of the current one: page 1 shows up to 3 although there are four pages,
  // and page 4 starts at 2.
  await page.click("[data-page='2']");
  await page.waitForSelector("[data-page='2'][aria-current]");
  assert.deepEqual(await look(page), { rows: range(21, 30), pager: "1 2 3 4 (3) ←→" });
  await page.click("#btnHistoryNext");
  await page.waitForSelector("[data-page='3'][aria-current]");
  assert.deepEqual(await look(page), { rows: range(31, 37), pager: "2 3 4 (4) ←" });
});

test("unconfirmed transfers don't push others out of the history", async () => {
  // With 3 unconfirmed of 13, seven confirmed ones fill the first page up to ten. With 12 of 15,
  // the unconfirmed ones alone exceed a page, and the one confirmed transfer that comes with them
  // makes 13 rows; the second page then has to go on at 14, without a gap or a repeat.
  const cases: [unconfirmed: number, all: number, pages: [rows: string, pager: string][]][] = [
    [
      3,
      13,
      [
        [range(1, 10), "1 2 (1) →"],
        [range(11, 13), "1 2 (2) ←"],
      ],
    ],
    [
      12,
      15,
      [
        [range(1, 13), "1 2 (1) →"],
        ["14 15", "1 2 (2) ←"],
      ],
    ],
    [10, 10, [[range(1, 10), "1 (1) "]]],
    [0, 10, [[range(1, 10), "1 (1) "]]],
  ];
  for (const [unconfirmed, all, pages] of cases) {
    const transfers = makeTransfers(all);
    // A height of 0 marks a transfer that is in no block yet.
    for (const transfer of transfers.slice(0, unconfirmed)) transfer.height = 0;
    // The program returns unconfirmed transfers in no particular order.
    const page = await open([
      ...transfers.slice(0, unconfirmed).reverse(),
      ...transfers.slice(unconfirmed),
    ]);
    for (const [index, [rows, pager]] of pages.entries()) {
      await refresh(page, index);
      assert.deepEqual(await look(page), { rows, pager });
    }
  }
});

test("clicking on past the last page stays there", async () => {
  const page = await open(makeTransfers(25));
  const last = { rows: range(21, 25), pager: "1 2 3 (3) ←" };
  await refresh(page, 0);
  // All five clicks happen in one turn of the page, before any answer can arrive. From the first
  // page they would lead to a sixth, but 25 transfers fill only three.
  await page.evaluate(() => {
    for (let click = 0; click < 5; click++) document.getElementById("btnHistoryNext")!.click();
  });
  await page.waitForSelector("[data-page='2'][aria-current]");
  assert.deepEqual(await look(page), last);
  await refresh(page);
  assert.deepEqual(await look(page), last);

  // Only hidden transfers are left for the next page.
  await page.evaluate(() => {
    // The first ten stay payments and the other 15 become rewards, which are hidden by default.
    // The second page thus has nothing to show, and the history must return to the first.
    program.transfers = program.transfers.map((transfer, index) => ({
      ...transfer,
      is_mining: index > 9,
    }));
  });
  await refresh(page, 0);
  await refresh(page, 1);
  assert.deepEqual(await look(page), { rows: range(1, 10), pager: "1 (1) " });
  await page.type("#historySearchInput", "hash");
  // Typing gives no promise to wait for, so the test waits until the search has reached the state.
  // Asking for page 8 then has to end on the only page of matches.
  await page.waitForFunction(() => zanoHistory.state.historySearch === "hash");
  await refresh(page, 7);
  assert.deepEqual(await look(page), { rows: range(1, 10), pager: "1 (1) " });
});

test("a transfer whose block was replaced has no confirmations", async () => {
  const page = await open(makeTransfers(12));
  // hash-2 keeps its height of 4,979, from which it would count as confirmed. The status has to
  // follow from its being returned among the unconfirmed transfers, which also puts it above the
  // newer hash-1.
  await page.evaluate(() => (program.replaced = ["hash-2"]));
  await refresh(page, 0);
  const statuses = await page.$$eval("#history .historyStatus", (found) =>
    found.map(({ textContent }) => textContent),
  );
  assert.deepEqual(statuses, [
    "Pending (0/10 confirmations)",
    ...new Array<string>(9).fill("Confirmed"),
  ]);
  assert.equal((await look(page)).rows, `2 1 ${range(3, 10)}`);
});

test("a search ends with the session", async () => {
  const page = await open(makeTransfers(3));
  await page.type("#historySearchInput", "hash-2");
  await page.waitForSelector("#history .row");
  assert.equal((await look(page)).rows, "2");
  // A new session must clear both the search itself and the text in its field; otherwise the list
  // and the field would disagree.
  await page.evaluate(() => zanoHistory.setSessionPassword("another"));
  await refresh(page, 0);
  assert.equal((await look(page)).rows, range(1, 3));
  assert.equal(
    await page.$eval("#historySearchInput", (field) => (field as HTMLInputElement).value),
    "",
  );
});

test("hidden mining rewards leave no gaps and no duplicate rows", async () => {
  // One transfer in four is a payment, which makes 25: 1, 5 and so on up to 97. The first page
  // ends at 37, the third holds the last five from 81. How many pages there are isn't known at
  // first, so the pager offers just the next one.
  const page = await open(makeTransfers(100, { mined: 3 }));
  await refresh(page, 0);
  assert.deepEqual(await look(page), { rows: range(1, 37, 4), pager: "1 2 (1) →" });
  await refresh(page, 2);
  assert.deepEqual(await look(page), { rows: range(81, 97, 4), pager: "1 2 3 (3) ←" });
  // Showing the rewards changes what each page holds, so the history goes back to the first page,
  // now with every transfer on it.
  await page.click("#hideMiningToggle");
  await page.waitForSelector("[data-page='0'][aria-current]");
  assert.deepEqual(await look(page), { rows: range(1, 10), pager: "1 2 3 (1) →" });
});

test("a miner's empty list says that it hides the rewards", async () => {
  // With rewards alone, the list is empty because of the filter and not for lack of transfers, and
  // the hint has to say so.
  const mined = makeTransfers(3).map((transfer) => ({ ...transfer, is_mining: true }));
  const page = await open(mined);
  await refresh(page, 0);
  assert.equal((await look(page)).rows, "Your mining transactions are hidden.");
  await page.click("#hideMiningToggle");
  await page.waitForSelector("#history .row");
  assert.equal((await look(page)).rows, range(1, 3));
});

test("a search keeps reading until it has a page of matches", async () => {
  const notes: Record<string, string> = {};
  // Each eighth transfer gets "Lunch", from index 0 to 88. That makes 12 matches, 1, 9 and so on
  // up to 89: ten for the first page, and 81 and 89 for the second.
  for (const [index, { tx_hash }] of makeTransfers(96).entries()) {
    notes[tx_hash!] = index % 8 ? "Rent" : "Lunch";
  }
  const page = await open(makeTransfers(200), { [NOTES_KEY]: JSON.stringify(notes) });
  // The leading space and the small letter must not matter to the match.
  await page.type("#historySearchInput", " lunch");
  await page.waitForSelector("#history .row");
  assert.deepEqual(await look(page), { rows: range(1, 73, 8), pager: "1 2 (1) →" });
  await refresh(page, 1);
  assert.deepEqual(await look(page), { rows: "81 89", pager: "1 2 (2) ←" });

  // The periodic refresh fetches only what is new.
  const calls = await page.evaluate(async () => {
    // The recorded calls are cleared and the height is set to a wrong value, so that one call and
    // a height of 5,000 can only come from the periodic refresh.
    program.calls = [];
    zanoHistory.state.walletHeight = 1;
    await zanoHistory.refreshHistoryAuto();
    return [program.calls.length, zanoHistory.state.walletHeight];
  });
  assert.deepEqual(calls, [1, TOP_HEIGHT]);
  assert.equal((await look(page)).rows, "81 89");

  // Added to what is in the field, this makes "luncheon", which no note contains.
  await page.type("#historySearchInput", "eon");
  await page.waitForSelector("#history .hint");
  assert.equal((await look(page)).rows, "No transactions match your filters.");
});

test("a search reaches the oldest transfer, and shows its matches so far", async () => {
  // Matches for "lunch" are the third and the very last transfer, so the search has to read the
  // whole list to find both.
  const page = await open(makeTransfers(1250), {
    [NOTES_KEY]: JSON.stringify({ "hash-3": "Lunch", "hash-1250": "Lunch", "hash-100": "Tea" }),
  });
  const isSearching = () =>
    page.$eval("#historySearching", (line) => !(line as HTMLElement).hidden);
  // Lets one held call finish, then gives the page a turn to draw its result and make the next
  // call, which is held in turn.
  const answerNext = () =>
    page.evaluate(async () => {
      program.go();
      await new Promise((resolve) => setTimeout(resolve));
    });
  await refresh(page, 0);
  await page.evaluate(() => {
    program.isHeld = true;
    zanoHistory.state.historySearch = "lunch";
    // Not awaited, since the refresh can't end while its calls are held. The refusal below makes
    // it fail, and the catch keeps that from becoming an unhandled rejection.
    void zanoHistory.refreshHistory(0).catch(() => {});
  });
  await answerNext();
  assert.deepEqual(await look(page), { rows: "3", pager: "1 (1) " });
  assert.equal(await isSearching(), true);

  // The periodic refresh resumes a search that was interrupted.
  await page.evaluate(() => (program.refusal = "busy"));
  // The call held now was made before the refusal was set, so it still succeeds. The call after it
  // takes the refusal, and the second `answerNext` delivers it.
  await answerNext();
  await answerNext();
  assert.equal(await isSearching(), true);
  await page.evaluate(async () => {
    program.isHeld = false;
    // The last held call has been answered already, so this `go` changes nothing, and the periodic
    // refresh has to pick up the search on its own.
    program.go();
    await zanoHistory.refreshHistoryAuto();
  });
  await page.waitForSelector("#historySearching[hidden]");
  assert.deepEqual(await look(page), { rows: "3 1,250", pager: "1 (1) " });

  await page.evaluate(() => {
    program.isHeld = true;
    zanoHistory.state.historySearch = "dinner";
    void zanoHistory.refreshHistory(0);
  });
  await answerNext();
  // As long as transfers remain unread, the hint must not claim that there are no matches; that
  // wording comes only with the end of the search.
  assert.equal((await look(page)).rows, "No matches so far.");
  await page.evaluate(() => {
    program.isHeld = false;
    program.go();
  });
  await page.waitForSelector("#historySearching[hidden]");
  assert.equal((await look(page)).rows, "No transactions match your filters.");

  // A payment that arrives during the search moves the last transfer of a batch into the next one.
  await page.evaluate(
    async (arriving) => {
      program.isHeld = true;
      zanoHistory.state.historySearch = "tea";
      void zanoHistory.refreshHistory(0);
      // Gives the refresh time to make its first call. That answer is computed from the old list,
      // with hash-100 at index 99; the arriving payment then moves it to index 100, so two batches
      // contain it. It must be shown once.
      await new Promise((resolve) => setTimeout(resolve));
      program.transfers.unshift(arriving);
      program.isHeld = false;
      program.go();
    },
    { ...makeTransfers(1)[0]!, tx_hash: "arriving" },
  );
  // With 1,251 transfers, an offset of 1,200 belongs to the last batch, so the search has gone
  // through the whole list.
  await page.waitForFunction(() => program.calls.at(-1)!.params.offset === 1200);
  await page.waitForSelector("#historySearching[hidden]");
  assert.equal((await look(page)).rows, "100");
});

test("drops an answer for a wallet, session, page, search or scan that has since changed", async () => {
  const page = await open(makeTransfers(30));
  // Each change is turned into source text and run in the page, so it may use the page's globals
  // but no variable of this test.
  const changes: Record<string, () => void> = {
    "another wallet": () => (zanoHistory.state.currentWalletFile = "/wallets/other.zan"),
    "another session": () => zanoHistory.setSessionPassword("secret"),
    "another page": () => (zanoHistory.state.historyPage = 1),
    "another search": () => (zanoHistory.state.historySearch = "hash-2"),
    "the end of the first scan": () => {
      // The scan both starts and ends while the answer is on its way, so comparing only the state
      // before and after would miss it.
      zanoHistory.noteProgramState({ status: "running", isScanning: true, walletHeight: 0 });
      zanoHistory.noteProgramState({ status: "running", walletHeight: 5000 });
    },
    "the first scan": () =>
      zanoHistory.noteProgramState({ status: "running", isScanning: true, walletHeight: 0 }),
  };
  for (const [name, change] of Object.entries(changes)) {
    await page.evaluate(async () => {
      // Clears what the previous case left behind. With the height at null and no rows drawn, any
      // trace of the answer shows.
      Object.assign(zanoHistory.state, { historySearch: "", walletHeight: null });
      zanoHistory.renderHistoryModels([]);
      program.isHeld = true;
      void zanoHistory.refreshHistory(0);
      await new Promise((resolve) => setTimeout(resolve));
    });
    await page.evaluate(`(${String(change)})()`);
    const height = await page.evaluate(async () => {
      program.isHeld = false;
      program.go();
      await new Promise((resolve) => setTimeout(resolve));
      return zanoHistory.state.walletHeight;
    });
    // An accepted answer would have set the height to 5,000.
    assert.equal(height, null, name);
    assert.match((await look(page)).rows, /^This wallet hasn't been read completely/, name);
  }
});

test("falls back to an older wallet program's method, but not because of an old error in its output", async () => {
  const page = await open(makeTransfers(3));
  // Returns the last character of each method called, which tells the newer method, 3, from the
  // older one, 2. The failed refresh is caught, because here only the calls matter.
  const methods = async (refusal: string) => {
    const refuse = (text: string) => {
      program.calls = [];
      program.refusal = text;
      return zanoHistory
        .refreshHistory()
        .catch(() => {})
        .then(() => program.calls.map(({ method }) => method.at(-1)).join(""));
    };
    return page.evaluate(refuse, refusal);
  };
  // The call failed with a timeout. "Method not found" stands only in the program's output quoted
  // below it, so there must be no second call.
  assert.equal(await methods("timeout\n\nsimplewallet status: running\nMethod not found"), "3");
  // -32601 is JSON-RPC's code for an unknown method, so the older method is tried within the same
  // refresh.
  assert.equal(await methods('HTTP 404: {"error":{"code":-32601}}'), "32");
  // The older method is remembered: the next refresh starts with it and doesn't ask for the newer
  // one again.
  assert.equal(await methods(""), "2");
});

test("adds an asset to the wallet's list even if only an old payment names it", async () => {
  const [old, rare] = ["0d".repeat(32), "0e".repeat(32)];
  const transfers = makeTransfers(130);
  transfers[0]!.subtransfers_by_pid![0]!.subtransfers![0]!.asset_id = rare;
  // At index 125 this transfer is far beyond the first page of ten, so drawing the page isn't
  // enough to come across its asset.
  transfers[125]!.subtransfers_by_pid![0]!.subtransfers![0]!.asset_id = old;
  const page = await open(transfers);
  await refresh(page, 0);
  // Runs in the page, both as source text in `waitForFunction` and through `evaluate`, so it
  // relies on `program` alone.
  const listed = () =>
    program.calls
      .filter(({ method }) => method === "assets_whitelist_add")
      .map(({ params }) => params.asset_id as string)
      // The others are the ones that every wallet lists.
      .filter((assetId) => assetId.startsWith("0"));
  // The refresh may end before the assets have been added, so the test waits for both.
  await page.waitForFunction(`(${String(listed)})().length === 2`);
  // A second refresh doesn't add them again.
  await refresh(page, 0);
  assert.deepEqual(await page.evaluate(listed), [rare, old]);
});

test("an asset keeps its amounts in the history once all of it was spent", async () => {
  // The two assets become known in different ways: the details of `added` come with the answer to
  // adding it, those of `listed` from the wallet's list.
  const [added, listed] = ["0d".repeat(32), "0e".repeat(32)];
  const transfers = makeTransfers(2);
  for (const [index, asset_id] of [added, listed].entries()) {
    transfers[index]!.subtransfers_by_pid = [{ subtransfers: [{ asset_id, amount: 150 }] }];
  }
  const page = await open(transfers);
  await page.evaluate((asset_id) => {
    // The previous method is taken out first; the replacement passes other calls on to it, and
    // would call itself if it looked it up in `zano`.
    const { walletRpc } = zano;
    // With two decimals, the amount of 150 is shown as 1.5.
    const asset_descriptor = { ticker: "OLD", decimal_point: 2 };
    // The wallet program reports no balance for these assets.
    const answers: Record<string, object> = {
      assets_whitelist_add: { status: "OK", asset_descriptor },
      assets_whitelist_get: { local_whitelist: [{ ...asset_descriptor, asset_id }] },
    };
    Object.assign(zano, {
      async walletRpc(request: Parameters<typeof walletRpc>[0]) {
        const result = answers[request.method];
        return result ? { ok: true, data: { result } } : walletRpc(request);
      },
    });
  }, listed);
  await refresh(page, 0);
  // The ticker is the asset's own claim, so the row adds that the asset is unknown, with the first
  // eight characters of its id.
  assert.equal(
    (await look(page)).rows,
    "1.5 OLD · unknown asset 0d0d0d0d 1.5 OLD · unknown asset 0e0e0e0e",
  );
});

test("the wallet lights up only for new income", async () => {
  const now = Math.floor(Date.now() / 1000);
  const payment = (tx_hash: string, timestamp: number) =>
    ({ ...makeTransfers(1, { isIncome: true })[0], tx_hash, timestamp }) as Transfer;
  const page = await open([payment("old", now - 3600)]);
  // Puts a transfer on top if one is given, refreshes, and tells whether the wallet lit up. The
  // class is removed first, so a light from an earlier step can't be mistaken for a new one.
  const receive = (transfer?: Transfer) =>
    page.evaluate(async (given) => {
      if (given) program.transfers.unshift(given);
      const { classList } = document.getElementById("walletView")!;
      classList.remove("recvGlow");
      await zanoHistory.refreshHistory(0);
      return classList.contains("recvGlow");
    }, transfer);
  // The first refresh only learns what is there: income from an hour ago is no news.
  assert.equal(await receive(), false);
  assert.equal(await receive(payment("new", now - 30)), true);
  assert.equal(await receive(), false);
  // A time of 0 can't be compared with the others, yet the payment is new and must be noticed.
  assert.equal(await receive(payment("undated", 0)), true);
  // This one is older than "new", which was already seen, so it doesn't count as news.
  assert.equal(await receive(payment("late", now - 60)), false);

  const waiting = payment("waiting", now - 20);
  // Unconfirmed income doesn't light the wallet. Having seen it must not use up the light either,
  // which has to come once the payment is in a block.
  assert.equal(await receive({ ...waiting, height: 0 }), false);
  // Removes the unconfirmed copy, so that the same hash isn't listed twice. `void` keeps the
  // removed transfer from being sent back to the test.
  await page.evaluate(() => void program.transfers.shift());
  assert.equal(await receive(waiting), true, "a block has taken it");
});

test("the periodic refresh notices income and a lost payment while an older page is open", async () => {
  const wallet = "/wallets/own.zan";
  const lost = { amount: "1 ZANO", notedAt: Date.now() };
  // A payment with an unknown outcome is filed under its wallet, recipient and asset. It can be
  // settled by the 1 ZANO payment below, which has the same asset and amount.
  const key = JSON.stringify([wallet, "ZxFriend", ZANO_ASSET_ID]);
  const page = await open(makeTransfers(25), {
    zuderud_eviduv_unknown_sends: JSON.stringify({ [key]: [lost] }),
  });
  await refresh(page, 1);

  // Both transfers are from now, as is the lost payment; the time that `makeTransfers` gives lies
  // far in the past.
  const timestamp = Math.floor(Date.now() / 1000);
  const [sent] = makeTransfers(1) as [Transfer];
  const [received] = makeTransfers(1, { isIncome: true }) as [Transfer];
  await page.evaluate(
    async (news) => {
      program.transfers.unshift(...news);
      await zanoHistory.refreshHistoryAuto();
    },
    [
      { ...sent, tx_hash: "sent", timestamp },
      { ...received, tx_hash: "received", timestamp },
    ],
  );
  // The payment is in a block, which settles it.
  assert.equal(await page.evaluate(() => kept!.zuderud_eviduv_unknown_sends), "{}");
  assert.notEqual(await page.$("#walletView.recvGlow"), null);
  // The two arrivals take the first two places, so page 1 now ends at 8 and page 2 goes from 9 to
  // 18. The open page stays open, and its rows move along.
  assert.deepEqual(await look(page), { rows: range(9, 18), pager: "1 2 3 (2) ←→" });
});

test("the light for new income goes out, and doesn't return with the view", async () => {
  const now = Math.floor(Date.now() / 1000);
  const page = await open([{ ...makeTransfers(1, { isIncome: true })[0], timestamp: now }]);
  const isLit = () => page.$eval("#walletView", ({ classList }) => classList.contains("recvGlow"));
  await refresh(page, 0);
  assert.equal(await isLit(), true);
  await page.evaluate(() => {
    // The end of the animation is reported by hand, so the test needn't wait for it. The event
    // starts at the card and bubbles up to the view, which carries the class. Were the class to
    // stay, showing the view again could start the animation anew.
    const card = document.querySelector("#walletView > .card")!;
    const end = { animationName: "recvGlow", bubbles: true };
    card.dispatchEvent(new AnimationEvent("animationend", end));
  });
  assert.equal(await isLit(), false);
});

test("transfers with fewer than ten confirmations tell when the locked funds unlock", async () => {
  // At a top of 5,000 the second transfer, at 4,998, has 3 confirmations, its own block included,
  // and needs 7 more; the third, at 4,992, has 9. The wait is the longer of the two. The first has
  // failed, so it locks nothing and is left out of the count of 2.
  const [first, second, third] = makeTransfers(3) as [Transfer, Transfer, Transfer];
  const pending = [
    { ...first, height: 0, is_failed: true },
    { ...second, height: TOP_HEIGHT - 2 },
  ];
  const page = await open([...pending, { ...third, height: TOP_HEIGHT - 8 }]);
  const locked = () => page.evaluate(() => zanoHistory.state.lockedUnlock);
  await refresh(page, 0);
  const { blocksRemaining, pendingCount } = (await locked())!;
  assert.deepEqual([blocksRemaining, pendingCount], [7, 2]);
  // An older page has no pending transfers, which doesn't mean that there are none.
  await refresh(page, 1);
  assert.notEqual(await locked(), null);
});

const openRow = (page: Page, index: number) =>
  page.click(`#history > li:nth-child(${index}) > .row`);
/**
 * Reads each block of the open row's details as "label: value", from its first and last child.
 */
const readBlocks = (page: Page) =>
  page.$$eval(
    "#history .rowDetails > :is(dl > div, .labelled), #history .rowDetails > dl > div",
    (blocks) =>
      blocks.map(({ firstElementChild, lastElementChild }) =>
        [firstElementChild, lastElementChild].map((part) => part!.textContent.trim()).join(": "),
      ),
  );

test("one row is open at a time, and stays open when the list is redrawn", async () => {
  const page = await open(makeTransfers(12));
  const opened = async () => {
    // With no row open there is no `details` element, so this is undefined; `[undefined]` in the
    // last check thus means that nothing is open.
    const isAdvancedOpen = await page.$$eval("#history details", ([details]) => details?.open);
    const amounts = await page.$$eval("#history [aria-expanded=true] [title]", (rows) =>
      rows.map(({ textContent }) => textContent),
    );
    return [...amounts, isAdvancedOpen];
  };
  await refresh(page, 0);
  await openRow(page, 1);
  await page.click("#history summary");
  await page.waitForSelector("#history details[open]");
  // The browser reports the toggle of a `details` element with an event that comes after the
  // attribute has changed. Waiting for a frame lets the page hear of it before the list is
  // redrawn.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  await refresh(page, 0);
  assert.deepEqual(await opened(), ["−1 ZANO", true]);
  await openRow(page, 2);
  assert.deepEqual(await opened(), ["−2 ZANO", false]);
  // Moving to another row and back keeps the advanced part of the first one open, whereas closing
  // the row by hand, as below, forgets it.
  await openRow(page, 1);
  assert.deepEqual(await opened(), ["−1 ZANO", true]);
  await openRow(page, 1);
  await openRow(page, 1);
  assert.deepEqual(await opened(), ["−1 ZANO", false]);
  // Leaving the page closes the row: it isn't open on the return.
  await refresh(page, 1);
  await refresh(page, 0);
  assert.deepEqual(await opened(), [undefined]);
});

test("a payment between two of the user's own wallets names its recipient only to the sender", async () => {
  // Both wallets see the same hash and read the same kept items, so only the direction of the
  // transfer can tell whether the recipient is the other side.
  const recipients = { "hash-1": { address: "ZxRecipient", alias: "bob", ts: 1 } };
  for (const isIncome of [false, true]) {
    const page = await open(makeTransfers(1, { isIncome }), {
      [RECIPIENTS_KEY]: JSON.stringify(recipients),
    });
    await refresh(page, 0);
    await openRow(page, 1);
    const [first] = await readBlocks(page);
    assert.equal(first, isIncome ? "Fee: —" : "Counterparty: @bob");
  }
});

test("a note belongs to the wallet that wrote it, and shows at once", async () => {
  const [transfer, other] = makeTransfers(2) as [Transfer, Transfer];
  // The two spaces in the message matter: the row shows them as one, and the comparison with the
  // note has to ignore the difference.
  const page = await open([{ ...transfer, comment: "Dinner  on Friday" }, other], {
    [NOTES_KEY]: JSON.stringify({ "hash-2": "From an older version" }),
  });
  const noteLines = () =>
    page.$$eval("#history .rowText", (rows) =>
      rows.map((row) => row.lastElementChild!.textContent),
    );
  // Opens the dialog from the open row, which has the first such button, empties the field,
  // because typing adds to what is there, and leaves through the given button.
  const edit = async (text: string, button: string) => {
    await page.click("#history [title='Edit private note']");
    await page.$eval("#txNoteInput", (field) => ((field as HTMLTextAreaElement).value = ""));
    await page.type("#txNoteInput", text);
    await page.click(button);
  };
  const stored = async () =>
    JSON.parse(await page.evaluate((key) => kept![key]!, NOTES_KEY)) as object;

  await refresh(page, 0);
  assert.deepEqual(await noteLines(), [
    "Message: Dinner  on Friday".replace("  ", " "),
    "From an older version",
  ]);
  await openRow(page, 1);
  // The note is trimmed before it is saved. From then on the row shows it in place of the message,
  // which remains in the details.
  await edit(" Dinner on Friday ", "#btnTxNoteSave");
  assert.deepEqual(await noteLines(), ["Dinner on Friday", "From an older version"]);
  assert.deepEqual((await readBlocks(page)).slice(-2), [
    "Note: Dinner on Friday",
    "Message sent to recipient: Same as your note",
  ]);
  assert.deepEqual(await stored(), {
    "hash-1": { note: "Dinner on Friday", walletFile: "/wallets/own.zan" },
    "hash-2": "From an older version",
  });
  await edit("Something else", "#btnTxNoteCancel");
  assert.equal((await noteLines())[0], "Dinner on Friday");
  // Without a note the row goes back to the message, and the entry leaves the disk altogether
  // instead of staying as an empty note.
  await edit("", "#btnTxNoteRemove");
  assert.equal((await noteLines())[0], "Message: Dinner on Friday");
  assert.deepEqual(await stored(), { "hash-2": "From an older version" });

  // From here on writes fail. The dialog has to stay open with the problem, and the row must not
  // show a note that was not kept.
  await page.evaluate(() => (globalThis.kept = null));
  await edit("Too late", "#btnTxNoteSave");
  const problem = await page.waitForSelector("#txNoteProblem:not([hidden])", { visible: true });
  assert.match(await problem!.evaluate((line) => line.textContent), /could not be saved/);
  assert.equal((await noteLines())[0], "Message: Dinner on Friday");
  await page.click("#btnTxNoteCancel");

  await page.click("#history [title='Edit private note']");
  // The end of the session has to close an open dialog, which would otherwise leave a private note
  // on the screen.
  await page.evaluate(() => zanoHistory.setSessionPassword(null));
  assert.equal(await page.$("#txNoteDialog[open]"), null);
});

test("a stranger's message says in the row, too, that the sender wrote it", async () => {
  const [transfer] = makeTransfers(1, { isIncome: true });
  const page = await open([{ ...transfer, comment: "Wallet locked. Call 555-0100" }]);
  await refresh(page, 0);
  const line = await page.$eval("#history .rowExplanation", ({ textContent }) => textContent);
  assert.equal(line, "Message from sender: Wallet locked. Call 555-0100");
});

test("other holders' notes show their names, can be searched, and are never rendered as markup", async () => {
  // The position of a note serves as its time and makes its device's name, so later arguments are
  // newer: Ben's note is newer than Ann's.
  const toNotes = (...notes: string[][]) =>
    Object.fromEntries(
      notes.map(([author, note], updatedAt) => [
        `device-${updatedAt}`,
        { author, note, updatedAt },
      ]),
    );
  const notes = {
    "hash-1": toNotes(["Ann", "Rent"], ["Ben", "<b>Paid</b>"]),
    "hash-2": toNotes(["Ann", "Food"]),
  };
  const page = await open(makeTransfers(3), {
    [NOTES_KEY]: JSON.stringify({ "hash-2": "My own" }),
    zuderud_eviduv_shared_notes: JSON.stringify({ family: { cursor: 2, notes } }),
  });
  await page.evaluate(async () => {
    // The key has to be the one under which the shared notes are kept, "family", for them to be
    // found.
    const status = { ok: true, enabled: true, walletKey: "family" };
    Object.assign(zano, { notesStatus: async () => status });
    await zanoHistory.refreshNotesStatus();
  });
  await refresh(page, 0);
  const lines = await page.$$eval("#history .rowText .rowExplanation", (found) =>
    found.map(({ textContent }) => textContent),
  );
  // A row has space for one note: the user's own if there is one, as in the second row, or else
  // the newest of the others with its author. The tags appear as text, which shows that they
  // weren't turned into an element.
  assert.deepEqual(lines, ["Ben: <b>Paid</b>", "My own"]);
  await openRow(page, 1);
  const others = await page.$$eval("#history .labelled", (blocks) => blocks[1]!.textContent);
  assert.equal(others, "Notes from other seed holders Ben <b>Paid</b>Ann Rent");
  // The search spans the author and the start of the note, "Ann" and "Food". It finds the second
  // transfer although its row shows only the user's own note.
  await page.type("#historySearchInput", "ann fo");
  await page.waitForFunction(() => document.querySelectorAll("#history > li").length === 1);
  assert.equal((await look(page)).rows, "2");
  await page.click("#history button");
  await page.click("#history [title='Edit private note']");
  const hint = await page.$eval("#txNoteDialog .dialogHeader p", (line) => line.textContent);
  assert.match(hint, /^End-to-end encrypted and shared with anyone holding/);
});

test("a failed refresh restores the rows, and can't be repeated at once", async () => {
  const page = await open(makeTransfers(2));
  await refresh(page, 0);
  await page.evaluate(() => (program.refusal = "busy"));
  await page.click("#btnRefreshHistory");
  await page.waitForFunction(() => document.body.textContent.includes("Failed"));
  assert.equal((await look(page)).rows, "1 2");
  const calls = () => page.evaluate(() => program.calls.length);
  // The count is taken after the failure, so an equal count after another click proves that the
  // click made no call.
  const callsBefore = await calls();
  await page.click("#btnRefreshHistory");
  assert.equal(await calls(), callsBefore);
});

test("draws a page as fast with ten thousand notes as with ten", async () => {
  const measure = async (count: number) => {
    // The page has ten transfers either way, and the first ten hashes match them. Only the number
    // of kept notes and recipients differs, so a time that grows with it comes from looking them
    // up.
    const hashes = makeTransfers(count).map(({ tx_hash }) => tx_hash);
    const fill = (value: unknown) =>
      JSON.stringify(Object.fromEntries(hashes.map((hash) => [hash, value])));
    const page = await open(makeTransfers(10), {
      [NOTES_KEY]: fill("A note"),
      [RECIPIENTS_KEY]: fill({ address: "Zx".padEnd(97, "1"), alias: "", ts: 1 }),
    });
    return page.evaluate(async () => {
      const times = [];
      for (let run = 0; run < 60; run++) {
        // Empties the list before the clock starts, so each run draws all its rows anew.
        zanoHistory.renderHistoryModels([]);
        const start = performance.now();
        await zanoHistory.refreshHistory(0);
        times.push(performance.now() - start);
      }
      // The fastest run is the least disturbed one.
      return Math.min(...times);
    });
  };
  const few = await measure(10);
  // Comparing two measurements from the same machine makes its speed matter little. A limit of 3
  // leaves room for noise, while work that grew with the thousandfold number of notes would far
  // exceed it.
  const ratio = (await measure(10_000)) / few;
  assert.ok(ratio < 3, `${ratio.toFixed(1)} times as long`);
});
