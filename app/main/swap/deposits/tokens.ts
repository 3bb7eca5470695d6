// The tokens that the bridge accepts on Ethereum.

export interface DepositToken {
  address: string;
  symbol: "USDT" | "USDC";
  decimals: number;
  /** The token refuses to change one non-zero allowance to another. */
  needsZeroReset: boolean;
}

export const CHAIN_ID = 1;
/** The deposit is swapped for DAI on its way; the user never sees any. */
export const DAI_ERC20 = "0x6B175474E89094C44Da98b954EedeAC495271d0F";

export const TOKENS: Readonly<Record<DepositToken["symbol"], DepositToken>> = {
  USDT: {
    address: "0xdAC17F958D2ee523a2206206994597C13D831ec7",
    symbol: "USDT",
    decimals: 6,
    needsZeroReset: true,
  },
  USDC: {
    address: "0xA0b86991c6218b36c1d19D4a2e9Eb0cE3606eB48",
    symbol: "USDC",
    decimals: 6,
    needsZeroReset: false,
  },
};

/** In any letter case. */
export function depositToken(symbol: string): DepositToken | undefined {
  const key = symbol.toUpperCase();
  return Object.hasOwn(TOKENS, key) ? TOKENS[key as DepositToken["symbol"]] : undefined;
}
