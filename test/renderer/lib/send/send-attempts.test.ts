import assert from "node:assert/strict";
import { test } from "node:test";
import {
  findUnknownSends,
  forgetUnknownSend,
  rememberUnknownSend,
  repeatSendWarning,
} from "../../../../app/renderer/lib/send/send-attempts.js";

const payment = { wallet: "/w/a.zan", recipient: "ZxRecipient", assetId: "a1" };

test("only a payment to the same recipient, in the same asset, from the same wallet is a repeat", () => {
  for (const amount of ["5 qUSD", "7 qUSD", "5 qUSD"]) rememberUnknownSend({ ...payment, amount });
  assert.deepEqual(findUnknownSends({ ...payment, recipient: " ZxRecipient\n" }), [
    "5 qUSD",
    "7 qUSD",
    "5 qUSD",
  ]);
  for (const other of [{ wallet: "/w/A.zan" }, { recipient: "ZxOther" }, { assetId: "b2" }]) {
    assert.deepEqual(findUnknownSends({ ...payment, ...other }), []);
  }
  forgetUnknownSend({ ...payment, amount: "5 qUSD" });
  forgetUnknownSend({ ...payment, amount: "6 qUSD" });
  assert.deepEqual(findUnknownSends(payment), ["7 qUSD", "5 qUSD"]);
});

test("the warning names every amount, and a long recipient by its ends", () => {
  const recipient = `Zx1234${"5".repeat(20)}abcdef`;
  assert.equal(
    repeatSendWarning({ amounts: ["1 ZANO"], recipient: "12345678901234567890" }),
    "An earlier payment of 1 ZANO to 12345678901234567890 may already have gone out. Check History before you send this one.",
  );
  assert.equal(
    repeatSendWarning({ amounts: ["1 ZANO", "2 ZANO", "3 ZANO"], recipient }),
    "Earlier payments of 1 ZANO, 2 ZANO and 3 ZANO to Zx1234…abcdef may already have gone out. Check History before you send this one.",
  );
});
