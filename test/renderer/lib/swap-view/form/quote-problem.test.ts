import assert from "node:assert/strict";
import { test } from "node:test";
import type { SwapQuoteRow, SwapSide } from "../../../../../app/contract/records/swap.js";
import {
  describeFailure,
  describeNoQuote,
} from "../../../../../app/renderer/lib/swap-view/form/quote-problem.js";
import { SwapRequestError } from "../../../../../app/renderer/lib/swap/providers.js";

type FailedRow = Extract<SwapQuoteRow, { ok: false }>;
type Failed = Partial<FailedRow>;

const FAILED: FailedRow = {
  provider: "p",
  name: "P",
  ok: false,
  refusal: "unknown",
  error: "",
  min: 0,
  max: 0,
};

const describe = (rows: Failed[], side: SwapSide = "send") =>
  describeNoQuote(
    rows.map((row) => ({ ...FAILED, ...row })),
    { side, amount: "10", ticker: "USDT" },
  );

const UNSUPPORTED = "No provider supports this pair right now.";
const tooLow = (min: string) => `Amount too low — the minimum for this pair is ${min} USDT.`;

test("gives the reason that helps the user most", () => {
  const floor = "Payouts to Tron cost $20.";
  const cases: [rows: Failed[], told: string, side?: SwapSide][] = [
    [[], UNSUPPORTED],
    [[{ refusal: "pair" }], UNSUPPORTED],
    [[{ min: 50 }, { min: 20 }, { refusal: "pair" }], tooLow("20")],
    [[{ min: 50 }, { min: 20, minReason: floor }], floor],
    [[{ min: 50, minReason: floor }], floor, "receive"],
    [[{}, { refusal: "busy", error: "Try later." }], "Try later."],
    [[{ refusal: "low", error: "Too small.", min: 5 }], "Min 5 USDT", "receive"],
    [[{ max: 5 }, { max: 8 }], "Amount too high — the maximum for this pair is 8 USDT."],
    [[{}], "No provider can quote this pair right now. Try a different amount or pair."],
  ];
  for (const [rows, told, side] of cases) assert.equal(describe(rows, side), told);
});

test("blames the connection only for a request without an answer", () => {
  const answered = { ok: false as const, error: "Unknown network TRX", status: 422 };
  const lost = { ok: false as const, error: "fetch failed", status: 0 };
  assert.equal(describeFailure(new SwapRequestError(answered, "")), "Unknown network TRX");
  assert.match(describeFailure(new SwapRequestError(lost, "")), /^Couldn't reach the swap service/);
  const told = (status: number) =>
    describeFailure(new SwapRequestError({ ok: false, error: "Exolix API error", status }, ""));
  for (const status of [0, 200, 302]) assert.match(told(status), /^Couldn't reach/);
  assert.equal(told(429), "The swap service is busy. Wait a minute and try again.");
  assert.match(told(502), /^The swap service has a problem \(HTTP 502\)/);
  const sentence = "You need some ETH to pay the network fee.";
  assert.equal(describeFailure(new Error(sentence)), sentence);
  assert.equal(describeFailure(new Error("amount must be > 0")), "Enter an amount greater than 0.");
  assert.equal(describeFailure(undefined), "Swap failed.");
});
