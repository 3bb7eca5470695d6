// Looking up and changing the elements of a page's static markup.
export { flashButtonText } from "./button-flash.js";
export { copyText } from "./copy-text.js";
export { appendLog } from "./log-panel.js";

const found = new Map<string, HTMLElement | null>();

/**
 * The element with this id, looked up once: an element that comes after the first look-up is never
 * found.
 */
export function $<T extends HTMLElement = HTMLElement>(id: string): T | null {
  if (!found.has(id)) found.set(id, document.getElementById(id));
  return found.get(id) as T | null;
}

export function setText(
  element: Element | null,
  value: string | number | bigint | null | undefined,
): void {
  if (element) element.textContent = String(value ?? "");
}

export function makeHint(text: string): HTMLElement {
  const hint = document.createElement("div");
  hint.className = "hint";
  hint.textContent = text;
  return hint;
}

/** Enter in one of the view's fields presses its `primary` button, as it would in a form. */
export function submitOnEnter(view: HTMLElement | null): void {
  view?.addEventListener("keydown", (event) => {
    const isInField = event.target instanceof HTMLInputElement;
    if (event.key !== "Enter" || event.isComposing || !isInField) return;
    // It would press the first button of a dialog that opens now.
    event.preventDefault();
    view.querySelector<HTMLElement>(".primary")?.click();
  });
}
