// Shows the whole payment for the user to check.
import { withRate } from "../../lib/amounts/dollars.js";
import { paintRepeatSendWarning } from "../../lib/send/send-attempts.js";
import { $, setText, showLine } from "../../lib/ui/dom.js";
import { contactWarning } from "../contacts/contact-warning.js";
import { sendNoteHint } from "../history/tx-comment.js";
import { isSharing } from "../notes/status.js";
import { describeWorth, getAssetPriceUsd } from "../wallet/asset-price.js";
import { getAssetLogoUrl } from "../wallet/asset-selector.js";
import { describeLastZano } from "../wallet/missing-zano.js";
import { paymentIdWarning } from "./note.js";
import { confirmSendText, type SendPlan } from "./plan.js";

/**
 * Sets each field anew, even if its text is empty, so that nothing of an earlier payment stays in
 * view.
 */
export function paintConfirmation(plan: SendPlan): void {
  const { amount, total } = confirmSendText(plan);
  setText($("confirmAddress"), plan.toRaw);
  showLine("confirmAlias", plan.aliasLabel);
  setText($("confirmAmount"), amount);
  setText($("confirmTotal"), total);
  const worth = describeWorth(plan.amountAtomic, plan.dp, plan.ticker);
  setText($("confirmUsdValue"), withRate(worth, plan.ticker, getAssetPriceUsd(plan.ticker)));

  const icon = $<HTMLImageElement>("confirmAssetIcon");
  const logo = getAssetLogoUrl(plan.assetId);
  // Without a logo the image keeps its old `src`, so it has to be hidden or it could show an
  // earlier payment's asset.
  icon.hidden = !logo;
  if (logo) icon.src = logo;

  const note = plan.note.trim();
  $("confirmNoteField").toggleAttribute("hidden", !note);
  setText($("confirmNote"), note);
  setText($("confirmNoteLabel"), plan.comment ? "Note (sent to recipient)" : "Note (private)");
  // `toRecipient` can be fixed at true, because the hint is only used if `plan.comment` is set,
  // which means that the note goes to the recipient.
  const reach = sendNoteHint({ toRecipient: true, seedSync: isSharing() });
  showLine("confirmNoteReach", plan.comment && reach);

  const lastZano = describeLastZano(plan.assetId, plan.amountAtomic);
  // Empty warnings drop out and the others become one text. If only the contact and repeat
  // warnings apply, these two are joined by a space; if none applies, the text is "".
  const warnings = [contactWarning(plan), paymentIdWarning(plan), plan.repeatWarning, lastZano];
  paintRepeatSendWarning(warnings.filter(Boolean).join(" "));
  // The warning says more about an earlier payment than the message below the form.
  setText($("sendLog"), "");
}
