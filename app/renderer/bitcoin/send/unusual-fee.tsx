// Asks about an unusual network fee, apart from the payment: once it is paid, nobody can give it back.
import type { FeeWarning, SendPlanPreview } from "../../../bridge/records/bitcoin.js";
import { ask, renderDialog } from "../../lib/ui/built-dialog.js";
import { Dialog } from "../../lib/ui/dialog.js";
import { Summary } from "../../lib/ui/summary.js";
import { describeFee, formatBtc, toSatBig } from "../amounts.js";
import { FeeFigure } from "./fee-figure.js";

type Plan = Pick<SendPlanPreview, "feeWarnings" | "feeSat" | "amountSat">;

export interface FeeQuestion {
  title: string;
  fee: string;
  amount: string;
  reasons: string[];
  note: string;
  cancelLabel: string;
  confirmLabel: string;
}

const DIALOG_ID = "feeConfirmDialog";

/** Until the answer is handed back, which is a moment after the dialog has closed. */
let isAsking = false;

/** Answers true at once for an ordinary fee. One question at a time: a second one is answered with no. */
export async function confirmUnusualFee(plan: Plan, priceUsd: number | null): Promise<boolean> {
  if (!plan.feeWarnings.length) return true;
  if (isAsking) return false;
  isAsking = true;
  try {
    const dialog = renderDialog(<FeeDialog {...unusualFeeText(plan, priceUsd)} />, DIALOG_ID);
    return (await ask(dialog, "cancel")) === "pay";
  } finally {
    isAsking = false;
  }
}

/** What the engine must be told before it signs a payment with an unusual fee. */
export function feeAcknowledgement({ feeWarnings, feeSat }: Plan): { acknowledgedFeeSat?: string } {
  return feeWarnings.length ? { acknowledgedFeeSat: feeSat } : {};
}

function unusualFeeText(plan: Plan, priceUsd: number | null): FeeQuestion {
  const { feeWarnings, feeSat, amountSat } = plan;
  const isOnlyLargePart = feeWarnings.every(({ code }) => code === "fee-share-high");
  return {
    title: isOnlyLargePart
      ? "The network fee is a large part of this payment"
      : "Unusually high network fee",
    fee: describeFee(toSatBig(feeSat), priceUsd),
    amount: `${formatBtc(toSatBig(amountSat))} BTC`,
    reasons: feeWarnings.map(describeWarning),
    note: "The fee goes to miners and cannot be returned once the payment is sent.",
    cancelLabel: "Cancel",
    confirmLabel: "Pay this fee",
  };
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

function FeeDialog({ title, fee, amount, reasons, note, cancelLabel, confirmLabel }: FeeQuestion) {
  return (
    <Dialog
      id={DIALOG_ID}
      title={title}
      actions={
        <>
          <button class="button primary" value="cancel">
            {cancelLabel}
          </button>
          <button class="button danger" value="pay">
            {confirmLabel}
          </button>
        </>
      }
    >
      <Summary
        rows={[
          { label: "Network fee", value: <FeeFigure text={fee} /> },
          { label: "You send", value: amount },
        ]}
      />
      <div>
        {reasons.map((reason) => (
          <p class="error">{reason}</p>
        ))}
      </div>
      <p class="hint">{note}</p>
    </Dialog>
  );
}
