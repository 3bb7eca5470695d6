/*
 * Checks how a raw transfer of the wallet program becomes the row that the history shows. Most
 * tests are tables: each entry is turned into a model by buildHistoryTxModel, and a few of its
 * fields are compared in order. Besides the transfer and the answer it came in, the result depends
 * on the shared state (heights, contacts, known assets) and on kept items such as paid addresses
 * and swap orders. The state is therefore reset before each test, and the tests that need kept
 * items load them first.
 */
import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { beforeEach, test } from "node:test";
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import { matchesHistoryFilters } from "../../../../app/renderer/zano/history/filters.js";
import type { RecentTxs, Transfer } from "../../../../app/renderer/zano/history/transfer.js";
import {
  buildHistoryTxModel,
  type HistoryTxModel,
} from "../../../../app/renderer/zano/history/tx-model.js";
import { state } from "../../../../app/renderer/zano/state.js";
import { startWithKeptItems } from "../../../support/kept-items.js";

type Recording = Record<"body" | "reply", string>;
/**
 * The path is relative, so the tests have to run from the project's root.
 */
const recordings = JSON.parse(
  readFileSync("test/peers/recordings/wallet-calls.json", "utf8"),
) as Record<string, Recording>;

beforeEach(() => {
  // With both heights unknown, only a height in the answer itself can yield confirmations.
  Object.assign(state, { walletHeight: null, daemonHeight: null, contacts: [] });
  state.assetsById.clear();
});

const leg = (amount: number | string, asset_id = ZANO_ASSET_ID, is_income = false) => ({
  amount,
  asset_id,
  is_income,
});
/**
 * An undefined assetId falls back to ZANO, because leg's default value applies to it.
 */
const income = (amount: number | string, assetId?: string) => leg(amount, assetId, true);
const model = (transfer: Transfer, answer: RecentTxs = {}) => buildHistoryTxModel(transfer, answer);

function pick(from: HistoryTxModel, ...fields: (keyof HistoryTxModel)[]) {
  return fields.map((field) => from[field]);
}

test("reads recorded answers of the real wallet program", () => {
  const read = (name: string) => {
    // The reply is stored as text inside the JSON file and needs a second parse.
    const { result } = JSON.parse(recordings[name]!.reply) as { result: RecentTxs };
    return result.transfers!.map((transfer) => {
      const built = buildHistoryTxModel(transfer, result);
      // Checks only for a year and a time, since the exact text depends on the locale and time
      // zone of the machine.
      assert.match(built.date, /\b20\d\d\b.*\d:\d\d/);
      return pick(built, "typeLabel", "amountText", "feeText", "statusText", "counterparty");
    });
  };
  const mined = (confirmations: number) => [
    "Stake Reward",
    "1 ZANO",
    "—",
    `Pending (${confirmations}/10 confirmations)`,
    "Unknown",
  ];
  assert.deepEqual(read("get_recent_txs_and_info2"), [mined(1), mined(2)]);
  // 2.01 ZANO left the wallet, including the fee.
  assert.deepEqual(read("get_recent_txs_and_info3-unconfirmed"), [
    ["Sent", "2 ZANO", "0.01 ZANO", "Pending (0/10 confirmations)", "ZxCDcags…ehm1purT"],
  ]);
  const received = (amount: string) => ["Received", amount, "—", "Confirmed", "Unknown"];
  assert.deepEqual(read("user-get_recent_txs_and_info3"), [
    // This asset's decimals are unknown.
    received("unknown asset 87098be4"),
    received("1 ZANO"),
    received("2 ZANO"),
  ]);
});

