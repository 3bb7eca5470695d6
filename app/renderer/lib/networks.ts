import type { Chain } from "../../bridge/records/application.js";

export interface Network {
  chain: Chain;
  name: string;
  /** A file of the shared `assets` folder. */
  icon: string;
  description: string;
}

/** The networks a wallet can live on, in the order in which they are offered. */
export const NETWORKS: readonly Network[] = [
  {
    chain: "zano",
    name: "Zano",
    icon: "zano-logo.svg",
    description: "Confidential assets and home of Q Dollar (qUSD).",
  },
  {
    chain: "monero",
    name: "Monero",
    icon: "xmr.png",
    description: "Battle-tested privacy, private by default.",
  },
  {
    chain: "bitcoin",
    name: "Bitcoin",
    icon: "btc.svg",
    description: "The original cryptocurrency. Transparent by design.",
  },
  {
    chain: "ethereum",
    name: "Ethereum",
    icon: "eth.svg",
    description: "Programmable money — ETH and ERC-20 tokens.",
  },
];
