// Shows the whole payment for the user to check.
import { withRate } from "../../lib/amounts/dollars.js";
import { assetUrl } from "../../lib/page/asset-url.js";
import { walletNameFromPath } from "../../lib/page/wallet-name.js";
import { paintRepeatSendWarning } from "../../lib/send/send-attempts.js";
import { $, setText } from "../../lib/ui/dom.js";
import { describeUsd } from "../amounts.js";
import { getXmrPriceUsd } from "../price.js";
import { state } from "../state.js";
import { confirmAmountText, type Payment } from "./payment.js";

export function paintConfirmation(payment: Payment): void {
  const { address, amountAtomic, note, repeatWarning } = payment;
  const icon = $<HTMLImageElement>("confirmAssetIcon");
  icon.src = assetUrl("xmr.png");
  icon.hidden = false;
  setText($("confirmAmount"), confirmAmountText(amountAtomic));
  const price = getXmrPriceUsd();
  setText($("confirmUsdValue"), withRate(describeUsd(amountAtomic, price), "XMR", price));
  setText($("confirmAddress"), address);
  setText($("confirmWallet"), walletNameFromPath(state.currentWalletFile, "monero"));
  setText($("confirmNote"), note);
  $("confirmNoteField").hidden = !note;
  paintRepeatSendWarning(repeatWarning);
}
