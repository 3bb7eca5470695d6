// What every page knows of a swap, whatever provider stands behind it: quote rows, orders and links.
import {
  ETHEREUM_EXPLORER_URL,
  TRON_EXPLORER_URL,
  ZANO_EXPLORER_URL,
} from "../../../contract/build-settings.js";
import { NATIVE_PROVIDER_ID } from "../../../contract/native-provider.js";
import type { SwapOrderReply, SwapQuote } from "../../../contract/records/swap.js";
import { coinByChain } from "./coins/coins.js";

type FixedMembers = "provider" | "rate" | "rateType" | "etaMinutes";

/** What the bridge pays is settled when the deposit lands, so every rate floats. */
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

/** An order with nothing in place of what is left out. */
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

/** Of a transaction on a network by the bridge's name for it; "" without an id. */
export function explorerForChain(chain: string, transactionId: string): string {
  if (!transactionId) return "";
  const id = encodeURIComponent(transactionId);
  const coin = coinByChain(chain);
  if (coin) return coin.explorerTx + id;
  if (chain === "TRON") return `${TRON_EXPLORER_URL}/#/transaction/${id}`;
  if (chain === "ETHEREUM") return `${ETHEREUM_EXPLORER_URL}/tx/${id}`;
  return `${ZANO_EXPLORER_URL}/transaction/${id}`;
}
