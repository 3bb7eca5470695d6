// Swaps at a single exchange, without the other providers.
import type {
  ExolixEstimateRequest,
  ExolixOrderRequest,
} from "../../../contract/records/swap-requests.js";
import { handle } from "../../handle.js";
import { getProxyBase } from "../../proxy-base.js";
import { askExchanges, type ProxyAnswer } from "../ask-exchanges.js";
import { answerOf } from "../failure.js";
import { readPair } from "../pair.js";
import { fetchCurrencies } from "./currencies.js";

handle("extswap:enabled", () => getProxyBase() !== "");
handle("extswap:currencies", (options) => fetchCurrencies(options));
// Only estimates go through `answerOf`: their errors come back as `ok: false`, while those of
// creating and tracking reject.
handle("extswap:estimate", (request) => answerOf(() => estimate(request)));
handle("extswap:create", create);
handle("extswap:track", track);

async function estimate(request: ExolixEstimateRequest): Promise<ProxyAnswer> {
  const { amount, coinTo, networkTo, rateType } = request;
  // The defaults come after the spread, so they also replace an empty target. The source has no
  // default: without its coin or network, `readPair` returns null.
  const pair = readPair({ ...request, coinTo: coinTo || "ZANO", networkTo: networkTo || "ZANO" });
  // A numeric 0 counts as missing, but the string "0" passes.
  if (!pair || !amount) throw new Error("Missing required fields for swap estimate");
  return askExchanges("/rate", {
    query: { ...pair, amount: String(amount), rateType: rateType || "fixed" },
  });
}

/**
 * Unlike an estimate, an order gets no default target: all four codes, the amount and the
 * withdrawal address must be given, or nothing is sent.
 */
async function create(request: ExolixOrderRequest): Promise<ProxyAnswer> {
  const pair = readPair(request);
  const { amount, withdrawalAddress } = request;
  if (!pair || !amount || !withdrawalAddress) {
    throw new Error("Missing required fields for swap creation");
  }
  return askExchanges("/transactions", {
    method: "POST",
    coin: pair.coinFrom,
    body: {
      ...pair,
      amount: String(amount),
      withdrawalAddress,
      withdrawalExtraId: request.withdrawalExtraId || "",
      refundAddress: request.refundAddress || "",
      refundExtraId: request.refundExtraId || "",
      // Tells users what they will get when they confirm.
      rateType: request.rateType || "fixed",
    },
  });
}

async function track(given: string | { id: string }): Promise<ProxyAnswer> {
  // With null or undefined, `?.` leads to the error below and not to a TypeError.
  const id = typeof given === "string" ? given : given?.id;
  if (!id) throw new Error("Missing transaction id for tracking");
  // Encoding keeps the id within one path segment: "a/b" becomes "a%2Fb".
  return askExchanges(`/transactions/${encodeURIComponent(id)}`);
}
