// A payment request that can also contain the payee's name and a description.
import { atomicToDisplayString, parseAmountToAtomic } from "../amounts/currency.js";
import { $ } from "../ui/dom.js";
import { TextField } from "../ui/fields.js";
import type { PaymentRequest } from "./receive.js";

/** A network's format for payment links. */
export interface PaymentLinkForm {
  scheme: string;
  ticker: string;
  decimals: number;
  /** The link's parameter names for the parts of the request. */
  parameters: Record<"amount" | "name" | "description", string>;
}

export interface DescribedRequest {
  address: string;
  /** In whole coins, as typed. */
  amount: string;
  name: string;
  description: string;
}

/** More decimals than the coin has, so that the last one can be rounded. */
const READ_DECIMALS = 18;
const OPTIONAL = <span class="muted">(optional)</span>;

export const REQUEST_FIELDS = [
  "recvRequestAmount",
  "recvRequestDescription",
  "recvRequestName",
] as const;

export function RequestFields({ ticker }: Pick<PaymentLinkForm, "ticker">) {
  return (
    <>
      <TextField
        id="recvRequestAmount"
        label={`Amount (${ticker})`}
        inputMode="decimal"
        placeholder="0.00"
      />
      <div class="columns">
        <TextField
          id="recvRequestDescription"
          label={<>Description {OPTIONAL}</>}
          placeholder="e.g. Invoice 1234"
          maxLength={200}
        />
        <TextField
          id="recvRequestName"
          label={<>Your name {OPTIONAL}</>}
          placeholder="e.g. JOHN"
          maxLength={80}
        />
      </div>
    </>
  );
}

export function readDescribedRequest(
  form: PaymentLinkForm,
  address: string,
  amount: string,
): PaymentRequest {
  const read = (id: (typeof REQUEST_FIELDS)[number]) => $<HTMLInputElement>(id).value;
  const name = read("recvRequestName");
  const description = read("recvRequestDescription");
  const link = buildPaymentLink(form, { address, amount, name, description });
  return { link, ticker: form.ticker };
}

/** Returns "" if the request is empty, because the plain address says as much. */
export function buildPaymentLink(form: PaymentLinkForm, request: DescribedRequest): string {
  const { scheme, decimals, parameters } = form;
  const { address, amount, name, description } = request;
  const atomic = parseAmountToAtomic(amount, READ_DECIMALS);
  const query = [
    [parameters.amount, atomic > 0n ? toFixedDecimals(atomic, decimals) : ""],
    [parameters.name, encode(name)],
    [parameters.description, encode(description)],
  ].filter(([, value]) => value);
  if (!address || !query.length) return "";
  return `${scheme}${address}?${query.map((parameter) => parameter.join("=")).join("&")}`;
}

function toFixedDecimals(atomic: bigint, decimals: number): string {
  const text = atomicToDisplayString(atomic, READ_DECIMALS, decimals);
  const [whole, fraction = ""] = text.split(".");
  return `${whole}.${fraction.padEnd(decimals, "0")}`;
}

/** A field's length limit can cut a character in half, which can't be encoded. */
function encode(text: string): string {
  return encodeURIComponent(text.trim().replace(/\p{Surrogate}/gu, "\uFFFD"));
}
