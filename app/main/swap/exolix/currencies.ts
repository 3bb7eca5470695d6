// Every coin that the exchange knows, on each of its networks. The list is long and rarely changes.
import type {
  ExchangeCurrencies,
  ExchangeCurrencyRow,
} from "../../../contract/records/swap-requests.js";
import { askExchanges } from "../ask-exchanges.js";

const EXOLIX_CURRENCIES_TTL_MS = 24 * 60 * 60 * 1000;
const MAX_ANSWER_BYTES = 20_000_000;

type Fields<Name extends string> = Partial<Record<Name, unknown>>;
type Coin = Fields<"code" | "name" | "icon" | "networks">;
type Network = Fields<
  | "network"
  | "name"
  | "shortName"
  | "icon"
  | "isDefault"
  | "memoNeeded"
  | "addressRegex"
  | "blockExplorer"
>;

/**
 * Last answer that contained a list. A failed refresh leaves it in place, but the caller still
 * gets the error, not the old rows.
 */
let held: Omit<ExchangeCurrencies, "fromCache"> | null = null;
/**
 * The fetch in progress. Whoever asks meanwhile shares it, even with `force`, so a forced call may
 * get an answer that was requested before it.
 */
let running: Promise<ExchangeCurrencies> | null = null;

export async function fetchCurrencies({ force = false } = {}): Promise<ExchangeCurrencies> {
  // After the clock was set back, the list would otherwise stay cached for too long.
  const isFresh = held && Math.abs(Date.now() - held.ts) < EXOLIX_CURRENCIES_TTL_MS;
  if (held && isFresh && !force) return { ...held, fromCache: true };
  // Cleared after failure as well as success; otherwise one rejected promise would be handed to
  // every later caller.
  running ??= fetchAndHold().finally(() => (running = null));
  return running;
}

async function fetchAndHold(): Promise<ExchangeCurrencies> {
  const { data } = await askExchanges("/currencies", { maxBytes: MAX_ANSWER_BYTES });
  const hasList = Array.isArray(data);
  const fetched = { rows: hasList ? data.flatMap(readCoin) : [], ts: Date.now() };
  // An answer without a list mustn't be cached for a day.
  if (hasList) held = fetched;
  return { ...fetched, fromCache: false };
}

/**
 * Gives one row per network. A coin without a code gives none, and a network without an id is
 * dropped.
 */
function readCoin(value: unknown): ExchangeCurrencyRow[] {
  // `Object` turns null into an empty object, so a broken entry is skipped and doesn't fail the
  // whole list.
  const coin = Object(value) as Coin;
  const code = textOf(coin.code);
  if (!code) return [];
  // Stands in when no networks are listed: code "abc" named "Abc" becomes ticker "ABC" on network
  // "ABC", with network name "Abc", marked as default.
  const own: Network = { network: code, name: coin.name, isDefault: true };
  const networks =
    Array.isArray(coin.networks) && coin.networks.length ? (coin.networks as unknown[]) : [own];
  return networks.flatMap((entry) => {
    const network = Object(entry) as Network;
    const id = textOf(network.network);
    if (!id) return [];
    return {
      ticker: code.toUpperCase(),
      coinName: textOf(coin.name) || code,
      network: id.toUpperCase(),
      networkName: textOf(network.name) || id,
      networkShortName: textOf(network.shortName),
      coinIcon: textOf(coin.icon) || null,
      networkIcon: textOf(network.icon) || null,
      isDefault: network.isDefault === true,
      memoNeeded: network.memoNeeded === true,
      addressRegex: textOf(network.addressRegex) || null,
      blockExplorer: textOf(network.blockExplorer) || null,
    };
  });
}

/**
 * Anything but a string becomes "", which lets the `||` fallbacks above apply.
 */
function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}
