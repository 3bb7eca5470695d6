// Which Zano assets the swap server exchanges for which, at what price, and how much at once.
import type {
  PossibleOtherSwap,
  PossibleSwap,
  ServerNumber,
} from "../../../contract/records/ionic-swap.js";
import { isYounger } from "../../lib/amounts/known-price.js";
import { createLogger } from "../../lib/logger.js";
import { isRecord, readNumber, readText } from "../../lib/swap/read-values.js";

export interface SwapPairs {
  qusdList: PossibleSwap[];
  otherList: PossibleOtherSwap[];
  /** By ticker, what the asset can be swapped for. */
  pairsIndex: Map<string, Set<string>>;
}

/** Good for estimates. What is paid stands in the server's offer. */
export interface ResolvedPair {
  fromTicker: string;
  toTicker: string;
  isQusdPair: boolean;
  /** How much comes in for one unit sent. */
  pricePerSendUnit: number;
  /** The most that the server takes at once; 0 when it names no limit. */
  maxSendInSendUnits: number;
}

/** As the swap server names it. */
export const QUSD_TICKER = "qUSD";
const POSSIBLE_SWAPS_TTL_MS = 30_000;

const log = createLogger("swap");
const getPossibleSwaps = keepRows("qUSD pairs", () => zano.swapPossibleSwaps());
const getPossibleOtherSwaps = keepRows("other pairs", () => zano.swapPossibleOtherSwaps());
/** Before the server has answered, only that the stablecoin can be swapped. */
let known = toPairs([], [], [[QUSD_TICKER, "ZANO"]]);

/** What the last good answer said, for whatever can't wait. */
export const getKnownPairs = () => known;

/** Asks the server at most every 30 seconds, unless forced. */
export async function getAllPairs({ force = false } = {}): Promise<SwapPairs> {
  const [qusdList, otherList] = await Promise.all([
    getPossibleSwaps(force),
    getPossibleOtherSwaps(force),
  ]);
  const pairs = [
    ...qusdList.map(({ assetName }) => [QUSD_TICKER, assetName]),
    ...otherList.map(({ assetName, assetNameCounter }) => [assetName, assetNameCounter]),
  ];
  known = toPairs(qusdList, otherList, pairs);
  return known;
}

/** Null for a pair that the server doesn't exchange, or has no price for now. */
export function resolvePair(
  fromTicker: string,
  toTicker: string,
  { qusdList, otherList }: Pick<SwapPairs, "qusdList" | "otherList">,
): ResolvedPair | null {
  if (!fromTicker || !toTicker || fromTicker === toTicker) return null;
  const isQusdPair = fromTicker === QUSD_TICKER || toTicker === QUSD_TICKER;
  const terms = isQusdPair
    ? resolveQusdPair(fromTicker, toTicker, qusdList)
    : resolveOtherPair(fromTicker, toTicker, otherList);
  return terms && { fromTicker, toTicker, isQusdPair, ...terms };
}

type PairTerms = Pick<ResolvedPair, "pricePerSendUnit" | "maxSendInSendUnits">;

function resolveQusdPair(from: string, to: string, list: PossibleSwap[]): PairTerms | null {
  const isBuying = from === QUSD_TICKER;
  const row = list.find(({ assetName }) => assetName === (isBuying ? to : from));
  if (!row) return null;
  return isBuying
    ? buy(row.spotPriceSell, readNumber(row.maxSwapAmountQusdBuy))
    : sell(row.spotPriceBuy, row.maxSwapAmountQusdSell);
}

/** Here the two prices have their names the other way round. */
function resolveOtherPair(from: string, to: string, list: PossibleOtherSwap[]): PairTerms | null {
  const row = list.find(({ assetName, assetNameCounter }) =>
    assetName === from ? assetNameCounter === to : assetName === to && assetNameCounter === from,
  );
  if (!row) return null;
  if (row.assetName === from) return sell(row.spotPriceSell, row.maxSwapAmountSell);
  return buy(row.spotPriceBuy, readNumber(row.maxSwapAmountBuy) * readNumber(row.spotPriceBuy));
}

/** The listed asset is sent; its price and the limit are in what comes in. */
function sell(spotPrice: ServerNumber, maxReceived: ServerNumber): PairTerms | null {
  const price = readNumber(spotPrice);
  if (price <= 0) return null;
  return { pricePerSendUnit: price, maxSendInSendUnits: readNumber(maxReceived) / price };
}

/** The listed asset comes in; its price and the limit are in what is sent. */
function buy(spotPrice: ServerNumber, maxSendInSendUnits: number): PairTerms | null {
  const price = readNumber(spotPrice);
  return price > 0 ? { pricePerSendUnit: 1 / price, maxSendInSendUnits } : null;
}

function toPairs(
  qusdList: PossibleSwap[],
  otherList: PossibleOtherSwap[],
  pairs: unknown[][],
): SwapPairs {
  const pairsIndex: SwapPairs["pairsIndex"] = new Map();
  const link = (from: string, to: string) =>
    pairsIndex.set(from, (pairsIndex.get(from) ?? new Set()).add(to));
  for (const pair of pairs) {
    const [a = "", b = ""] = pair.map(readText);
    if (!a || !b || a === b) continue;
    link(a, b);
    link(b, a);
  }
  return { qusdList, otherList, pairsIndex };
}

/** Keeps the last rows that were loaded. Whoever asks while a request is under way waits for that one. */
function keepRows<Row>(name: string, ask: () => Promise<Row[]>) {
  let rows: Row[] | undefined;
  let loadedAt = 0;
  let request: Promise<Row[]> | undefined;

  async function load(): Promise<Row[]> {
    const answer: unknown = await ask();
    rows = Array.isArray(answer) ? (answer.filter(isRecord) as Row[]) : [];
    loadedAt = Date.now();
    log.info(`${name}: ${rows.length}`);
    return rows;
  }

  return async (force: boolean): Promise<Row[]> => {
    if (rows && !force && isYounger(loadedAt, POSSIBLE_SWAPS_TTL_MS)) return rows;
    request ??= load().finally(() => (request = undefined));
    return request;
  };
}
