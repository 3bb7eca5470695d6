// One press of "Send from this wallet", from its questions to what the card says of its end.
import { depositInstructions } from "../../swap/order/deposit.js";
import type { OrderHolders } from "../../swap/order/order-copies.js";
import { payDepositFromWallet, type PressResult } from "../../swap/order/pay-deposit.js";
import { depositPayability, type PayabilityCode } from "../../swap/order/payability.js";
import { beginSwapPayment, endSwapPayment } from "../../swap/pay-records.js";
import type { DepositPayer } from "../page.js";

export interface OrderPayment extends OrderHolders {
  payer: DepositPayer;
  /** The user has answered all questions. */
  onSending: () => void;
}

export interface PaymentEnd {
  result: PressResult;
  /** None where the order itself tells. */
  refusal?: PayRefusal;
}

/** Why nothing was sent. */
export interface PayRefusal {
  note: string;
  canRetry: boolean;
  /** The order can't tell that nothing was sent: its own notice says that nobody knows. */
  isLocked: boolean;
  /** How the order can be paid since then. */
  code: PayabilityCode;
}

/** Never fails. */
export async function payOrder({
  payer,
  onSending,
  ...holders
}: OrderPayment): Promise<PaymentEnd> {
  const { order } = holders;
  const deposit = depositInstructions(order, payer.getWallet().assets);
  let wasAsked = false;

  async function prepare(): Promise<unknown> {
    const prepared = await payer.prepare(deposit, order);
    if (prepared) onSending();
    return prepared;
  }

  function send(prepared: unknown): Promise<string> {
    wasAsked = true;
    return payer.send(prepared);
  }

  const result = await payDepositFromWallet({
    ...holders,
    getWallet: payer.getWallet,
    prepare,
    send,
    begin: beginSwapPayment,
    end: endSwapPayment,
  });
  if (result.outcome !== "refused") return { result };
  const { message, error, locked: isLocked = false } = result;
  const { code, payable } = depositPayability(result.order, payer.getWallet());
  const isWalletsWord = wasAsked || (payer.plansPayments && error !== undefined);
  if (!isWalletsWord) {
    const canRetry = payable && error !== undefined;
    return { result, refusal: { note: message, canRetry, isLocked, code } };
  }
  const failure = { text: message, canRetry: true };
  const { text, ...described } = (!isLocked && payer.describeFailure?.(error)) || failure;
  const canRetry = payable && described.canRetry;
  // A node's own words may come without a full stop.
  const sentence = `Send failed: ${text.replace(/[^.!?]$/, "$&.")}`;
  const note = canRetry ? `${sentence} You can retry below.` : sentence;
  return { result, refusal: { note, canRetry, isLocked, code } };
}
