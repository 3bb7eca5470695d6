// The stablecoin's swap server: makes firm offers for pairs of Zano assets, and completes the swaps that
// wallets propose for them.
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";
import { setTimeout as delay } from "node:timers/promises";
import { fail, type HttpFailure } from "../http-failure.js";
import { readProposal } from "../simplewallet/swap-proposal.js";

export interface SwapAsset {
  ticker: string;
  id: string;
  decimals: number;
  /** The price of one unit, in qUSD. */
  price: number;
}

interface Envelope {
  status: number;
  message: string;
  payload?: unknown;
}

export interface SwapServerBehaviour {
  /** How every request fails. */
  fails?: HttpFailure;
  /** Completes a swap, but fails this way in place of returning the transaction's id. */
  losesAcceptance?: HttpFailure;
  /** Sent in place of every reply, with HTTP status 200 or another. */
  says?: Envelope & { http?: number };
  /** How long each of the next requests waits for its reply. */
  delaysMs?: number[];
  offerLastsMs?: number;
  /** How far its clock is ahead of this computer's. */
  clockAheadMs?: number;
  /** Sent as the time of every reply. "" leaves it out. */
  date?: string;
}

export interface SwapServerOptions {
  /** With qUSD first. */
  assets: SwapAsset[];
  /** Signs a proposal as well and broadcasts it. Returns the transaction's hash, or null if it was refused. */
  completeSwap: (rawProposalHex: string) => string | null;
}

interface Offer {
  id: bigint;
  expiryTime: number;
  toServerAsset: string;
  toServerAmountBigInt: bigint;
  toUserAsset: string;
  toUserAmountBigInt: bigint;
}

const OFFER_LASTS_MS = 30_000;
const MAX_SWAP_QUSD = 500_000;
/** Prices have at most 8 decimals. */
const PRICE_UNIT = 10 ** 8;