test("derives a transfer's amount, fee and kind from its legs", () => {
  const XYZ = "f".repeat(64);
  // Knowing a ticker isn't enough: the asset is still labelled as unknown, together with the start
  // of its ID, so that it can't pass for a familiar one.
  state.assetsById.set(XYZ, { ticker: "XYZ", decimalPoint: 2 });
  // A wrong description, as a faulty node might report it.
  state.assetsById.set(QUSD_ASSET_ID, { ticker: "ZANO", decimalPoint: 0 });
  const zanoFee = leg(10 ** 10);
  // A stated fee comes out of the ZANO leg: 3 − 2 = 1 ZANO. Without one, 0.01 ZANO is shown as the
  // fee; a ZANO leg of exactly that size next to another asset is left out of the amount, while
  // the leg of 1 ZANO stays whole. Legs in both directions make a swap, even with is_pos set. The
  // amount of 20 digits is a string because a JavaScript number can't hold it exactly.
  const cases: [legs: object[], more: Transfer, type: string, amount: string, fee: string][] = [
    [[zanoFee, leg(50_000, QUSD_ASSET_ID)], {}, "sent", "5 qUSD", "0.01 ZANO"],
    [[leg(10 ** 12), leg(5)], {}, "sent", "1 ZANO + 0.000000000005 ZANO", "0.01 ZANO"],
    [[leg(3 * 10 ** 12)], { fee: 2 * 10 ** 12 }, "sent", "1 ZANO", "2 ZANO"],
    [[income("18446744073709551615")], {}, "received", "18,446,744.073709551615 ZANO", "—"],
    [
      [income(1, XYZ), income(10 ** 12)],
      {},
      "received",
      "1 ZANO + 0.01 XYZ · unknown asset ffffffff",
      "—",
    ],
    [[income("a lot")], {}, "received", "a lot ZANO", "—"],
    [[income(10 ** 12)], { category: "PoS Reward" }, "stake", "1 ZANO", "—"],
    [
      [leg(200, XYZ), zanoFee, income(1, QUSD_ASSET_ID)],
      { is_pos: true },
      "swap",
      "2 XYZ · unknown asset ffffffff → 0.0001 qUSD",
      "0.01 ZANO",
    ],
    [[income(1, QUSD_ASSET_ID), leg(10 ** 12)], {}, "swap", "1 ZANO → 0.0001 qUSD", "0.01 ZANO"],
    [[], {}, "sent", "—", "—"],
  ];
  for (const [subtransfers, more, ...expected] of cases) {
    const older = model({ subtransfers, ...more });
    // The other shape of an answer, with each leg in an entry of its own. It has to give the same
    // amount.
    const newer = model({
      subtransfers_by_pid: subtransfers.map((one) => ({ subtransfers: [one] })),
      ...more,
    });
    assert.deepEqual(pick(older, "type", "amountText", "feeText"), expected);
    assert.deepEqual(newer.amountText, older.amountText);
  }
});

test("a transfer is pending until its tenth confirmation, counted from whichever height is known", () => {
  const status = (transfer: Transfer, answer?: RecentTxs) => model(transfer, answer).statusText;
  const pending = (blocks: number) => `Pending (${blocks}/10 confirmations)`;
  assert.equal(status({ height: 990 }), pending(0));
  state.daemonHeight = 1000;
  // The daemon's height is one above its top block, so 1000 − 990 gives ten confirmations and 1000
  // − 991 gives nine.
  assert.equal(status({ height: 990 }), "Confirmed");
  assert.equal(status({ height: 991 }), pending(9));
  // The wallet's height is that of the last block it has read, and it takes precedence: 993 − 991
  // + 1 = 3.
  state.walletHeight = 993;
  assert.equal(status({ height: 991 }), pending(3));
  // A height of 0 in the answer counts as unknown and falls back to the wallet's. A real one, as
  // in the next line, wins over both: 992 − 991 + 1 = 2.
  assert.equal(status({ height: 991 }, { pi: { curent_height: 0 } }), pending(3));
  assert.equal(status({ height: 991 }, { pi: { curent_height: 992 } }), pending(2));
  // Height 0 means that no block holds the transfer, so it must not be counted as 993 blocks deep.
  assert.equal(status({ height: 0 }), pending(0));
  assert.equal(status({ height: 5, status: "FAILED" }), "Failed");
});

test("an income is received once a block holds it", () => {
  // Only a plain income can be on its way. A swap keeps its label without a block, although one of
  // its legs is an income.
  const cases: [transfer: Transfer, label: string, isReceiving: boolean][] = [
    [{ height: 0, subtransfers: [income(1)] }, "Receiving", true],
    [{ height: 9, subtransfers: [income(1)] }, "Received", false],
    [{ height: 0, subtransfers: [income(1)], is_failed: true }, "Not received", false],
    [{ height: 0, subtransfers: [leg(1)] }, "Sent", false],
    [{ height: 0, subtransfers: [leg(1), income(1, QUSD_ASSET_ID)] }, "Swap", false],
  ];
  for (const [transfer, ...expected] of cases) {
    assert.deepEqual(pick(model(transfer), "typeLabel", "isReceiving"), expected);
  }
});

