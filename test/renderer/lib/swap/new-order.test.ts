/*
 * Checks how a provider's reply becomes an order's deposit, and how that deposit is then shown and
 * confirmed. The first tests lay a reply beside what the user asked for, and createSwapOrder
 * either fills in the order's deposit or refuses with a message. The later ones start from a
 * sample order that has its deposit and follow it through the card's instructions, its QR text and
 * the summary shown before paying.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  depositInstructions,
  payableAmount,
  swapPayoutDestination,
} from "../../../../app/renderer/lib/swap/order/deposit.js";
import { createSwapOrder } from "../../../../app/renderer/lib/swap/order/new-order.js";
import type { AskedSwap, SwapOrder } from "../../../../app/renderer/lib/swap/order/order.js";
import { depositPaymentSummary } from "../../../../app/renderer/lib/swap/order/payment-summary.js";
import { ADDRESS, BTC, CREATED_AT, PAYOUT, sampleOrder } from "./sample-order.js";

const ZANO_ADDRESS = `Zx${"1".repeat(95)}`;
const asked: AskedSwap = {
  side: "send",
  amount: "100",
  depositAmount: "100",
  payoutAmount: "2",
  rateType: "fixed",
  payoutAddress: PAYOUT,
  payoutExtraId: "",
};

/**
 * By default the reply agrees with the request, so a case names only what differs. The order
 * starts without a deposit, which means that any deposit found afterwards was put there by
 * createSwapOrder.
 */
function create(reply: object, request: Partial<AskedSwap> = {}, changes: Partial<SwapOrder> = {}) {
  const envelope = { depositAddress: ADDRESS, amount: 100, payoutAddress: PAYOUT, ...reply };
  const order = sampleOrder({ deposit: undefined, envelope, ...changes });
  return { order, result: createSwapOrder(order, { ...asked, ...request }) };
}

