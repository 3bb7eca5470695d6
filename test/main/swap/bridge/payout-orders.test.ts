import { standIn } from "./page-road.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { NATIVE_PROVIDER_SITE } from "../../../../app/contract/native-provider.js";
import type { SwapOrderReply, SwapSide } from "../../../../app/contract/records/swap.js";
import { QUSD_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import { formatAddress } from "../../../../peers/zano-address.js";
import type { SwapSession } from "../../../../peers/stablecoin-bridge/orders.js";
import { request } from "../../../support/request.js";
import { wish } from "./support.js";

const provider = "dazodadorozur";
const TRON = "TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t";
const ETHEREUM = "0x5aAeb6053F3E94C9b9A09f33669435E7Ef1BeAed";
const BITCOIN = "1A1zP1eP5QGefi2DMPTfTL5SLmv7DivfNa";
const MONERO =
  "44AFFq5kSiGBoZ4NMDwYtN18obc8AemS33DBLWs3H7otXft3XjrpDtQGv7SqSsaBYBb98uNbr2VBBEt7f2wfn3RVGQBEP3A";
const MINUTE_MS = 60_000;

/**
 * The amount travels as a string, which replaces the number from wish. A refusal is returned as
 * the whole answer instead of being thrown, so callers tell the two results apart by looking for
 * "id" or "error".
 */
async function create(pair: string, amount: number, address: string, side: SwapSide = "send") {
  const order = { ...wish(pair, amount), provider, amount: String(amount), side };
  const answer = await request("swap2:create", { ...order, withdrawalAddress: address });
  return answer.ok ? (answer.data as SwapOrderReply) : answer;
}

/**
 * For tests that need an order to exist: a refusal stops them here, with the refusal's text in the
 * message, instead of later at a missing field.
 */
async function orderOf(...given: Parameters<typeof create>): Promise<SwapOrderReply> {
  const order = await create(...given);
  assert.ok("id" in order, JSON.stringify(order));
  return order;
}

/**
 * The hash is the deposit that the caller already knows of. Most tests leave it out, so that the
 * application has to find the deposit through the order's payment ID.
 */
async function statusOf(id: string, depositHash = "") {
  const answer = await request("swap2:status", { provider, id, depositHash });
  return answer.ok ? (answer.data as SwapOrderReply) : answer;
}

test("an order for qUSD is priced, bound to the user's address, and has an address to pay to", async () => {
  const usdc = "0xa0b86991c6218b36c1d19d4a2e9eb0ce3606eb48";
  const fee = { bridgeFee: 11.36, bridgeFeeAsset: "USDT" };
  // Sending divides by 1.002, so 100.2 qUSD become 100, and on Tron the flat fee of 11.36 then
  // leaves 88.64. Receiving goes backwards and rounds the deposit up: (100 + 11.36) × 1.002 =
  // 111.58272 becomes 111.5828, which is why 100.0001 arrives instead of exactly 100.
  const cases: [Parameters<typeof create>, route: string[], order: Partial<SwapOrderReply>][] = [
    [
      ["QUSD/ZANO USDT/TRX", 100.2, ` ${TRON} `],
      ["TRON", TRON, TRON],
      { amount: 100.2, amountTo: 88.64, ...fee },
    ],
    [
      ["QUSD/ZANO USDT/TRX", 100, TRON, "receive"],
      ["TRON", TRON, TRON],
      { amount: 111.5828, amountTo: 100.0001, ...fee },
    ],
    [
      ["QUSD/ZANO USDC/ETH", 100.2, ETHEREUM],
      ["ETHEREUM", ETHEREUM.toLowerCase(), usdc],
      { amount: 100.2, amountTo: 100 },
    ],
    [
      ["QUSD/ZANO USDC/ETH", 50, ETHEREUM.toLowerCase(), "receive"],
      ["ETHEREUM", ETHEREUM.toLowerCase(), usdc],
      { amount: 50.1, amountTo: 50 },
    ],
    [
      ["QUSD/ZANO XMR/XMR", 160, MONERO],
      ["MONERO", MONERO, "XMR"],
      { amount: 160, amountTo: 0.9999, payoutAsset: "XMR" },
    ],
  ];
  for (const [given, [chain, account, asset], expected] of cases) {
    const order = await orderOf(...given);
    // The log grows with every case, so only the last route request belongs to this one. The exact
    // comparison shows that the account was trimmed, or put in lower case for Ethereum, before it
    // was sent, and that no amount goes along.
    const asked = standIn.requests.findLast(({ route }) => route === "/initiate-swap-route");
    assert.deepEqual(asked, {
      route: "/initiate-swap-route",
      given: {
        destinationChain: chain,
        destinationAccount: account,
        destinationAsset: asset,
        sourceAsset: QUSD_ASSET_ID,
      },
    });
    // Sixteen hex digits of payment ID, then the creation time in milliseconds, which has 13
    // digits.
    assert.match(order.id, /^[0-9a-f]{16}\|\d{13}$/);
    const { depositAddress, payoutAddress, status, amount, amountTo } = order;
    // The payment ID inside the deposit address must be the one in the order ID, because deposits
    // are later looked up by it.
    assert.equal(depositAddress, formatAddress(Buffer.alloc(64, 7), order.id.slice(0, 16)));
    assert.deepEqual([payoutAddress, status], [account, "waiting"]);
    const { bridgeFee, bridgeFeeAsset, payoutAsset } = order;
    const told = { amount, amountTo: Number(amountTo.toFixed(4)) };
    // A fee or payout asset is added only when the order has one. An order that shows a fee where
    // its row expects none therefore fails the comparison.
    const extra = {
      ...(bridgeFee && { bridgeFee, bridgeFeeAsset }),
      ...(payoutAsset && { payoutAsset }),
    };
    assert.deepEqual({ ...told, ...extra }, expected);
  }
});

test("opens no route for an order that can't be paid out", async () => {
  const lost = "sent to a wrong address can't be recovered.";
  const signed =
    "DazodadOrozur: depositing USDT/USDC must be signed from your own Ethereum wallet, not created as an order";
  // The altered Ethereum and Tron addresses differ from good ones only in the case of one letter,
  // so the checksum has to catch them and not the shape. The amounts 20 and 19 lie below the
  // minimums of 23 for Tron and 20 for Bitcoin. A negative amount is reported in the same words as
  // zero.
  const cases: [Parameters<typeof create>, error: string][] = [
    [["USDC/ETH ZANO/ZANO", 10, "Zx"], signed],
    [["QUSD/ZANO DOGE/DOGE", 10, "D"], "DazodadOrozur: QUSD/ZANO to DOGE/DOGE is not supported"],
    [["QUSD/ZANO USDC/ETH", -1, ETHEREUM], "DazodadOrozur: a zero amount is not supported"],
    [["QUSD/ZANO USDC/ETH", 100, " "], "DazodadOrozur: a payout address is required"],
    [
      ["QUSD/ZANO USDC/ETH", 100, ETHEREUM.replace("aAeb", "aaeb")],
      "The address fails its EIP-55 checksum — at least one character is wrong. Re-copy the address from the source.",
    ],
    [
      ["QUSD/ZANO USDT/TRX", 100, TRON.replace("NHqj", "NHqJ")],
      `That isn't a valid Tron address (it should start with T). USDT ${lost}`,
    ],
    [
      ["QUSD/ZANO BTC/BTC", 100, MONERO],
      `That isn't a valid Bitcoin address (it should start with bc1, 1 or 3). BTC ${lost}`,
    ],
    [
      ["QUSD/ZANO USDT/TRX", 20, TRON],
      "A Tron payout has to clear the flat bridge fee. Send at least 23 qUSD or pay out on Ethereum instead.",
    ],
    [["QUSD/ZANO BTC/BTC", 19, BITCOIN], "The minimum for a Bitcoin payout is 20 qUSD."],
    [
      ["QUSD/ZANO ZEC/ZEC", 100, "t1Hsc1LR8yKnbbe3twRp88p6vFfC5t7DLbs"],
      "DazodadOrozur has paused Zcash payouts. Try again later.",
    ],
  ];
  for (const [given, error] of cases) {
    const answer = await create(...given);
    assert.equal("error" in answer && answer.error, error);
  }
  // One count covers all rows, so none of them may get as far as opening a route. It relies on a
  // log that starts empty, since the test above opens five routes.
  assert.equal(standIn.countRequests("/initiate-swap-route"), 0);
});

test("never shows an address from which the bridge couldn't tell whose qUSD they are", async () => {
  const paymentId = "0123456789abcdef";
  const integratedAddress = formatAddress(Buffer.alloc(64, 7), paymentId);
  // In turn: both fields, but one level too deep; no address; no payment ID; an address that
  // carries no payment ID; and an address that is one character short. Each must end in the same
  // error, because a deposit to such an address couldn't be matched to a payout.
  for (const reply of [
    { payload: { paymentId, integratedAddress } },
    { paymentId },
    { integratedAddress },
    { paymentId, integratedAddress: formatAddress(Buffer.alloc(64, 7)) },
    { paymentId, integratedAddress: integratedAddress.slice(0, -1) },
  ]) {
    standIn.answers["/initiate-swap-route"] = () => reply;
    const answer = await create("QUSD/ZANO USDC/ETH", 100, ETHEREUM);
    assert.equal(
      "error" in answer && answer.error,
      "DazodadOrozur did not return a deposit address",
    );
  }
});

test("follows an order from its deposit to its payout", async () => {
  const { id } = await orderOf("QUSD/ZANO USDC/ETH", 100, ETHEREUM);
  const [paymentId, createdAt] = id.split("|") as [string, string];
  // Times count from the creation time inside the order ID, so a negative one is a deposit that
  // seems older than its order.
  const receive = (at: number) =>
    standIn.orders.receive(paymentId, { qusd: 100, at: Number(createdAt) + at });
  assert.equal((await statusOf(id)).status, "waiting");
  // Eleven minutes before the order is too old to be its deposit, while nine minutes still counts
  // below. The tolerance ends somewhere between the two.
  receive(-11 * MINUTE_MS);
  assert.equal((await statusOf(id)).status, "waiting");

  // The user's clock is ahead.
  const session = receive(-9 * MINUTE_MS);
  const { depositTxId } = session;
  const seen = (await statusOf(id)) as SwapOrderReply;
  assert.deepEqual([seen.status, seen.amount, seen.depositHash], ["confirming", 100, depositTxId]);
  assert.ok(seen.explorerUrl.endsWith(`/transaction/${depositTxId}`));

  Object.assign(session, { status: 3, deliveredAmount: "99700000", counterChainTxId: "0xabc" });
  const paid = (await statusOf(id)) as SwapOrderReply;
  assert.deepEqual([paid.status, paid.amountTo, paid.payoutHash], ["success", 99.7, "0xabc"]);
  assert.ok(paid.explorerUrl.endsWith("/tx/0xabc"));
  // A placeholder instead of a hash must not be shown or built into a link, so the link falls back
  // to the deposit's.
  session.counterChainTxId = "<HIDDEN>";
  const hidden = (await statusOf(id)) as SwapOrderReply;
  assert.deepEqual([hidden.payoutHash, hidden.explorerUrl], ["", seen.explorerUrl]);

  // A page instead of data, or a broken connection, says nothing about the order. It has to give
  // an error and not a state such as "waiting" or "failed".
  standIn.failures["/swap-route"] = { body: "<html>Log in</html>" };
  assert.ok("error" in (await statusOf(id)));
  standIn.failures["/swap-route"] = "resets";
  assert.ok("error" in (await statusOf(id)));
});

test("an earlier payment to the same address never counts for a new order", async () => {
  const address = `0x${"12".repeat(20)}`;
  const [paymentId] = (await orderOf("QUSD/ZANO USDC/ETH", 30, address)).id.split("|");
  const pay = (qusd: number) => standIn.orders.receive(paymentId!, { qusd, at: Date.now() });
  // This deposit is made and paid out moments before the next order. That is well within the
  // tolerance for a wrong clock, so its time alone can't rule it out.
  pay(30).status = 3;
  const { id } = await orderOf("QUSD/ZANO USDC/ETH", 1000, address);
  // The same payout address gives the same payment ID, which therefore can't tell the two orders
  // apart.
  assert.ok(id.startsWith(`${paymentId}|`));
  const { status, depositHash } = (await statusOf(id)) as SwapOrderReply;
  assert.deepEqual([status, depositHash], ["waiting", ""]);
  const { depositTxId } = pay(1000);
  const seen = (await statusOf(id)) as SwapOrderReply;
  assert.deepEqual([seen.amount, seen.depositHash], [1000, depositTxId]);

  // Not knowing about earlier orders must not keep the user from a new one.
  standIn.failures["/swap-route"] = "resets";
  await orderOf("QUSD/ZANO USDC/ETH", 50, address);
});

test("orders that pay out to the same address each follow their own deposit", async () => {
  const address = `0x${"34".repeat(20)}`;
  const open = async () => (await orderOf("QUSD/ZANO USDC/ETH", 100, address)).id;
  // Three orders with the same address, amount and payment ID. What distinguishes them is the hash
  // noted for one and the deposits that the others have already taken.
  const [elsewhere, own, unpaid] = [await open(), await open(), await open()];
  const paymentId = own.split("|")[0]!;
  const pay = (qusd: number, hash?: string) =>
    standIn.orders.receive(paymentId, { qusd, at: Date.now(), hash });
  const follow = async (id: string, depositHash?: string) => {
    const { status, depositHash: followed } = (await statusOf(id, depositHash)) as SwapOrderReply;
    return [status, followed];
  };

  // This wallet pays for one of them, and another order's page is the first to ask.
  const hash = "5a".repeat(32);
  const name = { provider, orderId: own };
  const begun = await request("swap:payBegin", name);
  assert.ok(begun.ok);
  // Records that this wallet paid for the order "own", and with which transaction.
  await request("swap:payEnd", { ...name, token: begun.token, outcome: "sent", txId: hash });
  // The bridge hasn't seen the transaction yet, so even the order with a known hash is still
  // waiting.
  assert.deepEqual(await follow(own, hash), ["waiting", ""]);
  // The noted payment arrives and fails. Although "elsewhere" asks first, it must not take a
  // deposit that is known to be another order's.
  pay(200, hash).status = -1;
  assert.deepEqual(await follow(elsewhere), ["waiting", ""]);
  const other = pay(100);
  assert.deepEqual(await follow(elsewhere), ["confirming", other.depositTxId]);
  other.status = 3;
  // The deposit of 100 fits this order equally well, but "elsewhere" already follows it, so
  // nothing is left for this one.
  assert.deepEqual(await follow(unpaid), ["waiting", ""]);
  // The hash decides here and not the amount: 200 arrived for an order of 100.
  assert.deepEqual(await follow(own, hash), ["failed", hash]);

  // Another deposit and a restart change nothing.
  const last = pay(50);
  const restarted = standIn.connect();
  // The new instance is asked about all three at once, and each must still be given its own
  // deposit.
  const followed = [elsewhere, own, unpaid].map(async (id) => {
    const { status, depositHash } = await restarted.status(id, id === own ? hash : "");
    return [status, depositHash];
  });
  assert.deepEqual(await Promise.all(followed), [
    ["success", other.depositTxId],
    ["failed", hash],
    ["confirming", last.depositTxId],
  ]);
});

test("an order doesn't take the deposit that another one waits for", async () => {
  const address = `0x${"78".repeat(20)}`;
  const open = async (qusd: number) => (await orderOf("QUSD/ZANO USDC/ETH", qusd, address)).id;
  const [large, small] = [await open(200.2), await open(100)];
  const pay = (qusd: number) =>
    standIn.orders.receive(large.split("|")[0]!, { qusd, at: Date.now() }).depositTxId;
  const follow = async (id: string) => ((await statusOf(id)) as SwapOrderReply).depositHash;
  // The smaller order asks first. The deposit matches the larger order's 200.2 exactly, so the
  // smaller one has to leave it alone.
  const first = pay(200.2);
  assert.equal(await follow(small), "");
  assert.equal(await follow(large), first);
  // An exchange has deducted its fee.
  const second = pay(99);
  assert.equal(await follow(small), second);
});

test("ignores what the bridge says about another deposit", async () => {
  const { id } = await orderOf("QUSD/ZANO USDC/ETH", 100, `0x${"56".repeat(20)}`);
  const session = standIn.orders.receive(id.split("|")[0]!, { qusd: 100, at: Date.now() });
  // The reply is plausible and even reports a finished payout, but its transaction is not the one
  // asked about. It must give an error instead of a false success.
  standIn.answers["/swap-session"] = () => ({
    payload: { ...session, depositTxId: "ee".repeat(32), status: 3 },
  });
  assert.ok("error" in (await statusOf(id)));
});

test("a payout that failed after the qUSD arrived says what to quote to support", async () => {
  const { id } = await orderOf("QUSD/ZANO USDC/ETH", 100, ETHEREUM);
  const session = standIn.orders.receive(id.split("|")[0]!, { qusd: 160, at: Date.now() });
  const held = (leg: string, status: number) =>
    `${leg} could not be completed (bridge status ${status}). Your qUSD was received by the bridge — contact DazodadOrozur support (${NATIVE_PROVIDER_SITE}). Nobody there needs your seed phrase. Quote this deposit ID:`;
  const byHand = `The Monero payout couldn't be completed automatically, so DazodadOrozur will finish it by hand (bridge status 41). Your qUSD was received — if the XMR hasn't arrived, contact DazodadOrozur support (${NATIVE_PROVIDER_SITE}). Nobody there needs your seed phrase. Quote this deposit ID:`;
  // Each row overwrites the same session, and the undefined chain really clears the one before it.
  // The chain's name is recognized in either case, and without one the message speaks of "The
  // payout". Not every negative status is a failure: -5 still counts as sending.
  const cases: [Partial<SwapSession>, status: string, failureMessage?: string][] = [
    [{ destinationChain: "TRON", status: -3 }, "failed", held("The Tron payout", -3)],
    [{ destinationChain: "monero", status: -1 }, "failed", held("The Monero payout", -1)],
    [{ destinationChain: undefined, status: -1 }, "failed", held("The payout", -1)],
    [{ destinationChain: "MONERO", status: 41 }, "failed", byHand],
    [{ destinationChain: "MONERO", status: -5 }, "sending"],
  ];
  for (const [fields, status, failureMessage] of cases) {
    Object.assign(session, fields);
    const order = (await statusOf(id)) as SwapOrderReply;
    assert.deepEqual([order.status, order.failureMessage], [status, failureMessage]);
    // With no failure message the expected value is undefined, so this also checks that an order
    // still being sent offers nothing to quote.
    assert.equal(order.supportRef, failureMessage && session.depositTxId);
  }
});

test("reads a delivered amount of coin in the unit that makes sense", async () => {
  const { id } = await orderOf("QUSD/ZANO XMR/XMR", 160, MONERO);
  const session = standIn.orders.receive(id.split("|")[0]!, { qusd: 160, at: Date.now() });
  // 160 qUSD buy about 1 XMR, which settles the unit. 990000 is 0.99 with six decimals, and
  // 990000000000 is 0.99 with twelve, whereas six would make it 990000 XMR. An amount that is tiny
  // in both units, or empty, reads as 0.
  const cases = { "990000": 0.99, "990000000000": 0.99, "99": 0, "": 0 };
  for (const [deliveredAmount, amount] of Object.entries(cases)) {
    Object.assign(session, { status: 3, deliveredAmount });
    assert.equal(((await statusOf(id)) as SwapOrderReply).amountTo, amount);
  }
});
