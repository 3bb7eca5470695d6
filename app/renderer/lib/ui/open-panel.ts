import { createRowKeys } from "./row-keys.js";

interface OpenPanel {
  button: HTMLElement;
  panel: HTMLElement;
  /** The rows that the keys visit, from top to bottom. */
  rows: () => HTMLElement[];
  close: () => void;
}

/** Handles keys, clicks and the focus while a panel is open below its button. Returns a function that stops this. */
export function watchOpenPanel({ button, panel, rows, close }: OpenPanel): () => void {
  const watch = new AbortController();
  const options = { capture: true, signal: watch.signal };

  const leave = ({ target }: Event) => {
    if (!panel.contains(target as Node) && !button.contains(target as Node)) close();
  };
  const moveFocus = createRowKeys(rows);
  const onKey = (event: KeyboardEvent) => {
    if (event.key === "Escape") {
      // A dialog that holds the panel stays open.
      event.preventDefault();
      event.stopImmediatePropagation();
      close();
      button.focus();
    }
    moveFocus(event);
  };
  document.addEventListener("pointerdown", leave, options);
  document.addEventListener("focusin", leave, options);
  document.addEventListener("keydown", onKey, options);
  return () => watch.abort();
}
