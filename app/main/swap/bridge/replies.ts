// Builds quote rows, orders and links in the form that pages expect from every provider.
import {
  ETHEREUM_EXPLORER_URL,
  TRON_EXPLORER_URL,
  ZANO_EXPLORER_URL,
} from "../../../contract/build-settings.js";
import { NATIVE_PROVIDER_ID } from "../../../contract/native-provider.js";
import type { SwapOrderReply, SwapQuote } from "../../../contract/records/swap.js";
import { coinByChain } from "./coins/coins.js";

type FixedMembers = "provider" | "rate" | "rateType" | "etaMinutes";

/** The bridge settles the price when the deposit arrives, so every rate floats. */
export function normalizedQuote(
  given: Omit<SwapQuote, FixedMembers | "min" | "max"> & { min?: number; max?: number },
): SwapQuote {
  const { amountFrom, amountTo, min = 0, max = 0, gasEstimateEth, ...rest } = given;
  return {
    provider: NATIVE_PROVIDER_ID,
    amountFrom,
    amountTo,
    rate: amountTo / amountFrom,
    rateType: "float",
    min,
    max,
    etaMinutes: null,
    ...(gasEstimateEth && { gasEstimateEth }),
    ...rest,
  };
}

/** Fills in empty values for whatever is left out. */
export function normalizedOrder(
  given: Partial<SwapOrderReply> & Pick<SwapOrderReply, "id" | "status">,
): SwapOrderReply {
  return {
    provider: NATIVE_PROVIDER_ID,
    depositAddress: "",
    depositExtraId: "",
    amount: 0,
    amountTo: 0,
    payoutAddress: "",
    depositHash: "",
    payoutHash: "",
    explorerUrl: "",
    raw: null,
    ...given,
  };
}

/** The link to a transaction; `chain` is the bridge's name for its network. Returns "" without an id. */
export function explorerForChain(chain: string, transactionId: string): string {
  if (!transactionId) return "";
  const id = encodeURIComponent(transactionId);
  const coin = coinByChain(chain);
  if (coin) return coin.explorerTx + id;
  if (chain === "TRON") return `${TRON_EXPLORER_URL}/#/transaction/${id}`;
  if (chain === "ETHEREUM") return `${ETHEREUM_EXPLORER_URL}/tx/${id}`;
  return `${ZANO_EXPLORER_URL}/transaction/${id}`;
}
