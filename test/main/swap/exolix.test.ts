/*
 * Checks the `extswap:*` handlers against simulated exchanges, whose answers and received requests
 * are both held in the shared `exchanges` object. A test may set an answer for a path, calls a
 * handler and then inspects the result or the recorded requests. Answers and requests are cleared
 * before each test, because the requests are compared as whole lists.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { describeRefusal } from "../../../app/main/swap/refusals.js";
import { exchanges, takePaths } from "../../support/swap-exchanges.js";
import { request } from "../../support/request.js";
import "../../../app/main/swap/exolix/requests.js";

const DAY_MS = 24 * 60 * 60 * 1000;

beforeEach(() => {
  exchanges.behaviour.answers = {};
  exchanges.requests.length = 0;
});

test("an estimate is for ZANO at a fixed rate unless something else is requested", async () => {
  const answer = await request("extswap:estimate", {
    coinFrom: "btc",
    networkFrom: "btc",
    amount: "0.01",
  });
  assert.equal(answer.ok, true);
  assert.deepEqual(exchanges.requests, [
    {
      method: "GET",
      path: "/rate",
      query: {
        coinFrom: "BTC",
        networkFrom: "BTC",
        coinTo: "ZANO",
        networkTo: "ZANO",
        amount: "0.01",
        rateType: "fixed",
      },
    },
  ]);
});

test("a refused estimate keeps the bounds", async () => {
  const payload = { message: "Too little", minAmount: 0.02 };
  exchanges.behaviour.answers = { "/rate": { status: 422, json: payload } };
  assert.deepEqual(
    await request("extswap:estimate", { coinFrom: "BTC", networkFrom: "BTC", amount: "0.01" }),
    { ok: false, error: describeRefusal("low"), status: 422, code: null, payload },
  );
});

test("finds an order again by its id, even when that's a number", async () => {
  exchanges.behaviour.numbersOrders = true;
  const { id } = (await request("extswap:create", {
    coinFrom: "btc",
    networkFrom: "btc",
    coinTo: "zano",
    networkTo: "zano",
    amount: "0.01",
    withdrawalAddress: "ZxOwn",
  })) as { id: string };
  // This is 2^53 + 1. Parsed as a double it would become 9007199254740992, and tracking would ask
  // for a different order.
  assert.equal(id, "9007199254740993");
  assert.equal(((await request("extswap:track", { id })) as { id: string }).id, id);
  await assert.rejects(request("extswap:track", "../rate x"), { status: 404 });
  // The slash is escaped, so the text can't climb out of `/transactions/` to another path.
  assert.equal(exchanges.requests.at(-1)?.path, "/transactions/..%2Frate%20x");
});

test("fetches the currencies once a day, and whenever that's requested", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: 1_000_000 });
  const ask = (force?: boolean) => request("extswap:currencies", { force });
  exchanges.behaviour.answers = { "/currencies": { status: 200, json: {} } };
  assert.deepEqual((await ask()).rows, []);

  exchanges.behaviour.answers = {};
  const [first, second] = await Promise.all([ask(), ask()]);
  // Three calls made two requests: the empty reply wasn't cached, and the two simultaneous calls
  // shared one fetch.
  assert.deepEqual(takePaths(), ["/currencies", "/currencies"]);
  assert.deepEqual(first, second);
  assert.deepEqual(
    first.rows.map((row) => [row.ticker, row.network, row.networkName, row.isDefault]),
    [
      ["USDT", "ETH", "Ethereum", true],
      ["USDT", "TRX", "Tron", false],
      ["BTC", "BTC", "Bitcoin", true],
    ],
  );

  // One millisecond short of a day is still answered from the cache. The forced fetch then
  // restarts the age, so the next tick is a full day, and an age of exactly one day is already too
  // old.
  t.mock.timers.tick(DAY_MS - 1);
  assert.deepEqual(await ask(), { ...first, fromCache: true });
  assert.equal((await ask(true)).fromCache, false);
  t.mock.timers.tick(DAY_MS);
  exchanges.behaviour.answers = { "/currencies": { status: 502 } };
  // The old rows aren't used as a fallback when the fetch fails.
  await assert.rejects(ask(), /HTTP 502/);
});
