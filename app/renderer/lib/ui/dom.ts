// Looking up and changing the elements of a page's static markup.
export { flashButtonText } from "./button-flash.js";
export { copyText } from "./copy-text.js";
export { appendLog } from "./log-panel.js";

const found = new Map<string, HTMLElement>();

/** The element with this id. Throws when it is missing, which is a bug in the page. */
export function $<T extends HTMLElement = HTMLElement>(id: string): T {
  const element = find<T>(id);
  if (!element) throw new Error(`This page has no element "${id}"`);
  return element;
}

/** Returns null if the page doesn't have the element, or doesn't have it now. */
export function find<T extends HTMLElement = HTMLElement>(id: string): T | null {
  const known = found.get(id);
  if (known?.isConnected) return known as T;
  const element = document.getElementById(id);
  if (element) found.set(id, element);
  return element as T | null;
}

export function setText(
  element: Element | null,
  value: string | number | bigint | null | undefined,
): void {
  const text = String(value ?? "");
  // Screen readers read a status line aloud each time that its text is set, even to the same words.
  if (element && element.textContent !== text) element.textContent = text;
}

/** Hides the element while there is no text. */
export function showLine(id: string, text: string): void {
  setText($(id), text);
  $(id).hidden = !text;
}

/** Enter in one of the view's fields presses its `primary` button, as it would in a form. */
export function submitOnEnter(view: HTMLElement | null): void {
  view?.addEventListener("keydown", (event) => {
    const isInField = event.target instanceof HTMLInputElement;
    if (event.key !== "Enter" || event.isComposing || !isInField) return;
    // Otherwise the same key press would also press the first button of a dialog that the click opens.
    event.preventDefault();
    view.querySelector<HTMLElement>(".primary")?.click();
  });
}
