// The coins that the bridge swaps with qUSD although it has no chain of theirs: it keeps wallets for them.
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
} from "../../../addresses/coin-address.js";

export interface Coin {
  symbol: "XMR" | "BTC" | "ZEC";
  name: string;
  /** The bridge's name for it. */
  network: string;
  /** In the routes and ids of its deposits. */
  path: string;
  decimals: number;
  /** Amount of the estimate that a deposit for wanted qUSD is solved from. */
  quoteRef: number;
  /** What the bridge tracks a deposit by. */
  depositIdOf: (address: string) => string | null;
  /** What the bridge may issue. */
  isDepositAddress: (address: string) => boolean;
  /** What the user may be paid at. */
  isPayoutAddress: (address: string) => boolean;
  /** How such an address begins. */
  payoutHint: string;
  uriScheme: string;
  uriAmountParam: string;
  /** An explorer's link, but for the transaction's id. */
  explorerTx: string;
}

/** What the user does: he sends the coin for qUSD, or is paid it out for them. */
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

/** By its side of a pair: the coin stands for its network, too. */
export function coinByKey(key: string): Coin | undefined {
  return COINS.find(({ symbol }) => key === `${symbol}/${symbol}`);
}

export function coinByPath(path: string): Coin | undefined {
  return COINS.find((coin) => coin.path === path);
}

export function coinByChain(chain: string): Coin | undefined {
  return COINS.find(({ network }) => network === chain);
}

/** As it stands within the names of the bridge's fields. */
export function coinFieldName({ symbol }: Coin): string {
  return symbol.charAt(0) + symbol.slice(1).toLowerCase();
}
