// Reads what a payment code asks for beyond its recipient. Its amount must be exact, and is never
// truncated or rounded.
import { atomicToDisplayString, readAmount } from "../amounts/currency.js";
import { fillBesides } from "../payment-request/code-field.js";
import type { ParsedPaymentRequest, PaymentReading } from "../payment-request/index.js";
import { $ } from "../ui/dom.js";

export interface RequestedAsset {
  error?: undefined;
  ticker: string;
  decimalPoint: number;
}

interface PaymentForm<Asset> {
  /** Null if the code leaves the choice to the form; an error if the wallet can't send the asset. */
  asset: Asset | { error: string } | null;
  /** Left out if there is only one asset. */
  choose?: (asset: Asset) => void;
  /** Writes an amount of the asset into the form, or "" for none. */
  write: (amount: string) => void;
}

const UNREADABLE_TEXT =
  "The amount in this code can't be read. Ask the recipient for a new code, or for the address alone.";

let invoiceAddress = "";

/** Returns the recipient of the last code, if it named an amount. Shops use such an address only once. */
export const getInvoiceAddress = () => invoiceAddress;

export function readRequestedPayment<Asset extends RequestedAsset>(
  request: ParsedPaymentRequest,
  { asset, choose, write }: PaymentForm<Asset>,
): PaymentReading {
  const writeAmount = (text: string) =>
    fillBesides($<HTMLInputElement>("sendAmount"), text, () => write(text));
  // A code without a chain doesn't say which coin it means.
  if (!asset || !request.coin) return { fill: () => writeAmount("") };
  if (asset.error !== undefined) return asset;
  const amount = readRequestedAmount(request, asset);
  if (amount.error !== undefined) return amount;
  const fill = () => {
    choose?.(asset);
    writeAmount(amount.text);
    invoiceAddress = amount.text && request.address;
  };
  return { fill };
}

function readRequestedAmount(
  { amount, atomicAmount }: ParsedPaymentRequest,
  { ticker, decimalPoint }: RequestedAsset,
): { text: string; error?: undefined } | { error: string } {
  const toText = (atomic: bigint) => ({ text: atomicToDisplayString(atomic, decimalPoint) });
  if (atomicAmount) return BigInt(atomicAmount) ? toText(BigInt(atomicAmount)) : { text: "" };
  const reading = readAmount(withoutSpareZeros(amount ?? "", decimalPoint), decimalPoint, ticker);
  if (reading.ok) return toText(reading.atomic);
  switch (reading.reason) {
    case "empty":
    case "zero":
      return { text: "" };
    case "format":
      return { error: UNREADABLE_TEXT };
    case "decimals":
      return {
        error: `The amount in this code can't be paid. ${reading.message} Ask the recipient for a new code.`,
      };
  }
}

/** Some wallets write every amount with the same number of decimals. */
function withoutSpareZeros(amount: string, decimalPoint: number): string {
  const [, fraction = ""] = amount.split(".");
  const spare = fraction.slice(decimalPoint);
  return /^0+$/.test(spare) ? amount.slice(0, -spare.length) : amount;
}
