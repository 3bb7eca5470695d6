// Asks the user about a Bitcoin payment's unusual fee.
import type { FeeWarning, SendPlanPreview } from "../../../contract/records/bitcoin.js";
import { FeeFigure } from "../../lib/send/fee-figure.js";
import { askAboutFee } from "../../lib/send/fee-question.js";
import { Summary } from "../../lib/ui/summary.js";
import { describeFee, formatBtc, toSatBig } from "../amounts.js";

type Plan = Pick<SendPlanPreview, "feeWarnings" | "feeSat" | "amountSat">;

/** Returns true at once if the fee is normal. */
export async function confirmUnusualFee(plan: Plan, priceUsd: number | null): Promise<boolean> {
  const { feeWarnings, feeSat, amountSat } = plan;
  if (!feeWarnings.length) return true;
  const isOnlyLargePart = feeWarnings.every(({ code }) => code === "fee-share-high");
  const fee = describeFee(toSatBig(feeSat), priceUsd);
  return askAboutFee({
    title: isOnlyLargePart
      ? "The network fee is a large part of this payment"
      : "Unusually high network fee",
    children: (
      <Summary
        rows={[
          { label: "Network fee", value: <FeeFigure text={fee} /> },
          { label: "You send", value: `${formatBtc(toSatBig(amountSat))} BTC` },
        ]}
      />
    ),
    reasons: feeWarnings.map(describeWarning),
    hint: "The fee goes to miners and cannot be returned once the payment is sent.",
    confirmLabel: "Pay this fee",
  });
}

/** The confirmation that the engine requires before it signs a payment with an unusual fee. */
export function feeAcknowledgement({ feeWarnings, feeSat }: Plan): { acknowledgedFeeSat?: string } {
  return feeWarnings.length ? { acknowledgedFeeSat: feeSat } : {};
}

function describeWarning(warning: FeeWarning): string {
  switch (warning.code) {
    case "fee-rate-high":
      return `The fee rate is ${warning.feeRateSatPerVb} sat/vB. Rates above ${warning.limitSatPerVb} sat/vB are rarely needed.`;
    case "fee-share-high":
      return `The fee is ${warning.feePercent}% of the amount you are sending.`;
    case "fee-amount-high":
      return `The fee is more than ${formatBtc(toSatBig(warning.limitSat))} BTC.`;
    default:
      return "The fee is higher than usual.";
  }
}
