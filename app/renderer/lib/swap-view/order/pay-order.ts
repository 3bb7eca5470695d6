// One press of "Send from this wallet", from its questions to what the card says of its end.
import { depositInstructions } from "../../swap/order/deposit.js";
import type { OrderHolders } from "../../swap/order/order-copies.js";
import { payDepositFromWallet, type PressResult } from "../../swap/order/pay-deposit.js";
import { beginSwapPayment, endSwapPayment } from "../../swap/pay-records.js";
import type { DepositPayer } from "../page.js";

export interface OrderPayment extends OrderHolders {
  payer: DepositPayer;
  /** The user has answered all questions. */
  onSending: () => void;
}

export interface PaymentEnd {
  result: PressResult;
  /** Why nothing was sent, or "" where the order itself tells. */
  note: string;
  canRetry: boolean;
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
  if (result.outcome !== "refused") return { result, note: "", canRetry: false };
  const { message, error, locked } = result;
  if (!wasAsked) return { result, note: message, canRetry: error !== undefined };
  const failure = { text: message, canRetry: !locked };
  const { text, canRetry } = (!locked && payer.describeFailure?.(error)) || failure;
  // A node's own words may come without a full stop.
  const sentence = `Send failed: ${text.replace(/[^.!?]$/, "$&.")}`;
  return { result, note: canRetry ? `${sentence} You can retry below.` : sentence, canRetry };
}
