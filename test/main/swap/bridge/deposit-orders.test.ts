import { standIn } from "./page-road.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { NATIVE_PROVIDER_SITE } from "../../../../app/contract/native-provider.js";
import type { SwapOrderReply, SwapStatus } from "../../../../app/contract/records/swap.js";
import { formatAddress } from "../../../../peers/zano-address.js";
import { request } from "../../../support/request.js";
import { wish } from "./support.js";

const provider = "dazodadorozur";
/**
 * Two well-formed addresses that differ, so that a reply bound to the wrong one can be told from a
 * reply bound to the user's.
 */
const OWN = formatAddress(Buffer.alloc(64, 1));
const OTHER = formatAddress(Buffer.alloc(64, 2));
const UUID = "01234567-89ab-4cde-8f01-23456789abcd";
const TXID = "ab".repeat(32);

/**
 * Gives the order on success and the whole failed answer otherwise. That is why callers either
 * cast the result or pass it to errorOf.
 */
async function create(coin: string, amount: number, withdrawalAddress: string) {
  const order = { ...wish(`${coin}/${coin} QUSD/ZANO`, amount), provider, withdrawalAddress };
  const answer = await request("swap2:create", { ...order, amount: String(amount) });
  return answer.ok ? (answer.data as SwapOrderReply) : answer;
}

async function statusOf(id: string) {
  const answer = await request("swap2:status", { provider, id });
  return answer.ok ? (answer.data as SwapOrderReply) : answer;
}

/**
 * Null means that the request succeeded, so comparing the result with a message also fails when an
 * order was created by mistake.
 */
const errorOf = (answer: object) => ("error" in answer ? answer.error : null);

test("each coin deposit gets its own address, and pays to the address behind an alias", async () => {
  standIn.answers["/wallet-query-address"] = () => ({ payload: { address: OWN, alias: "ann" } });
  const monero = (await create("XMR", 0.5, " @ann ")) as SwapOrderReply;
  const { depositAddress, amount, amountTo, payoutAddress, payoutAsset, status } = monero;
  // The id has to be enough to find the deposit again later. For Monero it carries a 16-digit
  // hexadecimal payment id, while the Bitcoin id below carries the address itself.
  assert.match(monero.id, /^coin:xmr:[0-9a-f]{16}$/);
  // The alias was given with spaces around it, yet the order holds the address that the bridge
  // named for it. 0.5 XMR for 80 qUSD is a rate of 160.
  assert.deepEqual(
    { amount, amountTo, payoutAddress, payoutAsset, status },
    { amount: 0.5, amountTo: 80, payoutAddress: OWN, payoutAsset: "QUSD", status: "waiting" },
  );
  assert.equal(monero.depositUri, `monero:${depositAddress}?tx_amount=0.5`);
  // At 160 qUSD per XMR the lower bound is worth about 5.15 qUSD, some 3% above the 5 qUSD under
  // which a payment isn't converted.
  assert.equal(
    monero.depositNotice,
    "Send one payment between 0.032216494846 and 9.7 XMR, and use this address for this swap only." +
      " A payment worth less than 5 qUSD isn't converted. The qUSD amount is set when the payment confirms.",
  );

  const bitcoin = (await create("BTC", 0.01, OWN)) as SwapOrderReply;
  assert.equal(bitcoin.id, `coin:btc:${bitcoin.depositAddress}`);
  // No range follows "one payment" here, unlike in the Monero notice.
  assert.match(bitcoin.depositNotice!, /^Send one payment, and use this address/);
});

