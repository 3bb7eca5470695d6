const TYPING_PAUSE_MS = 700;

/**
 * Keys that move the focus through the rows of a list as they do in the system's own lists: the arrows,
 * Home, End, and the first letters of a row's text. Returns the listener for "keydown".
 */
export function createRowKeys(rows: () => HTMLElement[]): (event: KeyboardEvent) => void {
  let typed = "";
  let typedAt = -Infinity;

  const isTyping = (event: KeyboardEvent) =>
    typed !== "" && event.timeStamp - typedAt < TYPING_PAUSE_MS;

  function findTyped(list: HTMLElement[], focused: number, event: KeyboardEvent) {
    const isContinued = isTyping(event);
    const letter = event.key.toLowerCase();
    typedAt = event.timeStamp;
    // Typing the same letter again moves on to the next row that begins with it.
    const isNext = !isContinued || typed === letter;
    typed = isNext ? letter : typed + letter;
    const start = Math.max(isNext ? focused + 1 : focused, 0);
    return [...list.slice(start), ...list.slice(0, start)].find((row) =>
      readText(row).toLowerCase().startsWith(typed),
    );
  }

  return (event) => {
    const isInField = event.target instanceof HTMLInputElement;
    if (isInField || event.ctrlKey || event.metaKey || event.altKey) return;
    const list = rows();
    const focused = list.indexOf(document.activeElement as HTMLElement);
    const moves: Record<string, () => HTMLElement | undefined> = {
      ArrowDown: () => list[(focused + 1) % list.length],
      ArrowUp: () => list.at(Math.max(focused, 0) - 1),
      Home: () => list[0],
      End: () => list.at(-1),
    };
    // A space presses the row, unless the user is typing a text with several words.
    const isLetter = event.key.length === 1 && (event.key !== " " || isTyping(event));
    const move = moves[event.key] ?? (isLetter && (() => findTyped(list, focused, event)));
    if (!move) return;
    event.preventDefault();
    if (!isLetter) typed = "";
    move()?.focus();
  };
}

/** The row's text without a monogram, which is a letter too. */
function readText(row: HTMLElement): string {
  const parts = [...row.childNodes].filter(
    (node) => !(node instanceof Element && node.ariaHidden === "true"),
  );
  return parts
    .map(({ textContent }) => textContent)
    .join("")
    .trim();
}
