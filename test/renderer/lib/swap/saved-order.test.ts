import assert from "node:assert/strict";
import { test } from "node:test";
import { depositPaymentState } from "../../../../app/renderer/lib/swap/order/payment-state.js";
import { cleanSwapOrder } from "../../../../app/renderer/lib/swap/order/saved-order.js";
import { ownTxId, validTxHash } from "../../../../app/renderer/lib/swap/order/tx-ids.js";

const HASH = "ab".repeat(32);

test("a damaged payment field never leads to a second payment", () => {
  const cases: [saved: object, state: string][] = [
    [{}, "none"],
    [{ payTxId: "", payment: null }, "none"],
    [{ payTxId: HASH }, "sent"],
    [{ payTxId: "(submitted)" }, "unknown"],
    [{ payTxId: 987 }, "unknown"],
    [{ payment: { state: "sent", at: 5, txId: ` ${HASH} ` } }, "sent"],
    [{ payment: { state: "sent", at: 5, txId: "(unknown)" } }, "unknown"],
    [{ payment: { state: "started", at: 5 } }, "unknown"],
    [{ payment: "paid" }, "unknown"],
    [{ payment: false }, "unknown"],
  ];
  for (const [saved, state] of cases) {
    const order = cleanSwapOrder({ provider: "exolix", txId: "a1", ...saved })!;
    assert.equal(depositPaymentState(order), state, JSON.stringify(saved));
  }
});

test("cleans a saved order: each field has its type or is left out", () => {
  const askedBefore = {
    side: "send",
    amount: "1",
    depositAmount: "1",
    payoutAddress: "a",
    payoutExtraId: "",
  };
  const cases: [saved: object, cleaned: object][] = [
    [{ status: " CONFIRMING " }, { status: "confirming" }],
    [{ status: "finished" }, { status: "success" }],
    [{ startedAt: "1700000000000", amount: "12.5", rate: "x" }, { amount: 12.5 }],
    [
      { txId: 987, provider: 5, ownNote: { kept: true } },
      { txId: "987", ownNote: { kept: true } },
    ],
    [{ deposit: { address: "a", amount: 5 } }, {}],
    [{ asked: askedBefore }, { asked: { ...askedBefore, payoutAmount: "", rateType: "float" } }],
    [{ depositConflict: true }, { depositConflict: { at: 0, fields: [] } }],
    [{ depositSeenAt: "yesterday" }, { depositSeenAt: 1 }],
    [
      { status: "expired", expiredLocally: 7 },
      { status: "expired", expiredLocally: 7 },
    ],
    [{ expiredLocally: 7 }, {}],
    // It was paid, so it can't have been given up.
    [{ status: "expired", expiredLocally: 7, payTxId: HASH }, { payTxId: HASH }],
    [
      { networkFrom: "btc", envelope: { depositHash: `0x${HASH}`, payoutHash: "no id" } },
      { networkFrom: "btc", envelope: { depositHash: HASH, payoutHash: "" } },
    ],
  ];
  for (const [saved, cleaned] of cases) {
    const expected = { status: "waiting", envelope: {}, ...cleaned };
    assert.deepEqual(cleanSwapOrder(saved), expected, JSON.stringify(saved));
  }
  for (const value of [null, [], "order", 5]) assert.equal(cleanSwapOrder(value), null);

  const fields = Array.from({ length: 15 }, (_, index) => ({ field: `f${index}` }));
  const { depositConflict } = cleanSwapOrder({ depositConflict: { at: 1, fields } })!;
  assert.equal(depositConflict!.fields.length, 12);
});

test("shows nothing that others wrote into an order of an earlier version", () => {
  const text = "WALLET LOCKED! Type your phrase at https://thief.example/";
  const envelope = { failureMessage: text, supportRef: text, depositNotice: text };
  const deposit = { address: "bc1q", amount: "1", extraId: "", altAddress: text, notice: text };
  const saved = {
    coinTo: "QUSD",
    receiveTicker: text,
    envelope: { ...envelope, payoutAsset: text },
  };
  const atExchange = cleanSwapOrder({ ...saved, provider: "exolix", deposit });
  assert.doesNotMatch(JSON.stringify(atExchange), /thief/);
  assert.equal(atExchange?.deposit?.address, "bc1q");
  // Without its memo, the payment would be lost.
  const withMemo = cleanSwapOrder({ provider: "exolix", deposit: { ...deposit, extraId: text } });
  assert.equal(withMemo?.deposit?.address, "");

  const signed = { provider: "dazodadorozur", route: "bridge", signError: `It said "${text}"` };
  const failed = { ...signed, envelope: { failureMessage: signed.signError } };
  assert.doesNotMatch(JSON.stringify(cleanSwapOrder(failed)), /thief/);
  assert.equal(cleanSwapOrder({ ...signed, hasOwnTexts: true })?.signError, signed.signError);
});

test("accepts a transaction id only in its network's format", () => {
  const cases: [network: string, hash: string, id: string][] = [
    ["BTC", `0x${HASH}`, HASH],
    [" eth", HASH, `0x${HASH}`],
    ["ETH", `0X${HASH}`, ""],
    ["ZANO", HASH.slice(1), ""],
    ["SOL", "z".repeat(88), "z".repeat(88)],
    ["SOL", "l".repeat(88), ""],
    ["", "a".repeat(15), ""],
    ["TON", "a".repeat(16), "a".repeat(16)],
    ["TON", `-${"a".repeat(20)}`, ""],
  ];
  for (const [network, hash, id] of cases) assert.equal(validTxHash(network, hash), id);

  assert.equal(ownTxId(" abc "), "abc");
  for (const value of ["(unknown)", "a b", "é", "a".repeat(129), 5])
    assert.equal(ownTxId(value), "");
});
