// The coins that the bridge swaps with qUSD although it isn't on their chains: it keeps wallets for them.
import {
  BITCOIN_EXPLORER_URL,
  MONERO_EXPLORER_URL,
  ZCASH_EXPLORER_URL,
} from "../../../../contract/build-settings.js";
import {
  isMoneroIntegratedAddress,
  isValidBitcoinAddress,
  isValidMoneroAddress,
  isValidZcashAddress,
  moneroPaymentId,
  zcashAddressKind,
} from "../../../../contract/coin-address.js";

export interface Coin {
  symbol: "XMR" | "BTC" | "ZEC";
  name: string;
  /** The bridge's name for the coin's network. */
  network: string;
  /** Names the coin in the routes and ids of its deposits. */
  path: string;
  decimals: number;
  /** The deposit to request an estimate for when only the wanted qUSD are known. */
  quoteRef: number;
  /** The id by which the bridge tracks a deposit to this address. */
  depositIdOf: (address: string) => string | null;
  /** Whether the bridge can have issued this address for a deposit. */
  isDepositAddress: (address: string) => boolean;
  /** Whether the coin can be paid out to this address. */
  isPayoutAddress: (address: string) => boolean;
  /** How a payout address begins, for error messages. */
  payoutHint: string;
  uriScheme: string;
  uriAmountParam: string;
  /** An explorer's link, up to the transaction's id. */
  explorerTx: string;
}

/** A deposit sends the coin and brings qUSD; a payout takes qUSD and brings the coin. */
export type CoinSide = "deposit" | "payout";

export const COINS: readonly Coin[] = [
  {
    symbol: "XMR",
    name: "Monero",
    network: "MONERO",
    path: "xmr",
    decimals: 12,
    quoteRef: 0.1,
    depositIdOf: moneroPaymentId,
    isDepositAddress: isMoneroIntegratedAddress,
    isPayoutAddress: isValidMoneroAddress,
    payoutHint: "4 or 8",
    uriScheme: "monero",
    uriAmountParam: "tx_amount",
    explorerTx: `${MONERO_EXPLORER_URL}/tx/`,
  },
  {
    symbol: "BTC",
    name: "Bitcoin",
    network: "BITCOIN",
    path: "btc",
    decimals: 8,
    quoteRef: 0.001,
    depositIdOf: (address) => address,
    isDepositAddress: isValidBitcoinAddress,
    isPayoutAddress: isValidBitcoinAddress,
    payoutHint: "bc1, 1 or 3",
    uriScheme: "bitcoin",
    uriAmountParam: "amount",
    explorerTx: `${BITCOIN_EXPLORER_URL}/tx/`,
  },
  {
    symbol: "ZEC",
    name: "Zcash",
    network: "ZCASH",
    path: "zec",
    decimals: 8,
    quoteRef: 0.1,
    depositIdOf: (address) => address,
    isDepositAddress: (address) => zcashAddressKind(address) === "unified",
    isPayoutAddress: isValidZcashAddress,
    payoutHint: "u1, zs1, t1 or t3",
    uriScheme: "zcash",
    uriAmountParam: "amount",
    explorerTx: `${ZCASH_EXPLORER_URL}/zcash/transaction/`,
  },
];

/** Finds a coin by its side of a pair, such as "XMR/XMR": its symbol also stands for its network. */
export function coinByKey(key: string): Coin | undefined {
  return COINS.find(({ symbol }) => key === `${symbol}/${symbol}`);
}

export function coinByPath(path: string): Coin | undefined {
  return COINS.find((coin) => coin.path === path);
}

export function coinByChain(chain: string): Coin | undefined {
  return COINS.find(({ network }) => network === chain);
}

/** The symbol as it is spelled in the bridge's field names, such as "Xmr". */
export function coinFieldName({ symbol }: Coin): string {
  return symbol.charAt(0) + symbol.slice(1).toLowerCase();
}
