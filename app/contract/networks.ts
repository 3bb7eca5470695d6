// The networks that a wallet can be on, in the order in which they are offered. To add one, begin with a row
// here; its engine and its page each have a folder named like the row.

interface NetworkTraits {
  name: string;
  /** Follows the amounts of its coin. */
  ticker: string;
  /** Relative to the pages' folder. */
  page: string;
  /** The ending of its wallet files; empty where they have none. */
  walletFileEnding: string;
  /** The folder of its wallets among the user's data. */
  walletsFolder: string;
  /** A wallet in that folder that counts even if it was never opened here; empty where every wallet file counts. */
  defaultWallet: string;
  /** Shown under the application's name. */
  tagline: string;
  /** The text that helps the user to choose a network. */
  description: string;
  /** What its wallets hold. */
  assets: string;
  /** The application's logo in the network's colours, the coin's own mark, and that mark for a coloured background. */
  logo: string;
  coinMark: string;
  accent: string;
  /** White text isn't readable on the accent, nor on any darker shade that still looks like it. */
  isAccentBright: boolean;
  /** The items of the page's sidebar. */
  navigation: readonly NavigationKey[];
  /** Follows the balance in the sidebar. */
  balanceUnit: string;
  /** A wallet program reads the chain by itself: there is a scan to follow, and funds get locked. */
  hasWalletProgram: boolean;
  /** A payment with this many confirmations counts as final. */
  settledAfterConfirmations: number;
}

export type NavigationKey =
  "account" | "accounts" | "wallet" | "transactions" | "send" | "receive" | "swap" | "settings";

export const NETWORKS = {
  zano: {
    name: "Zano",
    ticker: "ZANO",
    page: "zano/index.html",
    walletFileEnding: ".zan",
    walletsFolder: "wallets",
    defaultWallet: "wallet.zan",
    tagline: "Private qUSD on Zano",
    description: "Confidential assets and home of Q Dollar (qUSD).",
    assets: "ZANO and qUSD",
    logo: "zuderud-eviduv.svg",
    coinMark: "zano-logo.svg",
    accent: "#0094F8",
    isAccentBright: false,
    navigation: ["wallet", "send", "receive", "swap", "settings"],
    balanceUnit: "qUSD",
    hasWalletProgram: true,
    settledAfterConfirmations: 10,
  },
  monero: {
    name: "Monero",
    ticker: "XMR",
    page: "monero/index.html",
    walletFileEnding: "",
    walletsFolder: "monero-wallets",
    defaultWallet: "wallet",
    tagline: "Private Monero wallet",
    description: "Battle-tested privacy, private by default.",
    assets: "XMR",
    logo: "zuderud-eviduv-orange.svg",
    coinMark: "xmr.png",
    accent: "#FF6600",
    isAccentBright: true,
    navigation: ["account", "send", "receive", "transactions", "swap", "settings"],
    balanceUnit: "XMR",
    hasWalletProgram: true,
    settledAfterConfirmations: 10,
  },
  bitcoin: {
    name: "Bitcoin",
    ticker: "BTC",
    page: "bitcoin/index.html",
    walletFileEnding: ".btcw",
    walletsFolder: "bitcoin-wallets",
    defaultWallet: "",
    tagline: "Self-custodial Bitcoin wallet",
    description: "The original cryptocurrency. Transparent by design.",
    assets: "BTC",
    logo: "zuderud-eviduv-bitcoin.svg",
    coinMark: "btc.svg",
    accent: "#F7931A",
    isAccentBright: true,
    navigation: ["account", "send", "receive", "swap", "settings"],
    balanceUnit: "BTC",
    hasWalletProgram: false,
    settledAfterConfirmations: 6,
  },
  ethereum: {
    name: "Ethereum",
    ticker: "ETH",
    page: "ethereum/index.html",
    walletFileEnding: ".ethw",
    walletsFolder: "ethereum-wallets",
    defaultWallet: "",
    tagline: "Self-custodial Ethereum wallet",
    description: "Programmable money — ETH and ERC-20 tokens.",
    assets: "ETH and ERC-20",
    logo: "zuderud-eviduv-ethereum.svg",
    coinMark: "eth.svg",
    accent: "#627EEA",
    isAccentBright: false,
    navigation: ["account", "accounts", "send", "receive", "swap", "settings"],
    balanceUnit: "ETH",
    hasWalletProgram: false,
    settledAfterConfirmations: 12,
  },
} as const satisfies Record<string, NetworkTraits>;

export type Chain = keyof typeof NETWORKS;

export const CHAINS = Object.keys(NETWORKS) as readonly Chain[];

export function isChain(value: unknown): value is Chain {
  return CHAINS.includes(value as Chain);
}

/** Reads a saved or received value. Anything that isn't a network counts as the first one. */
export function toChain(value: unknown): Chain {
  return isChain(value) ? value : "zano";
}

/** Returns null for a page that belongs to no network. */
export function chainOfPage(page: string): Chain | null {
  return CHAINS.find((chain) => NETWORKS[chain].page === page) ?? null;
}

/** "A Bitcoin" or "An Ethereum", for a sentence about one of the network's wallets. */
export function nameWithArticle(chain: Chain): string {
  const { name } = NETWORKS[chain];
  return `${/^[AEIOU]/.test(name) ? "An" : "A"} ${name}`;
}

/** The chain whose wallet can receive on a network of the swap catalogue. The network's code may be in any case. */
export function chainForNetwork(network: string): Chain | null {
  return CHAINS.find((chain) => NETWORKS[chain].ticker === network.toUpperCase()) ?? null;
}
