// The dollar value of the account's balances. It is only displayed, so floating point is precise
// enough.
import type { TokenBalance } from "../../../contract/records/ethereum.js";
import { atomicToUsd } from "../../lib/amounts/dollars.js";
import { ETH_DECIMALS } from "../amounts.js";
import { assetPriceUsd, getEthPriceUsd, tokenPriceUsd } from "../prices.js";
import { state } from "../state.js";
import { isLookalike } from "../token-name.js";

interface PortfolioTotal {
  total: number;
  /** Part of the total depends on market prices, so it is only approximate. */
  hasMarketPriced: boolean;
  /** What the total leaves out because the price isn't known. */
  unpriced: ReadonlySet<"ether" | "token">;
}

export function computePortfolioUsdTotal(): PortfolioTotal {
  const etherPrice = getEthPriceUsd();
  const holdings = [
    {
      kind: "ether" as const,
      amount: state.balanceWei,
      decimals: ETH_DECIMALS,
      price: etherPrice,
      isMarketPrice: etherPrice !== null,
    },
    ...state.tokens.filter(isInUse).map((token) => ({
      kind: "token" as const,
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
    unpriced: new Set(holdings.filter(({ price }) => price === null).map(({ kind }) => kind)),
  };
}

/** The most valuable first, then those held without a price. The rest keeps its order. */
export function sortByValue(tokens: readonly TokenBalance[]): TokenBalance[] {
  const measure = (token: TokenBalance) => {
    const amount = readBalance(token) ?? 0n;
    const value = atomicToUsd(amount, token.decimals, assetPriceUsd(token) ?? 0);
    return { token, value, isHeld: Number(amount > 0n) };
  };
  return tokens
    .map(measure)
    .sort((a, b) => b.value - a.value || b.isHeld - a.isHeld)
    .map(({ token }) => token);
}

/**
 * Hiding a token must not hide money, so a hidden one only leaves the total and the Send form if the account has
 * none of it. A look-alike leaves them anyway: it is a fake that the user has got rid of.
 */
export function isInUse(token: TokenBalance): boolean {
  return !token.hidden || (readBalance(token) !== 0n && !isLookalike(token));
}

/** Null if the balance isn't known. */
export function readBalance({ balanceAtomic }: TokenBalance): bigint | null {
  return balanceAtomic === null ? null : BigInt(balanceAtomic);
}

/** What pending transactions leave of the balance. Null if it isn't known. */
export function readSpendable({ balanceAtomic, spendableAtomic }: TokenBalance): bigint | null {
  return balanceAtomic === null ? null : BigInt(spendableAtomic ?? balanceAtomic);
}
