// The address fields on the Send form and in the contact dialog. Both accept payment codes.
import type { ScanTarget } from "../payment-request/index.js";
import { attachQrScan } from "../scanner/qr-scan.js";
import { $, showLine } from "../ui/dom.js";

/** What the page says about its wallet. It is asked again for each code. */
type WalletTarget = Pick<ScanTarget, "network" | "chainId">;

export function initRecipientFields(
  getWallet: () => WalletTarget,
  readPayment: ScanTarget["readPayment"],
): void {
  takeCodes("sendAddress", "sendAddressError", () => ({ ...getWallet(), readPayment }));
  takeCodes("contactAddressInput", "contactDialogError", getWallet);
}

function takeCodes(fieldId: string, problemId: string, getTarget: () => ScanTarget): void {
  const field = $<HTMLInputElement>(fieldId);
  const refuse = (reason: string) => showLine(problemId, reason);
  field.addEventListener("input", () => refuse(""));
  attachQrScan(field, () => ({ ...getTarget(), kind: "send", refuse }));
}