test("names a payment that its sender has locked for longer than the network does", () => {
  state.walletHeight = 1000;
  // unlock_time is either a block height or, when very large, a time in seconds: 4,000,000,000
  // falls in 2096. The first payment opens at 1001, right after the current height, so it isn't
  // called locked. In the last one, 998 + 10 = 1008 is the usual lock of mined coins.
  const cases: [transfer: Transfer, status: string][] = [
    [{ height: 900, unlock_time: 1001 }, "Confirmed"],
    [{ height: 900, unlock_time: 200_000 }, "Locked by the sender"],
    [{ height: 998, unlock_time: 4_000_000_000 }, "Locked by the sender"],
    // Mined coins are locked for their ten confirmations.
    [{ height: 998, unlock_time: 1008 }, "Pending (3/10 confirmations)"],
  ];
  for (const [transfer, status] of cases) {
    const { statusText, notice } = model({ ...transfer, subtransfers: [income(1)] });
    assert.equal(statusText, status);
    // The year in the notice shows that a height, too, is converted to an approximate date.
    assert.equal(/until about .*2\d{3}/.test(notice ?? ""), status === "Locked by the sender");
  }
  // The lock binds the recipient, so a payment that this wallet sent isn't shown as locked.
  const sent = model({ height: 900, unlock_time: 200_000, subtransfers: [leg(1)] });
  assert.equal(sent.statusText, "Confirmed");
});

test("names the counterparty as precisely as possible", () => {
  const address = `ZxAAAAAA${"x".repeat(40)}BBBBBBBB`;
  const contact = { id: "", createdAt: 0, updatedAt: 0, name: "", address: "", alias: "" };
  state.contacts = [
    { ...contact, name: "Anna", alias: "anna" },
    { ...contact, name: "Bob", address: "ZxBob" },
  ];
  // A contact found by address wins over one found by alias, while the alias shown is the
  // transfer's own. In the fourth case the alias is empty and must not match Bob, whose alias is
  // empty too.
  const cases: [Transfer, string][] = [
    [{ remote_addresses: ["ZxBob"], remote_aliases: ["anna"] }, "Bob @anna"],
    [{ remote_addresses: [address], remote_aliases: ["@anna"] }, "Anna @anna"],
    [{ remote_addresses: [address], remote_aliases: ["carl"] }, "@carl"],
    [{ remote_addresses: [address], remote_aliases: [""] }, "ZxAAAAAA…BBBBBBBB"],
    [{}, "Unknown"],
  ];
  for (const [transfer, expected] of cases) assert.equal(model(transfer).counterparty, expected);
});

test("a payment to an exchange shows the address that was paid, and that address's contact", async () => {
  const paid = `iZAAAAAA${"x".repeat(40)}BBBBBBBB`;
  await startWithKeptItems({
    zuderud_eviduv_tx_recipients: JSON.stringify({ a1: { address: paid, alias: "", ts: 1 } }),
  });
  const contact = { id: "", createdAt: 0, updatedAt: 0, alias: "" };
  const transfer = { tx_hash: "a1", remote_addresses: ["ZxExchange"], subtransfers: [leg(1)] };
  const read = () => pick(model(transfer), "counterparty", "counterpartyAddress");
  // The recorded address replaces the one that the wallet reports, which lacks what was typed for
  // the exchange.
  assert.deepEqual(read(), ["iZAAAAAA…BBBBBBBB", paid]);
  state.contacts = [{ ...contact, name: "Exchange", address: "ZxExchange" }];
  // The name may come from the reported address as long as the paid one has no contact, but the
  // address shown stays the paid one.
  assert.deepEqual(read(), ["Exchange", paid]);
  state.contacts.push({ ...contact, name: "My deposits", address: paid });
  assert.deepEqual(read(), ["My deposits", paid]);
});

