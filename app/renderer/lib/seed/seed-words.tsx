/** The words of a seed, to be rendered into an `ol` of the class `seedWords`. */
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
