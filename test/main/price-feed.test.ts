/*
 * Runs the price feed against a local server that plays its three sources. `openFeed` sends the
 * feed's requests there, notes them in `asked` and gives the feed a clock that the tests move by
 * hand. `answers` decides how each source behaves and stays as the previous test left it, so a
 * test sets the answers it depends on, while `asked` and the clock start afresh with each feed.
 */
import assert from "node:assert/strict";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { after, before, test } from "node:test";
import { createPriceFeed } from "../../app/main/price-feed.js";

const MINUTE_MS = 60_000;
const SOURCES = { "/api/v3/ticker/24hr": "mexc", "/api/price": "explorer" } as const;

/** What the source returns, the status that it refuses with, or how it fails. */
type SourceAnswer = object | number | "hangs up" | "stalls";
const answers: Record<"mexc" | "explorer" | "coingecko", SourceAnswer> = {
  mexc: 500,
  explorer: 500,
  coingecko: 500,
};
let asked: string[] = [];
let origin = "";

/**
 * A path that isn't in the table counts as CoinGecko's.
 */
const sourceOf = (path: string) => SOURCES[path as keyof typeof SOURCES] ?? "coingecko";

const server = createServer((incoming, response) => {
  const answer = answers[sourceOf(new URL(incoming.url!, "http://localhost").pathname)];
  // A number is sent as the status. A source that stalls sends its headers and one character, then
  // never ends the reply.
  if (typeof answer === "number") response.writeHead(answer).end("{}");
  else if (answer === "hangs up") response.destroy();
  else if (answer === "stalls") response.write("{");
  else response.end(JSON.stringify(answer));
});
before(async () => {
  // Port 0 lets the system choose a free port, so the origin is known only once the server
  // listens.
  server.listen(0, "127.0.0.1");
  await once(server, "listening");
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
// Closing alone would wait for the replies that stall; their connections have to be cut.
after(() => server.close().closeAllConnections());

const clock = { at: 0 };

/** A new feed whose sources are all on the test's server. */
function openFeed(timeoutMs?: number) {
  asked = [];
  clock.at = 1000 * MINUTE_MS;
  return createPriceFeed({
    fetchImpl: (address, init) => {
      const { pathname, search, searchParams } = new URL(address as string);
      // Notes the source and the values of its query, such as "mexc BTCUSDT".
      asked.push([sourceOf(pathname), ...searchParams.values()].join(" "));
      return fetch(origin + pathname + search, init);
    },
    now: () => clock.at,
    timeoutMs,
  });
}

/**
 * The market's change is a fraction despite its name: "-0.0578" is expected as -5.78 percent.
 */
const mexc = (usd: number | string, ratio: unknown = "-0.0578") => ({
  symbol: "ZANOUSDT",
  lastPrice: String(usd),
  priceChangePercent: ratio,
});
const explorer = (usd: unknown, name = "Zano") => ({ success: true, data: { name, usd } });

test("takes ZANO's price from the market, and from the explorer when the market's is unusable", async () => {
  const cases: [market: SourceAnswer, explorer: SourceAnswer, price: unknown][] = [
    [mexc(9), explorer(8), [9, -5.78, "mexc", "USDT"]],
    [mexc(0), explorer("8"), [8, null, "explorer", "USD"]],
    [mexc(9, null), explorer(8), [8, null, "explorer", "USD"]],
    [{ ...mexc(9), symbol: "ZANOBTC" }, explorer(8), [8, null, "explorer", "USD"]],
    ["hangs up", explorer(8), [8, null, "explorer", "USD"]],
    [{ ...mexc(9), padding: " ".repeat(1e6) }, explorer(8), [8, null, "explorer", "USD"]],
    [500, explorer(8, "Wrapped Zano"), null],
  ];
  for (const [market, fallback, expected] of cases) {
    Object.assign(answers, { mexc: market, explorer: fallback });
    // A new feed for each case, so that no price or pause carries over from the one before.
    const feed = openFeed();
    // Two calls at once have to share one request and get the same object.
    const [price, same] = await Promise.all([feed.fetchZanoPrice(), feed.fetchZanoPrice()]);
    const { usd, changePct24, source, quoteCurrency } = price ?? {};
    assert.deepEqual(price && [usd, changePct24, source, quoteCurrency], expected);
    assert.equal(same, price);
    assert.equal(asked.filter((source) => source.startsWith("mexc")).length, 1);
  }
});

test("a source that stalls in the middle of its reply delays nothing", async () => {
  Object.assign(answers, { mexc: "stalls", explorer: "stalls", coingecko: "stalls" });
  // The headers arrive at once, so the limit of 20 ms has to cover the reading of the body, too.
  const feed = openFeed(20);
  assert.equal(await feed.fetchZanoPrice(), null);
  assert.deepEqual(await feed.fetchTickerPrices(["BTC"]), {});
});

test("leaves a market that refuses alone for a quarter of an hour", async () => {
  const feed = openFeed();
  Object.assign(answers, { mexc: 451, explorer: explorer(8) });
  const askedAfter = async (minutes: number) => {
    asked = [];
    clock.at += minutes * MINUTE_MS;
    assert.equal((await feed.fetchZanoPrice())?.usd, 8);
    return asked.length;
  };
  // The waits add up to 0, 14 and 15 minutes. The market is asked along with the explorer at 0 and
  // 15, and left out at 14.
  assert.deepEqual([await askedAfter(0), await askedAfter(14), await askedAfter(1)], [2, 1, 2]);
});

test("the market gives a second opinion on a swap form's coin, unless it has refused", async () => {
  const feed = openFeed();
  answers.mexc = { symbol: "BTCUSDT", lastPrice: "60000" };
  assert.deepEqual(await feed.fetchMarketPrice("BTC"), { usd: 60_000, fetchedAt: clock.at });
  // The server still answers with BTCUSDT here, so a reply for another pair is no price. "BTCX"
  // isn't even asked for, nor is "BTC" once the market has answered 429.
  assert.equal(await feed.fetchMarketPrice("XMR"), null);
  assert.equal(await feed.fetchMarketPrice("BTCX"), null);
  answers.mexc = 429;
  assert.equal(await feed.fetchMarketPrice("BTC"), null);
  assert.equal(await feed.fetchMarketPrice("BTC"), null);
  assert.deepEqual(asked, ["mexc BTCUSDT", "mexc XMRUSDT", "mexc BTCUSDT"]);
});

test("fetches tickers together, and only those of the swap forms", async () => {
  const feed = openFeed();
  answers.coingecko = { bitcoin: { usd: 60_000 }, monero: { usd: 150 }, dash: { usd: null } };
  const fetchedAt = clock.at;
  assert.deepEqual(await feed.fetchTickerPrices(["XMR", "BTC", "BTC", "BTCX", "DASH"]), {
    BTC: { usd: 60_000, fetchedAt },
    XMR: { usd: 150, fetchedAt },
  });
  // Known coins are asked for once each in a single request. `splice` also empties the list for
  // the check below, where no request may be made.
  assert.deepEqual(asked.splice(0), ["coingecko bitcoin,monero,dash usd"]);
  const garbage = ["X", 5, "BTC&x=", null] as string[];
  for (const tickers of [[], garbage]) assert.deepEqual(await feed.fetchTickerPrices(tickers), {});
  assert.deepEqual(asked, []);
});

test("waits a minute after a failed batch, and longer after a refusal", async () => {
  for (const [failure, pauseMinutes] of [
    [429, 15],
    [500, 1],
    ["hangs up", 1],
    [{}, 1],
  ] as const) {
    const feed = openFeed();
    answers.coingecko = failure;
    // For a pause of 15 minutes, the calls come at 0, 14.9 and 15 minutes: the first and the last
    // ask, the middle one doesn't.
    for (const minutes of [0, pauseMinutes - 0.1, 0.1]) {
      clock.at += minutes * MINUTE_MS;
      assert.deepEqual(await feed.fetchTickerPrices(["BTC"]), {});
    }
    assert.equal(asked.length, 2);
    // The clock is set back.
    clock.at -= 60 * MINUTE_MS;
    // The last failure now lies in the future, and the feed has to ask again instead of waiting
    // for the clock to catch up.
    await feed.fetchTickerPrices(["BTC"]);
    assert.equal(asked.length, 3);
  }
});
