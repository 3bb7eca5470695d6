/*
 * Checks what error `askExchanges` gives for each way in which an exchange can fail. The tests set
 * `exchanges.behaviour.answers`, which maps a path to the reply of the simulated exchanges, then
 * send a request and compare the message, status and payload of the rejection. The table of
 * failures yields one test per entry.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { describeRefusal } from "../../../app/main/swap/refusals.js";
import { exchanges } from "../../support/swap-exchanges.js";
import { askExchanges } from "../../../app/main/swap/ask-exchanges.js";
import type { ExchangesBehaviour } from "../../../peers/swap-exchanges/index.js";

/**
 * Status 0 stands for the lack of a complete HTTP reply.
 */
const unreachable = (reason: string) => ({ message: `Exolix API ${reason}`, status: 0 });
/**
 * The 0.2s comes from the `timeoutMs` of 200 passed below, so the two have to change together.
 */
const late = unreachable("timed out after 0.2s on /rate");
const refusal = (status: number, message: string, payload: unknown) => ({
  message,
  status,
  payload,
});
const unreadable = "Exolix API gave no readable answer (HTTP 200)";
const bounds = { message: "Amount is out of range", minAmount: 0.01, maxAmount: 2 };
const violations = { violations: [{ message: "Unknown coin" }, { field: "amount" }] };

/**
 * Each entry pairs a reply with the properties that the error must have. A reply that starts and
 * never ends has to run into the same time limit as silence, and a status of 200 is still a
 * failure if its body can't be read.
 */
const failures: Record<string, [ExchangesBehaviour["answers"][string], object]> = {
  silence: ["hangs", late],
  "a reply that never ends": ["stalls", late],
  "a dropped connection": ["resets", unreachable("unreachable: ECONNRESET")],
  "a gateway's error": [{ status: 502 }, refusal(502, "Exolix API error (HTTP 502)", null)],
  "a login page": [{ body: "<html>Sign in" }, refusal(200, unreadable, null)],
  "a successful reply without a body": [{ body: "" }, refusal(200, unreadable, null)],
  "an amount out of range": [
    { status: 422, json: bounds },
    refusal(422, describeRefusal("amount"), bounds),
  ],
  "errors in the request": [
    { status: 400, json: violations },
    refusal(400, describeRefusal("pair"), violations),
  ],
};

for (const [name, [answer, expected]] of Object.entries(failures)) {
  test(`reports the cause of an exchange's failure: ${name}`, async () => {
    // Replaces the whole map, so no reply of an earlier test remains.
    exchanges.behaviour.answers = { "/rate": answer };
    await assert.rejects(askExchanges("/rate", { timeoutMs: 200 }), expected);
  });
}

test("a refused order names the limits of its amount, and no other limit", async () => {
  // The 60 in the first case limits requests, not the amount, and must not be named. A maximum of
  // 0 counts as none, and 0.0000002 has to be written out, where JavaScript by itself would print
  // 2e-7.
  const cases: [json: object, limits: string][] = [
    [{ error: "Too many requests, max 60" }, "Try again in a few minutes."],
    [{ error: "Minimum amount is 0.001 BTC" }, "The minimum is 0.001 BTC."],
    [{ error: "Too small", minAmount: 0.0000002, maxAmount: 0 }, "The minimum is 0.0000002 BTC."],
    [bounds, "The minimum is 0.01 BTC. The maximum is 2 BTC."],
  ];
  for (const [json, limits] of cases) {
    exchanges.behaviour.answers = { "/transactions": { status: 422, json } };
    const order = askExchanges("/transactions", { method: "POST", coin: "BTC" });
    // The leading full stop makes sure that the limits begin a sentence of their own, right after
    // the reason.
    await assert.rejects(order, ({ message }: Error) => message.endsWith(`. ${limits}`));
  }
});
