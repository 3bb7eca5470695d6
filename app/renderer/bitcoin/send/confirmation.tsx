// Shows the whole planned payment for the user to check.
import { render } from "preact";
import { withRate } from "../../lib/amounts/dollars.js";
import { assetUrl } from "../../lib/page/asset-url.js";
import { FeeFigure } from "../../lib/send/fee-figure.js";
import { paintRepeatSendWarning, secondPaymentWarning } from "../../lib/send/send-attempts.js";
import { showPlannedFee } from "../../lib/send/send-fields.js";
import { $, setText } from "../../lib/ui/dom.js";
import { describeFee, describeUsd, formatBtc, toSatBig } from "../amounts.js";
import { getBtcPriceUsd } from "../price.js";
import { formatFeeRate } from "./fees.js";
import type { PlannedPayment } from "./payment.js";

export function paintConfirmation(plan: PlannedPayment): void {
  const price = getBtcPriceUsd();
  const [amount, fee] = [toSatBig(plan.amountSat), toSatBig(plan.feeSat)];
  const icon = $<HTMLImageElement>("confirmAssetIcon");
  icon.src = assetUrl("btc.svg");
  icon.hidden = false;
  setText($("confirmAddress"), plan.toAddress);
  setText($("confirmAmount"), `${formatBtc(amount)} BTC`);
  setText($("confirmUsdValue"), withRate(describeUsd(amount, price), "BTC", price));
  render(<FeeFigure text={describeFee(fee, price)} />, $("confirmFee"));
  setText($("confirmFeeRate"), `${formatFeeRate(plan.feeRateSatPerVb)} sat/vB · ${plan.vsize} vB`);
  setText($("confirmTotal"), `${formatBtc(amount + fee)} BTC`);
  setText($("confirmNote"), plan.note);
  $("confirmNoteField").hidden = !plan.note;
  const waiting = plan.waitingSat.map((sat) => `${formatBtc(toSatBig(sat))} BTC`);
  paintRepeatSendWarning(secondPaymentWarning(waiting));
  showPlannedFee(`${formatBtc(fee)} BTC`);
}
