// Which of the wallet's coins a payment can spend now, and which it has to.
import type { CoinEntry, Outpoint, PendingRecord } from "../model.js";
import { requiredCoins, spendableUtxos, withNewCoins } from "../pending/coins.js";
import { isLive } from "../pending/standing.js";
import { isAvailable } from "../sync/balance.js";
import { createCoinFinder } from "../sync/coins.js";
import { isConfirmedCoin } from "../tx/coin.js";
import { parseRawTx } from "../tx/parse.js";
import { type BitcoinSession, getBitcoinState } from "./session.js";

export interface SpendableCoins {
  utxos: CoinEntry[];
  /** Entries of `utxos`. */
  mustInclude: CoinEntry[];
}

/** How many unconfirmed transactions nodes allow in a row. */
export const MAX_CHAIN_LENGTH = 25;

/** Includes the change of payments that the server doesn't list yet, and the coins that payments hold. */
export function allCoins(session: BitcoinSession): readonly CoinEntry[] {
  const { accounts, utxos, pending } = session;
  if (!accounts || !pending.some(isLive)) return utxos;
  const coinsOf = createCoinFinder(accounts);
  return withNewCoins(utxos, session, ({ txid, hex }: PendingRecord) => {
    const outputs = parseRawTx(hex).outputs.map(({ amount, script }) => ({
      valueSat: amount,
      scriptHex: Buffer.from(script).toString("hex"),
    }));
    return coinsOf(txid, { outputs, height: 0 });
  });
}

/** All coins but those with which nodes refuse every payment: new block rewards, and the end of a long chain. */
export function matureCoins(session: BitcoinSession): CoinEntry[] {
  const isReady = availableNow();
  const chainLength = createChainCounter(session);
  return allCoins(session).filter((coin) => {
    if (coin.isReward) return isReady(coin);
    return isConfirmedCoin(coin) || chainLength(coin.txid) < MAX_CHAIN_LENGTH;
  });
}

export function coinsForPayment(session: BitcoinSession): SpendableCoins {
  const { pending } = session;
  const utxos = spendableUtxos(matureCoins(session), pending);
  return { utxos, mustInclude: requiredCoins(utxos, pending) };
}

/**
 * The confirmed coins, the wallet's own change, and what must be spent in any case. The sender of any other
 * unconfirmed coin can still replace its transaction, and a payment of everything would fail with it.
 */
export function coinsForSweep(session: BitcoinSession): SpendableCoins {
  const { utxos, mustInclude } = coinsForPayment(session);
  const isReady = availableNow();
  return {
    utxos: utxos.filter((coin) => isReady(coin) || coin.chain === 1 || mustInclude.includes(coin)),
    mustInclude,
  };
}

/** Returns a function that counts a transaction and the unconfirmed ones that it depends on. */
function createChainCounter({ history, pending, txCache }: BitcoinSession) {
  const unconfirmed = new Map<string, readonly Outpoint[]>();
  for (const { txid, confirmations } of history) {
    if (confirmations === 0) unconfirmed.set(txid, txCache.get(txid)?.inputs ?? []);
  }
  for (const { txid, inputs } of pending.filter(isLive)) unconfirmed.set(txid, inputs);
  return (last: string): number => {
    const chain = new Set([last]);
    // Sets are iterated up to their last entry, even if it was added meanwhile.
    for (const txid of chain) {
      for (const input of unconfirmed.get(txid) ?? []) {
        if (unconfirmed.has(input.txid)) chain.add(input.txid);
      }
    }
    return chain.size;
  };
}

function availableNow(): (coin: CoinEntry) => boolean {
  const tipHeight = getBitcoinState().tipHeight ?? 0;
  return (coin) => isAvailable(coin, tipHeight);
}
