/*
 * Checks how the `swap:*` handlers ask for offers, accept them and report failures, with
 * `globalThis.fetch` replaced by that of a local swap server. Tests steer the server through
 * `behaviour`: `says` sets the content of a reply, while `fails` breaks the exchange and takes
 * precedence. For an acceptance it matters whether the swap may have been carried out: a certain
 * refusal keeps its plain message, and an outcome in doubt gets a mark. The server is shared by
 * the tests, so its requests and behaviour are cleared before each.
 */
import assert from "node:assert/strict";
import { beforeEach, test, after } from "node:test";
import { isSendOutcomeUnknown } from "../../../app/contract/error-marks.js";
import type { SwapOfferRequest } from "../../../app/contract/records/ionic-swap.js";
import "../../../app/main/swap/requests.js";
import { qdAcceptSwapOffer } from "../../../app/main/swap/ionic/accept.js";
import { qdFetch } from "../../../app/main/swap/ionic/server.js";
import { startIonicSwapServer } from "../../../peers/ionic-swap-server/index.js";
import { freePort } from "../../support/free-port.js";
import { request } from "../../support/request.js";

/**
 * Taken before the hook below replaces the global; the last test needs it to reach a closed port.
 */
const realFetch = globalThis.fetch;
const assets = [
  { ticker: "qUSD", id: "a1".repeat(32), decimals: 4, price: 1 },
  { ticker: "ZANO", id: "b2".repeat(32), decimals: 12, price: 10 },
  { ticker: "BTCX", id: "c3".repeat(32), decimals: 8, price: 60_000 },
];
const server = await startIonicSwapServer({ assets, completeSwap: () => "ab".repeat(32) });
after(() => server.stop());

beforeEach(() => {
  globalThis.fetch = server.fetch;
  server.requests.length = 0;
  for (const key of Object.keys(server.behaviour)) Reflect.deleteProperty(server.behaviour, key);
});

type Failure = Error & { status?: number };
/**
 * Turns an expected rejection into a value. `assert.fail` sits in the first handler of the same
 * `then`, so its error isn't caught by the second and still fails the test.
 */
const failureOf = (call: Promise<unknown>): Promise<Failure> =>
  call.then(
    () => assert.fail("answered"),
    (error: Failure) => error,
  );
const proposal = { id: "7", rawProposalHex: "00" };
const accept = () => failureOf(request("swap:acceptOffer", proposal));

test("an offer keeps amounts that a number can't hold exactly", async () => {
  const pair = { userSendAsset: "ZANO", userReceiveAsset: "qUSD" };
  const offer = await request("swap:requestOffer", {
    ...pair,
    userSendAmount: "9876.543210987654",
  });
  // ZANO has 12 decimals here, so 9876.543210987654 becomes 9876543210987654 units. That is above
  // 2^53, where doubles can't hold odd integers; the offer's id, 2^53 + 1, would already be
  // rounded.
  assert.equal(offer.toServerAmountBigInt, "9876543210987654");
  assert.equal(offer.id, "9007199254740993");
  await request("swap:requestOffer", { ...pair, userSendAmount: 12.5 });
  assert.deepEqual(server.requests[1]!.body, { ...pair, userSendAmount: "12.5" });
});

test("an offer lasts as long as the server says, even if this computer's clock is wrong", async () => {
  const pair = { userSendAsset: "ZANO", userReceiveAsset: "qUSD", userSendAmount: "1" };
  const day = 86_400_000;
  const old = new Date(0).toUTCString();
  // The offers last 30 s by the server's clock. With that clock 60 s behind, the raw expiry lies
  // 30 s in the past; the date of the reply reveals the difference and brings it back to 30 s. An
  // empty, unreadable or 1970 date isn't used for that, so those cases keep the raw -30 s.
  const cases: [clockAheadMs: number, date: string | undefined, expectedMs: number][] = [
    [0, undefined, 30_000],
    [-60_000, undefined, 30_000],
    [60_000, undefined, 30_000],
    [-day / 2, undefined, 30_000],
    [-60_000, "", -30_000],
    [-60_000, old, -30_000],
    [-60_000, "soon", -30_000],
  ];
  for (const [clockAheadMs, date, expectedMs] of cases) {
    Object.assign(server.behaviour, { clockAheadMs, date });
    const askedAt = Date.now();
    const { expiryTime } = await request("swap:requestOffer", pair);
    const lastsMs = Number(expiryTime) - Date.now();
    // The server's date has whole seconds.
    const doubtMs = 1000 + Date.now() - askedAt;
    const name = `${clockAheadMs} ${date}`;
    assert.ok(Math.abs(lastsMs - expectedMs) <= doubtMs, `${name}: ${lastsMs}`);
  }
  // The missing fraction of a second doesn't count as a difference.
  server.behaviour.clockAheadMs = 0;
  server.behaviour.date = undefined;
  server.behaviour.says = { status: 200, message: "OK", payload: { expiryTime: "1800000000000" } };
  const { expiryTime } = await request("swap:requestOffer", pair);
  // The expiry comes through exact to the millisecond, and as a number although it was sent as a
  // string.
  assert.equal(expiryTime, 1_800_000_000_000);
});

