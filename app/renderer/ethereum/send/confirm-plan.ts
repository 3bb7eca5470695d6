import type { EthSendPreview } from "../../../contract/records/ethereum.js";
import { getEthPriceUsd } from "../prices.js";
import { confirmUnusualFee } from "./unusual-fee.js";
import { settleWaitingPayment } from "./waiting-payment.js";

/** Asks the user about everything that is unusual in the plan. Returns true at once if nothing is. */
export async function confirmPlan(plan: EthSendPreview): Promise<boolean> {
  return (await settleWaitingPayment(plan)) && confirmUnusualFee(plan, getEthPriceUsd());
}
