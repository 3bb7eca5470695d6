// The payment in full, for a last look.
import { assetUrl } from "../../lib/page/asset-url.js";
import { $, setText } from "../../lib/ui/dom.js";
import { describeUsd } from "../amounts.js";
import { getXmrPriceUsd } from "../price.js";
import { confirmAmountText, type Payment } from "./payment.js";

export function paintConfirmation({ address, amountAtomic, note }: Payment): void {
  const icon = $<HTMLImageElement>("confirmAssetIcon");
  icon.src = assetUrl("xmr.png");
  icon.hidden = false;
  setText($("confirmAmount"), confirmAmountText(amountAtomic));
  setText($("confirmUsdValue"), describeUsd(amountAtomic, getXmrPriceUsd()));
  setText($("confirmAddress"), address);
  setText($("confirmNote"), note);
  $("confirmNoteField").hidden = !note;
}
