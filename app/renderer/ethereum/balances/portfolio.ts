// What the account's balances come to in dollars. For a glance, so they pass through floating point.
import type { TokenBalance } from "../../../contract/records/ethereum.js";
import { atomicToUsd } from "../../lib/amounts/dollars.js";
import { ETH_DECIMALS } from "../amounts.js";
import { assetPriceUsd, getEthPriceUsd, tokenPriceUsd } from "../prices.js";
import { state } from "../state.js";

interface PortfolioTotal {
  total: number;
  /** Part of it changes with the market, so that the total is only about right. */
  hasMarketPriced: boolean;
  /** Nothing that the account holds is without a price. */
  isComplete: boolean;
}

export function computePortfolioUsdTotal(): PortfolioTotal {
  const etherPrice = getEthPriceUsd();
  const holdings = [
    {
      amount: state.balanceWei,
      decimals: ETH_DECIMALS,
      price: etherPrice,
      isMarketPrice: etherPrice !== null,
    },
    ...state.tokens.map((token) => ({
      amount: readBalance(token),
      decimals: token.decimals,
      price: assetPriceUsd(token),
      isMarketPrice: tokenPriceUsd(token) !== null,
    })),
  ].filter(({ amount }) => amount);
  return {
    total: holdings.reduce((sum, { amount, decimals, price }) => {
      return sum + atomicToUsd(amount!, decimals, price ?? 0);
    }, 0),
    hasMarketPriced: holdings.some(({ isMarketPrice }) => isMarketPrice),
    isComplete: holdings.every(({ price }) => price !== null),
  };
}

/** Null where it could not be read. */
export function readBalance({ balanceAtomic }: TokenBalance): bigint | null {
  return balanceAtomic === null ? null : BigInt(balanceAtomic);
}
