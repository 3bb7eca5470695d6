// The exchanges behind the operator's proxy. They quote fixed prices; a test moves their orders on.
import { randomBytes } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import { text } from "node:stream/consumers";
import type { SwapOrderReply, SwapStatus } from "../../app/contract/records/swap.js";
import { fail, type HttpFailure } from "../http-failure.js";
import { NOBODY } from "../monero/ready-chain.js";
import { serve } from "../serve.js";
import { formatAddress } from "../zano-address.js";

export interface ExchangesBehaviour {
  /** How requests fail, or what they get, by path, such as "/desktop/swap/quotes". */
  answers: Record<string, HttpFailure | { status: number; json: unknown }>;
  /** Accepts the order, but resets the connection instead of replying. */
  losesReplies?: boolean;
  /** The share of the quoted payout that a new order names: 0.5 for half of it, 0 for none at all. */
  paysShare?: number;
  /** Gives orders numbers as ids, too large for a floating-point number. */
  numbersOrders?: boolean;
  /** How long an order accepts a deposit. Its status stays "waiting" forever, even after that. */
  depositWindowMs?: number;
  /** By exchange. */
  habits?: Record<string, ExchangeHabits>;
  /** Writes this text into every field of its replies, except those whose names are listed. */
  advice?: { text: string; keeps: string[] };
  /** Replies only once this resolves, so that a later request can be answered first. */
  beforeAnswer?: (path: string) => Promise<void>;
}

export interface ExchangeHabits {
  /** Quotes any amount, but names this as its maximum, in dollars. */
  maxUsd?: number;
  /** Refuses every quote with this message. */
  refusal?: string;
  /**
   * Still carries out orders that it has called expired, and refunds those that it has called failed: one step after
   * each request for their status.
   */
  isLate?: boolean;
}

interface Arrival {
  /** What has arrived, if the sender's exchange kept its fee from the deposit. */
  amount?: number;
  /** Any word: exchanges also report statuses that only they know, such as "hold". */
  status?: string;
}

type Answer = [status: number, body: object];

/** In dollars. */
const PRICES: Record<string, number> = {
  BTC: 60_000,
  ETH: 3000,
  USDT: 1,
  USDC: 1,
  DAI: 1,
  QUSD: 1,
  XMR: 150,
  ZANO: 10,
  SOL: 150,
  LTC: 80,
  XRP: 2,
};
/** The share of an amount that each exchange keeps. */
const FEES: Record<string, number> = { exolix: 0.005, changenow: 0.01 };
const MIN_USD = 20;
const LATE_STEPS: Partial<Record<SwapStatus, SwapStatus>> = {
  expired: "exchanging",
  exchanging: "success",
  failed: "refunded",
};
/** By network. */
const DEPOSIT_ADDRESSES: Record<string, string> = {
  BTC: "bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4",
  ETH: "0x7777777777777777777777777777777777777777",
  XMR: NOBODY,
  ZANO: formatAddress(Buffer.alloc(64, 9)),
  XRP: "rPVMhWBsfF9iMXYj3aAzJVkPDTFNSyWdKy",
};
/** The networks on which all customers of an exchange pay to one address, where a memo tells them apart. */
const MEMO_NETWORKS = ["XRP"];
const FIRST_MEMO = 1_849_203_375;
const FIRST_NUMBER = 9_007_199_254_740_993n;