test("a payment to or from a provider names its order, and a Direct Deposit the coin that was deposited", async () => {
  const zavar = { provider: "zavar", direction: "in" };
  const deposit = { ...zavar, swapId: "z1", fromText: "0.001 BTC", toText: "$300.00 qUSD" };
  const refs = {
    paid: { provider: "exolix", swapId: "e1", direction: "out" },
    converted: deposit,
    waiting: { ...deposit, fromText: "1,200.5 USDT", toAmount: 1200.5, ts: Date.now() },
    // From an order that was made in the wallet.
    exchanged: { ...zavar, swapId: "z2" },
  };
  // The waiting order isn't tied to a transaction yet, so it is stored under its order ID, unlike
  // the others, whose keys are transaction hashes.
  const { waiting, ...known } = refs;
  await startWithKeptItems({
    zuderud_eviduv_tx_swaps: JSON.stringify({ ...known, "order:z3": { ...waiting, swapId: "z3" } }),
  });
  const now = Math.floor(Date.now() / 1000);
  const qusd = (amount: number) => income(amount, QUSD_ASSET_ID);
  // The order of the cases matters. The waiting order expects 1200.5, and 12,005,000 / 10^4 =
  // 1,200.5 qUSD. "ionic" has that amount but also an outgoing leg, and "other" is off by 3 qUSD,
  // so the order is still free when "found" claims it. "second" then comes too late. For
  // "converted", the qUSD received replaces the quoted $300.00, which is shown only when the
  // transfer holds no qUSD.
  const cases: [hash: string, legs: object[], type: string, amount: string, swapId: string][] = [
    ["paid", [leg(10 ** 12)], "sent", "1 ZANO", "e1"],
    ["converted", [qusd(2_999_900)], "swap", "BTC (0.001) → $299.99 qUSD", "z1"],
    ["converted", [income(1)], "swap", "BTC (0.001) → $300.00 qUSD", "z1"],
    ["exchanged", [qusd(50_000)], "received", "5 qUSD", "z2"],
    // A swap on the Zano chain itself isn't a provider's payout.
    ["ionic", [qusd(12_005_000), leg(10 ** 12)], "swap", "1 ZANO → 1,200.5 qUSD", ""],
    ["other", [qusd(12_035_000)], "received", "1,203.5 qUSD", ""],
    ["found", [qusd(12_005_000)], "swap", "USDT (1,200.5) → $1,200.50 qUSD", "z3"],
    ["second", [qusd(12_005_000)], "received", "1,200.5 qUSD", ""],
  ];
  for (const [tx_hash, subtransfers, ...expected] of cases) {
    const built = model({ tx_hash, subtransfers, timestamp: now });
    assert.deepEqual(pick(built, "type", "amountText", "swapId"), expected, tx_hash);
    assert.ok(built.searchText.includes(built.swapId));
  }
});

test("a search covers the text of the row and of its details", () => {
  const transfer = {
    tx_hash: "ABC1",
    remote_addresses: ["ZxOne", "ZxTwo"],
    remote_aliases: ["carl"],
    comment: "For\r\nLunch",
    subtransfers_by_pid: [{ payment_id: " " }, { payment_id: "1dfe" }],
  };
  // The text is in lower case with line breaks turned into spaces. The blank payment ID is
  // skipped, and the dash at the end is the amount of a transfer without legs.
  assert.equal(model(transfer).searchText, "abc1 zxone carl 1dfe zxone zxtwo carl for lunch —");
});

test("finds a payment by its amount and date, as the row shows them", (t) => {
  // The reset before each test doesn't cover the search text, which would otherwise filter later
  // tests.
  t.after(() => (state.historySearch = ""));
  const payment = model({
    subtransfers: [leg(22_000_000, QUSD_ASSET_ID)],
    timestamp: 1_790_000_000,
  });
  const { amountText, date } = payment;
  assert.equal(amountText, "2,200 qUSD");
  // A formatted date can contain special spaces that nobody types, so a search with plain ones has
  // to match as well.
  const typedDate = date.replaceAll(/\s/g, " ");
  for (const found of [
    amountText,
    "2200",
    "2,2",
    "−2,200 QUSD",
    "-2200",
    date,
    typedDate,
    typedDate.slice(0, 6),
  ]) {
    state.historySearch = found;
    assert.ok(matchesHistoryFilters(payment), found);
  }
  state.historySearch = "2300 qUSD";
  assert.ok(!matchesHistoryFilters(payment));
});
