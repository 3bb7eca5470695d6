import type { EthereumNetwork, EthereumToken } from "./records/ethereum.js";

/** Tokens that every wallet shows, unless the user hides them. */
export const CURATED_TOKENS: Readonly<Record<EthereumNetwork, readonly EthereumToken[]>> = {
  mainnet: [
    {
      address: "0xdAC17F958D2ee523a2206206994597C13D831ec7",
      symbol: "USDT",
      name: "Tether USD",
      decimals: 6,
      icon: "usdt.svg",
      coingeckoId: "tether",
      stable: true,
    },
    {
      address: "0xA0b86991c6218b36c1d19D4a2e9Eb0cE3606eB48",
      symbol: "USDC",
      name: "USD Coin",
      decimals: 6,
      icon: "usdc.svg",
      coingeckoId: "usd-coin",
      stable: true,
    },
    {
      address: "0x6B175474E89094C44Da98b954EedeAC495271d0F",
      symbol: "DAI",
      name: "Dai Stablecoin",
      decimals: 18,
      icon: "dai.png",
      coingeckoId: "dai",
      stable: true,
    },
  ],
  // Its tokens are worth nothing; testers add the ones that they use.
  sepolia: [],
};
