// The asset that the Send form sends: ether, or one of the account's tokens.
import type { TokenBalance } from "../../../contract/records/ethereum.js";
import type { SendAsset } from "../../lib/send/amount-controls.js";
import { ETH_DECIMALS, formatEth, formatUnitsAtomic } from "../amounts.js";
import { readSpendable } from "../balances/portfolio.js";
import {
  ensureTokenPrices,
  getEthPriceUsd,
  getRecentEthPriceUsd,
  getRecentTokenPriceUsd,
  isEthPriceDoubted,
  isTokenPriceDoubted,
  loadEthPrice,
  tokenPriceUsd,
} from "../prices.js";
import { state } from "../state.js";
import { tokenName } from "../token-name.js";
import { describeLastEther } from "./last-ether.js";

/** Null stands for ether. */
export function describeAsset(token: TokenBalance | null): SendAsset {
  if (!token) {
    return {
      name: "Ethereum",
      ticker: "ETH",
      decimalPoint: ETH_DECIMALS,
      priceUsd: getEthPriceUsd(),
      recentPriceUsd: getRecentEthPriceUsd(),
      isPriceDoubted: isEthPriceDoubted(),
      paysFee: true,
      balanceText: state.spendableWei === null ? "" : formatEth(state.spendableWei),
      maxWarning: describeLastEther(0n),
    };
  }
  const ticker = tokenName(token);
  // The engine replaces the token records whenever it reads their balances.
  const current = findToken(token.address);
  const spendable = current && readSpendable(current);
  return {
    name: ticker,
    ticker,
    decimalPoint: token.decimals,
    priceUsd: tokenPriceUsd(token),
    recentPriceUsd: getRecentTokenPriceUsd(token),
    isPriceDoubted: isTokenPriceDoubted(token),
    balanceText: spendable === null ? "" : formatUnitsAtomic(spendable, token.decimals),
  };
}

export function findToken(address: string): TokenBalance | null {
  const wanted = address.toLowerCase();
  return state.tokens.find((token) => token.address.toLowerCase() === wanted) ?? null;
}

/** Never throws. */
export function loadAssetPrice(token: TokenBalance | null): Promise<void> {
  return token ? ensureTokenPrices([token]) : loadEthPrice();
}