test("Zcash comes with a second address for old senders, if it is a valid one", async () => {
  // A coin is off unless the status lists it, so ZEC has to be switched on before an order can be
  // made.
  standIn.answers["/status"] = () => ({ coinDeposits: ["ZEC"], coinPayouts: [] });
  standIn.market.coins.ZEC = { price: 40, networkFee: 0, limits: {} };
  const issue = standIn.answers["/zec/deposit-address"]!;
  const good = "t1Hsc1LR8yKnbbe3twRp88p6vFfC5t7DLbs";
  // The second address differs in the case of one letter. Base58 is case-sensitive, so its
  // checksum no longer fits.
  for (const transparentAddress of [good, good.replace("Hsc", "HsC")]) {
    standIn.answers["/zec/deposit-address"] = (given, asked) => ({
      payload: { ...(issue(given, asked).payload as object), transparentAddress },
    });
    const order = (await create("ZEC", 1, OWN)) as SwapOrderReply;
    // A bad second address is dropped without failing the order, because the main address still
    // works by itself.
    assert.equal(order.depositAltAddress, transparentAddress === good ? good : undefined);
    assert.equal(order.depositUri, `zcash:${order.depositAddress}?amount=1`);
  }
});

test("credits qUSD only to a Zano address, whether or not the bridge can check it", async () => {
  const noAddress = "DazodadOrozur: qUSD can only be credited to a Zano address.";
  standIn.failures["/wallet-query-address"] = "resets";
  // With the bridge out of reach, the alias can't be resolved. The other value is the user's
  // address with its last character changed: to 2 if it was 1, and to 1 otherwise, so it always
  // differs. It has to be caught without the bridge's help.
  for (const given of ["@ann", `${OWN.slice(0, -1)}${OWN.endsWith("1") ? 2 : 1}`]) {
    assert.equal(errorOf(await create("XMR", 1, given)), noAddress);
  }
  // Silence from the bridge doesn't block a well-formed address, but the clear refusal set next
  // does.
  assert.ok("id" in (await create("XMR", 1, OWN)));
  standIn.failures["/wallet-query-address"] = { status: 400, message: "No such wallet" };
  const refused = "DazodadOrozur can't credit that Zano address.";
  assert.equal(errorOf(await create("XMR", 1, OWN)), refused);
  // Of the four attempts only the accepted one asked for a deposit address, so the destination is
  // checked before an address is issued.
  assert.equal(standIn.countRequests("/xmr/deposit-address"), 1);
});

test("never shows an address that isn't the coin's, or isn't bound to the user's", async () => {
  const issue = standIn.answers["/xmr/deposit-address"]!;
  const asked = { id: "", query: new URLSearchParams() };
  const bound = { zanoAddress: OWN, destinationAsset: "QUSD" };
  // A genuine Bitcoin reply bound to the right user. Spread over the Monero reply below, it leaves
  // the coin of the address as the thing that's wrong.
  const bitcoin = standIn.answers["/btc/deposit-address"]!(bound, asked).payload as object;
  for (const changes of [
    { zanoAddress: OTHER },
    { destinationAsset: "ZANO" },
    { paymentId: "0123456789abcdef" },
    { status: "SOON" },
    bitcoin,
  ]) {
    // The original reply is built from the actual request and then changed, so each round differs
    // from a good reply just by the fields in that row.
    standIn.answers["/xmr/deposit-address"] = (given) => ({
      payload: { ...(issue(given, asked).payload as object), ...changes },
    });
    assert.equal(
      errorOf(await create("XMR", 1, OWN)),
      "The Monero deposit address could not be verified. Do not send anything to it — try again.",
    );
  }
});

