// The words of a seed, numbered for writing them down.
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
  // Rendered into a separate list, since Preact keeps the words on the element that it renders
  // into, even after that was emptied.
  const list = document.createElement("ol");
  render(<SeedWords words={words} />, list);
  element.replaceChildren(...list.childNodes);
}
