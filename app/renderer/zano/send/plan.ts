// The payment that the Send form describes. The confirmation and the transfer both use this plan, so
// they can't differ.
import { VIEW_ONLY_TEXT } from "../../../contract/error-marks.js";
import { ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { isPayableAddress } from "../../../contract/zano-recipient.js";
import { atomicToDisplayString, describeMistake } from "../../lib/amounts/currency.js";
import { describeForeignAddress, parsePaymentRequest } from "../../lib/payment-request/index.js";
import { readRecipient } from "../../lib/send/recipient.js";
import { groupThousands, readSendAmount } from "../../lib/send/send-amount.js";
import {
  earlierSendsWarning,
  hasLostSends,
  type SendAttempt,
} from "../../lib/send/send-attempts.js";
import { isFinished } from "../../lib/send/typed-amount.js";
import { PAYMENT_OUT_TEXT } from "../../lib/session/close-question.js";
import { $ } from "../../lib/ui/dom.js";
import { FEE_ATOMIC } from "../constants.js";
import { outgoingComment } from "../history/tx-comment.js";
import { listWaitingSends } from "../history/waiting-payments.js";
import { state } from "../state.js";
import { getRecentAssetPriceUsd, isAssetPriceDoubted } from "../wallet/asset-price.js";
import { describeAsset } from "../wallet/balances/holdings.js";
import { getSureAtomic } from "../wallet/many-coins.js";
import { type AssetAmount, checkFunds } from "./funds.js";
import { INVALID_ADDRESS_TEXT, OWN_ADDRESS_TEXT, SendRefusal } from "./refusals.js";

export interface SendPlan extends AssetAmount {
  /** In epoch milliseconds. The confirmation shows what was known at that time. */
  plannedAt: number;
  /** The wallet that pays. */
  walletFile: string;
  /** The address that gets paid: the typed one, or the one that the typed alias resolved to. */
  toRaw: string;
  /** The recipient's alias with its leading @, or "". */
  aliasLabel: string;
  /** As typed. */
  note: string;
  /** The message for the recipient, or "". */
  comment: string;
  /** What the confirmation says about earlier payments to this address. */
  repeatWarning?: string;
}

export interface TypedPayment {
  address: string;
  amount: string;
  note?: string;
  noteToRecipient?: boolean;
}

const FEE_TEXT = `${atomicToDisplayString(FEE_ATOMIC)} ZANO`;

/** How to read the amount field at the moment. */
export function sendAmountField() {
  const { selectedAssetId: assetId, sendAmountMode } = state;
  const { ticker, decimalPoint } = describeAsset(assetId);
  // Only ZANO amounts can be typed in dollars.
  const isZano = assetId === ZANO_ASSET_ID;
  return {
    assetId,
    usdMode: isZano && sendAmountMode === "USD",
    decimalPoint,
    ticker,
    priceUsd: getRecentAssetPriceUsd("ZANO"),
    isPriceDoubted: isZano && isAssetPriceDoubted("ZANO"),
  };
}

/** Throws a `SendRefusal` that says what to change. */
export function planSend({
  address,
  amount,
  note = "",
  noteToRecipient = false,
}: TypedPayment): SendPlan {
  const typed = address.trim();
  if (!typed) throw new SendRefusal("Missing destination address.");
  const recipient = findRecipient(typed);
  const field = sendAmountField();
  if (recipient.toRaw === state.walletAddress) checkOwnPayment(field.assetId);
  // Without the asset's decimals, the amount has no meaning.
  if (field.decimalPoint === undefined) {
    throw new SendRefusal("This asset is no longer in your wallet. Choose another one.");
  }
  const reading = readSendAmount({ ...field, text: amount });
  if (!reading.ok) throw new SendRefusal(reading.message);
  if (!isFinished(amount)) throw new SendRefusal(describeMistake(amount));
  return {
    plannedAt: Date.now(),
    walletFile: state.currentWalletFile,
    ...recipient,
    assetId: field.assetId,
    ticker: field.ticker,
    dp: field.decimalPoint,
    amountAtomic: reading.atomic,
    note,
    comment: outgoingComment(note, noteToRecipient),
  };
}

/** Throws a `SendRefusal`, also if the wallet can't make or afford the payment. */
export function readSendForm(): SendPlan {
  if (state.isViewOnly) throw new SendRefusal(VIEW_ONLY_TEXT);
  // Registering an alias is a payment too.
  if (state.sendInProgress) throw new SendRefusal(PAYMENT_OUT_TEXT);
  const valueOf = (id: string) => $<HTMLInputElement>(id).value;
  const plan = planSend({
    address: readRecipient(),
    amount: valueOf("sendAmount"),
    note: valueOf("sendNote"),
    noteToRecipient: $<HTMLInputElement>("sendNoteToRecipient").checked,
  });
  checkPlan(plan);
  return plan;
}

/** Adds the warning about earlier payments. Throws a `SendRefusal` if the wallet can't afford the payment. */
export function checkPlan(plan: SendPlan): void {
  plan.repeatWarning = repeatWarningFor(plan);
  // If a payment with a lost answer went out after all, that may be why the wallet lacks the money, so its warning
  // comes first.
  if (!hasLostSends(toAttempt(plan))) checkFunds(plan);
}

/** Throws a `SendRefusal`, unless a payment to the wallet itself would join its many small coins. */
export function checkOwnPayment(assetId: string): void {
  if (getSureAtomic(assetId) === null) throw new SendRefusal(OWN_ADDRESS_TEXT);
}

/** Amounts are never rounded. */
export function confirmSendText({ assetId, amountAtomic, dp, ticker }: SendPlan) {
  const amount = `${groupThousands(atomicToDisplayString(amountAtomic, dp))} ${ticker}`;
  if (assetId !== ZANO_ASSET_ID) return { amount, total: `${amount} + ${FEE_TEXT}` };
  const total = groupThousands(atomicToDisplayString(amountAtomic + FEE_ATOMIC, dp));
  return { amount, total: `${total} ZANO` };
}

export function toAttempt(plan: SendPlan): SendAttempt {
  const { walletFile: wallet, toRaw: recipient, aliasLabel: alias, assetId, note } = plan;
  return { wallet, recipient, alias, assetId, note, amount: confirmSendText(plan).amount };
}

/** Returns a warning about earlier payments to the same address that may have gone out or are pending, or "". */
export function repeatWarningFor(plan: SendPlan): string {
  const attempt = toAttempt(plan);
  return earlierSendsWarning(attempt, listWaitingSends(attempt), plan.aliasLabel || plan.toRaw);
}

function findRecipient(typed: string): Pick<SendPlan, "toRaw" | "aliasLabel"> {
  const found = state.resolvedAlias;
  if (!typed.startsWith("@")) {
    checkAddress(typed);
    return { toRaw: typed, aliasLabel: found?.address === typed ? `@${found.alias}` : "" };
  }
  if (found?.alias !== typed.slice(1).toLowerCase()) {
    throw new SendRefusal("Alias not yet resolved — wait a moment, or check the spelling.");
  }
  return { toRaw: found.address, aliasLabel: `@${found.alias}` };
}

/** Refuses a wrong address before the confirmation, as far as that is possible without the wallet. */
function checkAddress(address: string): void {
  const foreign = describeForeignAddress(parsePaymentRequest(address), "ZANO");
  if (foreign) throw new SendRefusal(foreign);
  if (!isPayableAddress(address)) throw new SendRefusal(INVALID_ADDRESS_TEXT);
}