test("follows coins until the qUSD for them have arrived", async () => {
  const { coinDeposits } = standIn.orders;
  const open = async () => {
    const { id } = (await create("XMR", 1, OWN)) as SwapOrderReply;
    // Turns the order id into the key of the bridge's record: "coin:xmr:ab" becomes "xmr/ab". The
    // test edits that very object, so the next status request sees the change.
    return { id, deposit: coinDeposits.get(id.slice("coin:".length).replace(":", "/"))! };
  };
  const { id, deposit } = await open();
  const settled = (fields: object) => ({ settlements: [{ qusdCredit: 159, ...fields }] });
  const paid = settled({ paid: true, swapUuid: UUID });
  const tooSmall = "The Monero payment was under the minimum, so it wasn't converted to qUSD.";
  const failed = "The qUSD credit for this Monero payment failed (bridge status -1).";
  type Case = [SwapStatus, amountTo: number, deposit: object, credit?: object, reason?: string];
  // The rows build on each other, so their order matters. Fields are merged into one deposit
  // record, and the transaction ID from the second row is still there when the later failures
  // quote it. The amount is the settlement's 159 until the finished credit reports 158.5.
  const cases: Case[] = [
    ["waiting", 0, {}],
    ["confirming", 0, { status: "SEEN", receivedXmr: 1, txid: TXID }],
    ["exchanging", 0, { status: "CONFIRMED" }],
    ["failed", 0, settled({ paid: false }), undefined, tooSmall],
    // It was converted, whatever happened to the uuid.
    ["exchanging", 159, settled({ paid: true, swapUuid: 7 })],
    ["exchanging", 159, paid],
    // A small payment came first, to test the address.
    ["exchanging", 159, { settlements: [{ paid: false }, ...paid.settlements] }],
    ["exchanging", 159, paid, { status: 0 }],
    ["sending", 159, paid, { status: -5 }],
    ["failed", 159, paid, { status: -1 }, failed],
    ["success", 158.5, paid, { status: 3, amount: "158.5", zanoTxid: "cd" }],
  ];
  for (const [status, amountTo, fields, credit, reason] of cases) {
    Object.assign(deposit, fields);
    if (credit) standIn.orders.settlements.set(UUID, { ...credit });
    const order = (await statusOf(id)) as SwapOrderReply;
    // A status reply leaves the deposit address empty, even while the order is still waiting.
    assert.deepEqual([order.status, order.amountTo, order.depositAddress], [status, amountTo, ""]);
    const ask = ` Contact DazodadOrozur support (${NATIVE_PROVIDER_SITE}). Nobody there needs your seed phrase. Quote this transaction ID:`;
    // Without a reason both sides are undefined, so this also checks that orders that haven't
    // failed carry no failure text.
    assert.equal(order.failureMessage, reason && reason + ask);
    assert.equal(order.supportRef, reason && TXID);
    if (status === "success") assert.ok(order.explorerUrl.endsWith("/transaction/cd"));
  }

  // The record belongs to another deposit.
  Object.assign(deposit, (await open()).deposit);
  const unreadable = "DazodadOrozur returned an unreadable Monero deposit record";
  // The record found under the first id now describes the second deposit. Reporting its progress
  // would show the user somebody else's payment, so it counts as unreadable.
  assert.equal(errorOf(await statusOf(id)), unreadable);
  // In turn: no identifier, an empty one, no coin, and a coin that isn't offered.
  for (const bad of ["coin:xmr", "coin:xmr:", "coin::1", "coin:doge:1"]) {
    const malformed = "DazodadOrozur: malformed coin deposit id";
    assert.equal(errorOf(await statusOf(bad)), malformed, bad);
  }
});

test("follows a deposit signed on Ethereum by its uuid", async () => {
  const id = `dep:${UUID}`;
  // The test above stored a settlement under the same uuid. It has to go, since "waiting" is the
  // status of a uuid that the bridge has no settlement for.
  standIn.orders.settlements.delete(UUID);
  assert.equal(errorOf(await statusOf("dep:")), "DazodadOrozur: missing deposit uuid");
  assert.equal(((await statusOf(id)) as SwapOrderReply).status, "waiting");
  const settlement = { status: 3, amount: "250.5", zanoTxid: "cd" };
  // A settlement that names no asset counts as qUSD, and the name is matched whatever its case.
  for (const [asset, payoutAsset] of [
    [undefined, "QUSD"],
    ["zano", "ZANO"],
  ]) {
    standIn.orders.settlements.set(UUID, { ...settlement, asset });
    const order = (await statusOf(id)) as SwapOrderReply;
    const told = [order.status, order.amountTo, order.payoutAsset, order.payoutHash];
    assert.deepEqual(told, ["success", 250.5, payoutAsset, "cd"]);
  }
  // A bridge that can't answer must not look like one that has seen no deposit.
  for (const failure of ["resets", { status: 502 }, { body: "<html>Sign in</html>" }] as const) {
    standIn.failures["/zano-side-uuid"] = failure;
    assert.ok(errorOf(await statusOf(id)), JSON.stringify(failure));
  }
});
