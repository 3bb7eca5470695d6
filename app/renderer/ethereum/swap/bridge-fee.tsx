// The question about what a bridge deposit can cost: its transactions are signed one after the other, with nothing
// to review in between.
import type { BridgeFeeView } from "../../../bridge/records/bridge-deposit.js";
import { askAboutFee } from "../../lib/send/fee-question.js";
import { describeReason, MaxFee } from "../send/unusual-fee.js";

/** Always asks. */
export function confirmBridgeFee(
  { transactions, maxCostWei, feeReasons }: BridgeFeeView,
  ethPriceUsd: number | null,
): Promise<boolean> {
  const isUnusual = feeReasons.length > 0;
  return askAboutFee({
    title: isUnusual ? "Unusually high network fee" : "Network fee for this deposit",
    children: (
      <p>
        This wallet signs the deposit in up to {transactions} Ethereum transactions. Their network
        fees can add up to <MaxFee wei={maxCostWei} priceUsd={ethPriceUsd} />.
      </p>
    ),
    reasons: feeReasons.map(describeReason),
    note: "If a step would cost more than twice what is shown here, the deposit stops before signing it.",
    confirmLabel: isUnusual ? "Deposit anyway" : "Continue",
  });
}
