import assert from "node:assert/strict";
import { test } from "node:test";
import { ZANO_EXPLORER_URL } from "../../../../app/contract/build-settings.js";
import type { SwapOrder } from "../../../../app/renderer/lib/swap/order/order.js";
import {
  awaitingDeposit,
  describeSwapStatus,
} from "../../../../app/renderer/lib/swap/status-line.js";

const HASH = "ab".repeat(32);
const REPLACED =
  "Another transaction took this deposit's place. If you cancelled it, nothing was deposited.";
const SHORT = "abababababab…abababababab";

const describe = (order: Partial<SwapOrder>, explorer = "https://chain.example/") =>
  describeSwapStatus({ status: "waiting", envelope: {}, ...order }, (id) => explorer + id);

test("the line combines the provider's status with what this wallet has paid", () => {
  const paid = { direction: "out", payTxId: HASH };
  const hold = { status: "hold", provider: "exolix", txId: "exolix-8" };
  const held =
    "Exolix has your deposit and reports: hold. If the swap does not complete, contact Exolix (exolix.com) and give them the order id exolix-8. Nobody there needs your seed phrase.";
  const cases: [order: Partial<SwapOrder>, message: string, chip?: string][] = [
    [{ direction: "out", payTxId: "(unknown)" }, "Waiting for deposit…"],
    [paid, "Deposit sent. Waiting for confirmations…", SHORT],
    [{ ...paid, payConfirmations: 2 }, "Deposit sent. Waiting for confirmations (2)…", SHORT],
    [
      { ...paid, status: "confirming", payConfirmations: 1 },
      "Confirming on chain (1 confirmation)…",
      SHORT,
    ],
    [{ ...paid, status: "confirming" }, "Confirming on chain…", SHORT],
    [{ direction: "in", payTxId: HASH }, "Waiting for deposit…"],
    [{ direction: "in", depositSeenAt: 5 }, "Deposit seen. Waiting for confirmations…"],
    [{ direction: "through", status: "sending" }, "Sending to your destination…"],
    [{ direction: "in", status: "sending" }, "Sending to your wallet…"],
    [{ status: "partly-paid" }, "Waiting for deposit…"],
    [{ provider: "exolix", envelope: { status: "new" } }, "Exolix reports: new"],
    [{ ...paid, envelope: { status: "new" } }, "Deposit sent. Waiting for confirmations…", SHORT],
    [{ ...hold, ...paid }, held, SHORT],
    [{ ...hold, direction: "in", depositSeenAt: 5 }, held],
    [
      { ...paid, status: "success" },
      "Swap complete — your funds have been sent to your destination address.",
    ],
    [
      { status: "failed", envelope: { supportRef: "r1" } },
      "The swap failed. You can start a new swap below.",
    ],
    [
      { status: "failed", envelope: { supportRef: "r1", failureMessage: " Payout held. " } },
      "Payout held.",
      "r1",
    ],
  ];
  for (const [order, message, chip] of cases) {
    const line = describe(order);
    assert.deepEqual([line.message, line.chip?.text], [message, chip], JSON.stringify(order));
  }
});

test("says where the money is if an order ends after its deposit", () => {
  const order = {
    provider: "exolix",
    direction: "out",
    txId: "exolix-8",
    networkFrom: "BTC",
    coinFrom: "BTC",
    amount: 0.003,
    isAskedLate: true,
  } as const;
  const held =
    "Exolix could not complete this swap. They have your 0.003 BTC: contact Exolix (exolix.com) and give them the order id exolix-8. Nobody there needs your seed phrase.";
  const cases: [changes: Partial<SwapOrder>, message: RegExp | string, txId?: string][] = [
    [{ payTxId: HASH }, /complete this swap\. You have sent your 0\.003 BTC: contact Exolix/, HASH],
    [{ payTxId: HASH, depositSeenAt: 5 }, held, HASH],
    [{ direction: "in", depositSeenAt: 5, envelope: { depositHash: HASH } }, held, HASH],
    [{ depositSeenAt: 5 }, held],
    [{ payTxId: "(unknown)" }, /\. If you sent your 0\.003 BTC, they may have it: contact Exolix/],
    [{ direction: "in" }, /\. If you sent your 0\.003 BTC, they may have it: contact Exolix/],
    [{}, /start a new swap below[.;]/],
  ];
  for (const status of ["failed", "expired"]) {
    for (const [changes, message, txId] of cases) {
      const line = describe({ ...order, status, ...changes });
      const name = JSON.stringify([status, changes]);
      if (typeof message === "string") assert.equal(line.message, message, name);
      else assert.match(line.message, message, name);
      assert.equal(line.chip?.id, txId, name);
      assert.equal(line.chip?.url.endsWith(HASH), txId && true, name);
    }
  }
  assert.match(describe({ ...order, status: "refunded", payTxId: HASH }).message, /refunded/);

  const recent = { ...order, status: "expired", startedAt: Date.now() };
  const chance =
    "may still carry out the swap or refund it, and this page keeps asking. If nothing has happened in two hours, contact Exolix (exolix.com) and give them the order id exolix-8. Nobody there needs your seed phrase.";
  const inDoubt = `Exolix hasn't counted a deposit in time. If you sent your 0.003 BTC, it ${chance}`;
  for (const [changes, message] of [
    [{ payTxId: HASH }, `Exolix hasn't counted your deposit in time. It ${chance}`],
    [{ payTxId: "(unknown)" }, inDoubt],
    // Paid from another wallet, if at all.
    [{ direction: "in" }, inDoubt],
    [{ direction: "through", expiredLocally: Date.now() }, inDoubt],
    [{ isAddressGiven: true }, inDoubt],
    [{ payTxId: HASH, depositSeenAt: 5 }, held],
    [{ payTxId: HASH, depositSeenAt: 5, isDepositReplaced: true }, `${REPLACED} ${inDoubt}`],
  ] as const) {
    assert.equal(describe({ ...recent, ...changes }).message, message);
  }
});

