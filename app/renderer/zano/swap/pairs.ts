// Which Zano assets the swap server exchanges for each other, at what price, and up to what amount.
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
  /** Maps a ticker to the tickers that it can be swapped for. */
  pairsIndex: Map<string, Set<string>>;
}

/** Good enough for estimates. The server's offer decides what is paid. */
interface PairTerms {
  /** The amount received for one unit sent. */
  pricePerSendUnit: number;
  /** The most that the server accepts at once; 0 if it names no limit. */
  maxSendInSendUnits: number;
}

/** The swap server's spelling. */
export const QUSD_TICKER = "qUSD";
const POSSIBLE_SWAPS_TTL_MS = 30_000;

const log = createLogger("swap");
const getPossibleSwaps = keepRows("qUSD pairs", () => zano.swapPossibleSwaps());
const getPossibleOtherSwaps = keepRows("other pairs", () => zano.swapPossibleOtherSwaps());
/** Until the server has answered, only the stablecoin is known to be swappable. */
let known = toPairs([], [], [[QUSD_TICKER, "ZANO"]]);

/** The last good answer, for callers that can't wait. */
export const getKnownPairs = () => known;

/** Asks the server at most every 30 seconds. */
export async function getAllPairs(): Promise<SwapPairs> {
  const [qusdList, otherList] = await Promise.all([getPossibleSwaps(), getPossibleOtherSwaps()]);
  const pairs = [
    ...qusdList.map(({ assetName }) => [QUSD_TICKER, assetName]),
    ...otherList.map(({ assetName, assetNameCounter }) => [assetName, assetNameCounter]),
  ];
  known = toPairs(qusdList, otherList, pairs);
  return known;
}

/** Returns null if the server doesn't exchange this pair, or currently has no price for it. */
export function resolvePair(
  fromTicker: string,
  toTicker: string,
  { qusdList, otherList }: Pick<SwapPairs, "qusdList" | "otherList">,
): PairTerms | null {
  if (!fromTicker || !toTicker || fromTicker === toTicker) return null;
  return [fromTicker, toTicker].includes(QUSD_TICKER)
    ? resolveQusdPair(fromTicker, toTicker, qusdList)
    : resolveOtherPair(fromTicker, toTicker, otherList);
}

function resolveQusdPair(from: string, to: string, list: PossibleSwap[]): PairTerms | null {
  const isBuying = from === QUSD_TICKER;
  const row = list.find(({ assetName }) => assetName === (isBuying ? to : from));
  if (!row) return null;
  return isBuying
    ? buy(row.spotPriceSell, readNumber(row.maxSwapAmountQusdBuy))
    : sell(row.spotPriceBuy, row.maxSwapAmountQusdSell);
}

/** In this list, the names of the two prices are swapped. */
function resolveOtherPair(from: string, to: string, list: PossibleOtherSwap[]): PairTerms | null {
  const row = list.find(({ assetName, assetNameCounter }) =>
    assetName === from ? assetNameCounter === to : assetName === to && assetNameCounter === from,
  );
  if (!row) return null;
  if (row.assetName === from) return sell(row.spotPriceSell, row.maxSwapAmountSell);
  return buy(row.spotPriceBuy, readNumber(row.maxSwapAmountBuy) * readNumber(row.spotPriceBuy));
}

/** The listed asset is sent; its price and the limit are in the received asset. */
function sell(spotPrice: ServerNumber, maxReceived: ServerNumber): PairTerms | null {
  const price = readNumber(spotPrice);
  if (price <= 0) return null;
  return { pricePerSendUnit: price, maxSendInSendUnits: readNumber(maxReceived) / price };
}

/** The listed asset is received; its price and the limit are in the sent asset. */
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

/** Caches the last loaded rows. Callers during a request share it. */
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

  return async (): Promise<Row[]> => {
    if (rows && isYounger(loadedAt, POSSIBLE_SWAPS_TTL_MS)) return rows;
    request ??= load().finally(() => (request = undefined));
    return request;
  };
}
