/*
 * Checks how the steps that a wallet reports while signing, together with the saved order, turn
 * into the rows of the deposit's checklist. describe() reduces each row to its state and hint, so
 * that the tables compare whole checklists at once. The first table varies the wallet's steps, the
 * second adds what the order knows. The last row belongs to the bridge and is there from the
 * start.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  NATIVE_PROVIDER_ID,
  NATIVE_PROVIDER_SITE,
} from "../../../../../app/contract/native-provider.js";
import type { SwapOrder } from "../../../../../app/renderer/lib/swap/order/order.js";
import { bridgeSignSteps } from "../../../../../app/renderer/lib/swap-view/bridge/sign-steps.js";

const label = "Approve USDT in your wallet";
const approve = { step: "approve", label };
const approved = { step: "approveSent" };
const cost = { step: "approveCost", index: 0, costEth: 0.000421 };
const deposit = { step: "deposit" };
const sent = { step: "depositSent" };
/**
 * 0.000421 ETH is shown as 0.00042, and at 3000 dollars per ETH it costs 0.000421 × 3000 = 1.263,
 * shown as $1.26.
 */
const FEE = "Network fee ≈ 0.00042 ETH (≈ $1.26)";

/** Each row's state and hint. */
function describe(signSteps: object[], order: Partial<SwapOrder> = {}): string[] {
  const steps = signSteps as Record<string, unknown>[];
  // The order is spread last, so a case can replace the waiting status and the empty envelope.
  const rows = bridgeSignSteps(
    { status: "waiting", envelope: {}, signSteps: steps, ...order },
    3000,
  );
  return rows.map(({ state, hint }) => (hint ? `${state}: ${hint}` : state));
}

test("the checklist shows the current prompt, its cost and the finished steps", () => {
  // Rows grow with the steps: without any, just the deposit and the bridge are listed, and a
  // network change or an approval puts a row before them. A sent approval stays active until the
  // next step arrives, and a second approval gets a row of its own without the first one's fee.
  const cases: [steps: object[], rows: string[]][] = [
    [[], ["pending", "pending"]],
    [[{ step: "chain" }], ["active", "pending", "pending"]],
    [
      [{ step: "chain" }, approve, cost],
      ["done", `active: ${FEE}`, "pending", "pending"],
    ],
    [
      [approve, cost, approved],
      ["active: Waiting for confirmation on Ethereum…", "pending", "pending"],
    ],
    [
      [approve, cost, approved, approve],
      [`done: ${FEE}`, "active", "pending", "pending"],
    ],
    [
      [approve, cost, approved, deposit, { step: "depositCost", costEth: 0.000421 }],
      [`done: ${FEE}`, `active: ${FEE}`, "pending"],
    ],
    [
      [deposit, sent],
      ["done", "pending"],
    ],
  ];
  for (const [steps, rows] of cases) assert.deepEqual(describe(steps), rows);
});

test("the bridge's progress comes next, and overrides what the wallet reported", () => {
  const tracked = { txId: "dep:u1", receiveTicker: "qUSD" };
  const signError = "Not confirmed.";
  const waiting = "Waiting for the deposit to be seen…";
  const failed = { status: "failed", envelope: { failureMessage: "It failed." } };
  // A signing error marks the deposit's row while depositSent is missing, and the bridge's row
  // once it was reported. A status of exchanging shows that the deposit arrived, so the error
  // disappears and the deposit counts as done. A failure without depositSent is shown at the
  // deposit too, and the bridge's row stays pending.
  const cases: [order: Partial<SwapOrder>, steps: object[], rows: string[]][] = [
    [tracked, [deposit, sent], ["done", `active: ${waiting}`]],
    [{ payTxId: "0x1" }, [deposit, sent], ["done", `active: ${waiting}`]],
    [
      { ...tracked, payTxId: "0x1", isDepositReplaced: true },
      [deposit, sent],
      [
        "done",
        "active: Another transaction took this deposit's place. If you cancelled it, nothing was deposited.",
      ],
    ],
    [{ ...tracked, signError }, [deposit, sent], ["done", `error: ${signError}`]],
    [{ ...tracked, signError }, [deposit], [`error: ${signError}`, `pending: ${waiting}`]],
    [
      { ...tracked, signError, status: "exchanging" },
      [deposit],
      ["done", "active: Crediting qUSD on Zano…"],
    ],
    [
      { ...tracked, provider: NATIVE_PROVIDER_ID, payTxId: "0x1", startedAt: 1 },
      [deposit, sent],
      [
        "done",
        `active: ${waiting} If the swap does not complete, contact DazodadOrozur (${NATIVE_PROVIDER_SITE}) and give them the order id dep:u1. Nobody there needs your seed phrase.`,
      ],
    ],
    [
      { ...tracked, status: "refunded" },
      [deposit, sent],
      ["done", "error: The bridge refunded this deposit to your Ethereum wallet."],
    ],
    [
      {
        ...tracked,
        status: "failed",
        provider: NATIVE_PROVIDER_ID,
        payTxId: `0x${"ab".repeat(32)}`,
        sendTicker: "USDC",
        amount: 25,
      },
      [deposit, sent],
      [
        "done",
        `error: DazodadOrozur could not complete this swap. You have sent your 25 USDC: contact DazodadOrozur (${NATIVE_PROVIDER_SITE}) and give them the order id dep:u1. Nobody there needs your seed phrase.`,
      ],
    ],
    [{ ...tracked, status: "success" }, [deposit, sent], ["done", "done"]],
    [{ ...tracked, ...failed }, [deposit, sent], ["done", "error: It failed."]],
    [{ ...tracked, ...failed }, [approve, deposit], ["done", "error: It failed.", "pending"]],
    [{ signError }, [approve, deposit, sent], ["done", "done", `error: ${signError}`]],
  ];
  for (const [order, steps, rows] of cases) assert.deepEqual(describe(steps, order), rows);
});
