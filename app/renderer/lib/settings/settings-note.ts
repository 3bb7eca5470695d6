// A line under a row of Settings that says what became of the choice just made there.
import { $ } from "../ui/dom.js";

const shown = new Set<string>();

/** `problem` marks a choice that did not take effect. An empty text takes the note away. */
export function sayInRow(id: string, text: string, { problem = false } = {}): void {
  const note = $(id);
  note.textContent = text;
  note.hidden = !text;
  note.classList.toggle("problem", problem && text !== "");
  if (text) shown.add(id);
  else shown.delete(id);
}

/** Called wherever a view is shown: a note speaks of this visit to Settings. */
export function clearRowNotes(): void {
  for (const id of [...shown]) sayInRow(id, "");
}
