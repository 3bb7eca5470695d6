// Lets an address field accept payment codes in the same way, whether they are scanned, pasted, dropped or typed.
import { fillField } from "../ui/fill-field.js";
import { joinAddress } from "./join-address.js";
import { checkScanForField, parsePaymentRequest, type ScanTarget } from "./index.js";

export type GetScanTarget = () => ScanTarget | undefined;

const PASTED = ["insertFromPaste", "insertFromDrop"];

/** The text that a code has written into a field. */
const written = new WeakMap<HTMLInputElement, string>();

/** Fills the field and whatever else the code covers, or changes nothing and returns why it can't. */
export function fillFromCode(
  input: HTMLInputElement,
  code: string,
  target: ScanTarget = {},
): string {
  const request = parsePaymentRequest(code);
  const verdict = checkScanForField(request, target);
  if (verdict.error !== undefined) return verdict.error;
  // A plain address asks for nothing else, so the rest of the form stays as it is.
  const payment = request.scheme === null ? undefined : target.readPayment?.(request);
  if (payment?.error !== undefined) return payment.error;

  written.set(input, verdict.address);
  fillField(input, verdict.address);
  if (target.memoInput) fillBesides(target.memoInput, verdict.memo ?? "");
  payment?.fill();
  return "";
}

/** A code that has nothing for this field clears what the previous code wrote, but keeps what the user typed. */
export function fillBesides(field: HTMLInputElement, text: string, write = fillField): void {
  if (!text && field.value !== written.get(field)) return;
  write(field, text);
  written.set(field, text);
}

/**
 * Watches the field for codes, and for addresses that were copied with blanks in them. Other text stays as it
 * is. Returns a function that stops watching.
 */
export function takeCodes(input: HTMLInputElement, getTarget: GetScanTarget): () => void {
  const watching = new AbortController();
  const { signal } = watching;
  const isCode = (text: string) => parsePaymentRequest(text).scheme !== null;

  /** A refused code stays in the field, so that the user can see what was meant. */
  function takeTyped(): void {
    const { value } = input;
    if (!isCode(value) || value === written.get(input)) return;
    const target = getTarget();
    const refusal = fillFromCode(input, value, target);
    if (refusal) target?.refuse?.(refusal);
  }

  input.addEventListener(
    "input",
    () => {
      const address = joinAddress(input.value);
      if (address !== input.value) input.value = address;
    },
    // Runs before the field's other listeners, so that all of them get the same address.
    { signal, capture: true },
  );
  input.addEventListener(
    "beforeinput",
    (event) => {
      const { inputType, data } = event;
      if (!PASTED.includes(inputType) || !data || !isCode(data)) return;
      // Otherwise, the field's existing text would become part of the code.
      event.preventDefault();
      const isRefused = fillFromCode(input, data, getTarget()) !== "";
      // This triggers the field's own handling, which shows the reason as for a typed code.
      if (isRefused) fillField(input, data);
    },
    { signal },
  );
  // A typed code is complete once the user leaves the field or presses Enter.
  input.addEventListener("change", takeTyped, { signal });
  input.addEventListener(
    "keydown",
    ({ key, isComposing }) => {
      if (key === "Enter" && !isComposing) takeTyped();
    },
    // Runs before the form reads its fields.
    { signal, capture: true },
  );
  return () => watching.abort();
}
