// The services around the wallet: the operator's proxy with its history, shared notes, Direct Deposit and
// exchanges, prices, and pictures of tokens.
import { once } from "node:events";
import { createServer, type RequestListener, type ServerResponse } from "node:http";
import { createServer as createTlsServer } from "node:https";
import type { AddressInfo, Server } from "node:net";
import { TICKER_TO_COINGECKO_ID } from "../../app/main/price-feed.js";
import { createDepositPartner } from "../deposit-partner/index.js";
import { createNotesServer } from "../notes-server/index.js";
import { createSwapExchanges } from "../swap-exchanges/index.js";
import type { HistoryRow } from "./history.js";
import { CERTIFICATE } from "./price-browser.js";

interface ServicesBehaviour {
  /** By path, such as "/eth/txs": an error status, no reply, or another body. */
  answers: Record<string, number | "hangs" | { body: string }>;
  /** What the price source reports in place of `prices`, once or always. The exchange's ticker stays right. */
  wrongPrices: Record<string, { usd: number; isOnce?: boolean }>;
}

interface ServicesOptions {
  history: (kind: "payments" | "transfers", address: string) => Promise<HistoryRow[]>;
  chainId: number;
}

const PICTURE_HOST = "https://pictures.example";
/** One transparent pixel. */
const PICTURE = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
  "base64",
);

export async function startServices({ history, chainId }: ServicesOptions) {
  /** May be changed at any time. */
  const behaviour: ServicesBehaviour = { answers: {}, wrongPrices: {} };
  /** In dollars, by the price source's id of a coin or by a contract's address in lower case. */
  const prices: Record<string, number> = {
    bitcoin: 60_000,
    ethereum: 3_000,
    monero: 150,
    zano: 10,
    tether: 1,
    "usd-coin": 1,
    dai: 1,
  };
  const requests: string[] = [];
  const notes = createNotesServer();
  const depositPartner = createDepositPartner();
  const exchanges = createSwapExchanges();
  /** By the first part of a path. */
  const services: Partial<Record<string, Pick<typeof notes, "answer">>> = {
    notes,
    partner: depositPartner,
    desktop: exchanges,
    rate: exchanges,
    transactions: exchanges,
    currencies: exchanges,
  };

  async function answer(path: string, query: URLSearchParams): Promise<unknown> {
    const priced = (names: string | null) =>
      Object.fromEntries(
        (names ?? "").split(",").flatMap((name) => {
          const wrong = behaviour.wrongPrices[name];
          if (wrong?.isOnce) delete behaviour.wrongPrices[name];
          const usd = wrong?.usd ?? prices[name];
          return usd === undefined ? [] : [[name, { usd }]];
        }),
      );
    if (path === "/eth/txs" || path === "/eth/token-txs") {
      const kind = path === "/eth/txs" ? "payments" : "transfers";
      const isOurs = query.get("chainid") === String(chainId);
      const result = isOurs ? await history(kind, query.get("address") ?? "") : [];
      return result.length > 0
        ? { status: "1", message: "OK", result }
        : { status: "0", message: "No transactions found", result };
    }
    if (path === "/api/v3/simple/price") return priced(query.get("ids"));
    if (path === "/api/v3/ticker/24hr") {
      const symbol = query.get("symbol") ?? "";
      const usd = prices[TICKER_TO_COINGECKO_ID.get(symbol.replace(/USDT$/, "")) ?? ""];
      return usd && { symbol, lastPrice: String(usd), priceChangePercent: "0.012" };
    }
    if (path === "/api/v3/simple/token_price/ethereum")
      return priced(query.get("contract_addresses"));
    const [, contract] = /^\/api\/v3\/coins\/ethereum\/contract\/(0x\w{40})$/.exec(path) ?? [];
    return contract && { image: { small: `${PICTURE_HOST}/${contract}.png` } };
  }

  async function serve(address: string, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(address, "http://localhost");
    requests.push(address);
    // Pages fetch prices themselves.
    response.setHeader("Access-Control-Allow-Origin", "*");
    const scripted = behaviour.answers[pathname];
    if (scripted === "hangs") return;
    if (typeof scripted === "number") return void response.writeHead(scripted).end("{}");
    if (scripted) return void response.end(scripted.body);
    if (pathname.endsWith(".png")) return void response.end(PICTURE);
    const found = await answer(pathname, searchParams);
    response.writeHead(found ? 200 : 404, { "Content-Type": "application/json" });
    response.end(JSON.stringify(found ?? {}));
  }

  const listener: RequestListener = (request, response) => {
    const [, area] = request.url!.split(/[/?]/);
    const served = services[area!]?.answer(request, response) ?? serve(request.url!, response);
    // The node may have been stopped.
    served.catch(() => response.destroy());
  };
  const identity = { key: CERTIFICATE, cert: CERTIFICATE };
  const servers = [createServer(listener), createTlsServer(identity, listener)];
  const [port, tlsPort] = (await Promise.all(servers.map(listen))) as [number, number];
  const url = `http://127.0.0.1:${port}`;

  return {
    /** The value for `zavarPartnerProxyBase`. */
    url,
    /** Where the browser of `providePriceBrowser` finds the price source. */
    tlsPort,
    behaviour,
    prices,
    /** The paths that were asked for, with their queries. */
    requests,
    notes,
    depositPartner,
    exchanges,
    /** Replaces the global `fetch`: sends the requests for every outside service here. */
    fetch: ((address: string, init?: RequestInit) => {
      const { pathname, search } = new URL(address);
      return fetch(url + pathname + search, init);
    }) as typeof fetch,
    async stop(): Promise<void> {
      for (const server of servers) server.closeAllConnections();
      await Promise.all(servers.map((server) => once(server.close(), "close")));
    },
  };
}

async function listen(server: Server): Promise<number> {
  server.listen(0, "127.0.0.1");
  await once(server, "listening");
  return (server.address() as AddressInfo).port;
}