test("refuses an order that asks for more, pays less, or pays out elsewhere", () => {
  // Here the payout is what was entered and the deposit of 50 is only a quote, which may be
  // exceeded by 2%: 51 passes and 51.000001 is refused. Without a quoted deposit there is nothing
  // to compare, so the order is refused.
  const receive = { side: "receive", amount: "2", depositAmount: "50" } as const;
  // A text is the deposit amount of an accepted order, and a pattern is the message of a refusal.
  // An entered deposit of 100 may grow by 0.1%, so 100.1 passes and 100.1000001 doesn't. A quoted
  // payout of 2 may shrink by 1%, to 1.98. An amount of 0 counts as not named, and the asked
  // amount takes its place. An expiry may come in seconds as well as milliseconds.
  const cases: [reply: object, request: Partial<AskedSwap>, outcome: RegExp | string][] = [
    [{ amount: "100.1" }, {}, "100.1"],
    [{ amount: 99 }, {}, "99"],
    [{ amount: 0 }, {}, "100"],
    [{ amount: 0.1 + 0.2 }, {}, "0.3"],
    [
      { amount: "100.1000001" },
      {},
      /asks for 100.1000001 BTC, but you entered 100 BTC\. The wallet/,
    ],
    [{ amount: 51 }, receive, "51"],
    [{ amount: 0 }, receive, "50"],
    [{ amount: "51.000001" }, receive, /but its quote was 50 BTC/],
    [{ amount: 1 }, { ...receive, depositAmount: "" }, /^The quote from Exolix named no amount/],
    [{}, { amount: "" }, /could not be checked against what you entered/],
    [{ depositAddress: " " }, {}, /^Exolix created an order without a deposit address/],
    [{ amountTo: 2 }, {}, "100"],
    [{ amountTo: 0 }, {}, "100"],
    [{ amountTo: 1.98 }, {}, "100"],
    [{ amountTo: 1.98 }, { rateType: "float" }, "100"],
    [{ amountTo: 1.97990000123 }, {}, /pays out 1\.97990000 ETH, but its quote was 2 ETH\. The/],
    [{ expiresAt: CREATED_AT }, {}, /^This swap had already expired.* clock .* The wallet did not/],
    [{ expiresAt: CREATED_AT / 1000 + 1 }, {}, "100"],
    [{ depositExtraId: 7 }, {}, /^Exolix asks for a memo\/tag with this deposit.*can't attach/],
    [{ amount: 50, amountTo: 1 }, receive, /pays out 1 ETH, but you entered 2 ETH/],
    [{ amountTo: 1 }, { payoutAmount: "" }, "100"],
    [{ payoutAddress: "" }, {}, "100"],
    [{ payoutAddress: `0x${PAYOUT.slice(2).toUpperCase()}` }, {}, "100"],
    [{ payoutAddress: `ethereum:${PAYOUT}` }, {}, "100"],
    [
      { payoutAddress: "1BoatSLRHtKNngkdXEeobR76b53LETtpyT" },
      {},
      /pays out to 1Boat.*you entered 0x/,
    ],
    [{ payoutAddress: ZANO_ADDRESS }, { payoutAddress: "@alias" }, /pays out to Zx/],
    [{}, { payoutAddress: "" }, /which is not an address you entered/],
  ];
  for (const [reply, request, outcome] of cases) {
    const { order, result } = create(reply, request);
    const name = JSON.stringify([reply, request]);
    if (typeof outcome === "string") {
      assert(result.ok, name);
      assert.equal(order.deposit?.amount, outcome, name);
    } else {
      assert(!result.ok, name);
      assert.match(result.message, outcome);
      // A refused order must stay without a deposit, so that there is nothing on it to pay.
      assert.equal(order.deposit, undefined);
    }
  }
});

test("an order that is paid from another wallet may ask for a memo", () => {
  // With the sample's own direction the same memo is refused above, because this wallet can't
  // attach one. The number 7 is stored as text.
  for (const direction of ["in", "through"]) {
    const { order } = create({ depositExtraId: 7 }, {}, { direction });
    assert.equal(order.deposit?.extraId, "7");
  }
});

test("a fixed rate promises what the order itself pays out, not what the form showed", () => {
  // The float pair has no second element, so its expected payout amount is undefined: a floating
  // rate promises nothing. The quote was 2, and 1.99 lies within the 1% allowed.
  for (const [rateType, payoutAmount] of [["fixed", "1.99"], ["float"]] as const) {
    const { order } = create({ amountTo: 1.99 }, { rateType });
    assert.equal(order.deposit?.payoutAmount, payoutAmount);
  }
});

test("an alias pays out to the address behind it, and the card shows both", () => {
  const payoutAddress = "@alias";
  // The network matters: with the sample's own network, the same alias and address are refused in
  // the cases above.
  const { order } = create(
    { payoutAddress: ZANO_ADDRESS },
    { payoutAddress },
    { networkTo: "ZANO" },
  );
  const destination = { address: ZANO_ADDRESS, entered: payoutAddress };
  assert.deepEqual(swapPayoutDestination(order), destination);
});

test("an order whose provider already has a deposit counts as paid", () => {
  const { order } = create({ depositHash: "ab".repeat(32) });
  assert.equal(order.depositSeenAt, CREATED_AT);
});

test("the card shows the exact amount that is paid", () => {
  const deposit = { ...sampleOrder().deposit!, amount: "0.123456789" };
  const link = `bitcoin:${ADDRESS}`;
  // Describes the same deposit with another payment link or another list of wallet assets.
  const describe = (uri: string, assets = [BTC]) =>
    depositInstructions(sampleOrder({ deposit: { ...deposit, uri } }), assets);

  const { amount, amountAtomic } = describe("");
  assert.deepEqual([amount, amountAtomic], ["0.12345679", 12345679n]);
  // Without the asset in the wallet there is no atomic amount to send, but the amount shown stays
  // the same.
  const unpayable = describe("", []);
  assert.deepEqual([unpayable.amount, unpayable.amountAtomic], ["0.12345679", null]);
  const paidHere = sampleOrder({ deposit: { ...deposit, amount: "0.123456784" } });
  assert.equal(payableAmount(paidHere), depositInstructions(paidHere, [BTC]).amount);

  // The provider's link is used as the QR code only if it names this address, at most the exact
  // amount, and nothing else. Otherwise the code holds the plain address.
  const codes: [uri: string, isUsed: boolean][] = [
    [link, true],
    [`${link}?amount=0.12345679`, true],
    [`${link}?amount=0.2`, false],
    [`${link}?amount=0.12345679&label=x`, false],
    [`${link}#x`, false],
    ["bitcoin:bc1other", false],
  ];
  for (const [uri, isUsed] of codes) {
    assert.equal(describe(uri).qrText, isUsed ? uri : ADDRESS, uri);
  }
});

test("asks other wallets for an amount that they can pay, never for less than the exchange wants", () => {
  // Amounts are rounded up to the digits that the asset allows here, so 99.99990000000001 carries
  // over to 100 and a tiny USDT amount becomes 0.000001. The ETH case has more digits than a
  // floating-point number can hold. An empty amount stays empty.
  const cases: [asset: string, amount: string, shown: string][] = [
    ["QUSD ZANO", "60.3015075376884", "60.3016"],
    ["QUSD ZANO", "60.3015", "60.3015"],
    ["QUSD ZANO", "99.99990000000001", "100"],
    ["USDT TRX", "0.00000000001", "0.000001"],
    ["ETH ETH", "9007199.2547409930000000001", "9007199.254740993000000001"],
    ["WBTC ETH", "0.123456789012", "0.123456789012"],
    ["QUSD ZANO", "", ""],
  ];
  for (const [asset, amount, shown] of cases) {
    const [coinFrom, networkFrom] = asset.split(" ") as [string, string];
    // The link carries the amount before rounding, and the QR text must come out with the rounded
    // one.
    const uri = `coin:${ADDRESS}?amount=${amount}`;
    const deposit = { ...sampleOrder().deposit!, coinFrom, networkFrom, amount, uri };
    const instructions = depositInstructions(sampleOrder({ direction: "in", deposit }), [BTC]);
    assert.equal(instructions.amount, shown);
    assert.equal(instructions.qrText, shown ? `coin:${ADDRESS}?amount=${shown}` : ADDRESS);
  }
});

test("confirms only the payment that the order asks for", () => {
  const instructions = depositInstructions(sampleOrder(), [BTC]);
  // The address is in upper case to show that case doesn't count. With 8 decimals, 50,000,000
  // units are 0.5 BTC and a fee of 1,200 units is 0.000012 BTC.
  const plan = {
    to: ADDRESS.toUpperCase(),
    amountAtomic: 50_000_000n,
    tokenAddress: "",
    feeAtomic: 1200n,
    feeDecimals: 8,
    feeTicker: "BTC",
  };
  assert.deepEqual(depositPaymentSummary(instructions, plan), {
    amount: "0.5 BTC",
    fee: "0.000012 BTC",
    total: "0.500012 BTC",
  });
  // A fee in another currency can't be added up, so the total names both amounts.
  const inOther = depositPaymentSummary(instructions, { ...plan, feeTicker: "ETH" });
  assert.equal(inOther.total, "0.5 BTC + 0.000012 ETH");

  // Each change alters one field, the amount by a single atomic unit, and each alone must stop the
  // confirmation.
  for (const change of [{ to: PAYOUT }, { amountAtomic: 50_000_001n }, { tokenAddress: PAYOUT }]) {
    assert.throws(() => depositPaymentSummary(instructions, { ...plan, ...change }), /different/);
  }
});