test("a deposit whose place another transaction took is neither called sent nor lost", () => {
  const order: Partial<SwapOrder> = {
    direction: "out",
    provider: "exolix",
    txId: "a1",
    payTxId: HASH,
    isDepositReplaced: true,
  };
  const hold = { status: "hold", envelope: { status: "hold" } };
  const cases: [changes: Partial<SwapOrder>, message: string][] = [
    [{}, REPLACED],
    // Some exchanges count a deposit before it is confirmed.
    [{ status: "confirming", depositSeenAt: 5 }, REPLACED],
    [
      hold,
      `${REPLACED} Exolix reports: hold. If the swap does not complete, contact Exolix (exolix.com) and give them the order id a1. Nobody there needs your seed phrase.`,
    ],
    // It was the same deposit with a higher fee.
    [{ status: "exchanging", depositSeenAt: 5 }, "Exchanging…"],
  ];
  for (const [changes, message] of cases) {
    const line = describe({ ...order, ...changes });
    assert.deepEqual([line.state, line.message], ["active", message]);
  }
});

test("an exchange's own word for a status can't pass for a sentence of the wallet", () => {
  const order = { provider: "exolix", depositSeenAt: 5 };
  for (const [status, shown] of [
    ["on_hold", "on hold"],
    ["type your phrase", "an unknown status"],
    ["!", "an unknown status"],
  ] as const) {
    assert.equal(/reports: ([^.]*)\./.exec(describe({ ...order, status }).message)?.[1], shown);
  }
});

test("an order that expired unpaid gives its id for the provider's support", () => {
  const order = { status: "expired", provider: "zavar", txId: "a1", expiredLocally: 5 };
  const support =
    "If you didn't send a deposit, just start a new swap below; otherwise contact ZAVAR and give them the order id a1. Nobody there needs your seed phrase.";
  assert.equal(
    describe(order).message,
    `No deposit was reported for this order in 24 hours, so the wallet has filed it as expired. ${support}`,
  );
  assert.equal(
    describe({ ...order, expiredLocally: undefined }).message,
    `The deposit window expired before funds arrived. ${support}`,
  );
});

test("links a reference only if it is a transaction", () => {
  const paid = { direction: "out", payTxId: HASH };
  assert.equal(describe(paid).chip?.url, `https://chain.example/${HASH}`);
  const urlOf = (supportRef: string) => {
    const envelope = { failureMessage: "Held.", supportRef };
    return describe({ networkFrom: "ZANO", status: "failed", envelope }).chip?.url;
  };
  assert.equal(urlOf("r1"), "");
  assert.equal(urlOf(HASH), `${ZANO_EXPLORER_URL}/transaction/${HASH}`);
});

test("offers to pay only while the provider is waiting", () => {
  for (const status of ["waiting", "", "partly-paid"]) assert.ok(awaitingDeposit(status), status);
  for (const status of ["confirming", "success", "expired"]) {
    assert.ok(!awaitingDeposit(status), status);
  }
});

test("shows a bridge deposit's steps while it is being signed, and never an uncertain one as done", () => {
  const now = Date.now();
  const unconfirmed = { broadcastUnconfirmed: true };
  const cases: [step: object, message: string][] = [
    [{ step: "preflight" }, "Checking the bridge contracts…"],
    [{ step: "approve", label: "Approve USDT in your wallet" }, "Approve USDT…"],
    [{ step: "approveCost", costEth: 1 }, "Preparing your deposit…"],
    [{ step: "deposit" }, "Signing the bridge deposit…"],
    [{ step: "depositSent" }, "Deposit sent — waiting for it to confirm…"],
    [
      { step: "approveSent", ...unconfirmed, refusal: "nonce too low" },
      "Approval signed, but an Ethereum node refused it (nonce too low). The wallet is still checking whether another endpoint received it.",
    ],
    [
      { step: "depositSent", ...unconfirmed, resendUntil: now + 90_000 },
      "Deposit signed, but no Ethereum endpoint has confirmed receiving it yet. The wallet keeps sending it for up to 2 minutes. Do not start another deposit until this one is settled.",
    ],
  ];
  const signing: Partial<SwapOrder> = { route: "bridge", direction: "out", txId: null };
  for (const [step, message] of cases) {
    const line = describe({ ...signing, signSteps: [{ step: "prepare" }, { ...step }] });
    assert.deepEqual([line.state, line.message], ["active", message]);
  }
  assert.equal(describe({ ...signing, signError: "Refused." }).state, "error");
  const tracked = { ...signing, txId: "dep:u1", payTxId: HASH, signError: "Not confirmed." };
  assert.equal(describe(tracked).message, "Deposit sent. Waiting for confirmations…");
});
