// An address field that takes payment codes, in the same way whether they are scanned, pasted, dropped or typed.
import { fillField } from "../ui/fill-field.js";
import { checkScanForField, parsePaymentRequest, type ScanTarget } from "./index.js";

export type GetScanTarget = () => ScanTarget | undefined;

const PASTED = ["insertFromPaste", "insertFromDrop"];

/** What a code has written into a field. */
const written = new WeakMap<HTMLInputElement, string>();

/** Fills the field, and what else the code speaks of. Returns why it can't, and changes nothing then. */
export function fillFromCode(
  input: HTMLInputElement,
  code: string,
  target: ScanTarget = {},
): string {
  const request = parsePaymentRequest(code);
  const verdict = checkScanForField(request, target);
  if (verdict.error !== undefined) return verdict.error;
  // An address by itself asks for nothing else, and leaves the rest of the form alone.
  const payment = request.scheme === null ? undefined : target.readPayment?.(request);
  if (payment?.error !== undefined) return payment.error;

  written.set(input, verdict.address);
  fillField(input, verdict.address);
  if (target.memoInput) fillBesides(target.memoInput, verdict.memo ?? "");
  payment?.fill();
  return "";
}

/** A code that says nothing for this field takes away what the one before it wrote, and leaves what the user typed. */
export function fillBesides(field: HTMLInputElement, text: string, write = fillField): void {
  if (!text && field.value !== written.get(field)) return;
  write(field, text);
  written.set(field, text);
}

/** Watches the field for codes. A text without a scheme stays as it is. Returns how to stop. */
export function takeCodes(input: HTMLInputElement, getTarget: GetScanTarget): () => void {
  const watching = new AbortController();
  const { signal } = watching;
  const isCode = (text: string) => parsePaymentRequest(text).scheme !== null;

  /** One that is refused stays in the field, where the user sees what was meant. */
  function takeTyped(): void {
    const { value } = input;
    if (!isCode(value) || value === written.get(input)) return;
    const target = getTarget();
    const refusal = fillFromCode(input, value, target);
    if (refusal) target?.refuse?.(refusal);
  }

  input.addEventListener(
    "beforeinput",
    (event) => {
      const { inputType, data } = event;
      if (!PASTED.includes(inputType) || !data || !isCode(data)) return;
      // What stands in the field already would become a part of the code.
      event.preventDefault();
      const isRefused = fillFromCode(input, data, getTarget()) !== "";
      // This changes the field, so the reason is shown as for a typed one.
      if (isRefused) fillField(input, data);
    },
    { signal },
  );
  // A code that is typed is whole once the user leaves the field, or presses Enter.
  input.addEventListener("change", takeTyped, { signal });
  input.addEventListener(
    "keydown",
    ({ key, isComposing }) => {
      if (key === "Enter" && !isComposing) takeTyped();
    },
    // Before the form reads its fields.
    { signal, capture: true },
  );
  return () => watching.abort();
}
