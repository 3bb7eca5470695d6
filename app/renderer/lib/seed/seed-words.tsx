// The words of a seed, numbered for whoever writes them down.
import { render } from "preact";

/** To be rendered into an `ol` of the class `seedWords`. */
export function SeedWords({ words }: { words: string[] }) {
  return (
    <>
      {words.map((word, index) => (
        <li class="seedChip">
          <span class="seedIdx">{index + 1}</span> {word}
        </li>
      ))}
    </>
  );
}

export function renderSeedWordsInto(element: HTMLElement, words: string[]): void {
  // Rendered apart: what it is rendered into remembers the words, also after it was emptied.
  const list = document.createElement("ol");
  render(<SeedWords words={words} />, list);
  element.replaceChildren(...list.childNodes);
}