test("sends nothing incomplete", async () => {
  for (const offer of [
    { userSendAsset: "ZANO", userReceiveAsset: "qUSD", userSendAmount: "", userWantAmount: 0 },
    { userSendAsset: "ZANO", userSendAmount: "1" },
  ]) {
    const { message } = await failureOf(request("swap:requestOffer", offer as SwapOfferRequest));
    assert.equal(message, "Missing required fields for swap offer");
  }
  const { message } = await failureOf(request("swap:acceptOffer", { id: "7", rawProposalHex: "" }));
  assert.equal(message, "Missing id or rawProposalHex for swap acceptance");
  // An empty amount and a zero both count as missing, and the check comes before any request is
  // made.
  assert.deepEqual(server.requests, []);
});

test("a refused request returns the server's message and status", async () => {
  const ask = async () => {
    const { message, status } = await failureOf(request("swap:possibleSwaps"));
    return [status, message];
  };
  server.behaviour.says = { status: 510, message: "no liquidity" };
  assert.deepEqual(await ask(), [510, "no liquidity"]);
  server.behaviour.fails = { status: 500 };
  assert.deepEqual(await ask(), [500, "Q Dollar API error (HTTP 500)"]);
  server.behaviour.fails = { body: "<html>Log in</html>" };
  assert.deepEqual(await ask(), [200, "Q Dollar API error (HTTP 200)"]);
  server.behaviour.fails = "resets";
  assert.deepEqual(await ask(), [0, "Q Dollar API unreachable: fetch failed"]);
  server.behaviour.fails = "stalls";
  const late = await failureOf(qdFetch("/get-possible-swaps", undefined, { timeoutMs: 100 }));
  assert.deepEqual([late.status, late.message], [0, "Q Dollar API timed out after 0.1s"]);
});

test("calls a swap refused only when the server certainly hasn't accepted it", async () => {
  // `status` is the one inside the reply, `http` that of the response, 200 unless given. A 500
  // inside the reply is a refusal here because of its wording, an expired offer or price drift.
  const refusals = [
    [{ status: 400, message: "wrong amount" }, "wrong amount"],
    [{ status: 403, message: "" }, "Q Dollar API error (HTTP 200)"],
    [{ status: 510, message: "no gas", http: 510 }, "no gas"],
    [{ status: 500, message: "Offer has EXPIRED." }, "Offer has EXPIRED."],
    [{ status: 500, message: "Price drift" }, "Price drift"],
  ] as const;
  for (const [says, words] of refusals) {
    server.behaviour.says = says;
    const { status, message } = await accept();
    assert.deepEqual([status, message], [says.status, words]);
  }

  // These replies leave room for doubt: "drifting" doesn't count as price drift, and a 400 inside
  // the reply isn't enough under HTTP 502. Status 0 and the mark keep the caller from taking them
  // for refusals.
  const unsettled = [
    [{ status: 500, message: "drifting\n\n apart" }, "(HTTP 200, status 500)."],
    [{ status: 200, message: "", payload: "ab", http: 503 }, "(HTTP 503, status 200)."],
    [{ status: 400, message: "no", http: 502 }, "(HTTP 502, status 400)."],
    [{ status: 429, message: "x".repeat(300) }, "(HTTP 200, status 429)."],
  ] as const;
  for (const [says, end] of unsettled) {
    server.behaviour.says = says;
    const { status, message } = await accept();
    assert.ok(isSendOutcomeUnknown(message) && message.endsWith(end), message);
    assert.equal(status, 0);
  }
});

test("a swap whose reply is lost may have gone through", async () => {
  const cases = [
    ["resets", "The connection to the swap server was lost before it answered (ECONNRESET)."],
    [{ status: 500 }, "The swap server's answer could not be read (HTTP 500)."],
    [{ body: "[]" }, "The swap server's answer could not be read (HTTP 200)."],
    [{ body: "<html>Log in</html>" }, "The swap server's answer could not be read (HTTP 200)."],
    ["hangs", "The swap server did not answer within 0.1s."],
    ["stalls", "The swap server did not answer within 0.1s."],
  ] as const;
  for (const [failure, message] of cases) {
    server.behaviour.fails = failure;
    // The two silent failures have to wait for the limit, so they get 100 ms; the others get 10 s,
    // so that a slow machine doesn't turn them into timeouts.
    const timeoutMs = typeof failure === "string" && failure !== "resets" ? 100 : 10_000;
    const error = await failureOf(qdAcceptSwapOffer(proposal, { timeoutMs }));
    assert.deepEqual([error.status, error.message], [0, `[SEND_OUTCOME_UNKNOWN] ${message}`]);
  }
});

test("a swap that never reached the server counts as refused", async () => {
  // With nothing listening on this port, the connection fails before the proposal is sent. Unlike
  // a reset connection, that proves the swap can't have happened, so the message carries no mark.
  const closed = `http://127.0.0.1:${await freePort()}/`;
  globalThis.fetch = () => realFetch(closed);
  const { status, message } = await accept();
  assert.deepEqual([status, message], [0, "Q Dollar API unreachable: fetch failed"]);
});