export async function startIonicSwapServer({ assets, completeSwap }: SwapServerOptions) {
  /** May be changed at any time. */
  const behaviour: SwapServerBehaviour = {};
  const requests: { path: string; body: Record<string, string> }[] = [];
  const offers = new Map<string, Offer>();
  /** Ids are too large for a number to hold exactly. */
  let lastId = 2n ** 53n;
  const [qusd, ...others] = assets;
  const now = () => Date.now() + (behaviour.clockAheadMs ?? 0);

  const routes: Record<string, (body: Record<string, string>) => Envelope> = {
    "/api/get-possible-swaps": () => ok(others.map(describeSwap)),
    "/api/get-possible-other-swaps": () => ok(pairUp(others).map(describeOtherSwap)),
    "/api/request-swap-offer": (body) => offer(body, true),
    "/api/request-other-swap-offer": (body) => offer(body, false),
    "/api/accept-swap-offer": accept,
  };

  function offer(body: Record<string, string>, isWithQusd: boolean): Envelope {
    const find = (ticker?: string) => assets.find((asset) => asset.ticker === ticker);
    const [sent, received] = [find(body.userSendAsset), find(body.userReceiveAsset)];
    if (!sent || !received || [sent, received].includes(qusd!) !== isWithQusd) {
      return { status: 404, message: "trading pair not found" };
    }
    const amount = toAtomic(body.userSendAmount ?? "", sent.decimals);
    const made: Offer = {
      id: ++lastId,
      expiryTime: now() + (behaviour.offerLastsMs ?? OFFER_LASTS_MS),
      toServerAsset: sent.id,
      toServerAmountBigInt: amount,
      toUserAsset: received.id,
      toUserAmountBigInt:
        (amount * worth(sent) * 10n ** BigInt(received.decimals)) /
        (worth(received) * 10n ** BigInt(sent.decimals)),
    };
    offers.set(String(made.id), made);
    return ok(made);
  }

  function accept({ id, rawProposalHex }: Record<string, string>): Envelope {
    const taken = offers.get(String(id));
    if (!taken) return { status: 404, message: "Offer not found" };
    if (taken.expiryTime < now()) return { status: 400, message: "Swap offer expired" };
    const { to_finalizer, to_initiator } = readProposal(rawProposalHex!).proposal;
    const proposed = [...to_finalizer, ...to_initiator].map((leg) => [leg.asset_id, leg.amount]);
    const agreed = [
      [taken.toServerAsset, String(taken.toServerAmountBigInt)],
      [taken.toUserAsset, String(taken.toUserAmountBigInt)],
    ];
    if (String(proposed) !== String(agreed)) {
      return { status: 400, message: "Proposal doesn't have the offer's amount" };
    }
    offers.delete(String(id));
    const hash = completeSwap(rawProposalHex!);
    return hash ? ok(hash) : { status: 500, message: "Could not broadcast [the swap] transaction" };
  }

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = request.url!;
    const body = request.method === "POST" ? await json(request) : {};
    requests.push({ path, body: body as Record<string, string> });
    await delay(behaviour.delaysMs?.shift() ?? 0);
    if (behaviour.fails) return fail(response, behaviour.fails);
    const answer = routes[path] ?? (() => ({ status: 404, message: "No such route" }));
    const { http = 200, ...envelope }: Envelope & { http?: number } =
      behaviour.says ?? answer(body as Record<string, string>);
    const isAcceptance = path.endsWith("/accept-swap-offer");
    if (isAcceptance && behaviour.losesAcceptance) return fail(response, behaviour.losesAcceptance);
    const { date = new Date(now()).toUTCString() } = behaviour;
    response.sendDate = false;
    if (date) response.setHeader("Date", date);
    response.writeHead(http, { "Content-Type": "application/json" }).end(write(envelope));
  }

  const server = createServer((request, response) => {
    serve(request, response).catch(() => response.destroy());
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  // The caller may replace this global with the `fetch` below.
  const reach = globalThis.fetch;
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    url,
    behaviour,
    /** Every request, in order. */
    requests,
    /** Replaces the global `fetch`: sends all requests here, except those to 127.0.0.1. */
    fetch: ((address: string, init?: RequestInit) => {
      const { hostname, pathname } = new URL(address);
      return reach(hostname === "127.0.0.1" ? address : url + pathname, init);
    }) as typeof fetch,
    async stop(): Promise<void> {
      server.closeAllConnections();
      await once(server.close(), "close");
    },
  };
}

const ok = (payload: unknown): Envelope => ({ status: 200, message: "OK", payload });

const worth = ({ price }: SwapAsset) => BigInt(Math.round(price * PRICE_UNIT));

const pairUp = (assets: SwapAsset[]) =>
  assets.flatMap((base, index) => assets.slice(index + 1).map((counter) => [base, counter]));

function describeSwap({ ticker, price }: SwapAsset) {
  return {
    assetName: ticker,
    spotPriceSell: price,
    spotPriceBuy: String(price),
    maxSwapAmountQusdBuy: MAX_SWAP_QUSD,
    maxSwapAmountQusdSell: MAX_SWAP_QUSD,
  };
}

function describeOtherSwap([base, counter]: SwapAsset[]) {
  const price = base!.price / counter!.price;
  const maxSwapAmountBuy = MAX_SWAP_QUSD / base!.price;
  return {
    assetName: base!.ticker,
    assetNameCounter: counter!.ticker,
    spotPriceSell: price,
    spotPriceBuy: price,
    maxSwapAmountBuy,
    maxSwapAmountSell: maxSwapAmountBuy * price,
  };
}

function toAtomic(amount: string, decimals: number): bigint {
  const [whole = "", fraction = ""] = amount.split(".");
  return BigInt(whole + fraction.slice(0, decimals).padEnd(decimals, "0"));
}

/** Writes integers of any size as plain digits. */
function write(envelope: Envelope): string {
  return JSON.stringify(envelope, (_, value: unknown) =>
    typeof value === "bigint" ? `${value}n` : value,
  ).replace(/"(\d+)n"/g, "$1");
}
