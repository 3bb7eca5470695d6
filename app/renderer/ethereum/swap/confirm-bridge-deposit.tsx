// Asks the user to confirm a bridge deposit, showing what it brings and what it can cost. Its transactions are then
// signed one after the other, without further questions.
import type {
  BridgeDepositTarget,
  BridgeFeeView,
} from "../../../contract/records/bridge-deposit.js";
import { askAboutFee } from "../../lib/send/fee-question.js";
import { findCuratedAsset } from "../../lib/swap/asset-catalogue.js";
import { type ConfirmedPayout, PayoutLines } from "../../lib/swap/payout-lines.js";
import { describeReason, FeeRange } from "../send/unusual-fee.js";
import { warnOfLateDeposit } from "../session/outdated-node.js";

interface BridgeDeposit {
  target: BridgeDepositTarget;
  payout: ConfirmedPayout;
}

/** Asks even if the fee is normal. */
export function confirmBridgeDeposit(
  { target, payout }: BridgeDeposit,
  fee: BridgeFeeView,
  ethPriceUsd: number | null,
): Promise<boolean> {
  const { transactions, feeReasons } = fee;
  const isUnusual = feeReasons.length > 0;
  const reasons = [...feeReasons.map(describeReason), warnOfLateDeposit()].filter(Boolean);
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
          fees will probably come to <FeeRange fee={fee} priceUsd={ethPriceUsd} />.
        </p>
      </>
    ),
    reasons,
    hint: "If a step would cost more than twice the maximum shown here, the deposit stops before signing it.",
    confirmLabel: reasons.length > 0 ? "Deposit anyway" : "Continue",
  });
}
