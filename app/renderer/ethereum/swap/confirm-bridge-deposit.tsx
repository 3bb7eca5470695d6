// Asks the user to confirm a bridge deposit, showing what it brings and what it can cost. Its transactions are then
// signed one after the other, without further questions.
import type {
  BridgeDepositTarget,
  BridgeFeeView,
} from "../../../contract/records/bridge-deposit.js";
import type { FeeReasonView } from "../../../contract/records/ethereum.js";
import { askAboutFee } from "../../lib/send/fee-question.js";
import { findCuratedAsset } from "../../lib/swap/asset-catalogue.js";
import { type ConfirmedPayout, PayoutLines } from "../../lib/swap/payout-lines.js";
import { formatEth } from "../amounts.js";
import { describeReason, MaxFee } from "../send/unusual-fee.js";
import { warnOfLateDeposit } from "../session/outdated-node.js";

interface BridgeDeposit {
  target: BridgeDepositTarget;
  payout: ConfirmedPayout;
}

/** Asks even if the fee is normal. */
export function confirmBridgeDeposit(
  { target, payout }: BridgeDeposit,
  { transactions, maxCostWei, feeReasons }: BridgeFeeView,
  ethPriceUsd: number | null,
): Promise<boolean> {
  const isUnusual = feeReasons.length > 0;
  const reasons = [warnOfLateDeposit(), ...feeReasons.map(describeDepositReason)].filter(Boolean);
  return askAboutFee({
    title: isUnusual ? "Unusually high network fee" : "Confirm swap deposit",
    children: (
      <>
        <div class="confirmHero">
          <img class="coin" src={findCuratedAsset(target.token, "ETH")?.icon} alt="" />
          <p class="amount">
            {target.amount} {target.token}
          </p>
        </div>
        <PayoutLines {...payout} recipient={target.zanoAddress} />
        <p>
          This wallet signs the deposit in up to {transactions} Ethereum transactions. Their network
          fees can add up to <MaxFee wei={maxCostWei} priceUsd={ethPriceUsd} />.
        </p>
      </>
    ),
    reasons,
    hint: "If a step would cost more than twice what is shown here, the deposit stops before signing it.",
    confirmLabel: reasons.length > 0 ? "Deposit anyway" : "Continue",
  });
}

/** A deposit's total is judged by what it is expected to cost, which is less than the maximum shown above it. */
function describeDepositReason(reason: FeeReasonView): string {
  if (reason.code !== "fee-total-high") return describeReason(reason);
  const [expected, limit] = [formatEth(reason.feeWei), formatEth(reason.limitWei)];
  return `At the current fee rate they are expected to come to about ${expected} ETH, which is above ${limit} ETH.`;
}
