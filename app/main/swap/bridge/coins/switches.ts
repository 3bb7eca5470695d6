/*
 * Tells whether a coin can be deposited or paid out, judging by two lists in the bridge's status
 * answer. Both checks read the same cached answer: the plain one accepts a held copy, while the
 * strict one asks for a fresh copy and throws if the coin is off or the state is unknown. A failed
 * request or malformed answer becomes an unknown state with empty lists.
 */
import { createCachedAnswer, type Loaded } from "../../cached-answer.js";
import { ProviderError } from "../../provider.js";
import { asRecord } from "../../read-values.js";
import { type AskBridge, isSuccess } from "../transport.js";
import { type Coin, COINS, type CoinSide } from "./coins.js";

/**
 * An answer with both lists lives for 30 seconds, an unusable one for 10, so coins don't stay off
 * long after the bridge recovers.
 */
const SWITCHES_TTL_MS = 30_000;
const SWITCHES_RETRY_MS = 10_000;
const SWITCHES_TIMEOUT_MS = 10_000;

export interface CoinSwitches {
  /** False if the bridge doesn't say. Everything counts as off then. */
  known: boolean;
  deposits: ReadonlySet<string>;
  payouts: ReadonlySet<string>;
}

/** The operator switches each coin on and off, separately for deposits and payouts. */
export function createCoinSwitches(ask: AskBridge, now?: () => number) {
  const switches = createCachedAnswer<CoinSwitches>(async () => {
    // A rejected request becomes null here, and so does an unsuccessful status below, so neither
    // makes the loader reject.
    const answer = await ask("/status", { timeoutMs: SWITCHES_TIMEOUT_MS }).catch(() => null);
    return readSwitches(answer && isSuccess(answer.status) ? answer.json : null);
  }, now);

  async function coinSwitchedOn(coin: Coin, side: CoinSide): Promise<boolean> {
    return isOn(await switches.get(), coin, side);
  }

  /** Throws unless the bridge confirms right now that it is open. Called just before an address is issued or paid. */
  async function requireCoinOpen(coin: Coin, side: CoinSide): Promise<void> {
    const current = await switches.get({ fresh: true });
    const leg = `${coin.name} ${side}s`;
    // Comes before the coin's own test: the sets are empty in this state, so the user would
    // otherwise read of a pause that the bridge never stated.
    if (!current.known) {
      const message = `Couldn't confirm with DazodadOrozur that ${leg} are open. Try again in a moment.`;
      throw new ProviderError(message, 503, { retryable: true });
    }
    if (isOn(current, coin, side)) return;
    const message = `DazodadOrozur has paused ${leg}. Try again later.`;
    throw new ProviderError(message, 503, { retryable: true });
  }

  return { coinSwitchedOn, requireCoinOpen };
}

function isOn({ deposits, payouts }: CoinSwitches, { symbol }: Coin, side: CoinSide): boolean {
  return (side === "deposit" ? deposits : payouts).has(symbol);
}

function readSwitches(answer: unknown): Loaded<CoinSwitches> {
  const { coinDeposits, coinPayouts } = asRecord(answer);
  // One list alone isn't enough: if the other is missing, both sides count as off.
  const known = Array.isArray(coinDeposits) && Array.isArray(coinPayouts);
  const value = { known, deposits: pick(known, coinDeposits), payouts: pick(known, coinPayouts) };
  return { value, lifeMs: known ? SWITCHES_TTL_MS : SWITCHES_RETRY_MS };
}

function pick(known: boolean, list: unknown): Set<string> {
  const symbols = COINS.map(({ symbol }) => symbol);
  return new Set(known ? symbols.filter((symbol) => (list as unknown[]).includes(symbol)) : []);
}
