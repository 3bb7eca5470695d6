// Asks the user about an Ethereum payment's unusual fee.
import type { EthSendPreview, FeeReasonView } from "../../../contract/records/ethereum.js";
import { approxWorth } from "../../lib/amounts/dollars.js";
import { FeeFigure } from "../../lib/send/fee-figure.js";
import { askAboutFee } from "../../lib/send/fee-question.js";
import { groupThousands } from "../../lib/send/send-amount.js";
import { ETH_DECIMALS, formatEth, formatMaxEth, formatRoughEth } from "../amounts.js";
import { NEW_ACCOUNT_TEXT, WEI_PER_GWEI } from "./fees.js";

type Fee = Pick<EthSendPreview, "expectedCostWei" | "maxCostWei">;

/** Returns true at once if the fee is normal. */
export async function confirmUnusualFee(
  plan: Fee & Pick<EthSendPreview, "feeReasons" | "createsAccount">,
  priceUsd: number | null,
): Promise<boolean> {
  const { feeReasons, createsAccount } = plan;
  if (!feeReasons.length) return true;
  // Waiting lowers nothing but the rate.
  const isRateHigh = feeReasons.some(({ code }) => code === "fee-per-gas-high");
  const advice = `If you did not expect this, cancel${isRateHigh ? " and try again later" : ""}.`;
  return askAboutFee({
    title: "Unusually high network fee",
    children: (
      <p>
        The network fee will probably be <FeeRange fee={plan} priceUsd={priceUsd} />.
      </p>
    ),
    reasons: feeReasons.map(describeReason),
    hint: createsAccount ? `${NEW_ACCOUNT_TEXT} ${advice}` : advice,
    confirmLabel: "Send anyway",
  });
}

/** "about 0.000053 ETH (≈ $0.12), and at most 0.0004 ETH (≈ $0.89)" */
export function FeeRange({ fee, priceUsd }: { fee: Fee; priceUsd: number | null }) {
  return (
    <>
      about <FeeFigure text={describeLikelyFee(fee, priceUsd)} />, and at most{" "}
      <FeeFigure text={withWorth(formatMaxEth(fee.maxCostWei), fee.maxCostWei, priceUsd)} />
    </>
  );
}

export function describeLikelyFee(
  { expectedCostWei }: Pick<Fee, "expectedCostWei">,
  priceUsd: number | null,
): string {
  return withWorth(formatRoughEth(BigInt(expectedCostWei)), expectedCostWei, priceUsd);
}

function withWorth(ether: string, wei: string, priceUsd: number | null): string {
  const worth = approxWorth(BigInt(wei), ETH_DECIMALS, priceUsd);
  return `${ether} ETH${worth && ` (${worth})`}`;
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
