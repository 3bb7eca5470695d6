// Which of the wallet's coins a payment can spend now, and which it has to.
import type { CoinEntry } from "../model.js";
import { requiredCoins, spendableUtxos } from "../pending/coins.js";
import { isAvailable } from "../sync/balance.js";
import { type BitcoinSession, getBitcoinState } from "./session.js";

export interface SpendableCoins {
  utxos: CoinEntry[];
  /** Entries of `utxos`. */
  mustInclude: CoinEntry[];
}

/** All coins but block rewards that are too new, since nodes refuse every payment with one. */
export function matureCoins({ utxos }: BitcoinSession): CoinEntry[] {
  const isReady = availableNow();
  return utxos.filter((coin) => !coin.isReward || isReady(coin));
}

export function coinsForPayment(session: BitcoinSession): SpendableCoins {
  const { pending } = session;
  const utxos = spendableUtxos(matureCoins(session), pending);
  return { utxos, mustInclude: requiredCoins(utxos, pending) };
}

/** Everything that the balance counts as confirmed, and what must be spent even if it isn't. */
export function coinsForSweep(session: BitcoinSession): SpendableCoins {
  const { utxos, mustInclude } = coinsForPayment(session);
  const isReady = availableNow();
  return {
    utxos: utxos.filter((coin) => isReady(coin) || mustInclude.includes(coin)),
    mustInclude,
  };
}

function availableNow(): (coin: CoinEntry) => boolean {
  const tipHeight = getBitcoinState().tipHeight ?? 0;
  return (coin) => isAvailable(coin, tipHeight);
}
