// The stablecoin's bridge: its rates, the tokens that it pays out, its estimates, and swaps in progress.
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";
import { fail, type HttpFailure } from "../http-failure.js";
import { createMarket, estimateSwap } from "./estimate.js";
import { createOrders } from "./orders.js";
import type { BridgeReply, BridgeRoute } from "./route.js";

const BASE = "/api/qusd-swap";

/** A refusal with the bridge's own message. */
export type Refusal = { status: number; message: string };

export async function startStablecoinBridge() {
  // A test may replace this global with the `fetch` below.
  const realFetch = fetch;
  /** May be changed at any time. */
  const market = createMarket();
  const { answers: orderAnswers, ...orders } = createOrders();
  /** How requests fail, by route without an id, such as "/rates". May be changed at any time. */
  const failures: Record<string, HttpFailure | Refusal> = {};
  /** The handlers, by route. They may be replaced at any time, too. */
  const answers: Record<string, BridgeRoute> = {
    ...orderAnswers,
    "/rates": () => {
      const { buy, sell, zanoPrice, zanoSwapFee } = market;
      return { payload: { buy, sell, swapFee: 0, zanoPrice, zanoSwapFee } };
    },
    "/withdrawal-tokens": () => ({ payload: TOKENS }),
    "/fee-estimate": (given) => estimateSwap(given, market),
    "/wallet-query-address": ({ address }) => ({ payload: { address } }),
    "/status": () => ({ coinDeposits: ["XMR", "BTC"], coinPayouts: ["XMR", "BTC"] }),
  };
  const requests: { route: string; given: Record<string, unknown> }[] = [];

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams: query } = new URL(request.url!, "http://localhost");
    const asked = pathname.replace(BASE, "");
    const parent = asked.slice(0, asked.lastIndexOf("/"));
    const route = answers[parent] ? parent : asked;
    const id = decodeURIComponent(asked.slice(route.length + 1));
    const given =
      request.method === "POST" ? ((await json(request)) as Record<string, unknown>) : {};
    requests.push({ route, given });
    const failure = failures[route];
    if (failure && !isRefusal(failure)) return fail(response, failure);
    const reply: BridgeReply = failure ?? answers[route]?.(given, { id, query }) ?? { status: 404 };
    const { status = 200 } = reply;
    response.writeHead(status, { "Content-Type": "application/json" });
    response.end(JSON.stringify({ status, ...reply }));
  }

  const server = createServer((request, response) => {
    serve(request, response).catch(() => response.destroy());
  });
  server.listen(0, "127.0.0.1");
  await once(server, "listening");
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    url,
    market,
    orders,
    failures,
    answers,
    /** Every request, in order. */
    requests,
    /** Replaces the global `fetch`: sends all requests to the bridge here. */
    fetch: ((address: string, init?: RequestInit) => {
      const { pathname, search } = new URL(address);
      return realFetch(url + pathname + search, init);
    }) as typeof fetch,
    async stop(): Promise<void> {
      server.closeAllConnections();
      await once(server.close(), "close");
    },
  };
}

function isRefusal(failure: HttpFailure | Refusal): failure is Refusal {
  return typeof failure === "object" && "message" in failure;
}

const TOKENS = [
  {
    symbol: "USDC",
    name: "USD Coin",
    address: "0xA0b86991c6218b36c1d19D4a2e9Eb0cE3606eB48",
    decimals: 6,
    uniswapV3PoolFee: 0,
    logo: "/img/usd-coin-usdc-logo.svg",
  },
  {
    symbol: "cbBTC",
    name: "Coinbase Wrapped BTC",
    address: "0xcbB7C0000aB88B473b1f5aFd9ef808440eed33Bf",
    decimals: 8,
    uniswapV3PoolFee: 500,
    viaPoolFee: 100,
    logo: "/img/token-cbbtc.svg",
  },
];