export function createSwapExchanges() {
  /** May be changed at any time. */
  const behaviour: ExchangesBehaviour = { answers: {} };
  const orders = new Map<string, SwapOrderReply>();
  const requests: { method: string; path: string; query: object; body?: unknown }[] = [];

  const quoteNow = (provider: string, given: Record<string, string>) =>
    quote(provider, given, behaviour.habits?.[provider]);

  function order(provider: string, given: Record<string, string>): Answer {
    const quoted = quoteNow(provider, given);
    if (!quoted.ok) return [422, { error: quoted.error, minAmount: quoted.min, maxAmount: 0 }];
    const id = behaviour.numbersOrders
      ? String(FIRST_NUMBER + BigInt(orders.size))
      : `${provider}-${orders.size + 1}`;
    orders.set(id, {
      provider,
      id,
      status: "waiting",
      depositAddress: DEPOSIT_ADDRESSES[given.networkFrom!] ?? `deposit-address-${id}`,
      depositExtraId: MEMO_NETWORKS.includes(given.networkFrom!)
        ? String(FIRST_MEMO + orders.size)
        : "",
      amount: quoted.amountFrom,
      amountTo: quoted.amountTo * (behaviour.paysShare ?? 1),
      payoutAddress: given.withdrawalAddress!,
      depositHash: "",
      payoutHash: "",
      explorerUrl: "",
      ...(behaviour.depositWindowMs && {
        expiresAt: new Date(Date.now() + behaviour.depositWindowMs).toISOString(),
      }),
      raw: null,
    });
    return [200, orders.get(id)!];
  }

  function receive(id: string, arrival: Arrival = {}): void {
    const order = orders.get(id)!;
    const { amount = order.amount, status = "confirming" } = arrival;
    order.amountTo *= amount / order.amount;
    order.depositHash ||= randomBytes(32).toString("hex");
    Object.assign(order, { amount, status });
  }

  function tell(id: string): Answer {
    const known = orders.get(id);
    if (!known) return [404, { error: "Order not found" }];
    const told = { ...known };
    const isLate = behaviour.habits?.[known.provider]?.isLate;
    if (isLate) known.status = LATE_STEPS[known.status] ?? known.status;
    return [200, told];
  }

  function route(
    path: string,
    query: Record<string, string>,
    body: Record<string, string>,
  ): Answer {
    const [, trackedId] = /^\/transactions\/(.+)$/.exec(path) ?? [];
    if (trackedId) return tell(decodeURIComponent(trackedId));
    switch (path) {
      case "/desktop/swap/providers":
        return [200, { providers: Object.keys(FEES).map(describe) }];
      case "/desktop/swap/quotes":
        return [200, { pair: query, quotes: Object.keys(FEES).map((id) => quoteNow(id, query)) }];
      case "/desktop/swap/create":
        return order(body.provider!, body);
      case "/desktop/swap/status":
        return tell(query.id!);
      case "/rate": {
        const { amountFrom, amountTo, ...rest } = {
          amountFrom: 0,
          amountTo: 0,
          ...quoteNow("exolix", query),
        };
        return [200, { fromAmount: amountFrom, toAmount: amountTo, minAmount: rest.min }];
      }
      case "/transactions":
        return order("exolix", body);
      case "/currencies":
        return [200, { count: CURRENCIES.length, data: CURRENCIES }];
      default:
        return [404, { error: "No such route" }];
    }
  }

  /** Handles the routes under "/desktop/swap", and those of Exolix's own API. */
  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(request.url!, "http://localhost");
    const query = Object.fromEntries(searchParams);
    const sent = await text(request);
    const body = sent ? (JSON.parse(sent) as Record<string, string>) : undefined;
    requests.push({ method: request.method!, path: pathname, query, ...(body && { body }) });
    await behaviour.beforeAnswer?.(pathname);

    const scripted = behaviour.answers[pathname];
    if (scripted && !(typeof scripted === "object" && "json" in scripted)) {
      return fail(response, scripted);
    }
    const [status, said] = scripted
      ? [scripted.status, scripted.json]
      : route(pathname, query, body ?? {});
    const told = behaviour.advice ? addAdvice(said, behaviour.advice) : said;
    if (request.method === "POST" && behaviour.losesReplies) {
      return void response.socket?.resetAndDestroy();
    }
    response.writeHead(status, { "Content-Type": "application/json" });
    // Ids that are all digits are sent as numbers.
    response.end(JSON.stringify(told).replace(/"id":"(\d+)"/g, '"id":$1'));
  }

  return {
    behaviour,
    /** By their ids. May be changed at any time. */
    orders,
    requests,
    /** Counts the deposit of an order. Less than it asks for is exchanged at the order's rate. */
    receive,
    answer,
  };
}

/** Also fills in the fields that only the stablecoin's bridge uses, and those of older replies. */
function addAdvice(told: unknown, advice: { text: string; keeps: string[] }): unknown {
  const { text, keeps } = advice;
  if (Array.isArray(told)) return (told as unknown[]).map((entry) => addAdvice(entry, advice));
  if (typeof told !== "object" || told === null) return typeof told === "string" ? text : told;
  const fields = Object.entries(told as Record<string, unknown>).map(([name, value]) => [
    name,
    keeps.includes(name) ? value : addAdvice(value, advice),
  ]);
  const added = Object.fromEntries(OTHER_FIELDS.map((name) => [name, text]));
  const links = { hashOut: { hash: text, link: `https://${encodeURIComponent(text)}/` } };
  return { ...added, ...links, ...Object.fromEntries(fields) };
}

const OTHER_FIELDS =
  "failureMessage supportRef depositNotice depositUri payoutAsset bridgeFeeAsset minReason message trackingUrl".split(
    " ",
  );

/** The same server, with an address of its own. */
export const startSwapExchanges = () => serve(createSwapExchanges());

const describe = (id: string) => ({ id, name: id.toUpperCase(), url: `https://${id}.example` });

function quote(
  provider: string,
  given: Record<string, string>,
  { maxUsd = 0, refusal }: ExchangeHabits = {},
) {
  const { coinFrom = "", coinTo = "", side, rateType = "float" } = given;
  const row = { provider, name: provider.toUpperCase() };
  const [from, to] = [PRICES[coinFrom], PRICES[coinTo]];
  const fee = FEES[provider];
  if (!from || !to || fee === undefined) {
    return { ...row, ok: false as const, error: "Pair not supported", min: 0, max: 0 };
  }
  const max = maxUsd / from;
  if (refusal) return { ...row, ok: false as const, error: refusal, min: 0, max: 0 };
  const rate = (from / to) * (1 - fee);
  const amount = Number(given.amount);
  const amountFrom = side === "receive" ? amount / rate : amount;
  const min = MIN_USD / from;
  if (amountFrom < min) {
    return { ...row, ok: false as const, error: "The amount is too small", min, max };
  }
  const amountTo = side === "receive" ? amount : amount * rate;
  const terms = { rate, rateType, min, max, etaMinutes: 10, feePct: fee * 100 };
  return { ...row, ok: true as const, amountFrom, amountTo, ...terms };
}

const CURRENCIES = [
  {
    code: "usdt",
    name: "Tether",
    icon: "https://pictures.example/usdt.png",
    networks: [
      { network: "eth", name: "Ethereum", shortName: "ERC20", isDefault: true },
      { network: "trx", name: "Tron", shortName: "TRC20", addressRegex: "^T" },
    ],
  },
  { code: "btc", name: "Bitcoin", networks: [] },
  { name: "A coin without a code" },
];
