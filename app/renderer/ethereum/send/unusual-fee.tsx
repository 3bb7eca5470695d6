// Asks the user about an Ethereum payment's unusual fee.
import type { EthSendPreview, FeeReasonView } from "../../../contract/records/ethereum.js";
import { approxWorth } from "../../lib/amounts/dollars.js";
import { FeeFigure } from "../../lib/send/fee-figure.js";
import { askAboutFee } from "../../lib/send/fee-question.js";
import { groupThousands } from "../../lib/send/send-amount.js";
import { ETH_DECIMALS, formatEth, formatMaxEth } from "../amounts.js";
import { WEI_PER_GWEI } from "./fees.js";

/** Returns true at once if the fee is normal. */
export async function confirmUnusualFee(
  { feeReasons, maxCostWei }: Pick<EthSendPreview, "feeReasons" | "maxCostWei">,
  priceUsd: number | null,
): Promise<boolean> {
  if (!feeReasons.length) return true;
  return askAboutFee({
    title: "Unusually high network fee",
    children: (
      <p>
        This transaction can cost up to <MaxFee wei={maxCostWei} priceUsd={priceUsd} /> in network
        fees.
      </p>
    ),
    reasons: feeReasons.map(describeReason),
    hint: "If you did not expect this, cancel and try again later.",
    confirmLabel: "Send anyway",
  });
}

export function MaxFee({ wei, priceUsd }: { wei: string; priceUsd: number | null }) {
  const worth = approxWorth(BigInt(wei), ETH_DECIMALS, priceUsd);
  return <FeeFigure text={`${formatMaxEth(wei)} ETH${worth && ` (${worth})`}`} />;
}

export function describeReason(reason: FeeReasonView): string {
  switch (reason.code) {
    case "fee-total-high":
      return `That is above ${formatEth(reason.limitWei)} ETH.`;
    case "fee-per-gas-high":
      return `The fee rate is up to ${gweiText(reason.maxFeePerGas)} gwei per gas, above ${gweiText(reason.limitWei)} gwei.`;
    case "fee-share-high":
      return `That is more than ${reason.limitPercent}% of the ${formatEth(reason.amountWei)} ETH you are sending.`;
    default:
      return "The wallet flagged this fee as unusual.";
  }
}

/** Truncated, not rounded, with two decimals for small figures: "40,002", "2.5". */
export function gweiText(wei: string): string {
  const amount = BigInt(wei);
  const whole = amount / WEI_PER_GWEI;
  const hundredths = (amount % WEI_PER_GWEI) / (WEI_PER_GWEI / 100n);
  const fraction = String(hundredths).padStart(2, "0").replace(/0+$/, "");
  return groupThousands(String(whole)) + (whole < 10n && fraction ? `.${fraction}` : "");
}
