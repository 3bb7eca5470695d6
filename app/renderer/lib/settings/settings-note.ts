// A line under a row in Settings that shows the outcome of the last choice made there.
import { $, showLine } from "../ui/dom.js";

const shown = new Set<string>();

/** `problem` marks a choice that didn't take effect. An empty text removes the note. */
export function sayInRow(id: string, text: string, { problem = false } = {}): void {
  showLine(id, text);
  $(id).classList.toggle("problem", problem && text !== "");
  if (text) shown.add(id);
  else shown.delete(id);
}

/** Called whenever a view is shown, because notes only apply to one visit to Settings. */
export function clearRowNotes(): void {
  for (const id of [...shown]) sayInRow(id, "");
}
