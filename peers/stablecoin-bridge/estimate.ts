// The bridge's estimates of what a swap pays out, all from one set of prices.

export interface BridgeMarket {
  /** qUSD for one DAI that is paid out, and for one that is deposited. */
  buy: number;
  sell: number;
  zanoPrice: number;
  zanoSwapFee: number;
  maxZanoPayoutQusd: number;
  tronFee: number;
  /** In dollars. */
  tokens: Record<string, number>;
  /** Prices in qUSD, the network's fee in the coin itself; `limits` has the bridge's own field names. */
  coins: Record<string, { price: number; networkFee: number; limits: Record<string, unknown> }>;
}

export function createMarket(): BridgeMarket {
  return {
    buy: 1.002,
    sell: 0.998,
    zanoPrice: 10,
    zanoSwapFee: 0.01,
    maxZanoPayoutQusd: 5000,
    tronFee: 11.36,
    tokens: { USDC: 1, DAI: 1, cbBTC: 60_000 },
    coins: {
      XMR: {
        price: 160,
        networkFee: 0.0001,
        limits: { minXmrDepositQusd: 5, maxXmrDepositXmr: 10, minXmrWithdrawalQusd: 10 },
      },
      BTC: {
        price: 60_000,
        networkFee: 0.0001,
        limits: { minBtcWithdrawalQusd: 20, maxBtcWithdrawalQusd: 5000 },
      },
    },
  };
}

type Estimate = { payload: Record<string, unknown> } | { status: number; message: string };

export function estimateSwap(given: Record<string, unknown>, market: BridgeMarket): Estimate {
  const { inputAsset, outputAsset, outputNetwork } = given;
  const amount = Number(given.amount);
  const symbol = String(inputAsset === "QUSD" ? outputAsset : inputAsset);
  const coin = market.coins[symbol];
  if (coin) {
    const prices = inputAsset === "QUSD" ? payOut(symbol, amount, coin) : takeIn(amount, coin);
    return { payload: { inputAmount: amount, rateApplied: coin.price, ...prices, ...coin.limits } };
  }
  if (outputNetwork === "ZANO") {
    const credit = Math.min(amount * market.sell, market.maxZanoPayoutQusd);
    const estimatedOutput = (credit * (1 - market.zanoSwapFee)) / market.zanoPrice;
    const { zanoSwapFee, maxZanoPayoutQusd } = market;
    return {
      payload: { estimatedOutput, rateApplied: market.sell, zanoSwapFee, maxZanoPayoutQusd },
    };
  }
  if (outputNetwork === "TRON") {
    const estimatedOutput = amount / market.buy - market.tronFee;
    if (outputAsset) return { status: 400, message: "outputAsset isn't allowed here." };
    if (estimatedOutput < 0) return { status: 400, message: "Amount doesn't cover the fee." };
    return { payload: { estimatedOutput, bridgeFee: market.tronFee, rateApplied: market.buy } };
  }
  const price = market.tokens[String(outputAsset)];
  if (!price) return { status: 400, message: `Unsupported payout asset ${String(outputAsset)}` };
  return {
    payload: { estimatedOutput: amount / market.buy / price, rateApplied: market.buy },
  };
}

type Coin = BridgeMarket["coins"][string];

function takeIn(amount: number, { price }: Coin): Record<string, number> {
  return { estimatedOutput: amount * price };
}

function payOut(symbol: string, amount: number, { price, networkFee }: Coin) {
  return {
    estimatedOutput: amount / price - networkFee,
    qusdCredit: amount,
    [`${symbol.toLowerCase()}BestAsk`]: price,
    [`${symbol.toLowerCase()}NetworkFee`]: networkFee,
  };
}
